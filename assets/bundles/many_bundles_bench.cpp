#include <algorithm>
#include <chrono>
#include <functional>
#include <limits>
#include <string>
#include <thread>
#include <vector>

#include <fmt/core.h>
#include <time.h>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/bundles/asset_loader.h"
#include "assets/bundles/test_game.h"
#include "benchmark/compare.h"
#include "engine/frame/frame_loop.h"
#include "engine/object/register.h"
#include "engine/scene/component.h"

// What many bundles that share a part cost at once, against a quarter of them.
namespace Druv::Base {
namespace {

constexpr int kMany = 8000;

class Painted : public scenix::Component {
 public:
  scenix::Ref<scenix::Object> colour;
};
const auto kPainted = scenix::Register<Painted, scenix::Component>().Field<&Painted::colour>();

std::string NameOf(int i) {
  return fmt::format("art/units/body_{}", i);
}

std::vector<TestGame::File> Sources() {
  std::vector<TestGame::File> files = {{"bundles/colour.txt", "red"}};
  for (int i = 0; i < kMany; ++i) {
    files.push_back({"bundles/" + NameOf(i) + ".template.json",
                     R"({"name": "Unit", "components": [
                         {"class": "Painted", "fields": {"colour": "colour.txt"}}]})"});
  }
  return files;
}

// Of the main thread, whose frames it would hold up. Its waiting costs nothing.
double SecondsOf(const std::function<void()>& work) {
  const auto now = [] {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) * 1e-9;
  };
  // Between two such moments a game's frames leave nothing of this in the processor's cache.
  std::vector<char> other(size_t{64} << 20, 1);
  scenix::bench::Use(other);
  const double start = now();
  work();
  return now() - start;
}

struct Costs {
  double requests = std::numeric_limits<double>::max();
  double unloading = std::numeric_limits<double>::max();
};

// Each is the best of its rounds.
void PlayRound(int bundles, Costs& costs) {
  int answers = 0;
  const auto request = [&] {
    for (int i = 0; i < bundles; ++i) {
      AssetLoader::LoadAssetAsync(NameOf(i), "", [&](const scenix::Value&) { ++answers; });
    }
    while (answers < bundles) {
      scenix::FrameLoop::Step(0.03);
      std::this_thread::sleep_for(std::chrono::milliseconds(30));
    }
  };
  costs.requests = std::min(costs.requests, SecondsOf(request));
  for (int i = 0; i < bundles; ++i) AssetLoader::UnloadAssetBundle(NameOf(i), false);
  const auto unload = [] {
    AssetBundleManager::UnloadAllUnusedBundle(AssetBundleManager::DEFAULT_UNLOAD_PERCENT);
  };
  costs.unloading = std::min(costs.unloading, SecondsOf(unload));
  scenix::FrameLoop::Step(0.03);  // ends what was unloaded: no part of the next burst
}

const Costs& Growth() {
  static const Costs growth = [] {
    setenv("TEST_TMPDIR", "/dev/shm", 0);  // packing waits for each file to reach the disk
    TestGame game(Sources());
    game.Start();
    Costs few, many;
    for (int round = 0; round < 8; ++round) {  // in turns, so that both meet the same memory
      PlayRound(kMany / 4, few);
      PlayRound(kMany, many);
    }
    unsetenv("TEST_TMPDIR");
    return Costs{many.requests / few.requests, many.unloading / few.unloading};
  }();
  return growth;
}

constexpr char kUnit[] = "x those of a quarter";
const scenix::bench::Figure kBurst{"a burst of requests for 8,000 bundles", kUnit, 6,
                                   [] { return Growth().requests; }};
const scenix::bench::Figure kPass{"a low-memory pass over 8,000 bundles", kUnit, 6,
                                  [] { return Growth().unloading; }};

}  // namespace
}  // namespace Druv::Base
