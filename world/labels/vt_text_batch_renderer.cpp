/*
 * Keeps the label records in a dense array and hands them to the shader as raw bytes for a single
 * instanced draw. Callers hold handles; Change turns a handle into its record through the indexer
 * and marks the buffer stale, so the calls that edit or remove a label go through it. LateUpdate
 * then copies the records if something changed, binds buffer and texture to the material and
 * submits the draw, with ReadLabel to decode a record again. The buffer exists only from OnEnable
 * to OnDisable, and its absence marks the component as disabled.
 */
#include "world/labels/vt_text_batch_renderer.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "engine/base/log.h"
#include "engine/draw/draw_look.h"
#include "engine/math/rotation.h"
#include "engine/math/vectors.h"
#include "engine/object/register.h"

namespace Vendar {

using scenix::Ref;
using scenix::Vector2;
using scenix::Vector3;
using scenix::Vector4;
using Batch = VTTextBatchRenderer;

namespace {

// Records are copied as raw bytes, in UploadInstances and again in ReadLabel, so a new field would
// shift what the shader reads.
static_assert(sizeof(Batch::InstanceGPU) == 64, "the shader reads four vectors for each label");

const scenix::ShaderProperty kAtlasTexture("_AtlasTex");
const scenix::ShaderProperty kInstanceBuffer("InstanceCBuffer");

// The indexer counts a slot's freeing as well as its use.
LabelHandle ToHandle(Entities::Entity entity) {
  // A slot in use has an odd version, so 1, 3 and 5 become 1, 2 and 3 for the caller.
  return {entity.index, (entity.version + 1) / 2};
}

Entities::Entity ToEntity(LabelHandle handle) {
  // Undoes ToHandle: 2 becomes 3 again, and the 0 of a default handle becomes -1. The unsigned
  // arithmetic wraps for huge numbers, where signed overflow would be undefined.
  return {handle.x, static_cast<int32_t>(2 * static_cast<uint32_t>(handle.y) - 1)};
}

scenix::DrawLook ReadLabel(const scenix::Draw& draw, const scenix::Matrix4&, int number) {
  const auto buffer = draw.material ? draw.material->GetBuffer(kInstanceBuffer) : nullptr;
  Batch::InstanceGPU label{};
  // A number past the end of the buffer leaves the record zero, which gives a quad without size.
  if (buffer && buffer->size() >= (number + 1) * sizeof(label)) {
    std::memcpy(&label, buffer->data() + number * sizeof(label), sizeof(label));
  }
  const auto& [place, part, color, extra] = label;
  const Vector2 size(place.z, place.w);
  const auto turn = scenix::AngleAxis(glm::degrees(extra.z), {0, 0, 1});
  const auto around = scenix::Compose({Vector2(place), extra.w}, turn, Vector3(1));
  // Shifts the quad so that its pivot lies at the origin, about which `around` then turns it. A
  // size of 2 by 1 with the pivot in the middle spans -1 to 1 and -0.5 to 0.5.
  const auto square = scenix::Compose({-Vector2(extra) * size, 0}, scenix::kNoRotation, {size, 1});
  return {around * square, color, {part.x, part.y, part.z, part.w}};
}

}  // namespace

void Batch::Labels::RemoveAtSwapBack(int index) {
  // The records must make the same move as the chunk's own data, or `arrayIndex` would lead a
  // handle to another label's record.
  MoveLastTo(index, records);
  Chunk::RemoveAtSwapBack(index);
}

void Batch::Labels::SetCapacity(int newCapacity) {
  ResizeArrays(newCapacity, records);
  Chunk::SetCapacity(newCapacity);
}

void Batch::OnEnable() {
  if (!shader) shader = scenix::Shader::Find("VT/VTAtlas-InstancedUnlit");
  if (!material && shader) {
    // Remembered apart from `material`, since OnDestroy may destroy only the one made here and not
    // one that was assigned.
    material = madeMaterial_ = scenix::Create<scenix::Material>(shader);
    material->SetName("VT_Instanced_Text_Mat");
    material->instancing = true;
  }
  if (atlasTexture) SetAtlasTexture(atlasTexture);
  if (!quad_) quad_ = BuildUnitQuad();
  buffer_ = std::make_shared<scenix::Bytes>();
  CreateOrResizeBuffers(initialCapacity);
}

Ref<scenix::Mesh> Batch::BuildUnitQuad() {
  auto* mesh = scenix::Create<scenix::Mesh>();
  mesh->SetName("VT_UnitQuad");
  // Corners run from 0 to 1, so they equal the texture coordinates, and ReadLabel can scale by the
  // size and subtract the pivot as a fraction.
  mesh->vertices = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}};
  mesh->uv = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
  mesh->triangles = {0, 1, 2, 0, 2, 3};
  mesh->RecalculateBounds();
  return mesh;
}

void Batch::CreateOrResizeBuffers(int capacityInstances) {
  // Only reserves; the buffer's size stays the number of bytes last uploaded, which LateUpdate
  // compares.
  if (buffer_)
    buffer_->reserve(sizeof(InstanceGPU) * std::max(std::min(capacityInstances, maxCapacity), 1));
}

void Batch::UploadInstances(int count) {
  if (!buffer_) return;
  const auto* bytes = reinterpret_cast<const uint8_t*>(labels_.records.data());
  buffer_->assign(bytes, bytes + std::min(count, labels_.count) * sizeof(InstanceGPU));
}

void Batch::OnDisable() {
  buffer_ = nullptr;
  labels_ = {};
  indexer_.Clear();
}

void Batch::OnDestroy() {
  Destroy(quad_);
  Destroy(madeMaterial_);
}

void Batch::LateUpdate() {
  if (labels_.count == 0 || !material) return;
  const int count = std::min(labels_.count, std::max(maxCapacity, 1));
  // The flag is set only on an overflow and isn't reset on disabling, so the warning comes once
  // for each component.
  if (count < labels_.count && !std::exchange(hasToldOfOverflow_, true)) {
    scenix::Log::Warning("VTTextBatchRenderer: only {0} of {1} labels are drawn", count,
                         labels_.count);
  }
  // The comparison of sizes catches a changed `maxCapacity`, which marks nothing dirty: with 300
  // labels, going from 256 to 300 makes 19200 bytes out of 16384.
  if (std::exchange(isDirty_, false) || buffer_->size() != count * sizeof(InstanceGPU)) {
    // Doubling spares a growth at each new label. The limit to `maxCapacity` inside still leaves
    // room for `count`, which is held to the same limit.
    if (buffer_->capacity() < count * sizeof(InstanceGPU)) CreateOrResizeBuffers(2 * count);
    UploadInstances(count);
  }
  material->SetBuffer(kInstanceBuffer, buffer_);
  if (atlasTexture) material->SetTexture(kAtlasTexture, atlasTexture);
  scenix::Drawing::Submit(
      {.mesh = quad_, .material = material, .instances = count, .readInstance = &ReadLabel});
}

LabelHandle Batch::AddInstance(const Vector4& atlasRect01, const Vector2& pixelSize,
                               const Vector3& worldPosPivot, const scenix::Color& color,
                               float rotationRad, const std::optional<Vector2>& pivot01,
                               float orderZ) {
  if (!buffer_) throw scenix::Error("no label can be added to a disabled VTTextBatchRenderer");
  // Only x and y of the position are used; depth comes from `orderZ`. The new handle is valid, so
  // Change can't give null here.
  const LabelHandle handle = ToHandle(labels_.Add(indexer_, 0, 0));
  *Change(handle) = {{Vector2(worldPosPivot), pixelSize / pixelsPerUnit},
                     atlasRect01,
                     color,
                     {pivot01.value_or(Vector2(0.5f)), rotationRad, orderZ}};
  return handle;
}

bool Batch::RemoveInstance(LabelHandle handle) {
  // Change also marks the buffer stale, as the last record moves into the gap. It has to come
  // before Remove, after which the handle is no longer valid.
  if (Change(handle) == nullptr) return false;
  labels_.Remove(indexer_, ToEntity(handle));
  return true;
}

bool Batch::UpdateTransform(LabelHandle handle, const Vector3& worldPosPivot,
                            const Vector2& pixelSize, float rotationRad, float orderZ) {
  InstanceGPU* label = Change(handle);
  if (label == nullptr) return false;
  label->posSize = {Vector2(worldPosPivot), pixelSize / pixelsPerUnit};
  // The pivot stays as AddInstance set it.
  label->extra = {Vector2(label->extra), rotationRad, orderZ};
  return true;
}

bool Batch::UpdateColor(LabelHandle handle, const scenix::Color& color) {
  InstanceGPU* label = Change(handle);
  if (label != nullptr) label->color = color;
  return label != nullptr;
}

bool Batch::UpdateUV(LabelHandle handle, const Vector4& atlasRect01, const Vector2& pixelSize) {
  InstanceGPU* label = Change(handle);
  if (label == nullptr) return false;
  label->posSize = {Vector2(label->posSize), pixelSize / pixelsPerUnit};
  label->atlasRect = atlasRect01;
  return true;
}

bool Batch::IsValid(LabelHandle handle) {
  return indexer_.IsValid(ToEntity(handle));
}

int Batch::GetAliveCount() {
  return labels_.count;
}

// The record of a valid handle; the buffer is written again then.
Batch::InstanceGPU* Batch::Change(LabelHandle handle) {
  // The pointer holds only until the next label is added or removed, since records may move then.
  if (!IsValid(handle)) return nullptr;
  isDirty_ = true;
  return &labels_.records[indexer_.GetItem(ToEntity(handle)).arrayIndex];
}

void Batch::SetAtlasTexture(Ref<scenix::Texture> tex) {
  atlasTexture = tex;
  // Without a material the texture is kept in the field, and LateUpdate binds it once there is
  // one.
  if (material) material->SetTexture(kAtlasTexture, tex);
}

namespace {

const auto kHandle =
    scenix::Register<LabelHandle>().Field<&LabelHandle::x>().Field<&LabelHandle::y>();

const auto kBatch = scenix::Register<Batch, scenix::Component>()
                        .Field<&Batch::shader>()
                        .Field<&Batch::material>()
                        .Field<&Batch::atlasTexture>()
                        .Field<&Batch::initialCapacity>()
                        .Field<&Batch::maxCapacity>()
                        .Field<&Batch::pixelsPerUnit>()
                        .Property<&Batch::GetAliveCount>("AliveCount")
                        .Method<&Batch::AddInstance>(0, scenix::Value(), 0)
                        .Method<&Batch::RemoveInstance>()
                        .Method<&Batch::UpdateTransform>()
                        .Method<&Batch::UpdateColor>()
                        .Method<&Batch::UpdateUV>()
                        .Method<&Batch::IsValid>()
                        .Method<&Batch::SetAtlasTexture>();

}  // namespace

// A static member, because its initialiser may name the private methods, which `kBatch` above
// can't.
const bool VTTextBatchRenderer::kSteps = scenix::Extend<VTTextBatchRenderer>()
                                             .Step<&VTTextBatchRenderer::BuildUnitQuad>()
                                             .Step<&VTTextBatchRenderer::CreateOrResizeBuffers>()
                                             .Step<&VTTextBatchRenderer::UploadInstances>();

}  // namespace Vendar
