#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/asset/asset.h"
#include "engine/math/math.h"
#include "engine/scene/component.h"

namespace Druv::Battle {

class CardMeshSimplify;

// A model's current points, from its root along the world's axes.
struct CardOffsets {
  scenix::Vector3 oriAnchor{0};
  scenix::Vector3 oriShifaPoint{0};
  scenix::Vector3 oriShoujiPoint{0};
  scenix::Vector3 oriBuffHeadPoint{0};
  scenix::Vector3 oriBuffCenterPoint{0};
};

// What is authored of a character model, on its root: its size, and the points where things attach.
// It gives its object a Card.
class CardConfig : public scenix::Component, public CardOffsets {
 public:
  using Vector3 = scenix::Vector3;
  enum class Alignment { Model_3D = 0 };

  void Awake() override;

  float AttackRange() const;                     // how far in front of a target it stops
  Vector3 SetupAngle(const Vector3& pos) const;  // turned by the model's yaw
  void ResetCurScale();                          // the current offsets: the authored ones, turned
  void SetCurScale(float scale);                 // multiplies them, each time

  Vector3 anchor{0};  // of bars and bubbles
  Vector3 center{0, 1, 0};
  float AttackRangeFixed = -1;  // -1: the default
  float size = 1;
  Vector3 shifaPoint{0, 1, 0};   // where it casts
  Vector3 shoujiPoint{0, 1, 0};  // where it is hit
  Vector3 buffHeadPoint{0, 1, 0};
  Vector3 buffCenterPoint{0, 1, 0};
  Vector3 frontPosition{0, 1, 0};
  std::string standEffectPath;

  Vector3 oriFrontPosition{0};  // only kept

  Alignment aligment = Alignment::Model_3D;
  std::vector<scenix::Ref<CardMeshSimplify>> cardMeshSimplifys;
};

// The authors' catalogue of heroes and their templates. Battles don't read it.
struct CardRelate {
  int32_t heroID = -1;
  std::string heroName;
  scenix::Ref<scenix::SceneObject> card;
  scenix::Ref<scenix::SceneObject> config;
};

class CardConfigAssets : public scenix::DataAsset {
 public:
  std::vector<CardRelate> RelateList;
};

}  // namespace Druv::Battle
