/*
 * Downloads a list of bundles ahead of need, with a limit on how many are under way at once. A
 * constructed unit puts itself on the static list; Start runs Download on the host component,
 * which each frame first ends the units whose address was popped from the box and then lets
 * Advance send or check the rest. A unit goes from waiting (sendAt is -1) to sent to over, and
 * preposeAlive counts those in between. The host has to be set before Start, which otherwise does
 * nothing.
 */
#include "assets/services/scenix_web_request_unit.h"

#include <algorithm>
#include <filesystem>
#include <optional>
#include <string_view>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/bundles/bundle_paths.h"
#include "assets/download/proven_server.h"
#include "assets/services/prepose_web_request_box.h"
#include "engine/base/log.h"
#include "engine/base/walk.h"
#include "engine/device/preferences.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "engine/web/bundle_download.h"

using Druv::Base::AssetBundleManager;
using Druv::Base::BundlePaths;
using Druv::Base::PreposeWebRequestBox;
using scenix::Log;

namespace global {

namespace {

constexpr int32_t kTimeout = 20;  // seconds

template <class... A>
void Note(std::string_view text, const A&... values) {
  if (ScenixWebRequestUnit::IsEnableLog()) Log::Info(text, values...);
}

double Now() {
  return scenix::Time::SinceStartup();
}

// The second cast is to a reference, so a request of neither kind throws std::bad_cast.
std::optional<std::string> ErrorOf(const scenix::AsyncOperation& request) {
  if (const auto* bundle = dynamic_cast<const scenix::BundleDownload*>(&request)) {
    return bundle->GetError();
  }
  return dynamic_cast<const scenix::WebRequest&>(request).GetError();
}

// "art/hero" of "art/hero_<32 letters and digits>".
std::string BundlePathOf(const std::string& url) {
  constexpr std::string_view kLetters =
      "0123456789abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ_/";
  constexpr size_t kHash = 32;
  // Tries each underscore until 32 letters or digits follow. In "art/my_hero_<hash>.ab" the one at
  // 6 has four behind it, up to 11, and is passed over; the one at 11 has its run end at 44, which
  // is 12 + 32, so the result is "art/my_hero".
  for (size_t end = url.find('_'); end != std::string::npos; end = url.find('_', end + 1)) {
    const size_t hashEnd = url.find_first_not_of(kLetters.substr(0, 62), end + 1);
    if (std::min(hashEnd, url.size()) < end + 1 + kHash) continue;
    const size_t start = url.find_last_not_of(kLetters, end) + 1;  // 0 when there is none
    return url.substr(start, end - start);
  }
  return {};
}

}  // namespace

std::vector<ScenixWebRequestUnit> ScenixWebRequestUnit::units;

ScenixWebRequestUnit::ScenixWebRequestUnit(const std::string& host, const std::string& url)
    : state_(std::make_shared<State>()) {
  state_->host = host;
  state_->url = url;
  if (!host.empty() && !url.empty()) units.push_back(*this);
}

std::string ScenixWebRequestUnit::FullUrl() const {
  // Also the key in the box, so a request is found there under exactly this text.
  return std::filesystem::path(state_->host) / state_->url;
}

bool ScenixWebRequestUnit::IsEnableLog() {
  if (int_isEnableLog == -1) {
    const char* key = "kRes_ScenixWebRequestUnit_isEnableLog";
    int_isEnableLog = scenix::Preferences::GetInt(key) == 1 ? 1 : 0;
  }
  return int_isEnableLog == 1;
}

void ScenixWebRequestUnit::SetPreposeMax(int32_t count) {
  if (count > 0) preposeMax = count;
}

scenix::Ref<scenix::Component> ScenixWebRequestUnit::GetParent() {
  return parent;
}

void ScenixWebRequestUnit::SetBehvBehaviour(const scenix::Ref<scenix::Component>& behaviour) {
  if (!behaviour) {
    if (IsEnableLog()) Log::Error("[预并发下载] 设置宿主对象时，对象为空");
  } else if (!behaviour->GetSceneObject()->IsActiveInHierarchy()) {
    if (IsEnableLog()) Log::Error("[预并发下载] 设置宿主对象时，对象未激活");
  } else if (!(parent == behaviour)) {
    isRunning = IsRunning();
    coDownload.Stop();
    coDownload = {};
    parent = behaviour;
  }
}

void ScenixWebRequestUnit::Start() {
  if (IsRunning() || !parent) return;
  // Set before the routine starts, because Download gives up when it finds the flag false.
  isRunning = true;
  Note("[预并发下载] 开始下载");
  // An ended handle left here would make IsRunning clear the flag that was just set.
  coDownload = {};
  coDownload = parent->StartRoutine(Download());
  if (!coDownload) isRunning = false;  // the host is inactive
}

void ScenixWebRequestUnit::Stop() {
  if (!IsRunning() || !parent) return;
  Note("[预并发下载] 暂停下载");
  isRunning = false;
  coDownload.Stop();
}

void ScenixWebRequestUnit::Clear() {
  // The units that would have lowered the count are dropped, so it starts again from 0; otherwise
  // their places would stay taken.
  preposeAlive = 0;
  units.clear();
  Stop();
  Note("[预并发下载] 下载清理");
}

// Only the worker of protected bundles can open one: its bytes are fetched as they are.
void ScenixWebRequestUnit::CreateWebRequest() const {
  const std::string bundle = BundlePathOf(state_->url);
  const bool isProtected = !bundle.empty() && BundlePaths::IsEncryptType(bundle);
  if (isProtected) {
    state_->webRequest = AssetBundleManager::makeWWWPure(FullUrl(), kTimeout);
  } else {
    state_->webRequest = scenix::BundleDownload::Send(
        {.web = {.url = Druv::Base::OnlyProven(FullUrl()), .timeoutSeconds = kTimeout}});
  }
}

void ScenixWebRequestUnit::Send() const {
  // Without a request sendAt stays -1, by which Advance sees that nothing was sent.
  if (!state_->webRequest) return;
  PreposeWebRequestBox::Push(FullUrl(), state_->webRequest, true);
  state_->sendAt = Now();
  Note("[预并发下载] 发送请求并塞入：{0}-{1}-{2}", state_->url, state_->sendAt, preposeAlive);
}

void ScenixWebRequestUnit::End() const {
  state_->isOver = true;
  // A unit that was taken before it was sent has no place to give back. The floor of 0 matters
  // when a script calls Send itself, since the count is raised in Advance alone.
  if (state_->sendAt > -1) preposeAlive = std::max(preposeAlive - 1, 0);
  state_->webRequest = nullptr;  // the box has it, or whoever took it
}

void ScenixWebRequestUnit::CheckDone() const {
  // Bound by position, so the names follow the order of State's fields. They are references: End
  // empties request, which is why it comes last.
  const auto& [host, url, request, sendAt, isOver] = *state_;
  if (!request->IsDone()) return;
  const double now = Now();
  const float spent = now - sendAt;
  if (const auto error = ErrorOf(*request)) {
    Log::Error("[预并发下载] 下载失败：{0}-{1}，发起：{2} 完成：{3} 耗时：{4}-{5}", url, *error,
               sendAt, now, spent, preposeAlive);
  } else {
    Note("[预并发下载] 下载成功：{0} 发起：{1} 完成：{2} 耗时：{3}-{4}", url, sendAt, now, spent,
         preposeAlive);
  }
  End();
}

void ScenixWebRequestUnit::LeaveOutTaken() {
  for (const auto& unit : scenix::Walk(units)) {
    // This comes before Advance in a frame, so a place given back here can be used at once: with 4
    // of 4 alive and one of them taken, 3 remain and a waiting unit can be sent.
    if (!unit.IsOver() && PreposeWebRequestBox::HasEverPoped(unit.FullUrl())) unit.End();
  }
}

// Sends what may be sent and ends what is done. False when all units are over.
bool ScenixWebRequestUnit::Advance() {
  bool isBusy = false;
  for (const auto& unit : scenix::Walk(units)) {
    if (unit.IsOver()) continue;
    if (unit.state_->sendAt > -1) {
      unit.CheckDone();
      isBusy = isBusy || !unit.IsOver();
      continue;
    }
    // A waiting unit counts as busy even when no place is free; otherwise Download would end
    // before sending it.
    isBusy = true;
    if (preposeAlive >= preposeMax) continue;
    unit.CreateWebRequest();
    unit.Send();
    if (unit.state_->sendAt > -1)
      ++preposeAlive;
    else
      unit.End();  // a script has replaced the sending
  }
  return isBusy;
}

scenix::Routine ScenixWebRequestUnit::Download() {
  for (;;) {
    if (units.empty()) {
      isRunning = false;
      Note("[预并发下载] 下载列表为空");
      co_return;
    }
    if (!isRunning) {
      if (IsEnableLog()) Log::Error("[预并发下载] 下载已停止");
      co_return;
    }
    LeaveOutTaken();
    if (!Advance()) break;
    // The list is read afresh each round, so units added meanwhile are taken up without another
    // Start.
    co_await scenix::NextFrame();
  }
  isRunning = false;
  Note("[预并发下载] 全部完成：{0}", preposeAlive);
}

// The routine ends silently with its host's activity.
bool ScenixWebRequestUnit::IsRunning() {
  if (coDownload && !coDownload.IsRunning()) isRunning = false;
  return isRunning;
}

int32_t ScenixWebRequestUnit::GetPreposeMax() {
  return preposeMax;
}

bool ScenixWebRequestUnit::IsOver() const {
  return state_->isOver;
}

namespace {
using M = ScenixWebRequestUnit;
const auto kUnit = scenix::Register<M>()
                       .Constructor<const std::string&, const std::string&>()
                       .Method<&M::SetBehvBehaviour>()
                       .Method<&M::Start>()
                       .Method<&M::Stop>()
                       .Method<&M::Clear>()
                       .Method<&M::CreateWebRequest>()
                       .Method<&M::Send>()
                       .Property<&M::GetParent, &M::SetBehvBehaviour>("Parent")
                       .Property<&M::IsRunning>("IsRunning")
                       .Property<&M::GetPreposeMax, &M::SetPreposeMax>("PreposeMax")
                       .Property<&M::IsEnableLog>("IsEnableLog")
                       .Property<&M::IsOver>("isOver");
}  // namespace

}  // namespace global
