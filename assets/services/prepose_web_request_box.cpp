/*
 * Holds requests sent ahead of need in one static map by address, next to a set of the addresses
 * that Pop was asked for. ScenixWebRequestUnit pushes into the map, and whoever needs an answer
 * pops it out; the set then tells the units, through HasEverPoped, which addresses to leave alone.
 * The two are cleared apart: Dispose and DisposeAll work on the map, ClearRecord and
 * ClearRecordAll on the set.
 */
#include "assets/services/prepose_web_request_box.h"

#include <utility>

#include "engine/object/register.h"
#include "engine/web/bundle_download.h"
#include "engine/web/web_request.h"

namespace Druv::Base {

namespace {

// Whoever sent the request may still hold it.
void Abort(const PreposeWebRequestBox::Request& request) {
  if (auto* web = dynamic_cast<scenix::WebRequest*>(request.get())) {
    web->Abort();
  } else if (const auto* bundle = dynamic_cast<const scenix::BundleDownload*>(request.get())) {
    if (bundle->GetWebRequest()) bundle->GetWebRequest()->Abort();
  }
}

}  // namespace

bool PreposeWebRequestBox::Push(const std::string& url, const Request& request, bool replace) {
  if (url.empty() || (!replace && scenixWebRequestDict.contains(url))) return false;
  // A replaced request isn't aborted here; the box just lets go of its reference.
  scenixWebRequestDict[url] = request;
  return true;
}

bool PreposeWebRequestBox::Pop(const std::string& url, Request& request) {
  request = nullptr;
  if (url.empty()) return false;
  // Recorded before the lookup, so a miss counts too: a unit still waiting with this address is
  // then ended instead of sending it a second time.
  popList.insert(url);
  auto stored = scenixWebRequestDict.extract(url);
  if (stored.empty()) return false;
  request = std::move(stored.mapped());
  return true;
}

bool PreposeWebRequestBox::Contains(const std::string& url) {
  return scenixWebRequestDict.contains(url);
}
bool PreposeWebRequestBox::HasEverPoped(const std::string& url) {
  return popList.contains(url);
}
void PreposeWebRequestBox::ClearRecord(const std::string& url) {
  popList.erase(url);
}
void PreposeWebRequestBox::ClearRecordAll() {
  popList.clear();
}

void PreposeWebRequestBox::Dispose(const std::string& url) {
  const auto stored = scenixWebRequestDict.extract(url);
  if (!stored.empty()) Abort(stored.mapped());
}

void PreposeWebRequestBox::DisposeAll() {
  // Emptied first, so the loop runs over a local map that a Push or Pop during an Abort can't
  // disturb.
  const auto stored = std::exchange(scenixWebRequestDict, {});
  for (const auto& [url, request] : stored) Abort(request);
}

int32_t PreposeWebRequestBox::GetCount() {
  return static_cast<int32_t>(scenixWebRequestDict.size());
}

namespace {
using M = PreposeWebRequestBox;
const auto kBox = scenix::Register<M>()
                      .Method<&M::Push>()
                      .Method<&M::Pop>()
                      .Method<&M::Contains>()
                      .Method<&M::HasEverPoped>()
                      .Method<&M::ClearRecord>()
                      .Method<&M::ClearRecordAll>()
                      .Method<&M::Dispose>()
                      .Method<&M::DisposeAll>()
                      .Property<&M::GetCount>("Count")
                      .Field<&M::Enabled>();
}  // namespace

}  // namespace Druv::Base
