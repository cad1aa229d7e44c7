/*
 * Checks which shader a name leads to, and how the gradual warm-up spends its frames. The fixture
 * puts one component into a scene object, and the tests reach it both directly and through the
 * static Find. Time moves only by the steps that the tests give to FrameLoop.
 */
#include "core/util/shader_collection_warm_up.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/base/log_recorder.h"
#include "engine/frame/frame_loop.h"
#include "engine/scene/scene_object.h"

namespace Druv::Render {
namespace {

using namespace scenix;

class WarmUpTest : public testing::Test {
 protected:
  ~WarmUpTest() override { FrameLoop::Reset(); }

  const Ref<ShaderCollectionWarmUp> warmUp_ =
      SceneObject::Create("Shaders")->AddComponent<ShaderCollectionWarmUp>();
};

TEST_F(WarmUpTest, ItsOwnShadersComeFirstWhileItLives) {
  // Both shaders have the same name, so the result shows which place was searched first.
  const Ref<Shader> own = Create<Shader>("Unlit/Gray");
  const Ref<Shader> other = Create<Shader>("Unlit/Gray");
  warmUp_->m_Shaders = {nullptr, own};
  EXPECT_EQ(ShaderCollectionWarmUp::Find("Unlit/Gray"), own);
  EXPECT_FALSE(ShaderCollectionWarmUp::Find("unlit/gray"));
  DestroyImmediate(warmUp_);
  // `own` still exists here, but the list that named it went with the component.
  EXPECT_EQ(ShaderCollectionWarmUp::Find("Unlit/Gray"), other);
}

TEST_F(WarmUpTest, OnlyWhatWasNotPreparedCostsAPause) {
  LogRecorder log;
  auto& collections = warmUp_->m_ShaderVariantCollections;
  collections = {Create<ShaderVariants>(), Create<ShaderVariants>(), Create<ShaderVariants>()};
  collections[1]->Prepare();
  bool done = false;
  warmUp_->Warmup_MultiFrame([&] { done = true; });
  EXPECT_FALSE(collections[0]->IsPrepared());
  FrameLoop::Step(0.25);
  EXPECT_TRUE(collections[0]->IsPrepared());
  // 0.125 s is less than the pause of 0.2 s. The next step brings the wait to 0.25 s, and the
  // routine then passes the prepared second collection and prepares the third in the same step.
  FrameLoop::Step(0.125);
  EXPECT_FALSE(collections[2]->IsPrepared());
  FrameLoop::Step(0.125);
  EXPECT_TRUE(collections[2]->IsPrepared());
  FrameLoop::Step(0.25);
  EXPECT_TRUE(done);
  EXPECT_THAT(log.Take(), testing::SizeIs(2));
}

}  // namespace
}  // namespace Druv::Render
