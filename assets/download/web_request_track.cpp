/*
 * Keeps download statistics per URL in one open batch and turns them into totals or JSON. Start
 * puts a unit for the URL into requestUnitDict or reuses the one there, and Finish writes the
 * outcome into it. Track sums the open batch into a fragment, files that in requestUnitAllList and
 * empties the dictionary, so a URL seen again begins with a fresh unit. TrackAll adds closed and
 * open batches together, while Print shows the open batch and PrintAll the closed ones. Both
 * containers are static and have no lock, so calls must come from one thread.
 */
#include "assets/download/web_request_track.h"

#include <algorithm>
#include <cctype>
#include <string_view>

#include "assets/download/bundle_catalog.h"
#include "core/util/platform_folder.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/base/walk.h"
#include "engine/device/device.h"
#include "engine/frame/time.h"
#include "engine/object/json.h"
#include "engine/object/register.h"

namespace Druv::Base {

using scenix::Value;
using scenix::ValueMap;

namespace {

// The registered properties of an object, in their order.
template <class T>
ValueMap ToMap(T object) {
  // Takes the object by value and reads it through the getters registered below, so the names
  // given there become the JSON keys that Print and PrintAll write.
  ValueMap map;
  for (const scenix::FieldInfo& field : scenix::ClassOf<T>().GetFields()) {
    map.Set(field.name, field.Get(&object));
  }
  return map;
}

// Drops the "_" and 32 letters or digits that stand before a dot or the end.
std::string DropHashes(std::string_view text) {
  // One underscore plus 32 characters. "ui/a_", 32 nines and ".bundle" give "ui/a.bundle".
  constexpr size_t kLength = 33;
  std::string rest;
  while (!text.empty()) {
    const std::string_view hash = text.substr(0, kLength);
    // A shorter rest fails on its size, so hash[0] and text[kLength] are read only when they
    // exist. The dot or end behind the 33 characters is required: a longer run of letters and
    // digits is kept. The c > 0 test keeps negative chars away from isalnum, which is undefined
    // for them.
    const bool isHash =
        hash.size() == kLength && hash[0] == '_' &&
        (text.size() == kLength || text[kLength] == '.') &&
        std::all_of(hash.begin() + 1, hash.end(), [](char c) { return c > 0 && std::isalnum(c); });
    // Only the hash is skipped; a dot behind it is copied in the next round.
    if (!isHash) rest += text[0];
    text.remove_prefix(isHash ? kLength : 1);
  }
  return rest;
}

std::string GetBundleName(const std::string& url) {
  const std::string folder =
      scenix::Format("{0}/AssetBundles/{1}/", scenix::Device::StreamingAssetsPath(),
                     GetPlatformFolder(scenix::Device::Profile().platform));
  return DropHashes(scenix::Replace(url, folder, ""));
}

// Unweighted: a small file counts as much as a large one. An empty list gives 0 instead of a
// division by zero.
float Average(const std::vector<float>& speeds) {
  float sum = 0;
  for (const float speed : speeds) sum += speed;
  return speeds.empty() ? 0 : sum / static_cast<float>(speeds.size());
}

std::string TagOrTime(const std::string& tag) {
  return tag.empty() ? scenix::ToText(WebRequestTrack::GetTimestamp()) : tag;
}

}  // namespace

WebRequestUnit::WebRequestUnit(const std::string& url) : url(url) {
  // The level counts at creation: a unit made at level 0 keeps an empty name and remoteSize 0 even
  // if the level rises later, until Track drops it and the URL is started again.
  if (WebRequestTrack::StatusLevel <= 0) return;
  name = GetBundleName(url);
  // Both the catalog and its remote list may be absent; remoteSize then stays 0 while the name is
  // still set.
  const auto catalog = BundleCatalog::Get();
  const auto remote = catalog ? catalog->GetRemoteList() : nullptr;
  if (remote) remoteSize = remote->GetSize(*name);
}

void WebRequestUnit::Start() {
  // The counters look at earlier calls, so they must be updated before startAt is overwritten.
  // Start, Start, Finish, Start gives retryTimes 2 and repeatTimes 1, because finishAt is kept
  // when a new start comes.
  if (startAt > 0) ++retryTimes;
  if (finishAt > 0) ++repeatTimes;
  startAt = WebRequestTrack::GetTimestamp();
}

void WebRequestUnit::Finish(uint64_t size, const std::optional<std::string>& error) {
  finishAt = WebRequestTrack::GetTimestamp();
  this->size = size;
  this->error = error;
  // A nonzero size marks success whatever the error says, and a later Finish with size 0 doesn't
  // take the mark back.
  if (size != 0) reslut = true;
  // Size 0 without an error text is taken as a finish whose size wasn't reported, so the expected
  // remote size stands in for it; max keeps a negative one out. With an error the given size is
  // used as it is.
  const bool isExpected = size == 0 && (!error || error->empty());
  const float bytes =
      isExpected ? static_cast<float>(std::max(remoteSize, 0)) : static_cast<float>(size);
  speed = bytes / 1024 / (static_cast<float>(finishAt - startAt) / 1000);
}

const std::optional<std::string>& WebRequestUnit::GetName() const {
  return name;
}

const std::string& WebRequestUnit::GetUrl() const {
  return url;
}

uint64_t WebRequestUnit::GetSize() const {
  return size;
}

int32_t WebRequestUnit::GetRemoteSize() const {
  return remoteSize;
}

int64_t WebRequestUnit::GetStartAt() const {
  return startAt;
}

int64_t WebRequestUnit::GetFinishAt() const {
  return finishAt;
}

int32_t WebRequestUnit::GetRetryTimes() const {
  return retryTimes;
}

int32_t WebRequestUnit::GetRepeatTimes() const {
  return repeatTimes;
}

bool WebRequestUnit::GetResult() const {
  return reslut;
}

const std::optional<std::string>& WebRequestUnit::GetError() const {
  return error;
}

float WebRequestUnit::GetSpeed() const {
  return speed;
}

WebRequestUnitFragment::WebRequestUnitFragment(const std::string& tag, const WebRequestUnits& units)
    : tag(tag), count(static_cast<uint32_t>(units.Size())) {
  std::vector<float> speeds;
  // Copies sums rather than units, so Track may clear the dictionary afterwards. Units that
  // haven't finished add their speed of 0 to the average.
  for (const auto& [url, unit] : scenix::Walk(units)) {
    size += unit->GetSize();
    speeds.push_back(unit->GetSpeed());
  }
  speed = Average(speeds);
}

const std::string& WebRequestUnitFragment::GetTag() const {
  return tag;
}

uint64_t WebRequestUnitFragment::GetSize() const {
  return size;
}

uint32_t WebRequestUnitFragment::GetCount() const {
  return count;
}

float WebRequestUnitFragment::GetSpeed() const {
  return speed;
}

// The open batch, by URL. Track empties it.
WebRequestUnits WebRequestTrack::requestUnitDict;
// Closed batches, oldest first. Track adds to them and nothing removes them.
std::vector<WebRequestUnitFragment> WebRequestTrack::requestUnitAllList;

// Integer division drops the rest, so two events within one 10 ms unit carry the same stamp.
int64_t WebRequestTrack::GetTimestamp() {
  return scenix::Time::UtcTicks() / 100000;
}

void WebRequestTrack::Start(const std::string& url) {
  if (StatusLevel < 0) return;
  // The lookup inserts an empty reference for a new URL, which the next line fills; a known URL
  // keeps its unit and thereby its counters.
  scenix::SharedRef<WebRequestUnit>& unit = requestUnitDict[url];
  if (!unit) unit = std::make_shared<WebRequestUnit>(url);
  unit->Start();
}

void WebRequestTrack::Finish(const std::string& url, uint64_t size,
                             const std::optional<std::string>& error) {
  if (StatusLevel < 0) return;
  // A URL without a unit is ignored. That includes a request started before Track and finished
  // after it, unless the URL was started again in between.
  if (const auto* unit = requestUnitDict.Find(url)) (*unit)->Finish(size, error);
}

void WebRequestTrack::Finish(const std::string& url, int32_t size,
                             const std::optional<std::string>& error) {
  Finish(url, static_cast<uint64_t>(size), error);
}

scenix::SharedRef<WebRequestTrackData> WebRequestTrack::Track(const std::string& tag) {
  auto totals = std::make_shared<WebRequestTrackData>();
  if (StatusLevel < 0) return totals;
  if (requestUnitDict.Empty()) {
    scenix::Log::Warning("[ABTRACK]There is no data added when Track");
    return totals;
  }
  // The fragment has to be built before Clear, since it reads the units.
  const WebRequestUnitFragment fragment(TagOrTime(tag), requestUnitDict);
  requestUnitDict.Clear();
  requestUnitAllList.push_back(fragment);
  *totals = {fragment.GetTag(), fragment.GetSize(), fragment.GetCount(), 1, fragment.GetSpeed()};
  return totals;
}

scenix::SharedRef<WebRequestTrackData> WebRequestTrack::TrackAll(const std::string& tag) {
  auto totals = std::make_shared<WebRequestTrackData>();
  if (StatusLevel < 0) return totals;
  // Set even when no request was recorded, unlike in Track.
  totals->tag = TagOrTime(tag);
  std::vector<float> speeds;
  for (const WebRequestUnitFragment& fragment : scenix::Walk(requestUnitAllList)) {
    totals->totalSize += fragment.GetSize();
    totals->totalCount += fragment.GetCount();
    ++totals->fragmentCount;
    // A closed batch enters the average as one value, however many requests it holds, and so does
    // each open unit. A batch averaging 100 and one open unit at 200 give 150.
    speeds.push_back(fragment.GetSpeed());
  }
  for (const auto& [url, unit] : scenix::Walk(requestUnitDict)) {
    totals->totalSize += unit->GetSize();
    ++totals->totalCount;
    speeds.push_back(unit->GetSpeed());
  }
  // The open batch counts as one more fragment although it hasn't been closed.
  if (!requestUnitDict.Empty()) ++totals->fragmentCount;
  totals->avgSpeed = Average(speeds);
  return totals;
}

std::optional<std::string> WebRequestTrack::Print() {
  if (requestUnitDict.Empty()) {
    scenix::Log::Warning("[TRACK][AB]There is no data added when Print");
    return std::nullopt;
  }
  uint64_t size = 0;
  int64_t remoteSize = 0;
  std::vector<float> speeds;
  ValueMap assets;
  for (const auto& [url, unit] : scenix::Walk(requestUnitDict)) {
    size += unit->GetSize();
    remoteSize += unit->GetRemoteSize();
    // Units with no speed yet are left out, so requests still in their first run don't lower this
    // average; the average of a fragment does include them.
    if (unit->GetSpeed() > 0) speeds.push_back(unit->GetSpeed());
    assets.Set(url, ToMap(*unit));
  }
  ValueMap batch = {{"totalCount", static_cast<int32_t>(requestUnitDict.Size())},
                    {"totalDownloadSize", static_cast<int64_t>(size)},
                    {"totalRemoteSize", remoteSize}};
  // Without a positive speed the key is missing rather than 0.
  if (!speeds.empty()) batch.Set("avgDownloadSpeed", Average(speeds));
  batch.Set("assets", std::move(assets));
  return scenix::WriteJson(std::move(batch), scenix::JsonStyle::Indented);
}

std::optional<std::string> WebRequestTrack::PrintAll() {
  // Looks at closed batches alone: before the first Track there is nothing to print, even while
  // requests are open.
  if (requestUnitAllList.empty()) {
    scenix::Log::Warning("[TRACK][AB]There is no data added when PrintAll");
    return std::nullopt;
  }
  scenix::ValueList fragments;
  for (const WebRequestUnitFragment& fragment : requestUnitAllList) {
    fragments.push_back(ToMap(fragment));
  }
  return scenix::WriteJson(std::move(fragments), scenix::JsonStyle::Indented);
}

namespace {

using Unit = WebRequestUnit;
// The names here are the keys that Print shows for a unit, so renaming a property changes the JSON
// its readers see.
const auto kUnit = scenix::Register<Unit>()
                       .Property<&Unit::GetName>("Name")
                       .Property<&Unit::GetUrl>("URL")
                       .Property<&Unit::GetSize>("Size")
                       .Property<&Unit::GetRemoteSize>("RemoteSize")
                       .Property<&Unit::GetStartAt>("StartAt")
                       .Property<&Unit::GetFinishAt>("FinishAt")
                       .Property<&Unit::GetRetryTimes>("RetryTimes")
                       .Property<&Unit::GetRepeatTimes>("RepeatTimes")
                       .Property<&Unit::GetResult>("Result")
                       .Property<&Unit::GetError>("Error")
                       .Property<&Unit::GetSpeed>("Speed")
                       .Constructor<std::string>()
                       .Method<&Unit::Start>()
                       .Method<&Unit::Finish>();

using Fragment = WebRequestUnitFragment;
const auto kFragment = scenix::Register<Fragment>()
                           .Constructor<std::string, WebRequestUnits>()
                           .Property<&Fragment::GetTag>("Tag")
                           .Property<&Fragment::GetSize>("Size")
                           .Property<&Fragment::GetCount>("Count")
                           .Property<&Fragment::GetSpeed>("Speed");

using TrackData = WebRequestTrackData;
const auto kWebRequestTrackData = scenix::Register<TrackData>()
                                      .Field<&TrackData::tag>()
                                      .Field<&TrackData::totalSize>()
                                      .Field<&TrackData::totalCount>()
                                      .Field<&TrackData::fragmentCount>()
                                      .Field<&TrackData::avgSpeed>();

using Text = std::string;
using Reason = std::optional<std::string>;
// Finish has two overloads, so its address is ambiguous unless Overload names the signature.
const auto kTrack = scenix::Register<WebRequestTrack>()
                        .Field<&WebRequestTrack::StatusLevel>()
                        .Method<&WebRequestTrack::GetTimestamp>()
                        .Method<&WebRequestTrack::Start>()
                        .Method<scenix::Overload<void(const Text&, uint64_t, const Reason&)>(
                            &WebRequestTrack::Finish)>()
                        .Method<scenix::Overload<void(const Text&, int32_t, const Reason&)>(
                            &WebRequestTrack::Finish)>()
                        .Method<&WebRequestTrack::Track>()
                        .Method<&WebRequestTrack::TrackAll>()
                        .Method<&WebRequestTrack::Print>()
                        .Method<&WebRequestTrack::PrintAll>();

}  // namespace

}  // namespace Druv::Base
