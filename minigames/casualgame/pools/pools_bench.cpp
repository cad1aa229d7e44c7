/*
 * Compares TulmPoolMgr warming a pool with plain Instantiate calls for the same number of copies.
 * Both sides go through WithNewManager, which builds and ends a manager around the work, so that
 * cost is shared.
 */
#include "benchmark/compare.h"
#include "engine/frame/frame_loop.h"
#include "engine/object/object_table.h"
#include "minigames/casualgame/pools/tulm_pool_mgr.h"

namespace CasualGame::lib_Pelvar::TulmG {
namespace {

using namespace scenix;

constexpr int kWarmedCopies = 5000;

// Both sides end their copies again, and pay the same for it.
template <class Make>
void WithNewManager(const Make& make) {
  const auto manager = SceneObject::Create("Pools")->AddComponent<TulmPoolMgr>();
  // Copies are made below the manager's own object, so destroying that object ends them too.
  manager->root = manager->GetTransform();
  make(*manager);
  DestroyImmediate(manager->GetSceneObject());
  ObjectTable::EndFrame();
}

const bench::Row kWarming{
    "warming a casual game's pool with 5,000 copies", "making them", 1.5, [] {
      FrameLoop::Reset();
      const Ref<SceneObject> bullet = Create<SceneObject>("Bullet");
      const auto warm = [=](TulmPoolMgr& pools) { pools.warmPool("b", bullet, kWarmedCopies); };
      const auto make = [=](TulmPoolMgr& pools) {
        for (int i = 0; i < kWarmedCopies; ++i) SceneObject::Instantiate(bullet, pools.root, true);
      };
      // The functions capture by value, because they outlive the locals of this one.
      return bench::Pair{[=] { WithNewManager(warm); }, [=] { WithNewManager(make); }};
    }};

}  // namespace
}  // namespace CasualGame::lib_Pelvar::TulmG
