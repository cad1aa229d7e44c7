/*
 * Plays touches and keys into a running atlas with the debugger enabled, steps frames, and reads
 * back the labels and shapes that were drawn. The fixture finds a label by how its text begins and
 * turns its place into a touch point, so a test names what it presses. Input takes effect just
 * when frames are stepped afterwards, which Drag and Tap do themselves. The last test leaves the
 * windows aside and checks the format report against a changed device profile.
 */
#include "world/atlas/debug/atlas_debugger.h"

#include "engine/device/input.h"
#include "engine/device/screen.h"
#include "world/atlas/test_atlas.h"

namespace Vendar::DynamicAtlas {
namespace {

using scenix::Input;
using scenix::Rect;
using scenix::StorageFormat;
using scenix::Vector2;
using Checker = TextureFormatSupportChecker;
using testing::ElementsAre;
using testing::HasSubstr;

class AtlasDebuggerTest : public TestAtlas {
 protected:
  void SetUp() override {
    TestAtlas::SetUp();
    // The manager has to be open first, because the debugger refuses to start without one.
    Manager::Open(false);
    debugger = Manager::EnableDebugMode(true);
  }

  // The place of the last text that begins so.
  static std::optional<Rect> Find(std::string_view start) {
    std::optional<Rect> place;
    // The loop runs to the end, so among equal beginnings the label drawn last wins.
    for (const auto& label : scenix::Immediate::GetLabels()) {
      if (label.text.starts_with(start)) place = label.place;
    }
    return place;
  }
  static Vector2 PointOf(std::string_view start, float share = 0.25f) {
    const Rect place = Find(start).value();
    // Labels measure y from the top, touches from the bottom. On a screen 2340 high, a label
    // centred at 100 is touched at 2240. The share picks the point along the width, which matters
    // for sliders.
    return {place.x + place.width * share, scenix::Screen::GetHeight() - place.Center().y};
  }
  static void Drag(Vector2 from, Vector2 way) {
    Input::PressTouch(0, from);
    Input::MoveTouch(0, from + way);
    Input::ReleaseTouch(0);
    Step(4);
  }
  static void Tap(std::string_view start, float share = 0.25f) {
    Drag(PointOf(start, share), {0, 0});
  }

  scenix::Ref<DynamicAtlasDebugger> debugger;
};

TEST_F(AtlasDebuggerTest, QuickTapsIntoOneCornerOrFourFingersOpenAndCloseIt) {
  // Two taps at the left, one outside the corners and two at the right: the change of corner
  // restarts the count, so it ends at 2 and nothing opens.
  for (const Vector2 tap : {Vector2(10, 10), {10, 10}, {500, 500}, {1070, 10}, {1070, 10}})
    Drag(tap, {0, 0});
  // The pause must outlast the tap window, or the two taps would still count and the first one
  // below would open the debugger.
  Step(60);
  for (int tap = 0; tap < 3; ++tap) {
    EXPECT_FALSE(Find("Dynamic Atlas Debugger"));
    Drag({1070, 10}, {0, 0});
  }
  EXPECT_TRUE(Find("No atlas pages"));
  // The four fingers go down before a frame is stepped, so that they begin together.
  for (int finger = 0; finger < 4; ++finger) Input::PressTouch(finger, {500, 500});
  Step(2);
  EXPECT_FALSE(Find("Dynamic Atlas Debugger"));

  log.Take();
  EXPECT_EQ(Manager::EnableDebugMode(true), debugger);
  Manager::DisableDebugMode(true);
  Manager::DisableDebugMode(true);
  EXPECT_THAT(TakeLines(), ElementsAre(HasSubstr("already enabled"), HasSubstr("mode disabled"),
                                       HasSubstr("not enabled")));
}

TEST_F(AtlasDebuggerTest, ItListsAndOutlinesTheEntriesOfAPage) {
  Sprite proxy;
  atlas->AcquireFromSprite(Source(64, 16), 1, proxy, "art/banner");
  atlas->AcquireFromSprite(Source(8, 8), 2, proxy, "");
  // The released entry loses its pin but keeps its place, so the page still shows two entries of
  // which one is pinned.
  atlas->ReleaseById(2);
  // The entries cover 64 * 16 + 8 * 8 = 1088 of 4096 pixels, which is 26.5625 percent.
  EXPECT_THAT(debugger->GetDebugText(),
              HasSubstr("Block 4 (RGBA_DXT5_SRGB):\n  Size: 64x64\n  Usage: 26.56"));
  debugger->ToggleDebugWindow();
  Step();
  EXPECT_TRUE(Find("[0] art/banner") && Find("[1] Asset ID: 2") && Find("    Outer: (0, 16) 8x8"));

  // A share just below 1 hits the right end of the slider without leaving it. The exact value is
  // set afterwards for the comparisons.
  Tap("Scale:", 0.9999f);
  Tap("Open Preview");
  EXPECT_NEAR(debugger->previewScale, 2, 0.001);
  debugger->previewScale = 2;
  Step();
  Rect picture, pinned;
  for (const auto& shape : scenix::ImmediateWindow::GetShapes()) {
    if (shape.texture) picture = shape.place;
    if (shape.color == debugger->pinnedRectColor) pinned = shape.place;
  }
  // At scale 2 the 64x16 entry is 128x32. It lies at the bottom of the page, where y is 0, hence
  // 32 above the picture's lower edge.
  EXPECT_EQ(pinned, (Rect{picture.x, picture.Max().y - 32, 128, 32}));
  EXPECT_EQ(Find("art/banner"), pinned);

  // If this tap reached the button below, the preview would close and the pinch would have no
  // effect.
  Tap("Close Preview", 0.9f);  // which the preview covers
  Input::PressTouch(0, {600, 500});
  Input::PressTouch(1, {900, 500});
  // The fingers close from 300 to 200 apart, and -100 * 0.005 takes the scale from 2 to 1.5.
  Input::MoveTouch(1, {800, 500});
  Step(3);
  EXPECT_FLOAT_EQ(debugger->previewScale, 1.5f);
}

TEST_F(AtlasDebuggerTest, ItsWindowsMoveScrollAndFilter) {
  debugger->ToggleDebugWindow();
  Step();
  Drag(PointOf("Dynamic Atlas Debugger"), {-30, 50});
  // From (50, 100): x falls by 30, and an upward drag of 50 lowers y, as windows measure it from
  // the top.
  EXPECT_EQ(debugger->windowPosition, Vector2(20, 50));
  Tap("Show Formats");
  EXPECT_TRUE(Find("  <color=red>• PVRTC: 0/4</color>"));
  Tap("TextureFormat");
  EXPECT_FALSE(Find("<color=green>✓</color> ASTC_HDR_12x12"));
  Drag({500, 500}, {0, 1500});
  EXPECT_TRUE(Find("<color=green>✓</color> ASTC_HDR_12x12 [ASTC] - <color=cyan>"));
  Drag({500, 2000}, {0, -1500});

  Tap("Filter:");
  // The keys leave "c7" in the filter, which finds BC7 regardless of case.
  for (const char* key : {"c", "x", "backspace", "7"}) {
    Input::PressKey(key);
    Input::ReleaseKey(key);
    Step(2);
  }
  EXPECT_TRUE(Find("<b>TextureFormat List</b> (1/") &&
              Find("<color=green>✓</color> BC7 [DXT/BC] 8bpp"));
  Tap("X");
  EXPECT_FALSE(Find("Texture Format Support"));
}

TEST_F(AtlasDebuggerTest, ItemsInViewGetALabel) {
  const auto item = MakeItem("red");
  MakeItem("green", 50);
  ASSERT_TRUE(game.RunUntil([&] { return item->IsLoaded() && Pins("green") == 1; }));
  debugger->showSpriteRectInfo = true;
  debugger->ToggleDebugWindow();
  Step();
  // The red item's label has to be the last one, although green is loaded too.
  const auto& label = scenix::Immediate::GetLabels().back();
  EXPECT_THAT(label.text, testing::MatchesRegex(
                              "Active: True\nID:-?[0-9]+\nAsset:red\nSprite:.atlas.\nRect:.*8x8"));
  EXPECT_EQ(label.place.Min(), Vector2(540, 1170));
  EXPECT_EQ(label.style.color, debugger->atlasLabelColor);
}

TEST_F(AtlasDebuggerTest, TheReportSortsFormatsAndTellsWhatTheDeviceLacks) {
  using enum StorageFormat;
  // Zero bits stand where no size is reported, as for the HDR variant of ASTC.
  const std::tuple<StorageFormat, const char*, int, bool> cases[] = {
      {RGBA32, "RGBA", 32, false},       {RGB24, "RGB", 24, false},
      {RG16, "Dual Channel", 16, false}, {R8, "Single Channel", 8, false},
      {RHalf, "HDR", 16, false},         {ETC2_RGBA8, "ETC", 8, true},
      {YUY2, "Other", 0, false},         {EAC_R, "Other", 0, false},
      {ASTC_HDR_6x6, "ASTC", 0, true}};
  for (const auto& [format, category, bits, isCompressed] : cases) {
    const TextureFormatInfo info = Checker::CheckTextureFormat(format);
    EXPECT_EQ(std::tuple(info.category, info.bitsPerPixel, info.isCompressed),
              std::tuple(std::string(category), bits, isCompressed))
        << info.formatName;
  }
  scenix::DeviceProfile device = scenix::Device::Profile();
  device.textureCopy = 0;
  // The one word "ASTC" must also rule out ASTC_6x6, which the report below shows as missing.
  device.unsupportedFormats = {"ASTC"};
  scenix::Device::SetProfile(device);
  const std::string report = Checker::GenerateTextReport();
  for (const char* line :
       {"  None: ❌\n  Basic: ❌\n", "  ❌ ASTC_6x6 [ASTC] 4bpp [Compressed]\n",
        "  ✓ R8G8B8A8_SRGB [RGBA] [sRGB] \n", "  ✓ Depth24_Stencil8 [Depth/Stencil]  \n"}) {
    EXPECT_THAT(report, HasSubstr(line));
  }
}

}  // namespace
}  // namespace Vendar::DynamicAtlas
