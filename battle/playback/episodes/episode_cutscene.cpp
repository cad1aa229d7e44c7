/*
 * Shows a cut-scene as a copy of its template under the battle's hub. Play makes the copy, lets it
 * capture the battle's input and starts it; Remove undoes this, whether the cut-scene ended by
 * itself, was stopped or was cleared. The template has to be loaded before Play, since
 * TakeTemplate doesn't start a Play that came too early.
 */
#include "battle/playback/episodes/episode_cutscene.h"

#include "battle/playback/layout/battle_component_hub.h"
#include "battle/playback/layout/battle_input.h"
#include "battle/playback/player/battle_player.h"
#include "battle/presentation/cutscenes/battle_cutscene.h"
#include "engine/draw/camera.h"
#include "engine/object/register.h"
#include "engine/ui/canvas.h"

namespace Druv::Battle {

using namespace scenix;

void EpisodeCutscene::Play(bool) {
  const auto hub = FindHub();
  if (!prefab || !hub) return;
  Stop();  // one of an earlier play
  const auto object = SceneObject::Instantiate(prefab, hub->GetTransform());
  cutscene = object->GetComponent<BattleCutscene>();
  if (!cutscene) return;

  if (const auto canvas = object->GetComponent<UICanvas>()) canvas->SetCamera(hub->battleCamera);
  input_ = hub->input;
  if (input_) cutscene->CaptureInput(input_);
  // Handed over before Play, so the cut-scene has its player from the start.
  cutscene->player = player;
  cutscene->Play();
  Log::Error("播放一个战斗中过场动画");
}

// The battle gets its taps back through this poll: after a natural end, the copy and its hold on
// the input last until somebody asks here or calls Stop.
bool EpisodeCutscene::IsPlaying() {
  if (!cutscene) return false;
  if (cutscene->IsPlaying()) return true;
  Remove();
  return false;
}

void EpisodeCutscene::Stop() {
  if (cutscene) cutscene->Stop();
  Remove();
}

void EpisodeCutscene::Remove() {
  // Empties the field first, so a second Remove finds nothing and returns. The input is released
  // before the object is destroyed, because the cut-scene itself has to release it.
  const auto ended = std::exchange(cutscene, nullptr);
  if (!ended) return;
  if (input_) ended->ReleaseInput(input_);
  Destroy(ended->GetSceneObject());
}

void EpisodeCutscene::Clear() {
  // The copy goes before its template is let go.
  Stop();
  Unload();
  Episode::Clear();
}

void EpisodeCutscene::CollectLoadingTask(InOut<LoadingTasks> taskList) {
  taskList.value.push_back(shared_from_this());
}

void EpisodeCutscene::Load() {
  // An empty `res` counts as a failed load here, whereas EpisodeAction and EpisodeBuffFxSustained
  // just return.
  failed_ = res.empty();
  if (failed_) return;
  LoadAsset(res, "EpisodeCutscene", scenix::Bind<&EpisodeCutscene::TakeTemplate>(Shared(this)));
}

void EpisodeCutscene::TakeTemplate(const Loader& loader) {
  prefab = AssetOf<SceneObject>(loader);
  failed_ = !prefab;
}

void EpisodeCutscene::Unload() {
  prefab = nullptr;
  ClearLoader();
}

bool EpisodeCutscene::IsLoaded() {
  return static_cast<bool>(prefab);
}

std::string EpisodeCutscene::GetResourceName() {
  return res;
}

namespace {
const auto kCutscene = Register<EpisodeCutscene, Episode>()
                           .Method<&EpisodeCutscene::Play>()
                           .Method<&EpisodeCutscene::IsPlaying>()
                           .Method<&EpisodeCutscene::Stop>()
                           .Method<&EpisodeCutscene::Clear>()
                           .Method<&EpisodeCutscene::Load>()
                           .Method<&EpisodeCutscene::Unload>()
                           .Method<&EpisodeCutscene::IsLoaded>()
                           .Method<&EpisodeCutscene::CollectLoadingTask>()
                           .Method<&EpisodeCutscene::GetResourceName>()
                           .Field<&EpisodeCutscene::res>()
                           .Field<&EpisodeCutscene::prefab>()
                           .Field<&EpisodeCutscene::cutscene>();
}  // namespace

}  // namespace Druv::Battle
