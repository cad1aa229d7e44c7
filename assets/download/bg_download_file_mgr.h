#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "assets/download/bundle_catalog.h"
#include "engine/object/shared_ref.h"

namespace Druv::Base {

class ChecksumPass;

// The layout of the download cache, and the passes that bring its list in line with what is on
// disk. A bundle lies at <root><name>/<hash>/__data; while it is being downloaded, that file is
// just shorter. Any thread, but for starting and stopping the passes.
class BgDownloadFileMgr {
 public:
  static void InitCachingFileMgr();
  static std::string GetRootPath();  // ends in "/"; empty before the first use

  // Where the bundle of the remote list belongs. Fixed, for the rest of the run, by the first list
  // that knows its hash. Empty, with a log line, for a name that leads out of the cache.
  static std::string GetNewCachingDataPath(const std::string& abName);
  // Where the copy lies that the caching list speaks of.
  static std::string GetCurNewCachingDataPath(const std::string& abName);
  // Where the bundle belongs that has this hash, whatever the lists say.
  static std::string GetDataPathOfHash(const std::string& abName, std::string_view hash);
  static void SetNewCachingPath(const std::string& abName);
  // The same for all bundles of a list at once.
  static void SetNewCachingPaths(const scenix::SharedRef<BundleList>& list);
  // A list's hash text as the cache names its folder: 32 lower-case digits, all 0 for anything
  // else.
  static std::string GetHashFolder(std::string_view hash);

  // Verifies what is on disk against the remote list, in the background, then goes on saving the
  // caching list whenever it changed.
  static void CheckSum();
  static void StopCheckSumThread();
  // The same for the bundles named here, parted by "|"; GetPreABChecked tells when it is over.
  static void PreABCheckSum(const std::string& names);
  static bool GetPreABChecked();

  // Saves the caching list when `list` changed, but looks only once in 2 s.
  static void CheckSaveCacheFileTxt(const scenix::SharedRef<BundleList>& list);
  static void DisposeBgDownloadFile();

  // Replaces a file of the data folder by one line of text.
  static void SaveInfo(const std::string& path, const std::string& text);

  static constexpr int CHECK_SUM_NUM = 300;  // verified files after which the list is saved

 private:
  // The bodies of the two threads.
  static void ThreadCheckSum(const scenix::SharedRef<ChecksumPass>& pass);
  static void ThreadPreABCheckSum(const scenix::SharedRef<ChecksumPass>& pass,
                                  const std::string& names);
  static void StopPreCheckThread();

  static const bool kSteps;
};

}  // namespace Druv::Base
