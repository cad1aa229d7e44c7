#pragma once

#include <vector>

#include "battle/playback/loading/stage_loader.h"
#include "engine/asset/asset.h"
#include "engine/math/math.h"

namespace scenix {
class SpriteRenderer;
}

namespace Druv::UI {
class ImageGray;
}

namespace Druv::Battle {

class BattleBackgroundDirectory : public scenix::DataAsset {
 public:
  // Any of the names, by chance and not by the battle's seed. Empty when there is none.
  std::string SelectBackround() const;

  std::vector<std::string> names;
};

// Loads a battle's background into its layout: the one of `path`, or else one of the player's
// directory. A player without a directory has no background.
class BattleBackgroundLoader : public StageLoader {
 public:
  void Load() override;
  void Unload() override;
  void CollectLoadingTask(scenix::InOut<LoadingTasks> taskList) override;

  // Both only warn when the background lacks the component.
  void SetGray(bool flag);
  void SetColor(const scenix::Color& color);

  float Yoffset = 0;
  Object background;
  scenix::Ref<UI::ImageGray> gray;
  scenix::Ref<scenix::SpriteRenderer> renderer;

 private:
  void Take(Object object) override;
};

}  // namespace Druv::Battle
