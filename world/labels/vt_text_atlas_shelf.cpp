/*
 * Bakes texts into one shared picture and counts who holds them. GetOrBake looks a text up by key;
 * if it is new, it measures it, finds room on the shelves, renders it with a camera of its own and
 * copies the result in. Each entry is on one of two lists, held_ or unheld_, according to its
 * count. A text that nobody holds stays in the picture for reuse until its room is needed.
 * Initialize must come before GetOrBake, and each successful GetOrBake, TryGetUV or AddRef needs a
 * Release.
 */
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

// The signature has a fixed number of bars, so a bar in the text can't make two pairs of style and
// text look alike.
std::string IdentityOf(const std::string& text, const TextBakeParamsNative& style) {
  return style.Signature() + "|" + text;
}

// Scripts have numbers of 53 bits.
int64_t KeyOf(const std::string& identity) {
  // The shift leaves 53 of 64 bits. Setting the lowest one keeps the key from being 0, which
  // stands for no text. Two texts can still share a key, so entries keep their identity as well.
  return static_cast<int64_t>(std::hash<std::string>()(identity) >> 11 | 1);
}

void StandAt(const scenix::Component& component, const scenix::Vector3& position) {
  component.GetTransform()->SetPosition(position);
  component.GetTransform()->SetRotation(scenix::kNoRotation);
  component.GetTransform()->SetLocalScale(scenix::Vector3(1));
}

}  // namespace

// Adds a hold in the atlas and returns the same key; each of the two copies then needs its own
// Release.
HeldText HeldText::AddRef() const {
  return atlas && atlas->AddRef(key) ? *this : HeldText();
}

// Clears itself first, so a second call does nothing. The hold goes back to the atlas it came
// from, even if another is the instance by now.
void HeldText::Release() {
  const HeldText held = std::exchange(*this, {});
  if (held.atlas) held.atlas->Release(held.key);
}

Ref<VTTextAtlasShelf> VTTextAtlasShelf::GetInstance() {
  return instance;
}

// The last argument has no part in the key, so callers that pass the shelf step and scripts that
// leave it out get the same number.
int64_t VTTextAtlasShelf::MakeKey(const std::string& text, const TextBakeParamsNative& p, int) {
  return KeyOf(IdentityOf(text, p));
}

void VTTextAtlasShelf::Awake() {
  if (autoRun) Initialize();
}

// The first atlas to get here becomes the instance. Calling it again on that one changes nothing,
// while any other destroys its whole scene object. The picture and the shelves get the same size,
// because places on the shelves are used as pixels of the picture.
void VTTextAtlasShelf::Initialize() {
  if (instance.Get() == this) return;
  if (instance) return Destroy(GetSceneObject());
  atlas_ = CreateAtlas(atlasSize, atlasFilter);
  shelves_ = NativeShelfPack(atlasSize, atlasSize);
  instance = this;
  EnsureBakePipeline();
}

Ref<RenderTarget> VTTextAtlasShelf::CreateAtlas(int size, scenix::TextureFilter filter) {
  auto* atlas = scenix::Create<RenderTarget>(size, size, scenix::TextureFormat::R8);
  atlas->SetName("VT_Atlas_Shelf");
  atlas->renderFormat = scenix::RenderFormat::SingleChannel;
  atlas->filter = filter;
  return atlas;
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
  // A camera that is already set is kept with its own settings. One made here stays disabled and
  // draws only when BakeToTempRT calls Render.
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

SpriteUVNative VTTextAtlasShelf::Acquire(const std::string& text, const TextBakeParamsNative& p,
                                         HeldText& held) {
  // Letting go first allows the old text's room to be used for the new one. If the text is the
  // same, its entry is still there and is simply held again.
  held.Release();
  const SpriteUVNative uv = GetOrBake(text, p);
  // A baked text is at least 2 pixels a side, so a size of 0 means failure, and then nothing is
  // held.
  if (uv.pixelSize != Vector2(0)) held = {this, MakeKey(text, p, shelfHeightStep)};
  return uv;
}

// Success leaves the caller with one more hold, whether the text was known or new. Failure gives
// an empty place and no hold.
SpriteUVNative VTTextAtlasShelf::GetOrBake(const std::string& text, const TextBakeParamsNative& p) {
  if (!atlas_) throw scenix::Error("the atlas of texts is not initialised");
  const int64_t key = MakeKey(text, p, shelfHeightStep);
  std::string identity = IdentityOf(text, p);
  SpriteUVNative uv;
  if (const auto known = entries_.find(key); known != entries_.end()) {
    // The identity is compared before TryGetUV, so a text that merely shares the key gains no
    // hold.
    if (known->second.identity == identity && TryGetUV(key, uv)) return uv;
    Log::Error("VT Shelf: \"{0}\" has the key of another text", text);
    return {};
  }

  glm::ivec2 pixels(0);
  MeasureSize(text, p, pixels.x, pixels.y, uv.worldSize);
  // For "abcd" at 20 pixels this is 40 x 20. A margin of 4 makes it 48 x 28, and a shelf step of 8
  // books 48 x 32.
  uv.pixelSize = glm::max(Vector2(pixels), kSmallestSide);
  const Vector2 margin(std::max(padding, 0));
  const Vector2 size = uv.pixelSize + 2.f * margin;
  const std::optional<NativeShelfPack::Placed> room = FindRoom(size);
  if (!room) {
    Log::Error("VT Shelf: atlas 满，回收后仍失败。");
    return {};
  }
  const NativeIntRect rect = room->rect;
  // The place leaves the margin out: a room at (0, 0) gives (4, 4, 40, 20) / 128. Dividing both
  // axes by the width relies on the atlas being square.
  uv.atlasRect01 = scenix::Vector4(Vector2(rect.x, rect.y) + margin, uv.pixelSize) /
                   static_cast<float>(atlas_->GetWidth());
  // Counts the shelf's full height, as EvictSome does when it takes the area off again.
  bookedArea_ += int64_t{rect.w} * rect.h;
  entries_[key] = {std::move(identity), uv, *room, 1, held_.insert(held_.end(), key)};

  // The picture has the text's padded height, not the shelf's. The text is centred in it, so in 32
  // rows instead of 28 it would sit at row 6, while its place says 4.
  const Ref<RenderTarget> picture = BakeToTempRT(text, p, rect.w, static_cast<int>(size.y));
  CopyIntoAtlas(picture, rect);
  RenderTarget::ReleaseTemporary(picture);
  return uv;
}

void VTTextAtlasShelf::MeasureSize(const std::string& text, const TextBakeParamsNative& p,
                                   int& width, int& height, Vector2& worldSize) {
  const SpriteUVNative sizes = SetUpText(text, p);
  width = scenix::TruncateToInt(sizes.pixelSize.x);
  height = scenix::TruncateToInt(sizes.pixelSize.y);
  worldSize = sizes.worldSize;
}

// Leaves the text set up for baking. Gives its sizes.
SpriteUVNative VTTextAtlasShelf::SetUpText(const std::string& text, const TextBakeParamsNative& p) {
  // The mesh is set back to the origin at scale 1 before it is measured, so that no earlier
  // transform enters the bounds.
  p.ApplyToTextMesh(bakeText);
  bakeText->text = text;
  StandAt(*bakeText, scenix::Vector3(0));
  const auto height = static_cast<float>(std::max(p.pixelHeight, 1));
  Vector2 world = bakeText->GetBounds().Size();
  // Scales the width by the pixels for each unit of height: a text 5.5 times as wide as high gets
  // 110 pixels at a height of 20.
  Vector2 pixels(std::ceil(world.x * (height / world.y)), height);
  // Written so that NaN lands here too. The quotient above is useless in that case, and the width
  // is estimated at half the height for each UTF-16 unit, which makes 40 for four at 20.
  if (!(world.y > 0)) {  // there is nothing to measure
    const auto length = static_cast<float>(scenix::Utf16Length(text));
    world = Vector2(length * 0.6f, 1) * (bakeText->characterSize * height * 0.01f);
    pixels.x = std::floor(length * height / 2);
  }
  return {.pixelSize = glm::max(pixels, kSmallestSide), .worldSize = world};
}

// Tries twice, with up to eight texts evicted in between. It still finds nothing when the texts
// that are held leave no run wide and high enough.
std::optional<NativeShelfPack::Placed> VTTextAtlasShelf::FindRoom(const Vector2& size) {
  MaybePreEvict();
  const auto place = [&] {
    return shelves_.TryAlloc(scenix::CeilToInt(size.x), scenix::CeilToInt(size.y), shelfHeightStep);
  };
  if (const auto room = place()) return room;
  EvictSome(kEvictedWhenFull);
  return place();
}

// The camera sees exactly the picture, with the text in its middle.
Ref<RenderTarget> VTTextAtlasShelf::BakeToTempRT(const std::string& text,
                                                 const TextBakeParamsNative& p, int W, int H) {
  const SpriteUVNative sizes = SetUpText(text, p);
  const float pixelsPerUnit = sizes.pixelSize.y / sizes.worldSize.y;
  const auto picture = RenderTarget::GetTemporary(W, H, 0, scenix::RenderFormat::SingleChannel);
  picture->filter = atlasFilter;
  StandAt(*bakeCam, kBakeCameraPosition);
  // This is half the height of the view in world units. If 20 pixels of text are 0.1 units high,
  // there are 200 pixels to a unit, and a picture of 28 rows needs 28 / 200 / 2 = 0.07.
  bakeCam->orthographicSize = static_cast<float>(H) / pixelsPerUnit / 2;
  bakeCam->target = picture;
  bakeText->SetEnabled(true);
  bakeCam->Render();
  bakeText->SetEnabled(false);
  // The caller gives the temporary picture back, so the camera must not keep it as its target.
  bakeCam->target = nullptr;
  return picture;
}

void VTTextAtlasShelf::CopyIntoAtlas(Ref<RenderTarget> src, const NativeIntRect& dst) {
  atlas_->CopyFrom(*src, dst.x, dst.y);
}

// Once the free share is down to freeWatermark, each new text costs the oldest unheld one. Four
// rooms of 118 x 32 in 128 x 128 leave about 0.078 free.
void VTTextAtlasShelf::MaybePreEvict() {
  const double area = static_cast<double>(atlas_->GetWidth()) * atlas_->GetHeight();
  if (1 - static_cast<double>(bookedArea_) / area <= freeWatermark) EvictSome(1);
}

void VTTextAtlasShelf::EvictSome(int maxCount) {
  for (; maxCount > 0 && !unheld_.empty(); --maxCount) {
    // Copies the room out, since the extracted entry ends with this statement. The front of
    // unheld_ is the text that was let go longest ago.
    const auto [shelf, rect] = entries_.extract(unheld_.front()).mapped().room;
    unheld_.pop_front();
    bookedArea_ -= int64_t{rect.w} * rect.h;
    shelves_.Free(shelf, rect.x, rect.w);
  }
  // Has to follow the frees: a shelf can be given back only when its last text is gone.
  shelves_.ReclaimTopEmptyShelves();
}

bool VTTextAtlasShelf::TryGetUV(int64_t key, SpriteUVNative& uv) {
  const auto found = entries_.find(key);
  uv = found == entries_.end() ? SpriteUVNative() : found->second.uv;
  if (found == entries_.end()) return false;
  // Splicing moves the list node itself, so the iterator in the entry stays valid in the other
  // list.
  if (found->second.refCount++ == 0) held_.splice(held_.end(), unheld_, found->second.place);
  return true;
}

bool VTTextAtlasShelf::AddRef(int64_t key) {
  if (SpriteUVNative uv; TryGetUV(key, uv)) return true;
  Log::Warning("VTTextAtlasShelf.AddRef failed: Key {0} not found or entry is not alive.", key);
  return false;
}

// Unknown keys and texts that nobody holds are ignored, so the count can't fall below 0. The last
// release puts the text at the end of the queue for eviction.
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

const auto kRect = scenix::Register<NativeIntRect>()
                       .Field<&NativeIntRect::x>()
                       .Field<&NativeIntRect::y>()
                       .Field<&NativeIntRect::w>()
                       .Field<&NativeIntRect::h>()
                       .Property<&NativeIntRect::xMax>()
                       .Property<&NativeIntRect::yMax>()
                       .Method<&NativeIntRect::Contains>()
                       .Equality();

using Atlas = VTTextAtlasShelf;
// Acquire isn't registered here, so scripts hold texts by bare keys and have to pair GetOrBake,
// TryGetUV and AddRef with Release themselves.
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

const bool VTTextAtlasShelf::kSteps = scenix::Extend<VTTextAtlasShelf>()
                                          .Step<&VTTextAtlasShelf::CreateAtlas>()
                                          .Step<&VTTextAtlasShelf::EnsureBakePipeline>()
                                          .Step<&VTTextAtlasShelf::MeasureSize>()
                                          .Step<&VTTextAtlasShelf::BakeToTempRT>()
                                          .Step<&VTTextAtlasShelf::CopyIntoAtlas>()
                                          .Step<&VTTextAtlasShelf::MaybePreEvict>()
                                          .Step<&VTTextAtlasShelf::EvictSome>();

}  // namespace Vendar
