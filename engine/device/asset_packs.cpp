/*
 * Plays a store that delivers packs, with a folder as its stock and an optional script for each
 * pack. A request is a list of steps, and nothing moves it in the background: asking for its
 * status, progress, error or a location goes through CurrentStep, which first advances whatever is
 * due. Entering the Available step leaves a mark file in the data folder, by which later calls and
 * later runs know the pack as downloaded.
 */
#include "engine/device/asset_packs.h"

#include <filesystem>
#include <utility>

#include "engine/base/file.h"
#include "engine/device/device.h"
#include "engine/frame/time.h"
#include "engine/object/json.h"
#include "engine/object/register.h"

namespace scenix {

namespace fs = std::filesystem;
using enum PackStatus;

namespace {

constexpr std::string_view kUnknownPack = "BundleUnavailable";

// Shared by the requests: each notes the number when a step begins and takes a higher one as the
// player's answer.
int confirmations = 0;

struct Dialog final : AsyncOperation {
  bool IsDone() const override { return Time::FrameCount() > shownInFrame; }
  const int shownInFrame = Time::FrameCount();
};

// With the package at data/package this is data/asset_packs. DataPath must have no slash at its
// end, or parent_path would take off only that slash.
fs::path StoreFolder() {
  return fs::path(Device::DataPath()).parent_path() / "asset_packs";
}

// An empty file that says that the pack has arrived.
fs::path MarkOf(const std::string& pack) {
  return JoinInside(Device::PersistentDataPath() + "/asset_packs", pack);
}

bool IsOffered(const std::string& pack) {
  return fs::is_directory(JoinInside(StoreFolder(), pack));
}

Value StoryOf(const std::string& pack) {
  const Value story = ParseJson(TryReadText(StoreFolder() / "store.json").value_or("{}"))[pack];
  // A scripted "throws" ends the call here, before a request or a size is made.
  if (const std::string* message = story["throws"].AsText()) throw Error(*message);
  return story;
}

PackStatus StatusOf(const Value& step) {
  const Constant* named = ClassOf<PackStatus>().FindConstant(ToText(step["status"]));
  // A missing or misspelt status counts as Failed.
  return named == nullptr ? Failed : FromValue<PackStatus>(named->value);
}

const bool kStatuses = RegisterEnum<PackStatus, Pending, Retrieving, Available, Loading, Loaded,
                                    Failed, WaitingForWifi, RequiresUserConfirmation>();

}  // namespace

PackRequest::PackRequest(std::string pack, ValueList steps)
    : pack_(std::move(pack)),
      steps_(std::move(steps)),
      begunInFrame_(Time::FrameCount()),
      confirmationsBefore_(confirmations) {}

const Value& PackRequest::CurrentStep() const {
  while (step_ + 1 < steps_.size()) {
    const PackStatus status = StatusOf(steps_[step_]);
    const bool waitsForPlayer = status == WaitingForWifi || status == RequiresUserConfirmation;
    // Only a dialog shown after the step began ends the wait. Other steps go by frames: with
    // "frames": 30, one begun in frame 100 is over from frame 130.
    const bool isOver =
        waitsForPlayer ? confirmations > confirmationsBefore_
                       : Time::FrameCount() - begunInFrame_ >= steps_[step_]["frames"].ToInt(1);
    if (!isOver) break;
    // The next step counts from the call that noticed the change, not from the frame in which the
    // last one fell due, so rare polling stretches the story.
    begunInFrame_ = Time::FrameCount();
    confirmationsBefore_ = confirmations;
    // The mark is written on entering a step, so the first step never writes one. Retrieve
    // therefore starts its lists with Pending.
    if (StatusOf(steps_[++step_]) == Available) WriteFileAtomic(MarkOf(pack_), std::string_view());
  }
  return steps_[step_];
}

PackStatus PackRequest::GetStatus() const {
  return StatusOf(CurrentStep());
}

float PackRequest::GetProgress() const {
  return GetStatus() == Available ? 1 : static_cast<float>(CurrentStep()["progress"].ToDouble());
}

std::string PackRequest::GetError() const {
  const std::string* error = CurrentStep()["error"].AsText();
  return error == nullptr ? std::string(kNoPackError) : *error;
}

bool PackRequest::IsDone() const {
  return GetStatus() == Available || GetStatus() == Failed;
}

std::optional<std::string> PackRequest::GetLocation(std::string_view pathInPack) const {
  if (GetStatus() != Available || !WhyOutside(pathInPack).empty()) return std::nullopt;
  const fs::path file = StoreFolder() / pack_ / pathInPack;
  // With the error code an unreadable path counts as no file instead of throwing.
  if (std::error_code ignored; !fs::is_regular_file(file, ignored)) return std::nullopt;
  return file;
}

bool PackSize::IsDone() const {
  return Time::FrameCount() >= doneInFrame;
}

SharedRef<PackRequest> AssetPacks::Retrieve(const std::string& pack) {
  const Value story = StoryOf(pack);
  ValueList steps{ValueMap{{"status", "Pending"}}};
  // A pack already downloaded skips its scripted steps and is available again in the next frame,
  // provided its folder is still offered.
  if (const ValueList* told = story["steps"].AsList(); told != nullptr && !IsDownloaded(pack))
    steps.insert(steps.end(), told->begin(), told->end());
  else if (IsOffered(pack))
    steps.push_back(ValueMap{{"status", "Available"}});
  else
    steps.push_back(ValueMap{{"status", "Failed"}, {"error", kUnknownPack}});
  return std::make_shared<PackRequest>(pack, std::move(steps));
}

SharedRef<PackSize> AssetPacks::GetDownloadSize(const std::string& pack) {
  const Value story = StoryOf(pack);
  const auto size = std::make_shared<PackSize>();
  size->doneInFrame = Time::FrameCount() + story["sizeFrames"].ToInt(1);
  // A scripted error wins over a scripted size. Only without either are the files of the pack
  // added up.
  if (const std::string* error = story["sizeError"].AsText()) {
    size->error = *error;
  } else if (story["size"].IsNumber()) {
    size->bytes = story["size"].ToInt();
  } else if (!IsOffered(pack)) {
    size->error = kUnknownPack;
  } else {
    for (const fs::directory_entry& entry :
         fs::recursive_directory_iterator(StoreFolder() / pack)) {
      if (entry.is_regular_file()) size->bytes += static_cast<int64_t>(entry.file_size());
    }
  }
  return size;
}

bool AssetPacks::IsDownloaded(const std::string& pack) {
  std::error_code ignored;
  return WhyOutside(pack).empty() && fs::exists(MarkOf(pack), ignored);
}

SharedRef<AsyncOperation> AssetPacks::ShowCellularConfirmation() {
  // Counted when the dialog opens, so waiting steps may move on before the dialog itself is done.
  ++confirmations;
  return std::make_shared<Dialog>();
}

}  // namespace scenix
