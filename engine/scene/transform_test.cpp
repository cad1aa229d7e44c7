/*
 * Checks Transform through real scene objects: the direction of axes and angles, exact read-back,
 * values below a moved, turned and scaled parent, and the order of siblings. Results of
 * trigonometry are compared within a tolerance, while stored values are compared exactly. Each
 * test builds its objects with Make, and TearDown resets the frame loop so that the next one
 * starts afresh.
 */
#include "engine/scene/transform.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <string>

#include <gtest/gtest.h>

#include "engine/frame/frame_loop.h"
#include "engine/math/rotation.h"
#include "engine/scene/scene_object.h"

namespace scenix {
namespace {

void ExpectNear(const Vector3& actual, const Vector3& expected, float tolerance = 1e-4f) {
  EXPECT_LT(glm::distance(actual, expected), tolerance)
      << actual.x << " " << actual.y << " " << actual.z;
}

class TransformTest : public testing::Test {
 protected:
  void TearDown() override { FrameLoop::Reset(); }

  // SetParent keeps the place in the world here. A test that wants the local values kept has to
  // call SetParent itself with false.
  static Ref<Transform> Make(Ref<Transform> parent = {}) {
    const Ref<Transform> made = SceneObject::Create("t")->GetTransform();
    if (parent) made->SetParent(parent);
    return made;
  }
};

TEST_F(TransformTest, IsLeftHandedWithYUpAndZForward) {
  const auto t = Make();
  ExpectNear(t->GetForward(), {0, 0, 1});
  t->SetLocalEulerAngles({0, 90, 0});
  ExpectNear(t->GetForward(), {1, 0, 0});
  ExpectNear(t->GetRight(), {0, 0, -1});
  t->SetLocalEulerAngles({90, 0, 0});
  // A positive turn about x tips forward down, not up.
  ExpectNear(t->GetForward(), {0, -1, 0});
  // z is applied first: x turned up stays up.
  t->SetLocalEulerAngles({0, 90, 90});
  // The turn about z takes right from +x to +y, and the one about y then leaves it there. In the
  // other order right would end at -z.
  ExpectNear(t->GetRight(), {0, 1, 0});
}

TEST_F(TransformTest, EulerAnglesAgreeBothWays) {
  for (float x = -90; x <= 90; x += 15) {
    for (float y = 0; y < 360; y += 45) {
      for (float z = 0; z < 360; z += 45) {
        const Quaternion rotation = FromEuler({x, y, z});
        const Vector3 read = ToEuler(rotation);
        for (int axis = 0; axis < 3; ++axis) {
          EXPECT_GE(read[axis], 0);
          EXPECT_LT(read[axis], 360);
        }
        // A quaternion and its negative are the same rotation, so only the size of the dot product
        // counts.
        EXPECT_GT(std::abs(glm::dot(rotation, FromEuler(read))), 1 - 1e-6f);
        if (std::abs(x) == 90) continue;  // there many angles are one rotation
        // Angles are read back within [0, 360), so a written x of -15 is expected as 345.
        const Vector3 written(x < 0 ? x + 360 : x, y, z);
        for (int axis = 0; axis < 3; ++axis) {
          const float difference = std::abs(read[axis] - written[axis]);
          // Measured around the circle: 359.9999 against 0 is a difference of 0.0001, not of
          // nearly 360.
          EXPECT_LT(std::min(difference, 360 - difference), 1e-3f) << x << " " << y << " " << z;
        }
      }
    }
  }
}

TEST_F(TransformTest, ReadsWhatWasWrittenBitByBit) {
  const auto parent = Make();
  const auto child = Make(parent);
  const Vector3 position(0.1f, 1e-20f, -7.3f);
  const Quaternion rotation = glm::normalize(Quaternion(0.3f, -0.5f, 0.7f, 0.1f));
  child->SetPosition(position);
  child->SetLocalRotation(rotation);
  // The parent still has its initial values here, so the world position must come back without any
  // rounding, even for a part as small as 1e-20.
  EXPECT_EQ(child->GetPosition(), position);
  EXPECT_EQ(child->GetLocalRotation(), rotation);
  parent->SetLocalEulerAngles({10, 20, 30});
  parent->SetLocalScale({2, 3, 4});
  const Quaternion first = child->GetRotation();
  const Quaternion second = child->GetRotation();
  // Compares bytes, since == would take 0 and -0 for the same.
  EXPECT_EQ(std::memcmp(&first, &second, sizeof first), 0);
  child->SetLocalRotation({0, 0.2f, 0, 1});
  EXPECT_NEAR(glm::length(child->GetLocalRotation()), 1, 1e-6f);
}

TEST_F(TransformTest, WorldAndLocalValuesFollowTheParents) {
  const auto parent = Make();
  parent->SetLocalPosition({10, 0, 0});
  parent->SetLocalEulerAngles({0, 90, 0});
  parent->SetLocalScale({2, 2, 2});
  const auto child = Make();
  child->SetParent(parent, false);
  child->SetLocalPosition({0, 0, 1});
  // Scale, then rotation, then position: (0, 0, 1) doubles to (0, 0, 2), turns by 90 degrees to
  // (2, 0, 0) and moves by 10 to (12, 0, 0).
  ExpectNear(child->GetPosition(), {12, 0, 0});
  ExpectNear(child->GetLossyScale(), {2, 2, 2});
  ExpectNear(Vector3(child->GetLocalToWorld() * Vector4(1, 0, 0, 1)),
             child->TransformPoint({1, 0, 0}));
  ExpectNear(child->InverseTransformPoint(child->TransformPoint({1, 2, 3})), {1, 2, 3});
  child->SetRotation({1, 0, 0, 0});
  // To have no rotation in the world, the child must undo its parent's 90 degrees: -90, which
  // reads as 270.
  ExpectNear(child->GetLocalEulerAngles(), {0, 270, 0});

  // Leaving keeps the place in the world, or the local values.
  child->SetParent(nullptr);
  ExpectNear(child->GetLocalPosition(), {12, 0, 0});
  ExpectNear(child->GetLocalScale(), {2, 2, 2});
  child->SetParent(parent, false);
  ExpectNear(child->GetLocalPosition(), {12, 0, 0});

  // A parent that is shrunk to nothing must not take the child's own scale for good.
  parent->SetLocalScale({0, 0, 0});
  child->SetParent(nullptr, false);
  // The child's world scale is zero here, and no local scale can be worked out from it by
  // division. The local scale of 2 has to survive this step to be found after the next.
  child->SetParent(parent, true);
  child->SetParent(nullptr, false);
  ExpectNear(child->GetLocalScale(), {2, 2, 2});
}

TEST_F(TransformTest, SiblingsKeepTheirOrder) {
  const auto parent = Make();
  std::vector<Ref<Transform>> children;
  for (int i = 0; i < 4; ++i) children.push_back(Make(parent));
  const auto order = [&] {
    std::string text;
    for (size_t i = 0; i < parent->GetChildCount(); ++i) {
      const auto place = std::find(children.begin(), children.end(), parent->GetChild(i));
      // Writes each child as its index in `children`, which doesn't change when the siblings move,
      // so "1230" means that the first one made now stands last.
      text += static_cast<char>('0' + (place - children.begin()));
    }
    return text;
  };
  children[0]->SetAsLastSibling();
  EXPECT_EQ(order(), "1230");
  children[3]->SetAsFirstSibling();
  EXPECT_EQ(order(), "3120");
  // The index is the place after the move: without child 3 the order is 1, 2, 0, and putting it at
  // 2 gives 1, 2, 3, 0.
  children[3]->SetSiblingIndex(2);
  EXPECT_EQ(order(), "1230");
  children[2]->SetSiblingIndex(-5);
  EXPECT_EQ(order(), "2130");
  EXPECT_EQ(children[3]->GetSiblingIndex(), 2);
  DestroyImmediate(children[1]);  // the end of a transform is that of its object
  EXPECT_EQ(order(), "230");
  EXPECT_THROW(parent->GetChild(3), Error);
  // The parent would stand below its own child. The throw must come before anything has changed,
  // which the next line checks.
  EXPECT_THROW(parent->SetParent(children[3]), Error);
  EXPECT_EQ(parent->GetParent(), nullptr);
}

}  // namespace
}  // namespace scenix
