/*
 * Renders a node's frame into a temporary texture and files the result under the node's scene
 * object. Snapshot leads the work: TakePicture moves the node to the snapshot layer for one
 * render, and MakeDisplay, if asked for, copies the frame, maps its mesh onto the picture with
 * MapPicture and gives a quad's vertices their corners with FindCorners. Awake has to run first,
 * since it looks up the layer that TakePicture uses. Clear frees the textures and cloned meshes
 * and empties the cache, after which a node can be pictured anew.
 */
#include "battle/presentation/stage/node_snapshot_manager.h"

#include <algorithm>
#include <utility>

#include "battle/playback/actors/battle_actor_node.h"
#include "core/config/config.h"
#include "engine/base/guard.h"
#include "engine/draw/camera.h"
#include "engine/draw/material.h"
#include "engine/draw/mesh.h"
#include "engine/draw/render_target.h"
#include "engine/draw/renderer.h"
#include "engine/math/scalar.h"
#include "engine/object/register.h"
#include "engine/scene/layers.h"

namespace Druv::Battle {

using scenix::Bounds;
using scenix::Mesh;
using scenix::Ref;
using scenix::RenderTarget;
using scenix::Transform;
using scenix::Vector2;
using Manager = NodeSnapshotManager;

namespace {
constexpr int kDepthBits = 24;
constexpr size_t kQuad = 4;
// Goes round the unit square in order; FindCorners gives the k-th corner to the k-th vertex of the
// outline, so the order here must stay a walk along the sides.
constexpr Vector2 kCorners[kQuad] = {{0, 0}, {0, 1}, {1, 1}, {1, 0}};
}  // namespace

// Takes the edges in the order they were added. Without an edge of count 1, nextEdgeId keeps its
// value, which is -1 in a fresh link and ends the walk in FindCorners.
void Manager::EdgeLinkInfo::CalculateNextEdge() {
  const auto outer = std::ranges::find(edgeInfoSet, 1, &EdgeInfo::count);
  if (outer != edgeInfoSet.end()) nextEdgeId = outer->endVertexId;
}

void Manager::SnapshotState::AddGamgeObject(Object gameObject) {
  // The first layer noted for an object stands. Noting it again after SetLayers would record the
  // temporary layer as its own.
  if (!layerSet.Contains(gameObject)) layerSet.Set(gameObject, gameObject->GetLayer());
  const Transform& place = *gameObject->GetTransform();
  for (size_t i = 0; i < place.GetChildCount(); ++i) {
    const Object child = place.GetChild(i)->GetSceneObject();
    // An inactive child is left out with everything below it; the object first passed in is taken
    // whether it is active or not.
    if (child->IsActiveSelf()) AddGamgeObject(child);
  }
}

void Manager::SnapshotState::SetLayers(int32_t layer) const {
  for (const auto& [object, own] : layerSet) {
    if (object) object->SetLayer(layer);
  }
}

void Manager::SnapshotState::Reset() {
  // The set is emptied by the exchange, so a second Reset changes nothing.
  for (const auto& [object, own] : std::exchange(layerSet, {})) {
    if (object) object->SetLayer(own);
  }
}

void Manager::Awake() {
  snapshot_layer = scenix::Layers::Find(snapshotLayer);
}

void Manager::OnDestroy() {
  Clear();
}

scenix::SharedRef<Manager::SnapshotInfo> Manager::Snapshot(Ref<BattleActorNode> source,
                                                           bool createDisplayPlane) {
  if (!Base::Config::EnableMoveAttackBehaviour) return nullptr;
  if (!snapshotCamera) {
    scenix::Log::Error("Snapshot 未正确配置摄像机");
    return nullptr;
  }
  const Object node = source->GetSceneObject();
  // A cached result is returned as it is: if the first call made no display copy, a later one with
  // createDisplayPlane set does not add it.
  if (const auto cached = GetCachedSnapshot(node)) return cached;

  // Measured before the cache entry is made, so a node without a frame leaves no entry behind.
  const Bounds frame = source->Frame->GetComponent<scenix::MeshRenderer>()->GetBounds();
  const auto info = snapshotCached.Set(node, std::make_shared<SnapshotInfo>());
  info->srcGameObject = node;
  info->renderTexture = TakePicture(node, frame);
  if (createDisplayPlane) MakeDisplay(*info, *source, frame);
  return info;
}

Ref<RenderTarget> Manager::TakePicture(Object node, const Bounds& frame) {
  const Vector3 size = frame.Size();
  const auto pixels = [this](float units) {
    // Each side is limited on its own. At 100 pixels per unit a frame of 6 by 4 units asks for 600
    // by 400 and gets 512 by 400; a side of zero still gets one pixel.
    return std::max(1, std::min(scenix::CeilToInt(units * unit2pixelScale), MaxTextureSize));
  };
  const auto picture = RenderTarget::GetTemporary(pixels(size.x), pixels(size.y), kDepthBits);
  picture->hasMipmaps = true;
  snapshotCamera->target = picture;
  snapshotCamera->GetTransform()->SetPosition(frame.center + cameraPosOffset);
  // The aspect comes from the frame and not from the texture, whose sides may have been limited.
  // For 6 by 4 units it is 1.5, so the whole frame fills the 512 by 400 picture, slightly
  // squeezed. A frame without height would divide by zero, hence the 1.
  snapshotCamera->SetAspect(size.y > 0 ? size.x / size.y : 1);
  // The orthographic size is half the visible height: 2 for a frame 4 units high.
  snapshotCamera->orthographicSize = size.y / 2;

  SnapshotState layers;
  layers.AddGamgeObject(node);
  const auto render = [&] {
    layers.SetLayers(snapshot_layer);
    snapshotCamera->Render();
  };
  scenix::Guard(render, this);
  // The layers are changed for this one render; without this step the node would stay on the
  // snapshot layer.
  layers.Reset();
  // Detached so that a later render of this camera does not draw over the cached picture.
  if (snapshotCamera) snapshotCamera->target = nullptr;
  return picture;
}

// Fills in the display part of info. The order matters: MapPicture needs the copy in its final
// place and the cloned mesh, and FindCorners runs only after MapPicture has stored the vertices.
void Manager::MakeDisplay(SnapshotInfo& info, const BattleActorNode& source, const Bounds& frame) {
  const Transform& node = *source.GetTransform();
  const Object display = scenix::SceneObject::Instantiate(source.Frame, GetTransform(), false);
  Transform& place = *display->GetTransform();
  place.SetLocalScale(node.GetLocalScale());
  place.SetLocalRotation(node.GetLocalRotation());
  place.SetPosition(node.GetPosition() + displayPosOffset);
  display->SetActive(false);
  info.displayGameObject = display;
  info.localPosition = node.GetLocalPosition();
  info.localRotation = node.GetLocalRotation();
  info.localScale = node.GetLocalScale();
  info.position = place.GetPosition();
  info.rotation = place.GetRotation();

  const auto filter = display->GetComponent<scenix::MeshFilter>();
  // The copy gets a mesh of its own, because the texture coordinates written below would otherwise
  // change the mesh that the frame itself uses.
  info.mesh = CloneMesh(filter->sharedMesh, Vector3(0));
  info.mesh->SetName(source.Frame->GetName() + "_tmpMesh");
  filter->SetMesh(info.mesh);
  MapPicture(info, frame);
  // The corner walk is meant for four vertices; a mesh with another number keeps the empty uv2
  // that CloneMesh left.
  if (info.vertices.size() == kQuad) info.mesh->uv2 = FindCorners(info.mesh->triangles);

  // Without a display material the copy keeps the materials it was instantiated with.
  if (!displayMaterail) return;
  const auto renderer = display->GetComponent<scenix::Renderer>();
  renderer->SetSharedMaterial(displayMaterail);
  // The picture goes onto the renderer's own material, so displayMaterail, which other copies
  // share, gets no texture.
  renderer->GetMaterial()->SetMainTexture(info.renderTexture);
}

void Manager::MapPicture(SnapshotInfo& info, const Bounds& frame) const {
  Mesh& mesh = *info.mesh;
  const Vector3 low = frame.Min(), high = frame.Max();
  for (const Vector3& vertex : mesh.vertices) {
    // The vertex is taken through the copy's transform and compared with the frame's world bounds.
    // An x or y in displayPosOffset would therefore shift the mapping; the default offset moves
    // along z alone.
    const Vector3 point = info.displayGameObject->GetTransform()->TransformPoint(vertex);
    info.normalizedPos.emplace_back(Clamp01(point.x, low.x, high.x),
                                    Clamp01(point.y, low.y, high.y));
  }
  mesh.uv = info.normalizedPos;
  info.boundSize = frame.Size();
  info.nodeCenter = frame.center;
  info.vertices = mesh.vertices;

  const auto [center, extents] = mesh.bounds;
  info.meshCenter = center;
  info.meshBoundSize = mesh.bounds.Size();
  // Extents are half sizes, so a mesh of 6 by 4 units round the origin has its top left at (-3,
  // 2). The z stays that of the centre.
  info.tlPos = center + extents * Vector3(-1, 1, 0);
  info.trPos = center + extents * Vector3(1, 1, 0);
  info.blPos = center + extents * Vector3(-1, -1, 0);
  info.brPos = center + extents * Vector3(1, -1, 0);
}

// Walks round a quad's outline; the diagonal is the edge that both triangles have.
std::vector<Vector2> Manager::FindCorners(const std::vector<int32_t>& triangles) {
  edgeLinkSet = {};
  tmpVerticesSet.clear();
  // Indices left over after the last full triangle are ignored.
  for (size_t i = 0; i + 2 < triangles.size(); i += 3) {
    AddEdge(triangles[i], triangles[i + 1], edgeLinkSet);
    AddEdge(triangles[i + 1], triangles[i + 2], edgeLinkSet);
    // Stored from first to third, so that triangles 0 1 2 and 0 2 3 both add 0 to 2 and its count
    // becomes 2. Edges are directed: the same pair listed the other way round is counted
    // separately.
    AddEdge(triangles[i], triangles[i + 2], edgeLinkSet);
  }
  for (auto& [start, link] : edgeLinkSet) link.CalculateNextEdge();

  // The first index starts the walk and so receives the corner (0, 0). For 1 2 3 1 3 0 the walk is
  // 1, 2, 3, 0.
  int32_t vertex = triangles.empty() ? -1 : triangles.front();
  AddGeometryVertex(vertex, tmpVerticesSet);
  // The step limit ends a walk that runs in a circle; a vertex from which no edge leads ends it
  // earlier.
  for (size_t step = 0; step < kQuad && edgeLinkSet.Contains(vertex); ++step) {
    const int32_t next = edgeLinkSet[vertex].nextEdgeId;
    if (!AddGeometryVertex(next, tmpVerticesSet)) {
      scenix::Log::Warning("{0} 边的相邻顶点计算失败", vertex);
      break;
    }
    vertex = next;
  }

  // Vertex i starts with corner i, and this stands if the walk did not find exactly four vertices.
  std::vector<Vector2> corners(std::begin(kCorners), std::end(kCorners));
  for (size_t k = 0; k < kQuad && tmpVerticesSet.size() == kQuad; ++k) {
    const auto id = static_cast<size_t>(tmpVerticesSet[k]);
    if (id < kQuad) corners[id] = kCorners[k];
  }
  return corners;
}

scenix::SharedRef<Manager::SnapshotInfo> Manager::GetCachedSnapshot(Object gameObject) const {
  const auto* info = snapshotCached.Find(gameObject);
  return info == nullptr ? nullptr : *info;
}

void Manager::Clear() {
  // The cache is emptied before anything is freed. Whoever still holds an info finds its texture
  // and mesh null instead of released ones.
  for (const auto& [node, info] : std::exchange(snapshotCached, {})) {
    if (!info) continue;
    RenderTarget::ReleaseTemporary(std::exchange(info->renderTexture, nullptr));
    scenix::DestroyImmediate(std::exchange(info->mesh, nullptr));
  }
}

Ref<Mesh> Manager::CloneMesh(Ref<Mesh> orgMesh, const Vector3& posOffset) const {
  const Ref<Mesh> mesh = orgMesh->Clone();
  for (Vector3& vertex : mesh->vertices) vertex += posOffset;
  mesh->uv2.clear();
  // The bounds must follow the moved vertices, since MapPicture reads the corners from them.
  mesh->RecalculateBounds();
  return mesh;
}

float Manager::Clamp01(float value, float min, float max) const {
  // The value comes last here but first in Clamp01; for 0 between -3 and 3 the result is 0.5.
  return scenix::InverseLerp(min, max, value);
}

void Manager::AddEdge(int32_t startId, int32_t endId, scenix::InOut<EdgeLinks> links) const {
  // A vertex that has no link yet gets an empty one here.
  std::vector<EdgeInfo>& edges = links.value[startId].edgeInfoSet;
  const auto edge = std::ranges::find(edges, endId, &EdgeInfo::endVertexId);
  if (edge != edges.end())
    ++edge->count;
  else
    edges.push_back({endId, 1});
}

bool Manager::AddGeometryVertex(int32_t vertex,
                                scenix::InOut<std::vector<int32_t>> verticesList) const {
  if (vertex < 0) return false;
  // A vertex already in the list still gives true, so a walk that comes back to its start is not
  // reported as failed.
  if (std::ranges::count(verticesList.value, vertex) == 0) verticesList.value.push_back(vertex);
  return true;
}

namespace {
using Info = Manager::SnapshotInfo;
using State = Manager::SnapshotState;
const auto kSnapshotInfo = scenix::Register<Info>()
                               .Field<&Info::srcGameObject>()
                               .Field<&Info::renderTexture>()
                               .Field<&Info::displayGameObject>()
                               .Field<&Info::mesh>()
                               .Field<&Info::localPosition>()
                               .Field<&Info::localRotation>()
                               .Field<&Info::localScale>()
                               .Field<&Info::position>()
                               .Field<&Info::rotation>()
                               .Field<&Info::normalizedPos>()
                               .Field<&Info::boundSize>()
                               .Field<&Info::nodeCenter>()
                               .Field<&Info::vertices>()
                               .Field<&Info::meshCenter>()
                               .Field<&Info::meshBoundSize>()
                               .Field<&Info::tlPos>()
                               .Field<&Info::trPos>()
                               .Field<&Info::blPos>()
                               .Field<&Info::brPos>();
const auto kEdge = scenix::Register<Manager::EdgeInfo>()
                       .Field<&Manager::EdgeInfo::endVertexId>()
                       .Field<&Manager::EdgeInfo::count>();
const auto kLink = scenix::Register<Manager::EdgeLinkInfo>()
                       .Field<&Manager::EdgeLinkInfo::edgeInfoSet>()
                       .Field<&Manager::EdgeLinkInfo::nextEdgeId>()
                       .Method<&Manager::EdgeLinkInfo::CalculateNextEdge>();
const auto kState = scenix::Register<State>()
                        .Field<&State::layerSet>()
                        .Method<&State::AddGamgeObject>()
                        .Method<&State::SetLayers>()
                        .Method<&State::Reset>();
// Each NotStored belongs to the field before it: the cache and the two work lists of FindCorners
// are filled while running.
const auto kManager = scenix::Register<Manager, scenix::Component>()
                          .Field<&Manager::snapshotLayer>()
                          .Field<&Manager::MaxTextureSize>()
                          .Field<&Manager::unit2pixelScale>()
                          .Field<&Manager::cameraPosOffset>()
                          .Field<&Manager::displayPosOffset>()
                          .Field<&Manager::displayMaterail>()
                          .Field<&Manager::snapshotCamera>()
                          .Field<&Manager::snapshot_layer>()
                          .Field<&Manager::snapshotCached>()
                          .NotStored()
                          .Field<&Manager::edgeLinkSet>()
                          .NotStored()
                          .Field<&Manager::tmpVerticesSet>()
                          .NotStored()
                          .Method<&Manager::Awake>()
                          .Method<&Manager::OnDestroy>()
                          .Method<&Manager::Snapshot>()
                          .Method<&Manager::GetCachedSnapshot>()
                          .Method<&Manager::Clear>()
                          .Method<&Manager::CloneMesh>()
                          .Method<&Manager::Clamp01>()
                          .Method<&Manager::AddEdge>()
                          .Method<&Manager::AddGeometryVertex>();
}  // namespace

}  // namespace Druv::Battle
