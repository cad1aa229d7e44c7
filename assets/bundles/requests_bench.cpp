/*
 * Times how long one request for an asset that is already in memory takes from the call to its
 * answer, with the cost of the callback itself taken off.
 */
#include <algorithm>
#include <chrono>
#include <functional>

#include "assets/bundles/asset_loader.h"
#include "assets/bundles/test_game.h"
#include "benchmark/compare.h"
#include "engine/frame/frame_loop.h"

namespace Druv::Base {
namespace {

constexpr int kRequests = 10'000;

double MicrosecondsOf(const std::function<void()>& work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double, std::micro>(std::chrono::steady_clock::now() - start)
      .count();
}

const scenix::bench::Figure kInMemory{
    "answering a request for an asset in memory, beyond its callback", "microseconds", 2, [] {
      TestGame game({{"bundles/a.txt", "text"}}, "{}");
      game.Start();
      // Its reference is kept through the rounds, so the bundle still has a user when a round has
      // given its own requests back.
      TestGame::LoadText("a.txt");
      int answers = 0;
      const AssetLoader::Callback count = [&answers](const scenix::Value& asset) {
        answers += asset.IsNone() ? 0 : 1;
      };
      const auto request = [&] {
        answers = 0;
        for (int i = 0; i < kRequests; ++i) AssetLoader::LoadAssetAsync("a.txt", "", count);
        while (answers < kRequests) scenix::FrameLoop::Step(0.03);
        for (int i = 0; i < kRequests; ++i) AssetLoader::UnloadAssetBundle("a.txt", false);
      };
      double best = MicrosecondsOf(request);
      for (int round = 0; round < 5; ++round) best = std::min(best, MicrosecondsOf(request));
      // If the best round takes 12,000 microseconds and the 10,000 bare calls take 2,000, the
      // figure is (12,000 - 2,000) / 10,000 = 1.
      const double alone = MicrosecondsOf([&] {
        for (int i = 0; i < kRequests; ++i) count(1);
      });
      return (best - alone) / kRequests;
    }};

}  // namespace
}  // namespace Druv::Base
