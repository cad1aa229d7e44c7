#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "engine/frame/routine.h"
#include "engine/object/value.h"

namespace scenix {

enum class PackStatus {
  Pending,
  Retrieving,
  Available,
  Loading,
  Loaded,
  Failed,
  WaitingForWifi,
  RequiresUserConfirmation
};

inline constexpr std::string_view kNoPackError = "NoError";

// A pack on its way to the device. It is done once it is available or has failed.
class PackRequest final : public AsyncOperation {
 public:
  PackRequest(std::string pack, ValueList steps);

  PackStatus GetStatus() const;
  float GetProgress() const;  // 0 to 1
  std::string GetError() const;
  bool IsDone() const override;
  // Where a file of the pack lies on the device; none when it has no such file, or isn't there yet.
  std::optional<std::string> GetLocation(std::string_view pathInPack) const;

 private:
  const Value& CurrentStep() const;

  const std::string pack_;
  const ValueList steps_;
  mutable size_t step_ = 0;
  mutable int begunInFrame_;
  mutable int confirmationsBefore_;
};

struct PackSize final : AsyncOperation {
  bool IsDone() const override;

  std::string error{kNoPackError};
  int64_t bytes = 0;
  int64_t doneInFrame = 0;
};

// The store that delivers packs of assets beside the application. Main thread.
//
// Here it is the folder "asset_packs" beside the installed package, with a folder for each pack. A
// pack arrives in the next frame, unless "store.json" in that folder tells another story:
//
//   {"s1": {"size": 1048576, "sizeFrames": 5, "sizeError": "NetworkError", "throws": "no store",
//           "steps": [{"status": "WaitingForWifi"},
//                     {"status": "Retrieving", "progress": 0.5, "frames": 30},
//                     {"status": "Failed", "error": "NetworkError"}]}}
//
// A step that waits for the player lasts until he has been asked. The last step lasts for ever.
class AssetPacks {
 public:
  // These two throw Error when the store can't be reached.
  static SharedRef<PackRequest> Retrieve(const std::string& pack);
  static SharedRef<PackSize> GetDownloadSize(const std::string& pack);

  static bool IsDownloaded(const std::string& pack);  // also by an earlier run
  // Asks the player whether mobile data may be used. Done when the dialog has closed.
  static SharedRef<AsyncOperation> ShowCellularConfirmation();
};

}  // namespace scenix
