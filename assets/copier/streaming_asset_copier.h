#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "assets/copier/copy_worker.h"
#include "engine/object/value.h"
#include "engine/scene/component.h"

namespace Druv::Base {
class hashCheck;
}

namespace Druv::Caching {

// Copies the bundles that ship with the application into the download cache, where the bundle
// manager then finds them. A file counts as good by its length. What fails is tried again after 10
// s, up to three times; a version that was copied whole is noted in the preferences and never
// copied again. The main thread decides and renames, workers move the bytes. It outlives scenes.
class StreamingAssetCopier : public scenix::Component {
 public:
  using List = scenix::SharedRef<Base::hashCheck>;

  static constexpr int32_t MAX_RETRY_COUNT = 3;
  static constexpr int32_t THREAD_COUNT = 4;
  static constexpr int32_t RENAME_BATCH_SIZE = 10;
  static constexpr int32_t TASKS_PER_FRAME = 10;
  static constexpr int32_t MAX_CONCURRENT_TASKS = 15;

  static scenix::Ref<StreamingAssetCopier> Instance();

  void StartCopyStreamingasset();  // by the bundle manager's list of shipped bundles
  // Ends what is under way. From then on the list finds its bundles where the copier does.
  void StartCopyStreamingassetWithHashCheck(const List& hashCheck, int32_t version);
  void Clear();

  int32_t GetCopyCompleteFlag() const;  // 1: this version has been copied
  int32_t GetStreamingLocalFilesVer() const;
  float GetCopyProgress() const;
  bool GetCopyStatistics(int32_t& total, int32_t& completed) const;  // whether it is complete
  float GetCopyDuration() const;                                     // real seconds
  void GetCopyTimeInfo(float& startTime, float& endTime, float& duration) const;

  static std::string GetCacheTargetPath(const std::string& md5, const std::string& abName);
  std::string SpecifyVersionPathFunc(const std::string& assetBundleName);
  // False, with nothing left of either file, unless a target of the list's size results.
  bool MoveTempFileToTargetFile(const std::string& assetBundleName, const std::string& tempFilePath,
                                const std::string& targetFilePath);

  void Awake() override;
  void OnDestroy() override;

  bool isCopyingRunning = false;

 private:
  struct Run;
  enum class Submission { Skipped, Rescued, Submitted };

  void Begin();
  scenix::Routine CheckCopyComplete();
  scenix::Routine ExecuteCopyStreamingassetToNewCaching(bool retryFailedOnly);
  bool CountRetry(bool retryFailedOnly);
  bool Prepare(bool retryFailedOnly);
  scenix::Routine WaitForCopyComplete(bool retryFailedOnly);
  void InitializeCopyWorker();
  void SubmitBatch(Run& run);
  Submission Submit(const std::string& name);
  bool MoveIntoPlace(const std::string& name, const std::string& target);
  scenix::Routine RenameAll(scenix::SharedRef<Run> run);
  std::string SourcePathIn(const Base::hashCheck& list, const std::string& name);

  // The ends of a run (copy_outcome.cpp).
  void Evaluate(Run& run);
  void EndInAnomaly(const Run& run);
  void EndWithFailedTasks(const Run& run);
  void EndInSuccess(const Run& run);
  void Track(const std::string& event, const scenix::ValueMap& values = {}) const;
  std::string CompleteKey() const;

  static const bool kSteps;
  static inline scenix::Ref<StreamingAssetCopier> _instance;

  int32_t currentRetryCount = 0;
  std::optional<std::string> assetbundlesSplitApkPath;
  bool isFindedSplitApkPath = false;
  int32_t resourceVersion = 0;
  std::unique_ptr<StreamingAssetCopyWorker> copyWorker;
  List specifyHashCheck;
  int32_t totalCopyCount = 0;
  int32_t completedCopyCount = 0;
  bool isCopyingComplete = false;
  bool isCopyingFailed = false;
  std::vector<StreamingAssetCopyWorker::Task> submittedTasksList;
  std::set<std::string> failedTaskNames;
  float copyStartTime = 0;
  float copyEndTime = 0;
  float copyDuration = 0;
};

// What one run has done so far.
struct StreamingAssetCopier::Run {
  bool isRetry = false;
  std::vector<std::string> names = {};
  size_t next = 0;
  int32_t skipped = 0;
  std::set<std::string> unsubmitted = {};  // after an error
  std::set<std::string> unwritten = {};    // copied, but not moved into place

  struct {
    int32_t total, completed, failed, skipped;
    int32_t Processed() const { return completed + failed + skipped; }
  } worker = {};

  int32_t Count() const { return static_cast<int32_t>(names.size()); }
};

}  // namespace Druv::Caching
