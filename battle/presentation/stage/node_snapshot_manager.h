#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/base/ordered_map.h"
#include "engine/math/rotation.h"
#include "engine/math/shapes.h"
#include "engine/object/method_shape.h"
#include "engine/scene/scene_object.h"

namespace scenix {
class Camera;
class Material;
class Mesh;
class RenderTarget;
}  // namespace scenix

namespace Druv::Battle {

class BattleActorNode;

// Takes a picture of what lies within a node's frame, once for each node, and can make a hidden
// copy of the frame that shows it. The scripts drive it. Main thread.
class NodeSnapshotManager : public scenix::Component {
 public:
  using Object = scenix::Ref<scenix::SceneObject>;
  using Vector3 = scenix::Vector3;

  struct SnapshotInfo {
    Object srcGameObject;
    scenix::Ref<scenix::RenderTarget> renderTexture;  // until Clear

    // The rest is there with a display copy only.
    Object displayGameObject;
    scenix::Ref<scenix::Mesh> mesh;  // until Clear
    Vector3 localPosition{0};        // these three: of the node
    scenix::Quaternion localRotation = scenix::kNoRotation;
    Vector3 localScale{0};
    Vector3 position{0};  // these two: of the copy, in the world
    scenix::Quaternion rotation = scenix::kNoRotation;
    std::vector<scenix::Vector2> normalizedPos;  // each vertex's place in the picture
    Vector3 boundSize{0};                        // these two: of the frame, in the world
    Vector3 nodeCenter{0};
    std::vector<Vector3> vertices;
    Vector3 meshCenter{0};  // from here on: the mesh's own bounds and their corners
    Vector3 meshBoundSize{0};
    Vector3 tlPos{0};
    Vector3 trPos{0};
    Vector3 blPos{0};
    Vector3 brPos{0};
  };

  struct EdgeInfo {
    int32_t endVertexId = 0;
    int32_t count = 0;  // of the triangles that have it
  };
  // The edges that lead away from one vertex.
  struct EdgeLinkInfo {
    void CalculateNextEdge();  // the first that only one triangle has lies on the outline

    std::vector<EdgeInfo> edgeInfoSet;
    int32_t nextEdgeId = -1;
  };
  using EdgeLinks = scenix::OrderedMap<int32_t, EdgeLinkInfo>;

  // Remembers the layers of objects while they stand on another one.
  struct SnapshotState {
    void AddGamgeObject(Object gameObject);  // with the active ones below it
    void SetLayers(int32_t layer) const;
    void Reset();

    scenix::OrderedMap<Object, int32_t> layerSet;
  };

  void Awake() override;
  void OnDestroy() override;

  // The node's first picture, if there is one. Null without a camera, and while the switch
  // EnableMoveAttackBehaviour is off. Throws Error for a node without a frame.
  scenix::SharedRef<SnapshotInfo> Snapshot(scenix::Ref<BattleActorNode> source,
                                           bool createDisplayPlane);
  scenix::SharedRef<SnapshotInfo> GetCachedSnapshot(Object gameObject) const;
  void Clear();  // the display copies stay

  // The caller destroys it.
  scenix::Ref<scenix::Mesh> CloneMesh(scenix::Ref<scenix::Mesh> orgMesh,
                                      const Vector3& posOffset) const;
  float Clamp01(float value, float min, float max) const;  // where it lies between them
  void AddEdge(int32_t startId, int32_t endId, scenix::InOut<EdgeLinks> edgeLinkSet) const;
  // Each once. False for a negative one.
  bool AddGeometryVertex(int32_t vertex, scenix::InOut<std::vector<int32_t>> verticesList) const;

  std::string snapshotLayer = "Snapshot";
  int32_t MaxTextureSize = 512;
  float unit2pixelScale = 100;
  Vector3 cameraPosOffset{0, 0, -10};
  Vector3 displayPosOffset{0, 0, -5};
  scenix::Ref<scenix::Material> displayMaterail;
  scenix::Ref<scenix::Camera> snapshotCamera;
  int32_t snapshot_layer = -1;
  scenix::OrderedMap<Object, scenix::SharedRef<SnapshotInfo>>
      snapshotCached;     // by the node's object
  EdgeLinks edgeLinkSet;  // these two: of the last frame whose corners were looked for
  std::vector<int32_t> tmpVerticesSet;

 private:
  scenix::Ref<scenix::RenderTarget> TakePicture(Object node, const scenix::Bounds& frame);
  void MakeDisplay(SnapshotInfo& info, const BattleActorNode& source, const scenix::Bounds& frame);
  void MapPicture(SnapshotInfo& info, const scenix::Bounds& frame) const;
  std::vector<scenix::Vector2> FindCorners(const std::vector<int32_t>& triangles);
};

}  // namespace Druv::Battle
