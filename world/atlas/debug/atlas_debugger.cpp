/*
 * Turns touches or a key into opening, closing and zooming the atlas's debug windows, and copies
 * the manager's pages into plain records for those windows and the text report. Awake claims the
 * shared Instance, and either DisableDebugger or OnDestroy gives it up. While the component is
 * enabled its Draw is hooked into the immediate pass, and Update handles input apart from that.
 * Update first looks for a toggle, then for a pinch, which acts just on an open preview.
 */
#include "world/atlas/debug/atlas_debugger.h"

#include <algorithm>
#include <utility>

#include "engine/base/log.h"
#include "engine/device/input.h"
#include "engine/device/screen.h"
#include "engine/frame/time.h"
#include "engine/math/scalar.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "world/atlas/atlas_manager.h"

namespace Vendar::DynamicAtlas {

using scenix::Input;
using scenix::Log;
using scenix::Ref;
using scenix::Touch;
using scenix::Vector2;
using Debugger = DynamicAtlasDebugger;

namespace {

// The record is a copy with the textures as references. Entries are counted by slot, evicted ones
// included, whereas the pinned count comes from the page's flags: three slots with one evicted
// still report 3.
PageDebugInfo Describe(const AtlasPage& page) {
  PageDebugInfo info{
      .blockSize = page.blockPad,
      .format = std::string(page.useBlitMode ? "RGBA32 (Blit)"
                                             : scenix::Formats::GetName(page.graphicsFormat)),
      .atlas = page.atlasTex,
      .atlasRT = page.atlasRT,
      .useBlitMode = page.useBlitMode,
      .width = page.W(),
      .height = page.H(),
      .utilization = page.Utilization(),
      .freeArea = page.packer.FreeArea(),
      .entryCount = static_cast<int>(page.entries.size()),
      .pinnedCount = static_cast<int>(std::count(page.pinned.begin(), page.pinned.end(), true)),
      .entries = {}};
  // Evicted entries are copied as well, so that an index in this list remains the slot number.
  for (const AtlasEntry& entry : page.entries) {
    info.entries.push_back({entry.assetId, entry.rect, entry.outer, entry.pin, entry.lastUseFrame,
                            entry.pivotN, entry.ppu});
  }
  return info;
}

bool Begins(const Touch& touch) {
  return touch.phase == scenix::TouchPhase::Began;
}

bool IsInCorner(const Vector2& point, float size) {
  const Vector2 screen = scenix::Screen::GetSize();
  // Takes the distance to the nearer edge on each axis. On a screen 1080 wide with size 200, a tap
  // at (1070, 10) is 10 from both edges and counts; (500, 500) is 500 from the nearer side and
  // doesn't.
  const Vector2 fromEdges = glm::min(point, screen - point);
  return fromEdges.x < size && fromEdges.y < size;
}

}  // namespace

Ref<Debugger> Debugger::EnableDebugger() {
  if (Instance) {
    Log::Info("[Atlas Debugger] Debug mode already enabled");
  } else if (!DynamicAtlasManager::Instance) {
    Log::Warning("[Atlas Debugger] Cannot enable debug mode: DynamicAtlasManager not found");
  } else {
    // Instance is set by the new component's Awake, not here, and the return below relies on that.
    DynamicAtlasManager::Instance->GetSceneObject()->AddComponent<Debugger>();
    Log::Info("[Atlas Debugger] Debug mode enabled");
  }
  return Instance;
}

void Debugger::DisableDebugger() {
  if (!Instance) return Log::Info("[Atlas Debugger] Debug mode not enabled");
  // Instance is cleared before the destruction, so a later OnDestroy of the old component can't
  // clear a successor's.
  scenix::Destroy(std::exchange(Instance, nullptr));
  Log::Info("[Atlas Debugger] Debug mode disabled");
}

void Debugger::Awake() {
  if (Instance) return scenix::Destroy(this);
  Instance = this;
}

void Debugger::OnEnable() {
  // OnDisable must name the same method and object to take this handler out again.
  scenix::Immediate::Pass().Add(scenix::Bind<&Debugger::Draw>(Ref(this)));
}

void Debugger::OnDisable() {
  scenix::Immediate::Pass().Remove(scenix::Bind<&Debugger::Draw>(Ref(this)));
}

void Debugger::OnDestroy() {
  // A duplicate that destroyed itself in Awake also ends here and must leave the first one's
  // Instance alone.
  if (Instance.Get() == this) Instance = nullptr;
}

void Debugger::ToggleDebugWindow() {
  // The preview's own flag isn't touched, so a preview that was open comes back with the main
  // window.
  isShown_ = !isShown_;
  if (isShown_) Log::Info("[Atlas Debugger] Debug window opened");
}

std::vector<PageDebugInfo> Debugger::GetPages() {
  std::vector<PageDebugInfo> pages;
  if (!DynamicAtlasManager::Instance) return pages;
  for (const auto& page : DynamicAtlasManager::Instance->GetPages()) {
    // Empty places are skipped, so an index into the result need not match the manager's.
    if (page) pages.push_back(Describe(*page));
  }
  return pages;
}

std::string Debugger::GetDebugText() const {
  std::string text = "=== Dynamic Atlas Debug Info ===\n";
  for (const PageDebugInfo& page : GetPages()) {
    text += scenix::Format(
        "\nAtlas Block {0} ({1}):\n  Size: {2}x{3}\n  Usage: {4:P2}\n  Entry Count: {5}\n  Pinned: "
        "{6}\n",
        page.blockSize, page.format, page.width, page.height, page.utilization, page.entryCount,
        page.pinnedCount);
  }
  return text;
}

void Debugger::Update() {
  const std::vector<Touch>& touches = Input::GetTouches();
  // The keyboard setting replaces the touch gestures for toggling; pinching works with either.
  if (useKeyboardToggle) {
    if (Input::WasKeyPressed(toggleKey)) ToggleDebugWindow();
  } else if (useTouchGesture) {
    // The fingers must all begin in the same frame. The check for emptiness matters when
    // multiTouchFingers is 0: all_of holds for an empty list, and the window would toggle in each
    // frame without touches.
    if (!touches.empty() && std::ssize(touches) == multiTouchFingers &&
        std::ranges::all_of(touches, Begins))
      ToggleDebugWindow();
    else
      CountTaps();
  }
  Pinch();
}

void Debugger::CountTaps() {
  const double now = scenix::Time::UnscaledNow();
  // The time runs from the last counted tap, not from the first: with a window of 1 second, taps
  // at 0, 0.9 and 1.8 make three.
  if (now - lastTapTime_ > tapTimeWindow) taps_ = 0;
  const std::vector<Touch>& touches = Input::GetTouches();
  // A touch elsewhere, or several at once, is passed over without resetting the count.
  if (touches.size() != 1 || !Begins(touches[0]) || !IsInCorner(touches[0].position, cornerSize))
    return;
  // A tap far from the last one starts a new series and becomes its first. With a corner size of
  // 200 the limit is 100, so changing corners loses the taps made before.
  if (glm::distance(touches[0].position, lastTapPosition_) >= cornerSize / 2) taps_ = 0;
  lastTapTime_ = now;
  lastTapPosition_ = touches[0].position;
  if (++taps_ < tapCount) return;
  // Without this reset the very next quick tap would toggle the window again.
  taps_ = 0;
  ToggleDebugWindow();
}

void Debugger::Pinch() {
  const std::vector<Touch>& touches = Input::GetTouches();
  const bool pinches = isShown_ && isPreviewShown_ && touches.size() == 2;
  const float distance = pinches ? glm::distance(touches[0].position, touches[1].position) : -1;
  // The distance is stored in each frame, and -1 when there is no pinch. The first frame of a
  // pinch thus finds -1 and just records its distance, which prevents a jump. Later, going from
  // 300 to 200 at speed 0.005 changes the scale by -0.5.
  const float before = std::exchange(pinchDistance_, distance);
  if (pinches && before >= 0) Zoom((distance - before) * pinchZoomSpeed);
}

void Debugger::Zoom(float change) {
  previewScale = scenix::Clamp(previewScale + change, kSmallestScale, kLargestScale);
}

namespace {
// The constant exists for its initializer, which does the registration during static
// initialization.
const auto kDebugger = scenix::Register<Debugger, scenix::Component>()
                           .NoHotfix()
                           .Field<&Debugger::Instance>()
                           .Field<&Debugger::useKeyboardToggle>()
                           .Field<&Debugger::toggleKey>()
                           .Field<&Debugger::useTouchGesture>()
                           .Field<&Debugger::tapCount>()
                           .Field<&Debugger::tapTimeWindow>()
                           .Field<&Debugger::cornerSize>()
                           .Field<&Debugger::multiTouchFingers>()
                           .Field<&Debugger::autoFitScreen>()
                           .Field<&Debugger::windowPosition>()
                           .Field<&Debugger::windowSize>()
                           .Field<&Debugger::fontSize>()
                           .Field<&Debugger::buttonHeight>()
                           .Field<&Debugger::showSpriteRects>()
                           .Field<&Debugger::showAssetNames>()
                           .Field<&Debugger::previewScale>()
                           .Field<&Debugger::scrollZoomSpeed>()
                           .Field<&Debugger::pinchZoomSpeed>()
                           .Field<&Debugger::rectColor>()
                           .Field<&Debugger::outerRectColor>()
                           .Field<&Debugger::pinnedRectColor>()
                           .Field<&Debugger::showSpriteRectInfo>()
                           .Field<&Debugger::atlasLabelColor>()
                           .Field<&Debugger::nonAtlasLabelColor>()
                           .Field<&Debugger::labelFontSize>()
                           .Method<&Debugger::EnableDebugger>()
                           .Method<&Debugger::DisableDebugger>()
                           .Method<&Debugger::ToggleDebugWindow>()
                           .Method<&Debugger::GetDebugText>();
}  // namespace

}  // namespace Vendar::DynamicAtlas
