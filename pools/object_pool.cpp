/*
 * Loads one template and hands out copies of it, using idle ones before it makes new ones.
 * StartLoad asks for the template, and TakeTemplate merely records the outcome in the load state,
 * so whoever waits has to look at that state and then call Process. Touch and Release keep
 * `countActive`, which decides whether Clear may give the template back. The owner's actions run
 * whenever a copy goes out, comes back or is ended. The pool must be held by a shared reference,
 * because it passes itself to them.
 */
#include "pools/object_pool.h"

#include <exception>
#include <utility>

#include "core/logging/trace_log.h"
#include "engine/base/log.h"
#include "engine/object/register.h"
#include "pools/template_copy.h"

namespace Druv::Base {

using scenix::Log;

namespace {
// The names are found by the enum's value, so a new state needs its name at the same place here,
// and an entry in RegisterEnum below.
const char* NameOf(LoadState state) {
  static constexpr const char* kNames[] = {"NONE", "LOADING", "LOADED", "LOADFAILED", "STOP"};
  return kNames[static_cast<int>(state)];
}
}  // namespace

ObjectPool::ObjectPool(std::string assetBundleName, std::string assetName, Actions actions)
    : m_AssetBundleName(std::move(assetBundleName)),
      m_AssetName(std::move(assetName)),
      actions_(std::move(actions)) {}

void ObjectPool::StartLoad(bool autoRelease) {
  if (autoRelease && !m_AssetBundleName.empty()) {
    Log::Error("markAutoClear-autoRelease:" + m_AssetBundleName);
  }
  m_LoadState = LoadState::LOADING;
  assetLoader = std::make_shared<AssetLoader_Loader>(m_AssetBundleName, "ObjectPool");
  // Held weakly, so a load under way doesn't keep a dropped pool alive.
  const std::weak_ptr<ObjectPool> self = weak_from_this();
  assetLoader->Load([self](const AssetLoader_Loader::Handle& loader) {
    if (const auto pool = self.lock()) pool->TakeTemplate(loader->asset);
  });
}

void ObjectPool::TakeTemplate(const scenix::Value& asset) {
  // Clear may have stopped the pool during the load; a late answer must not bring it back to
  // LOADED.
  if (!assetLoader || m_LoadState != LoadState::LOADING) return;
  if (const auto* object = asset.As<Element>()) prefab = *object;
  if (prefab) {
    m_LoadState = LoadState::LOADED;
    return;
  }
  Log::Error("加载返回资源错误   " + m_AssetBundleName + " 请检查");
  GiveBack(LoadState::LOADFAILED);
}

void ObjectPool::Touch() {
  // Counted when a request is accepted and not in Get, so Clear without force keeps a pool whose
  // requests still wait. After two calls and one Release it is 1 and Clear(false) answers false;
  // after the second Release it is 0 and the template goes back.
  ++countActive;
}

// The callback also hears of a failure: when Get or the callback itself throws, it is called with
// none.
void ObjectPool::Process(const Callback& callback) {
  try {
    bool fromCache = false;
    const Element element = Get(fromCache);
    callback(element, fromCache);
  } catch (const std::exception& error) {
    Log::Error("Process error:{0} ,{1}, {2}", prefab ? prefab->GetName() : "", m_AssetBundleName,
               TraceLog::TextOf(error));
    callback(nullptr, false);
  }
}

ObjectPool::Element ObjectPool::Get(bool& bCached) {
  bCached = false;
  if (!prefab) {
    TraceLog::PrintError(scenix::Format("ObjectPool Get null prefab-{0}, load state: {1}",
                                        m_AssetBundleName, NameOf(m_LoadState)));
    return nullptr;
  }
  Element element;
  // With A, B and C idle and C destroyed meanwhile, C is dropped, B is handed out as cached and A
  // stays. When the stack runs out, a new copy is made.
  while (!bCached && !m_Stack.empty()) {
    element = m_Stack.back();
    m_Stack.pop_back();
    bCached = element && !element->IsMarkedDestroyed();  // somebody may end it while it is idle
  }
  if (!bCached) element = CopyTemplate(*prefab);
  if (!element) {
    Log::Error("Prefab {0} can not cast to type:Object", prefab->GetName());
    return nullptr;
  }
  actions_.onAdd(element, shared_from_this());
  actions_.onGet(element);
  return element;
}

// Doesn't check the element: the caller has to see to it that it came from this pool and is out.
void ObjectPool::Release(const Element& element) {
  actions_.onRemove(element, shared_from_this());
  actions_.onRelease(element);
  // Goes on the stack after the actions, so a Get that they set off can't hand out this element
  // halfway.
  m_Stack.push_back(element);
  --countActive;  // until here it keeps the pool, which what it switched off may have cleared
}

void ObjectPool::EndIdle(bool atOnce) {
  // The stack is emptied first, so the actions can't draw a copy that is about to end. These
  // copies went through the same two actions when they came back, so the actions must put up with
  // an element that isn't out.
  for (const Element& element : std::exchange(m_Stack, {})) {
    if (!element) continue;
    actions_.onRemove(element, shared_from_this());
    actions_.onRelease(element);
    if (atOnce)
      scenix::DestroyImmediate(element);
    else
      scenix::Destroy(element);
  }
}

void ObjectPool::GiveBack(LoadState after) {
  // Set before the template is let go, so that the pool doesn't pass for corrupted in between.
  // Taking the loader out of its field makes sure it is disposed of once.
  m_LoadState = after;
  prefab = nullptr;
  if (const auto loader = std::exchange(assetLoader, nullptr)) loader->Dispose();
}

bool ObjectPool::Clear(bool bDestroy) {
  // Idle copies end even when the answer is false and the pool lives on.
  EndIdle(false);
  if (countActive != 0 && !bDestroy) return false;
  if (m_LoadState == LoadState::STOP) {
    TraceLog::PrintError(
        scenix::Format("Clear_double-{0} : {1}", m_AssetBundleName, NameOf(m_LoadState)));
  }
  GiveBack(LoadState::STOP);
  return true;
}

// Unlike Clear it ends idle copies at once and doesn't look at `countActive`. Without `bDestory`
// the state stays LOADED, so the pool still counts as corrupted.
bool ObjectPool::ClearCorrupted(bool bDestory) {
  if (!IsCorrupted()) {
    Log::Error("缓存池未损坏，用 Clear 方法替代 ClearCorrupted");
    return false;
  }
  EndIdle(true);
  if (bDestory) GiveBack(LoadState::STOP);
  return bDestory;
}

bool ObjectPool::IsCorrupted() const {
  // TakeTemplate sets LOADED only with a template in hand, so this pair means that the template
  // was lost later, from outside.
  return m_LoadState == LoadState::LOADED && !prefab;
}

LoadState ObjectPool::GetLoadState() const {
  return m_LoadState;
}

const std::string& ObjectPool::GetBundleName() const {
  return m_AssetBundleName;
}

const std::string& ObjectPool::GetAssetName() const {
  return m_AssetName;
}

namespace {
const auto kObjectPool = scenix::Register<ObjectPool>()
                             .Method<&ObjectPool::Touch>()
                             .Method<&ObjectPool::Process>()
                             .Method<&ObjectPool::Get>()
                             .Method<&ObjectPool::Release>()
                             .Method<&ObjectPool::GetLoadState>()
                             .Method<&ObjectPool::IsCorrupted>()
                             .Method<&ObjectPool::ClearCorrupted>()
                             .Method<&ObjectPool::Clear>()
                             .Method<&ObjectPool::GetBundleName>()
                             .Property<&ObjectPool::GetBundleName>("AssetBundleName")
                             .Property<&ObjectPool::GetAssetName>("AssetName")
                             .Field<&ObjectPool::prefab>()
                             .Field<&ObjectPool::countActive>();
const bool kStates =
    scenix::RegisterEnum<LoadState, LoadState::NONE, LoadState::LOADING, LoadState::LOADED,
                         LoadState::LOADFAILED, LoadState::STOP>();
}  // namespace

}  // namespace Druv::Base
