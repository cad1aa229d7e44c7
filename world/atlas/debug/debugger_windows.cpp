// What the atlas's debugger shows.
#include <algorithm>

#include "engine/base/format.h"
#include "engine/base/text.h"
#include "engine/device/input.h"
#include "engine/device/screen.h"
#include "engine/draw/camera.h"
#include "engine/math/scalar.h"
#include "engine/scene/scene_object.h"
#include "world/atlas/atlas_manager.h"
#include "world/atlas/debug/atlas_debugger.h"
#include "world/atlas/sprite_item.h"

namespace Vendar::DynamicAtlas {

using scenix::Format;
using scenix::ImmediateWindow;
using scenix::Rect;
using scenix::Vector2;
using Debugger = DynamicAtlasDebugger;

namespace {

constexpr float kScreenShare = 0.95f;    // that a fitted window takes at most
constexpr float kTallestPreview = 2.1f;  // of its width
constexpr float kPreviewGap = 20;
constexpr Vector2 kSmallestNamed{50, 20};  // an entry needs more pixels than these for its name
constexpr scenix::Color kBackground{0.1f, 0.1f, 0.1f, 1};
// The order is what previewSource_ counts by: 0 for the mirror, 1 for the render target.
const std::string kSources[] = {"Tex2D", "RT"};

const char* ModeOf(const PageDebugInfo& page) {
  return page.useBlitMode ? "[Blit]" : "[CopyTex]";
}

// Needs a living manager, which Draw makes sure of before anything is drawn.
std::optional<std::string> NameOf(const EntryDebugInfo& entry) {
  return DynamicAtlasManager::Instance->GetAssetNameById(entry.assetId);
}

void DrawDetails(ImmediateWindow& window, const PageDebugInfo& page) {
  window.Label("<b>Atlas Info</b>");
  window.Label(page.useBlitMode ? "Mode: <color=cyan>Blit Mode</color>"
                                : "Mode: <color=green>CopyTexture Mode</color>");
  window.Label(Format("Size: {0} x {1}", page.width, page.height));
  window.Label("Format: " + page.format);
  window.Label(Format("Block Size: {0}", page.blockSize));
  window.Label(Format("Usage: {0:P2}", page.utilization));
  window.Label(Format("Free Space: {0} px", page.freeArea));
  window.Label(Format("Entry Count: {0}", page.entryCount));
  window.Label(Format("Pinned: {0}", page.pinnedCount));
  if (!page.useBlitMode) return;
  window.Label("<b>Blit Mode Details:</b>");
  window.Label(Format("  Render Texture: {0}", page.atlasRT ? "Created" : "None"));
  window.Label(Format("  Mirror: {0}", page.atlas ? "Synced" : "None"));
  if (page.atlasRT)
    window.Label(
        Format("  RT Format: {0}", scenix::Formats::GetName(page.atlasRT->graphicsFormat)));
}

void DrawEntries(ImmediateWindow& window, const PageDebugInfo& page) {
  // The total counts evicted slots, while the loop leaves them out: with three slots and one
  // evicted it says 3 and lists two.
  window.Label(Format("<b>Sprite Entry List</b> ({0} total)", page.entryCount));
  for (size_t slot = 0; slot < page.entries.size(); ++slot) {
    const EntryDebugInfo& entry = page.entries[slot];
    if (entry.assetId == 0) continue;
    const NativeIntRect &inner = entry.rect, &outer = entry.outer;
    // The slot is shown rather than a running number, so gaps reveal evictions. An entry without a
    // known name is told by its asset id.
    window.Label(
        Format("[{0}] {1}", slot, NameOf(entry).value_or(Format("Asset ID: {0}", entry.assetId))));
    window.Label(Format("    Inner: ({0}, {1}) {2}x{3}", inner.x, inner.y, inner.w, inner.h));
    window.Label(Format("    Outer: ({0}, {1}) {2}x{3}", outer.x, outer.y, outer.w, outer.h));
    window.Label(Format("    Pin: {0} | Last Frame: {1}", entry.pin, entry.lastUseFrame));
    window.Label(Format("    PPU: {0:F2} | Pivot: ({1:F2}, {2:F2})", entry.ppu, entry.pivotN.x,
                        entry.pivotN.y));
  }
}

std::string ShortAssetName(const std::string& path) {
  constexpr size_t kLongest = 25, kKept = 22;
  if (path.empty()) return "(null)";
  // Without a slash rfind gives npos, and adding 1 wraps it to 0, so the whole path is kept.
  const std::string name = path.substr(path.rfind('/') + 1);
  const size_t length = scenix::Utf16Length(name);
  // The end of a long name is kept: from 30 units the last 22 remain, and with the three dots that
  // makes 25. Counting UTF-16 units keeps the limit independent of the UTF-8 byte length.
  return length > kLongest ? "..." + scenix::Utf16Substring(name, length - kKept) : name;
}

std::string ShortSpriteName(const std::string& name) {
  constexpr size_t kLongest = 20, kKept = 17;
  if (name.empty()) return "(atlas)";
  // Here the beginning is kept, 17 units and three dots, so the result has at most 20.
  return scenix::Utf16Length(name) > kLongest ? scenix::Utf16Substring(name, 0, kKept) + "..."
                                              : name;
}

// The item must have a renderer; DrawItemLabels skips those without one before it calls this.
std::string Describe(const DynamicAtlasSpriteItem& item) {
  std::string id = Format("ID:{0}", item.AssetId());
  // An id of 0 is followed by whether the item has a name, which tells an unset item from one with
  // a name but no id.
  if (item.AssetId() == 0) id += item.GetAssetName().empty() ? "(no name)" : "(has name)";
  const std::string asset = ShortAssetName(item.GetAssetName());
  const auto sprite = item.SpriteRenderer()->sprite;
  if (!sprite) return Format("{0}\nAsset:{1}\nSprite:(null)", id, asset);
  const Rect& rect = sprite->rect;
  return Format("{0}\nAsset:{1}\nSprite:{2}\nRect:({3:F0},{4:F0}) {5:F0}x{6:F0}", id, asset,
                ShortSpriteName(sprite->GetName()), rect.x, rect.y, rect.width, rect.height);
}

}  // namespace

void Debugger::Draw() {
  if (!isShown_ || !DynamicAtlasManager::Instance) return;
  // One snapshot serves the main window and the preview, so both show the same state within a
  // frame.
  const std::vector<PageDebugInfo> pages = GetPages();
  // Pages can vanish between frames. A choice of 3 among two pages becomes 1; without pages the
  // inner minimum is -1 and the outer maximum makes it 0.
  page_ = std::max(0, std::min(page_, static_cast<int>(pages.size()) - 1));
  // Sizes must be set before the windows are drawn, as each window takes its place from the state
  // filled here.
  FitWindows();
  DrawMain(pages);
  // The preview follows the main window, so a page chosen or a preview opened there shows in the
  // same frame.
  if (isPreviewShown_ && !pages.empty()) DrawPreview(pages[page_]);
  if (formats_.isShown) formats_.Draw({fontSize, buttonHeight});
  if (showSpriteRectInfo) DrawItemLabels();
}

void Debugger::FitWindows() {
  // On a screen of 1080x2340 the limit is 1026x2223, so the default 980x2200 stays; a screen 720
  // wide narrows it to 684.
  const Vector2 size =
      autoFitScreen ? glm::min(windowSize, scenix::Screen::GetSize() * kScreenShare) : windowSize;
  // The main window is placed anew from windowPosition in each frame, so a change of that field
  // moves it.
  main_.place = Rect::Between(windowPosition, windowPosition + size);
  // The other two windows get a size but no position here, since they keep where they were
  // dragged.
  preview_.place.width = formats_.state.place.width = size.x;
  // A fitted preview 980 wide is at most 2058 high, even where the main window has 2200.
  preview_.place.height = autoFitScreen ? std::min(size.y, size.x * kTallestPreview) : size.y;
  formats_.state.place.height = size.y;
}

void Debugger::DrawMain(const std::vector<PageDebugInfo>& pages) {
  Window window("Dynamic Atlas Debugger", main_, {fontSize, buttonHeight});
  // A drag changes the state's place while the window is made. It has to be stored here, or
  // FitWindows would put the window back in the next frame.
  windowPosition = main_.place.Min();
  window.Label("Tap corner 3 times to close");
  if (window.Button(formats_.isShown ? "Hide Formats" : "Show Formats")) {
    formats_.isShown = !formats_.isShown;
    // The formats window starts on top of the main one, and can be dragged away from there.
    formats_.state.place = main_.place;
  }
  // Without this return the lines below would index an empty list.
  if (pages.empty()) return window.Label("No atlas pages");

  window.Label("Atlas Page:");
  std::vector<std::string> names;
  for (const PageDebugInfo& page : pages)
    names.push_back(Format("{0} Block {1} ({2})", ModeOf(page), page.blockSize, page.format));
  // The choice writes page_, so the controls, details and entries below already belong to the new
  // page.
  window.Choice(names, page_);
  DrawControls(window, pages[page_]);
  DrawDetails(window, pages[page_]);
  DrawEntries(window, pages[page_]);
}

void Debugger::DrawControls(Window& window, const PageDebugInfo& page) {
  window.Label("<b>Preview Control</b>");
  if (window.Button(isPreviewShown_ ? "Close Preview" : "Open Preview")) {
    isPreviewShown_ = !isPreviewShown_;
    // The preview opens over the right half of the main window. With that at x 50 and 980 wide,
    // its centre is 540 and the preview begins at 560.
    preview_.place.x = main_.place.Center().x + kPreviewGap;
    preview_.place.y = main_.place.y;
  }
  window.Toggle("Show Sprite Bounds", showSpriteRects);
  // The switch is offered just while the manager's debug info is enabled.
  if (DynamicAtlasManager::Instance->IsDebugInfoEnabled())
    window.Toggle("Show Asset Names", showAssetNames);
  window.Label("<b>Scene Sprite Info</b>");
  window.Toggle("Show Rect Info at Items,  it will seriously affect performance",
                showSpriteRectInfo);
  if (showSpriteRectInfo) window.Slider("Font Size:", labelFontSize, 10, 30);
  if (page.useBlitMode) {
    window.Label("Preview Source:");
    // The preview window has the same choice on the same field, so the two stay in step.
    window.Choice(kSources, previewSource_);
  }
  // The limits are those of Zoom, so the slider, the wheel and a pinch cover one range.
  window.Slider(Format("Scale: {0:F2}x", previewScale), previewScale, kSmallestScale,
                kLargestScale);
}

void Debugger::DrawPreview(const PageDebugInfo& page) {
  Window window("Atlas Preview", preview_, {fontSize, buttonHeight});
  // The wheel zooms just over the preview, so that scrolling elsewhere leaves the scale alone. The
  // minus sign makes a positive delta shrink the picture.
  if (window.IsUnderPointer()) Zoom(-scenix::Input::GetWheelDelta().y * scrollZoomSpeed);
  // The source chosen on a blit page persists when another page is selected; testing the mode
  // keeps a page that copies on its own texture.
  const bool showsTarget = page.useBlitMode && previewSource_ == 1;
  window.Label(Format("{0} Block {1} | {2}x{3} | Usage: {4:P1} {5}", ModeOf(page), page.blockSize,
                      page.width, page.height, page.utilization, showsTarget ? "(RT)" : "(Tex2D)"));
  if (page.useBlitMode) window.Choice(kSources, previewSource_);
  const scenix::Ref<scenix::Texture> texture = showsTarget ? page.atlasRT : page.atlas;
  if (!texture) return window.Label("No atlas data");

  // Reserving the scaled size makes room in the window's layout, and the returned place anchors
  // the picture and its outlines.
  const Rect picture = window.Reserve(Vector2(page.width, page.height) * previewScale);
  // The dark ground goes first so that transparent parts of the atlas show against it.
  window.Shape({picture, kBackground});
  window.Shape({picture, scenix::kWhite, 0, texture});
  DrawOutlines(window, page, picture);
}

void Debugger::DrawOutlines(const Window& window, const PageDebugInfo& page,
                            const Rect& picture) const {
  const auto onScreen = [&](const NativeIntRect& r) {
    // Page rows count upward and the screen's downward, so the upper edge comes from yMax. In a
    // page 64 high at scale 2, an entry at (0, 16) of 8x8 has yMax 24 and starts (64 - 24) * 2 =
    // 80 below the picture's top.
    const Vector2 corner = picture.Min() + Vector2(r.x, page.height - r.yMax()) * previewScale;
    return Rect::Between(corner, corner + Vector2(r.w, r.h) * previewScale);
  };
  for (const EntryDebugInfo& entry : page.entries) {
    // An evicted entry keeps its old rectangle, whose place may by now belong to another.
    if (entry.assetId == 0) continue;
    const Rect inner = onScreen(entry.rect);
    if (showSpriteRects) {
      window.Shape({onScreen(entry.outer), entry.pin > 0 ? pinnedRectColor : outerRectColor, 1});
      // The inner outline comes second, so it isn't hidden where a sprite fills its whole texture
      // and both coincide.
      window.Shape({inner, rectColor, 2});
    }
    // The room is measured after scaling: a 64x16 sprite is 128x32 at scale 2 and gets its name,
    // but at 0.3 it is about 19x5 and doesn't. Names don't depend on the outlines being shown.
    const bool hasRoom = inner.width > kSmallestNamed.x && inner.height > kSmallestNamed.y;
    if (const auto name = NameOf(entry); name && showAssetNames && hasRoom)
      window.LabelAt(inner, *name);
  }
}

void Debugger::DrawItemLabels() const {
  // With a font size of 30 the label takes 450x210.
  constexpr Vector2 kLabelSize{15, 7};  // in sizes of the font
  const auto camera = scenix::Camera::GetMain();
  if (!camera) return;
  const Rect screen = Rect::Between({0, 0}, scenix::Screen::GetSize());
  for (const auto& item : scenix::SceneObject::FindComponents<DynamicAtlasSpriteItem>()) {
    const scenix::Vector3 point = camera->WorldToScreen(item->GetTransform()->GetPosition());
    // A point behind the camera can still project into the screen's area, so its depth is tested
    // too. Testing the renderer here is also what lets Describe use it unchecked.
    if (!item->SpriteRenderer() || point.z <= 0 || !screen.Contains(point)) continue;
    // The camera's y runs from the bottom, the label's from the top.
    const Vector2 corner(point.x, screen.height - point.y);
    scenix::Immediate::Label(
        Rect::Between(corner, corner + kLabelSize * labelFontSize),
        Format("Active: {0}\n{1}", item->IsActiveAndEnabled(), Describe(*item)),
        {scenix::RoundToInt(labelFontSize),
         item->IsUsingAtlas() ? atlasLabelColor : nonAtlasLabelColor});
  }
}

}  // namespace Vendar::DynamicAtlas
