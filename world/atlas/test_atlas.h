/*
 * Lets a test run sprite items and their atlas in a small scene and look at the outcome. The
 * game's bundle files are drawn and encoded while the fixture is built; SetUp then starts the game
 * and adds the manager and the camera. A test makes markers with MakeItem, runs frames with Step,
 * and reads the pages with Pins, sprites with ColorOf and the log with TakeLines.
 */
#pragma once

#include <string>
#include <vector>

#include <gmock/gmock.h>

#include "assets/bundles/test_game.h"
#include "engine/base/log_recorder.h"
#include "engine/device/device.h"
#include "engine/draw/camera.h"
#include "engine/draw/shader.h"
#include "engine/frame/frame_loop.h"
#include "engine/scene/scene_object.h"
#include "world/atlas/atlas_manager.h"
#include "world/atlas/sprite_item.h"

namespace Vendar::DynamicAtlas {

// A closed atlas with pages of 64 pixels, a main camera that sees 5 units up and down from the
// origin, and a game with three sprites of 8 by 8 pixels: "red" and "green" are compressed, "plain"
// is not.
class TestAtlas : public testing::Test {
 protected:
  using Manager = DynamicAtlasManager;
  using Sprite = scenix::Ref<scenix::Sprite>;
  static constexpr auto kBlocks = scenix::GraphicsFormat::RGBA_DXT5_SRGB;
  static constexpr scenix::Color kRed{1, 0, 0, 1};
  static constexpr scenix::Color kGreen{0, 1, 0, 1};

  void SetUp() override {
    // A failure here ends SetUp and the test's body is skipped; TearDown still runs, but doesn't
    // need the atlas.
    ASSERT_TRUE(game.Start());
    scenix::Create<scenix::Shader>("Sprites/Default");
    atlas = scenix::SceneObject::Create("Atlas")->AddComponent<Manager>();
    atlas->maxSize = 64;
    const auto eye = scenix::SceneObject::Create("Camera");
    eye->SetTag("MainCamera");
    eye->GetTransform()->SetPosition({0, 0, -10});
    eye->AddComponent<scenix::Camera>()->orthographic = true;
    // Drops what the set-up logged, so that a test's first TakeLines holds only what came after
    // it.
    log.Take();
  }
  void TearDown() override { scenix::Device::SetProfile(profile_); }

  static Sprite Source(int width, int height, scenix::GraphicsFormat format = kBlocks,
                       const scenix::Color& color = kRed) {
    auto* texture = scenix::Create<scenix::Texture>(width, height);
    texture->graphicsFormat = format;
    std::ranges::fill(texture->GetPixels(), scenix::ToPixel(color));
    return scenix::Sprite::Create(texture, scenix::Rect::Between({0, 0}, {width, height}));
  }
  static scenix::Color ColorOf(Sprite sprite) {
    // A source of 8 by 8 is read at (4, 4). Since the rectangle is followed, a sprite that lies
    // inside a larger page is read at its own middle.
    const glm::ivec2 middle = sprite->rect.Center();
    return sprite->texture->GetPixel(middle.x, middle.y);
  }
  // The references to an asset; -1 when it is in no page.
  int Pins(int assetId) const {
    for (const auto& page : atlas->GetPages()) {
      // A place in the list of pages may be null; the condition skips it before its entries are
      // touched.
      for (size_t slot = 0; page && slot < page->entries.size(); ++slot) {
        if (page->entries[slot].assetId == assetId) return page->entries[slot].pin;
      }
    }
    return -1;
  }
  int Pins(const char* name) const { return Pins(Manager::GetEnsureAssetId(name, "")); }
  // With y at 0 the marker starts in view, with 20 far outside it.
  static scenix::Ref<DynamicAtlasSpriteItem> MakeItem(const char* name, float y = 0) {
    const auto object = scenix::SceneObject::Create("Marker");
    object->GetTransform()->SetPosition({0, y, 0});
    object->AddComponent<scenix::SpriteRenderer>();
    const auto item = object->AddComponent<DynamicAtlasSpriteItem>();
    item->SetAssetName(name);
    return item;
  }
  static void Step(int frames = 1) {
    while (frames-- > 0) scenix::FrameLoop::Step(0.02);
  }
  // The lines of the log since the last call that the atlas wrote.
  std::vector<std::string> TakeLines() {
    // This empties the whole log, so the lines that the filter removes can't be read later either.
    std::vector<std::string> lines = log.Take();
    std::erase_if(lines, [](const std::string& line) { return line.find("Atlas") == line.npos; });
    return lines;
  }

  scenix::LogRecorder log;
  Druv::Base::TestGame game{Content()};
  scenix::Ref<Manager> atlas;

 private:
  static std::vector<Druv::Base::TestGame::File> Content() {
    std::vector<Druv::Base::TestGame::File> files;
    for (const std::string name : {"red", "green", "plain"}) {
      // "green" and "plain" get the same green pixels, so color tells only "red" apart.
      const scenix::Bytes png =
          Source(8, 8, kBlocks, name == "red" ? kRed : kGreen)->texture->EncodePng();
      files.push_back({"bundles/pictures/" + name + ".png", {png.begin(), png.end()}});
      files.push_back({"bundles/" + name + ".data.json",
                       R"({"class": "Sprite", "fields": {"texture": "pictures/)" + name + ".png\"" +
                           (name == "plain" ? "}}" : R"(, "textureFormat": "RGBA_DXT5_SRGB"}})")});
    }
    return files;
  }

  // Read while the fixture is built, before SetUp or a test's body can set another.
  scenix::DeviceProfile profile_ = scenix::Device::Profile();
};

}  // namespace Vendar::DynamicAtlas
