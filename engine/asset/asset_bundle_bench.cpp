/*
 * Measures how long 2,000 small bundles take to load and unload, next to merely reading and
 * checksumming the same files. BundleFolder packs the files once and keeps each checksum at the
 * same place as its path. LoadAll first requests every bundle, then every bundle's assets, and
 * runs frames by hand in between, since requests are finished on the main thread.
 */
#include <filesystem>
#include <memory>
#include <string>
#include <thread>
#include <vector>

#include <fmt/format.h>
#include <isa-l/crc.h>
#include <unistd.h>

#include "benchmark/compare.h"
#include "engine/asset/asset_bundle.h"
#include "engine/base/file.h"
#include "engine/frame/frame_loop.h"

// What a start of the game does: thousands of small bundles, one after the other.
namespace scenix {
namespace {

constexpr int kBundles = 2000;

struct BundleFolder {
  BundleFolder()
      : path(std::filesystem::temp_directory_path() / fmt::format("bundle_bench-{}", getpid())) {
    for (int i = 0; i < kBundles; ++i) {
      const std::string name = std::to_string(i);
      const PackedBundle packed = PackBundle(name, {{"text", name, Bytes(20'000, 'x')}});
      files.push_back(path / name);
      checksums.push_back(packed.checksum);
      WriteFileAtomic(files.back(), packed.bytes);
    }
  }
  ~BundleFolder() { std::filesystem::remove_all(path); }

  std::filesystem::path path;
  std::vector<std::filesystem::path> files;
  std::vector<uint32_t> checksums;
};

template <class Request>
void Finish(const std::vector<SharedRef<Request>>& requests) {
  // Waiting in the order of the requests costs nothing extra, because a step may finish later ones
  // as well.
  for (const auto& request : requests) {
    while (!request->IsDone()) {
      FrameLoop::Step(0);
      std::this_thread::yield();
    }
  }
}

void LoadAll(const BundleFolder& folder) {
  std::vector<SharedRef<BundleCreateRequest>> bundles;
  for (int i = 0; i < kBundles; ++i) {
    bundles.push_back(
        AssetBundle::LoadFromFileAsync(folder.files[i].string(), folder.checksums[i]));
  }
  Finish(bundles);
  std::vector<SharedRef<BundleAssetRequest>> assets;
  for (const auto& bundle : bundles) assets.push_back(bundle->GetBundle()->LoadAllAssetsAsync());
  Finish(assets);
  // Each run must start with no bundle loaded, or it would measure less than the first.
  AssetBundle::UnloadAll(true);
  FrameLoop::Step(0);
}

void ReadAll(const BundleFolder& folder) {
  std::vector<Bytes> contents;
  for (const auto& file : folder.files) {
    contents.push_back(ReadFile(file));
    // Loading checks a CRC of the contents too, so the plain reading has to pay for one as well.
    bench::Use(crc32_gzip_refl(0, contents.back().data(), contents.back().size()));
  }
}

const bench::Row kLoads{
    "2,000 bundles loaded and unloaded", "reading their files", 1, [] {
      // Both functions share the folder, which is removed when the last of them is gone.
      const auto folder = std::make_shared<BundleFolder>();
      return bench::Pair{[folder] { LoadAll(*folder); }, [folder] { ReadAll(*folder); }};
    }};

}  // namespace
}  // namespace scenix
