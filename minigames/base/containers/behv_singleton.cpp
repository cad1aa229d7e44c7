/*
 * Finds the component of a singleton class in the scene or makes it, and ends its object again.
 * BehvSingleton calls CreateBehvSingleton when it has no instance; a path leads on through
 * CreateComponentOnGameObject to FindGameObject, which walks the object names and builds the
 * missing ones. IsUnitTestMode affects both ends: whether new roots outlive scenes, and how much
 * is destroyed and when.
 */
#include "minigames/base/containers/behv_singleton.h"

#include <utility>

#include "engine/base/text.h"
#include "engine/frame/frame_loop.h"
#include "engine/object/register.h"

namespace zerk::MiniGameBase {

using namespace scenix;

namespace {

Ref<SceneObject> CreateRoot(std::string_view name, bool dontDestroy) {
  const Ref<SceneObject> object = SceneObject::Create(name);
  if (dontDestroy && !BehvSingletonCreator::IsUnitTestMode) object->KeepAcrossScenes();
  return object;
}

}  // namespace

Ref<Component> BehvSingletonCreator::CreateBehvSingleton(const Class& type,
                                                         const std::optional<std::string>& path) {
  // A component already found in the scene wins, even if it sits elsewhere than the path says.
  if (const Ref<Component> present = SceneObject::FindComponent(type)) return present;
  if (path) return CreateComponentOnGameObject(type, *path, true);
  return CreateRoot(type.GetShortName(), true)->AddComponent(type);
}

Ref<Component> BehvSingletonCreator::CreateComponentOnGameObject(const Class& type,
                                                                 std::string_view path,
                                                                 bool dontDestroy) {
  Ref<SceneObject> object = FindGameObject(path, true, dontDestroy);
  // With build set, null comes back only for a path without parts, such as "/".
  if (!object) object = CreateRoot(Format("Singleton of {0}", type.GetShortName()), dontDestroy);
  return object->AddComponent(type);
}

Ref<SceneObject> BehvSingletonCreator::FindGameObject(std::string_view path, bool build,
                                                      bool dontDestroy) {
  std::vector<std::string> parts = Split(path, '/');
  // Extra slashes don't count: "/Managers//Audio" gives the parts Managers and Audio.
  std::erase(parts, "");
  return FindGameObject(nullptr, parts, 0, build, dontDestroy);
}

// Handles one part and calls itself for the next. For Managers/Audio, index 0 searches the scene,
// index 1 looks under Managers, and index 2 is past the end and returns Audio.
Ref<SceneObject> BehvSingletonCreator::FindGameObject(Ref<SceneObject> root,
                                                      const std::vector<std::string>& subPath,
                                                      uint32_t index, bool build,
                                                      bool dontDestroy) {
  if (index >= subPath.size()) return root;
  const std::string& name = subPath[index];
  Ref<SceneObject> found;
  if (!root)
    found = SceneObject::Find(name);
  else if (const Ref<Transform> child = root->GetTransform()->Find(name))
    found = child->GetSceneObject();

  if (!found) {
    if (!build) return nullptr;
    // Only a new root is marked to be kept, since children live with their root. A root that was
    // found stays as it is.
    found = CreateRoot(name, dontDestroy && !root);
    if (root) found->GetTransform()->SetParent(root->GetTransform());
  }
  return FindGameObject(found, subPath, index + 1, build, dontDestroy);
}

void BehvSingletonCreator::DestroyObjectOf(const Component& singleton) {
  Ref<SceneObject> object = singleton.GetSceneObject();
  // In test mode the parents go too: Audio, then Managers. The exchange reads the parent before
  // its child is destroyed.
  if (!IsUnitTestMode) return Destroy(object);
  while (object) DestroyImmediate(std::exchange(object, object->GetParent()));
}

void BehvSingletonCreator::NoteQuit(bool& isQuitting) {
  isQuitting = true;
  // The step holds a reference to the flag, so the flag must live until the reset; BehvSingleton
  // passes a static one.
  FrameLoop::AddStep(FrameLoop::Phase::Reset, [&isQuitting] { isQuitting = false; });
}

namespace {

using Creator = BehvSingletonCreator;
using ByPath = Ref<SceneObject>(std::string_view, bool, bool);
using ByParts = Ref<SceneObject>(Ref<SceneObject>, const std::vector<std::string>&, uint32_t, bool,
                                 bool);

const auto kPath = Register<BehvSingletonPathAttribute>()
                       .Constructor<std::string>()
                       .Property<&BehvSingletonPathAttribute::PathInHierarchy>();

// FindGameObject has two forms, so Overload picks each by its signature.
const auto kCreator = Register<Creator>()
                          .Step<&Creator::CreateBehvSingleton>()
                          .Step<&Creator::CreateComponentOnGameObject>()
                          .Step<Overload<ByPath>(&Creator::FindGameObject)>()
                          .Step<Overload<ByParts>(&Creator::FindGameObject)>();

}  // namespace

}  // namespace zerk::MiniGameBase
