/*
 * Loads scenes in two stages: LoadAsync makes all objects of a scene at once and queues them, and
 * ChangeScenes lets them run at the SceneChange step of the frame loop. State holds the loaded
 * scenes, the kept objects, the known sources and the queue, and the functions here work on that
 * one instance. A Single load ends the loaded scenes before its own objects run; an Additive one
 * joins them. While a game starts over, loads asked for by others are given up. The Reset step
 * puts a fresh State in place.
 */
#include "engine/scene/scenes.h"

#include <algorithm>
#include <deque>
#include <utility>

#include "engine/base/guard.h"
#include "engine/frame/frame_loop.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "engine/scene/scene.h"

namespace scenix {

namespace {

// What is needed to make a scene again and again: the text is read anew for each load. The path is
// unique, the name need not be.
struct Source {
  std::string path;
  std::string name;
  std::string text;
  AssetResolver assets;
};

// A scene whose objects are made but don't run yet.
class PendingScene final : public SceneLoad {
 public:
  // Reading happens here, so a damaged text throws before there is a load to queue.
  PendingScene(const Source& source, SceneMode mode)
      : name(source.name),
        mode(mode),
        objects(ReadScene(source.text, "scene " + source.path, source.assets)) {}
  // Ends the objects of a load that never got its turn, such as one still queued at a reset. After
  // Activate this does nothing, since the objects then belong to a scene.
  ~PendingScene() override { EndUnused(); }

  void GiveUp(std::string_view why) {
    Log::Warning("scene {0} was given up: {1}", name, why);
    EndUnused();
  }

  bool IsDone() const override { return isOver; }
  float GetProgress() const override { return progress; }
  void SetActivationAllowed(bool allowed) override { isAllowed = allowed; }

  const std::string name;
  const SceneMode mode;
  const std::vector<Ref<SceneObject>> objects;
  float progress = 0;
  bool isAllowed = true;
  bool isOver = false;
  // Set when the load was asked for within StartOver's request. Such a load is counted in
  // State::startingOver.
  bool startsOver = false;

 private:
  void EndUnused() {
    // isOver also guards the objects: once they run or have been ended, a second call must not
    // touch them.
    if (std::exchange(isOver, true)) return;
    std::for_each(objects.begin(), objects.end(), &DestroyImmediate<SceneObject>);
  }
};

struct State {
  // There is a scene from the start, so `loaded` is never empty and Scene::Active has one to
  // return.
  State() { loaded.push_back(std::make_unique<Scene>()); }

  std::vector<std::unique_ptr<Scene>> loaded;  // the active one first
  std::unique_ptr<Scene> kept = std::make_unique<Scene>();
  std::vector<Source> sources;  // in build order
  std::deque<SharedRef<PendingScene>> pending;
  bool isRequestedToStartOver = false;
  int startingOver = 0;  // loads that do, until their objects run
  double loadedAt = 0;
};

constexpr std::string_view kStartsOver = "the game starts over";

State& TheState() {
  static auto& state = *new State;  // objects may still end when the process does
  return state;
}

SharedRef<SceneLoad> Load(const Source& source, SceneMode mode) try {
  State& state = TheState();
  // The scene is made before any state changes, so an error leaves the queue and the count as they
  // were.
  auto load = std::make_shared<PendingScene>(source, mode);
  load->startsOver = state.isRequestedToStartOver;
  if (load->startsOver) {
    // Counted here and taken off in Activate, or in ChangeScenes when the load is given up. The
    // count must match the queued loads that start over, or others would be refused for good.
    ++state.startingOver;
  } else if (state.startingOver > 0) {
    // The caller gets a load that is done already, not null, which is kept for a scene that can't
    // be found or read.
    load->GiveUp(kStartsOver);
    return load;
  }
  state.pending.push_back(load);
  return load;
} catch (const Error& error) {
  Log::Error(error.what());
  return nullptr;
}

void Activate(PendingScene& load) {
  auto& loaded = TheState().loaded;
  auto scene = std::make_unique<Scene>();
  scene->name = load.name;
  // The Scene stays where it is when its unique_ptr moves, so this reference holds to the end.
  Scene& entered = *scene;
  if (load.mode == SceneMode::Additive) {
    loaded.push_back(std::move(scene));
  } else {
    // What the old objects make at their end belongs to the new scene.
    std::vector<std::unique_ptr<Scene>> old;
    old.push_back(std::move(scene));
    // Afterwards `loaded` has just the new scene, and `old` has those to end.
    old.swap(loaded);
    for (const auto& ending : old) ending->End();
    TheState().loadedAt = Time::Now();
    RaiseGuarded(Scenes::ScenesEnded());
  }
  if (load.startsOver) {
    // Taken off before the new objects run, so once the last such load has come, their callbacks
    // can ask for scenes again.
    --TheState().startingOver;
    Time::SetScale(1);  // the last of the old objects may have stopped it
  }
  entered.Enter(load.objects);
  load.progress = 1;
  // Set after Enter, so whoever sees IsDone finds objects that have entered their scene, and the
  // load's destructor leaves them alone.
  load.isOver = true;
  RaiseGuarded(Scenes::SceneLoaded(), load.name, load.mode);
}

// Runs between two frames.
void ChangeScenes() {
  auto& pending = TheState().pending;
  while (!pending.empty()) {
    PendingScene& next = *pending.front();
    // A count above 1 means that someone besides the queue holds the load and may still allow it.
    // At 1 nobody can, and waiting would block the queue forever.
    if (!next.isAllowed && pending.front().use_count() > 1) {
      next.progress = 0.9f;
      return;
    }
    // Taken out of the queue first: callbacks in Activate may add loads or call StartOver, which
    // rearranges the queue. This reference keeps the load alive meanwhile.
    const SharedRef<PendingScene> load = std::move(pending.front());
    pending.pop_front();
    if (!load->isAllowed) {
      if (load->startsOver) --TheState().startingOver;
      load->GiveUp("it was held, and nobody can allow it");
      continue;
    }
    Activate(*load);
    ObjectTable::EndFrame();  // what the callbacks marked must not see the next frame
  }
}

// The fresh State is in place before the old scenes end, so callbacks that ask for scenes
// meanwhile reach the new one. Sources are forgotten as well. Loads still in the old queue go with
// it, and their objects end unless someone else holds the load.
void Reset() {
  const State old = std::exchange(TheState(), State());
  for (const auto& scene : old.loaded) scene->End();
  old.kept->End();
  RaiseGuarded(Scenes::ScenesEnded());
}

const bool kEntered = [] {
  FrameLoop::AddStep(FrameLoop::Phase::SceneChange, &ChangeScenes);
  FrameLoop::AddStep(FrameLoop::Phase::Reset, &Reset);
  return true;
}();

std::vector<Ref<SceneObject>> RootsOf(const Scene& scene) {
  std::vector<Ref<SceneObject>> roots;
  for (const Transform* root : scene.roots) roots.push_back(root->GetSceneObject());
  return roots;
}

}  // namespace

// Additive scenes are added at the back, so the active one changes only with a Single load or a
// reset.
Scene& Scene::Active() {
  return *TheState().loaded.front();
}

Scene& Scene::Kept() {
  return *TheState().kept;
}

// The kept objects come last, which makes this the order in which searches find things.
std::vector<Scene*> Scene::All() {
  std::vector<Scene*> scenes;
  for (const auto& scene : TheState().loaded) scenes.push_back(scene.get());
  scenes.push_back(&Kept());
  return scenes;
}

SharedRef<SceneLoad> Scenes::LoadAsync(std::string_view nameOrPath, SceneMode mode) {
  const auto& sources = TheState().sources;
  const auto find = [&](auto member) {
    return std::find_if(sources.begin(), sources.end(),
                        [&](const Source& source) { return source.*member == nameOrPath; });
  };
  // A full path wins over a name. Among sources with the same name the first one added is taken.
  auto source = find(&Source::path);
  if (source == sources.end()) source = find(&Source::name);
  if (source != sources.end()) return Load(*source, mode);
  Log::Error("no scene {0}", nameOrPath);
  return nullptr;
}

// The index is the place in `sources`, so removing a source moves the later ones down by one.
SharedRef<SceneLoad> Scenes::LoadAsync(int buildIndex, SceneMode mode) {
  const auto& sources = TheState().sources;
  if (buildIndex >= 0 && static_cast<size_t>(buildIndex) < sources.size()) {
    return Load(sources[static_cast<size_t>(buildIndex)], mode);
  }
  Log::Error("no scene with build index {0}", buildIndex);
  return nullptr;
}

void Scenes::StartOver(const Delegate<void()>& request) {
  State& state = TheState();
  // Loads of an earlier StartOver stay, in their order; the others move to the back. They leave
  // the queue before they are given up, so the queue is whole again when their objects end.
  const auto others =
      std::stable_partition(state.pending.begin(), state.pending.end(),
                            [](const SharedRef<PendingScene>& load) { return load->startsOver; });
  const std::vector<SharedRef<PendingScene>> givenUp(others, state.pending.end());
  state.pending.erase(others, state.pending.end());
  for (const auto& load : givenUp) load->GiveUp(kStartsOver);

  // Load reads this flag, so just what is asked for while `request` runs belongs to the new start.
  state.isRequestedToStartOver = true;
  Guard(request);
  state.isRequestedToStartOver = false;
}

bool Scenes::IsStartingOver() {
  return TheState().startingOver > 0;
}

std::string Scenes::GetActiveSceneName() {
  return Scene::Active().name;
}

// Only a Single load sets loadedAt; an Additive one doesn't start the count again.
float Scenes::GetTimeSinceLoad() {
  return static_cast<float>(Time::Now() - TheState().loadedAt);
}

std::vector<Ref<SceneObject>> Scenes::GetRoots() {
  std::vector<Ref<SceneObject>> roots;
  for (const auto& scene : TheState().loaded) {
    const auto own = RootsOf(*scene);
    roots.insert(roots.end(), own.begin(), own.end());
  }
  return roots;
}

std::vector<Ref<SceneObject>> Scenes::GetKeptRoots() {
  return RootsOf(Scene::Kept());
}

void Scenes::AddSource(std::string path, std::string text, AssetResolver assets) {
  // "scenes/first.scene" gives "first". Without a slash, npos + 1 wraps to 0 and the whole path is
  // the file; without a dot the whole file is the name. `file` looks into `path`, so the name is
  // copied before `path` is moved.
  const std::string_view file = std::string_view(path).substr(path.find_last_of('/') + 1);
  std::string name(file.substr(0, file.find_last_of('.')));
  auto& sources = TheState().sources;
  // A known path is replaced in its place, so its build index stays the same.
  const auto known = std::find_if(sources.begin(), sources.end(),
                                  [&](const Source& source) { return source.path == path; });
  Source source{std::move(path), std::move(name), std::move(text), std::move(assets)};
  if (known == sources.end())
    sources.push_back(std::move(source));
  else
    *known = std::move(source);
}

void Scenes::RemoveSource(std::string_view path) {
  std::erase_if(TheState().sources, [&](const Source& source) { return source.path == path; });
}

Event<>& Scenes::ScenesEnded() {
  static auto& event = *new Event<>;
  return event;
}

Event<const std::string&, SceneMode>& Scenes::SceneLoaded() {
  static Event<const std::string&, SceneMode> event;
  return event;
}

const bool kSceneMode = RegisterEnum<SceneMode, SceneMode::Single, SceneMode::Additive>();
const auto kSceneLoad = Register<SceneLoad, AsyncOperation>()
                            .Property<&SceneLoad::GetProgress>("progress")
                            .Method<&SceneLoad::SetActivationAllowed>();
// A pointer to a function carries no default arguments, so Single is given again for scripts.
const auto kScenes =
    Register<Scenes>()
        .Method<Overload<SharedRef<SceneLoad>(std::string_view, SceneMode)>(&Scenes::LoadAsync)>(
            SceneMode::Single)
        .Method<Overload<SharedRef<SceneLoad>(int, SceneMode)>(&Scenes::LoadAsync)>(
            SceneMode::Single)
        .Method<&Scenes::GetActiveSceneName>()
        .Method<&Scenes::GetTimeSinceLoad>()
        .Method<&Scenes::GetRoots>()
        .Method<&Scenes::GetKeptRoots>();

}  // namespace scenix
