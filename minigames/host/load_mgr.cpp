/*
 * Passes each asset request to the loader given to Create and turns what arrives into the type
 * that was asked for. This happens in the callback, so when the loader answers later, an Error for
 * a wrong type is thrown then and not from the call that asked.
 */
#include "minigames/host/load_mgr.h"

#include <utility>

#include "engine/asset/asset.h"
#include "engine/draw/texture.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace zerk::MiniGameBase {

using namespace scenix;

namespace {

template <class T>
T& Expect(const Ref<Object>& loaded, const std::string& path) {
  // An absent asset gives null here too, so it ends in the same Error as one of another type.
  auto* asset = dynamic_cast<T*>(loaded.Get());
  if (asset == nullptr) throw Error(Format("{0} is no {1}", path, ClassOf<T>().GetShortName()));
  return *asset;
}

}  // namespace

void LoadMgr::Create(IFGame::Loader loader) {
  loadFunc = std::move(loader);
}

void LoadMgr::LoadAsset(const std::string& path, IFGame::Loaded handler) {
  loadFunc(path, std::move(handler));
}

void LoadMgr::LoadPrefab(const std::string& path, Handler<Ref<SceneObject>> handler) {
  loadFunc(path, [path, handler](Ref<Object> loaded) {
    // The copy is made even without a handler, so such a call still creates an object.
    const Ref<SceneObject> copy = SceneObject::Instantiate(&Expect<SceneObject>(loaded, path));
    if (handler) handler(copy);
  });
}

void LoadMgr::LoadTexture2D(const std::string& path, Handler<Ref<Texture>> handler) {
  loadFunc(path, [handler](Ref<Object> loaded) {
    if (handler) handler(dynamic_cast<Texture*>(loaded.Get()));
  });
}

void LoadMgr::LoadText(const std::string& path, Handler<const std::string&> handler) {
  loadFunc(path, [path, handler](Ref<Object> loaded) {
    // Without a handler the type is not checked and no Error is thrown.
    if (handler) handler(Expect<TextAsset>(loaded, path).GetText());
  });
}

void LoadMgr::TestLoader(const std::string&, IFGame::Loaded) {}

namespace {
const auto kLoadMgr = Register<LoadMgr>()
                          .Property<&LoadMgr::Instance>()
                          .Field<&LoadMgr::loadFunc>()
                          .Method<&LoadMgr::Create>()
                          .Method<&LoadMgr::LoadAsset>()
                          .Method<&LoadMgr::LoadPrefab>()
                          .Method<&LoadMgr::LoadTexture2D>()
                          .Method<&LoadMgr::LoadText>()
                          .Method<&LoadMgr::TestLoader>();
}

}  // namespace zerk::MiniGameBase
