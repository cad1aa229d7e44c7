#pragma once

#include <algorithm>
#include <cstddef>
#include <memory>
#include <type_traits>
#include <vector>

#include "engine/draw/material.h"
#include "engine/draw/mesh.h"
#include "engine/entity/column.h"

// Where an entity is, and what EntityRenderer draws it with.
namespace scenix {

struct LocalTransform {
  // The scale is the largest of the matrix's three.
  static LocalTransform FromMatrix(const Matrix4& matrix) noexcept;
  Matrix4 ToMatrix() const noexcept;

  Vector3 Position{0};
  float Scale = 1;
  Quaternion Rotation{1, 0, 0, 0};
};

struct LocalToWorld {
  Matrix4 Value{1};
};

struct RenderBounds {
  Bounds Value;
};
struct WorldRenderBounds {
  Bounds Value;
};

struct RenderFilterSettings {
  int Layer = 0;
  int SortingOrder = 0;
  uint32_t RenderingLayerMask = 1;
  bool CastShadows = true;
  bool ReceiveShadows = true;
};

// Meshes and materials that many entities share.
struct RenderMeshArray {
  struct Lists {
    std::vector<Ref<Material>> materials;
    std::vector<Ref<Mesh>> meshes;
  };
  SharedRef<const Lists> lists;
};

// Which of those are an entity's. One that isn't there leaves it undrawn.
struct MaterialMeshInfo {
  int Material = 0;
  int Mesh = 0;
  int SubMesh = 0;
};

// Its distance for sorting is that of its bounds' centre, not that of its origin.
struct DepthSorted {};

// A shadow on the ground, which isn't drawn far from the camera.
struct PlanarShadow {
  bool isEnabled = false;
};

// What an entity needs to be drawn.
inline Archetype DrawnArchetype() {
  return ArchetypeOf<LocalToWorld, RenderBounds, WorldRenderBounds, RenderFilterSettings,
                     RenderMeshArray, MaterialMeshInfo>();
}

template <size_t N>
struct PropertyName {
  constexpr PropertyName(const char (&name)[N]) { std::copy_n(name, N, text); }
  char text[N];
};

// A float or a vector that the shader gets for each entity, with its bits as they are:
//
//   using Glow = ShaderValue<"_Glow", float>;
template <PropertyName kName, class T>
struct ShaderValue {
  void WriteTo(PropertyBlock& block) const {
    static const ShaderProperty kProperty(kName.text);
    if constexpr (std::is_same_v<T, float>)
      block.SetFloat(kProperty, Value);
    else if constexpr (std::is_same_v<T, Vector2>)
      block.SetVector(kProperty, {Value, 0, 0});
    else
      block.SetVector(kProperty, Value);
  }

  T Value{};
};

using MaterialFloat4 = ShaderValue<"_CbFloat4", Vector4>;

}  // namespace scenix
