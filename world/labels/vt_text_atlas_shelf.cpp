#include "world/labels/vt_text_atlas_shelf.h"

#include <algorithm>
#include <utility>

#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/math/rotation.h"
#include "engine/math/scalar.h"
#include "engine/object/register.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"

namespace Vendar {

using scenix::Log;
using scenix::Ref;
using scenix::RenderTarget;
using scenix::Vector2;

namespace {

constexpr int kEvictedWhenFull = 8;
constexpr float kSmallestSide = 2;
constexpr scenix::Vector3 kBakeCameraPosition(0, 0, -10);

Ref<VTTextAtlasShelf> instance;

std::string IdentityOf(const std::string& text, const TextBakeParamsNative& style) {
  return style.Signature() + "|" + text;
}

int64_t KeyOf(const std::string& identity) {
  return static_cast<int64_t>(std::hash<std::string>()(identity) | 1);
}

void StandAt(const scenix::Component& component, const scenix::Vector3& position) {
  component.GetTransform()->SetPosition(position);
  component.GetTransform()->SetRotation(scenix::kNoRotation);
  component.GetTransform()->SetLocalScale(scenix::Vector3(1));
}

}  // namespace

Ref<VTTextAtlasShelf> VTTextAtlasShelf::GetInstance() {
  return instance;
}

int64_t VTTextAtlasShelf::MakeKey(const std::string& text, const TextBakeParamsNative& p, int) {
  return KeyOf(IdentityOf(text, p));
}

void VTTextAtlasShelf::Awake() {
  if (autoRun) Initialize();
}

void VTTextAtlasShelf::Initialize() {
  if (instance.Get() == this) return;
  if (instance) return Destroy(GetSceneObject());
  atlas_ = scenix::Create<RenderTarget>(atlasSize, atlasSize);
  atlas_->SetName("VT_Atlas_Shelf");
  atlas_->renderFormat = scenix::RenderFormat::SingleChannel;
  atlas_->filter = atlasFilter;
  shelves_ = NativeShelfPack(atlasSize, atlasSize);
  instance = this;
  EnsureBakePipeline();
}

void VTTextAtlasShelf::EnsureBakePipeline() {
  int layer = scenix::Layers::Find("TextVT");
  if (layer < 0) {
    Log::Warning("请创建 Layer: TextVT");
    layer = 0;
  }
  const auto makeObject = [&](std::string_view name) {
    const auto object = scenix::SceneObject::Create(name);
    object->KeepAcrossScenes();  // they end with the atlas
    object->SetLayer(layer);
    return object;
  };
  if (!bakeCam) {
    bakeCam = makeObject("VT_BakeCam")->AddComponent<scenix::Camera>();
    bakeCam->SetEnabled(false);
    bakeCam->orthographic = true;
    bakeCam->clear = scenix::CameraClear::Color;
    bakeCam->backgroundColor = scenix::kClear;
    bakeCam->cullingMask = scenix::Layers::Bit(layer);
  }
  if (!bakeText) bakeText = makeObject("VT_TextMesh")->AddComponent<scenix::TextMesh>();
  bakeText->SetEnabled(false);  // but for the moment of baking, or other cameras would see it
}

void VTTextAtlasShelf::OnDestroy() {
  Destroy(atlas_);
  if (bakeCam) DestroyImmediate(bakeCam->GetSceneObject());
  if (bakeText) DestroyImmediate(bakeText->GetSceneObject());
}

Ref<RenderTarget> VTTextAtlasShelf::GetAtlasRT() {
  return atlas_;
}

SpriteUVNative VTTextAtlasShelf::GetOrBake(const std::string& text, const TextBakeParamsNative& p) {
  const std::optional<Held> held = Acquire(text, p);
  return held ? held->uv : SpriteUVNative();
}

std::optional<VTTextAtlasShelf::Held> VTTextAtlasShelf::Acquire(const std::string& text,
                                                                const TextBakeParamsNative& p) {
  if (!atlas_) throw scenix::Error("the atlas of texts is not initialised");
  std::string identity = IdentityOf(text, p);
  Held held{KeyOf(identity), {}};
  if (const auto known = entries_.find(held.key); known != entries_.end()) {
    if (known->second.identity == identity && TryGetUV(held.key, held.uv)) return held;
    Log::Error("VT Shelf: \"{0}\" has the key of another text", text);
    return std::nullopt;
  }

  held.uv = MeasureSize(text, p);
  const Vector2 margin(std::max(padding, 0));
  const Vector2 size = held.uv.pixelSize + 2.f * margin;
  const std::optional<NativeShelfPack::Placed> room = FindRoom(size);
  if (!room) {
    Log::Error("VT Shelf: atlas 满，回收后仍失败。");
    return std::nullopt;
  }
  const NativeIntRect& rect = room->rect;
  Bake({rect.x, rect.y, rect.w, static_cast<int>(size.y)},
       held.uv.pixelSize.y / held.uv.worldSize.y);
  held.uv.atlasRect01 = scenix::Vector4(Vector2(rect.x, rect.y) + margin, held.uv.pixelSize) /
                        static_cast<float>(atlas_->GetWidth());
  bookedArea_ += int64_t{rect.w} * rect.h;
  entries_[held.key] = {std::move(identity), held.uv, *room, 1,
                        held_.insert(held_.end(), held.key)};
  return held;
}

// Leaves the text set up for baking. Gives its sizes.
SpriteUVNative VTTextAtlasShelf::MeasureSize(const std::string& text,
                                             const TextBakeParamsNative& p) {
  p.ApplyToTextMesh(bakeText);
  bakeText->text = text;
  StandAt(*bakeText, scenix::Vector3(0));
  const auto height = static_cast<float>(std::max(p.pixelHeight, 1));
  Vector2 world = bakeText->GetBounds().Size();
  Vector2 pixels(std::ceil(world.x * (height / world.y)), height);
  if (!(world.y > 0)) {  // there is nothing to measure
    const auto length = static_cast<float>(scenix::Utf16Length(text));
    world = Vector2(length * 0.6f, 1) * (bakeText->characterSize * height * 0.01f);
    pixels.x = std::floor(length * height / 2);
  }
  return {.pixelSize = glm::max(pixels, kSmallestSide), .worldSize = world};
}

std::optional<NativeShelfPack::Placed> VTTextAtlasShelf::FindRoom(const Vector2& size) {
  const double area = static_cast<double>(atlas_->GetWidth()) * atlas_->GetHeight();
  if (1 - static_cast<double>(bookedArea_) / area <= freeWatermark) EvictSome(1);
  const auto place = [&] {
    return shelves_.TryAlloc(scenix::CeilToInt(size.x), scenix::CeilToInt(size.y), shelfHeightStep);
  };
  if (const auto room = place()) return room;
  EvictSome(kEvictedWhenFull);
  return place();
}

// The camera sees exactly `place`, with the text in its middle.
void VTTextAtlasShelf::Bake(const NativeIntRect& place, float pixelsPerUnit) {
  const auto picture =
      RenderTarget::GetTemporary(place.w, place.h, 0, scenix::RenderFormat::SingleChannel);
  picture->filter = atlasFilter;
  StandAt(*bakeCam, kBakeCameraPosition);
  bakeCam->orthographicSize = static_cast<float>(place.h) / pixelsPerUnit / 2;
  bakeCam->target = picture;
  bakeText->SetEnabled(true);
  bakeCam->Render();
  bakeText->SetEnabled(false);
  bakeCam->target = nullptr;

  const Ref<RenderTarget> active = RenderTarget::GetActive();
  RenderTarget::SetActive(picture);
  atlas_->ReadPixels(0, 0, place.w, place.h, place.x, place.y);
  RenderTarget::SetActive(active);
  RenderTarget::ReleaseTemporary(picture);
}

void VTTextAtlasShelf::EvictSome(int maxCount) {
  for (; maxCount > 0 && !unheld_.empty(); --maxCount) {
    const auto [shelf, rect] = entries_.extract(unheld_.front()).mapped().room;
    unheld_.pop_front();
    bookedArea_ -= int64_t{rect.w} * rect.h;
    shelves_.Free(shelf, rect.x, rect.w);
  }
  shelves_.ReclaimTopEmptyShelves();
}

bool VTTextAtlasShelf::TryGetUV(int64_t key, SpriteUVNative& uv) {
  const auto found = entries_.find(key);
  uv = found == entries_.end() ? SpriteUVNative() : found->second.uv;
  if (found == entries_.end()) return false;
  if (found->second.refCount++ == 0) held_.splice(held_.end(), unheld_, found->second.place);
  return true;
}

bool VTTextAtlasShelf::AddRef(int64_t key) {
  if (SpriteUVNative uv; TryGetUV(key, uv)) return true;
  Log::Warning("VTTextAtlasShelf.AddRef failed: Key {0} not found or entry is not alive.", key);
  return false;
}

void VTTextAtlasShelf::Release(int64_t key) {
  const auto found = entries_.find(key);
  if (found == entries_.end() || found->second.refCount == 0) return;
  if (--found->second.refCount == 0) unheld_.splice(unheld_.end(), held_, found->second.place);
}

namespace {

const auto kPlace = scenix::Register<SpriteUVNative>()
                        .Field<&SpriteUVNative::atlasRect01>()
                        .Field<&SpriteUVNative::pixelSize>()
                        .Field<&SpriteUVNative::worldSize>();

using Atlas = VTTextAtlasShelf;
const auto kAtlas = scenix::Register<Atlas, scenix::Component>()
                        .Property<&Atlas::GetInstance>("Instance")
                        .Field<&Atlas::atlasSize>()
                        .Field<&Atlas::padding>()
                        .Field<&Atlas::shelfHeightStep>()
                        .Field<&Atlas::atlasFilter>()
                        .Field<&Atlas::autoRun>()
                        .Field<&Atlas::spriteShader>()
                        .Field<&Atlas::bakeCam>()
                        .Field<&Atlas::bakeText>()
                        .Field<&Atlas::freeWatermark>()
                        .Method<&Atlas::Initialize>()
                        .Method<&Atlas::MakeKey>(0)
                        .Method<&Atlas::GetOrBake>()
                        .Method<&Atlas::TryGetUV>()
                        .Method<&Atlas::AddRef>()
                        .Method<&Atlas::Release>()
                        .Method<&Atlas::GetAtlasRT>();

}  // namespace

}  // namespace Vendar
