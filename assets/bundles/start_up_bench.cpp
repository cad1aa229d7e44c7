/*
 * Measures a start-up with very long bundle lists as a multiple of the time that simdjson takes to
 * parse the same texts. FillLists puts a manifest and the lists into the package, server and data
 * folders of a TestGame and hands the texts back. One timed job creates an AssetLoader and steps
 * frames until it is ready, the other parses the texts. SecondsOf repeats each job, keeps its
 * shortest time, and the quotient of the two is the figure.
 */
#include <algorithm>
#include <chrono>
#include <cstdint>
#include <filesystem>
#include <fstream>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include <fmt/core.h>
#include <simdjson.h>

#include "assets/bundles/asset_loader.h"
#include "assets/bundles/test_game.h"
#include "benchmark/compare.h"
#include "core/crypto/crc32.h"
#include "engine/asset/asset.h"
#include "engine/asset/bundle_file.h"
#include "engine/asset/bundle_manifest.h"
#include "engine/frame/frame_loop.h"
#include "engine/scene/scene_object.h"

namespace Druv::Base {
namespace {

constexpr uint32_t kBundles = 20'000;

// The stream is a temporary, so the file is flushed and closed by the end of the statement.
void Write(const std::filesystem::path& path, std::string_view content) {
  std::filesystem::create_directories(path.parent_path());
  std::ofstream(path, std::ios::binary) << content;
}

// A game of many bundles, each with two dependencies, in every list that the client reads. Gives
// the lists' texts.
std::vector<std::string> FillLists(const TestGame& game) {
  std::vector<scenix::BundleManifest::Bundle> bundles;
  std::string entries;
  // Appends one entry, with a comma before each but the first. Bundle 0 becomes its name followed
  // by ["1", 32 zeros, "20000", "1", "1"].
  const auto add = [&](const std::string& name, const std::string& hash, size_t size, uint32_t crc,
                       uint32_t checksum) {
    entries += fmt::format(R"({}"{}":["1","{}","{}","{}","{}"])", entries.empty() ? "" : ",", name,
                           hash, size, crc, checksum);
  };
  for (uint32_t i = 0; i < kBundles; ++i) {
    const std::string name = fmt::format("art/characters/{}/body_{}.prefab", i % 500, i);
    // The product wraps at 32 bits: i = 2 gives 1013904226. As the factor is odd, no two bundles
    // get the same hash.
    const std::string hash = fmt::format("{:032x}", i * 2654435761u);
    // The dependencies are indexes that wrap around at the end: bundle 19999 depends on 0 and 6.
    // Each bundle thus has two, and the graph has cycles.
    bundles.push_back({name, hash, false, {(i + 1) % kBundles, (i + 7) % kBundles}});
    add(name, hash, 20'000 + i, i * 40503u + 1, i * 69069u + 1);
  }
  const std::string begin = R"({"isDirty":false,"list":{)";
  // Taken before the manifest's own entry is added, so the saved lists lack "Android" and only the
  // newest list has it.
  const std::string saved = begin + entries + "}}";
  const auto manifest = scenix::PackBundle(
      "Android", {{"manifest", "manifest", scenix::BundleManifest::Pack(bundles)}});
  // The entry needs the packed manifest's size, CRC and checksum, so it can't be added before the
  // packing.
  add("Android", std::string(32, 'a'), manifest.bytes.size(), Common::Crc32(manifest.bytes),
      manifest.checksum);
  const std::string newest = begin + entries + "}}";

  const auto shipped = game.Package() / "AssetBundles/Android";
  Write(shipped / "Android",
        {reinterpret_cast<const char*>(manifest.bytes.data()), manifest.bytes.size()});
  Write(shipped / "files.txt", newest);
  Write(game.ServerFiles() / "resource/1/files2.txt", newest);
  Write(game.Data() / "AssetBundles/Android/files.txt", saved);
  Write(game.Data() / "NewCaching/ncfiles.txt", saved);
  // One text for each list file written above, so the parsing job handles as much text as the four
  // files hold.
  return {newest, newest, saved, saved};
}

// Of several runs, the shortest one's seconds.
double SecondsOf(const std::function<void()>& work, const std::function<void()>& prepare) {
  std::chrono::duration<double> fastest = std::chrono::hours(1);
  for (int round = 0; round < 20; ++round) {
    // Stays outside the measured time, so clearing up after the round before doesn't count.
    prepare();
    const auto start = std::chrono::steady_clock::now();
    work();
    // The clock's difference has another duration type than fastest, hence the explicit template
    // argument.
    fastest =
        std::min<std::chrono::duration<double>>(fastest, std::chrono::steady_clock::now() - start);
  }
  return fastest.count();
}

const scenix::bench::Figure kStartUp{
    "start-up with 20,000 bundles and 40,000 dependencies", "x parsing its lists with simdjson", 8,
    [] {
      TestGame game({});
      const std::vector<std::string> lists = FillLists(game);
      // Leaves the game running. The game.Stop() that prepares the next round ends it.
      const auto start = [] {
        scenix::SceneObject::Create("AssetLoader")->AddComponent<AssetLoader>();
        while (!AssetLoader::IsReady()) scenix::FrameLoop::Step(0.001);
      };
      const auto parse = [&] {
        for (const std::string& list : lists) {
          // A new parser for each list, so no buffers are carried over from one text to the next.
          simdjson::dom::parser parser;
          scenix::bench::Use(parser.parse(list).error());
        }
      };
      // A game's end gives its memory back, so both begin without any.
      return SecondsOf(start, [&] { game.Stop(); }) /
             SecondsOf(parse, [] { scenix::Resources::ReleaseUnused(); });
    }};

}  // namespace
}  // namespace Druv::Base
