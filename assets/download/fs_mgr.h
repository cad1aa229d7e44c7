#pragma once

#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <string>

#include "assets/download/file_stream.h"
#include "core/runtime/static_cleanup.h"

namespace Druv::Base {

// Knows which files of the data folder are open, so that no two writers, nor a writer and somebody
// who deletes, meet on one file. Whoever got a stream gives it back with one Return. Any thread.
class FSMgr : public IStaticCleanup {
 public:
  static scenix::SharedRef<FSMgr> Instance();

  // The one stream of the path; the file and its folder are made when missing. Null, with a log
  // line, when somebody holds it, when it can't be opened, and for a path outside the data folder.
  scenix::SharedRef<FileStream> Get(const std::string& path);
  // A stream that isn't the path's current one changes nothing.
  void Return(const std::string& path, const scenix::SharedRef<FileStream>& stream);

  bool IsFree(const std::string& path) const;
  bool isOccupate(const std::string& path) const;

  // Deletes the file unless somebody holds it or `isBad` says that it got better meanwhile; nobody
  // can get hold of it in between. False when it stays. Throws Error when it can't be deleted.
  bool DeleteIfFree(const std::string& path, const std::function<bool()>& isBad);
  // Gives a stream back together with the file's end.
  void ReturnAndDelete(const std::string& path, const scenix::SharedRef<FileStream>& stream);

  void Print() const;
  void Dispose();

  void CleanupStaticVariables() override;
  int GetCleanupPriority() override;
  std::string GetCleanupTargetName() override;

 private:
  struct FileStreamVO {
    int mReference = 0;
    scenix::SharedRef<FileStream> mFs;
  };
  using Records = std::map<std::string, FileStreamVO>;

  static Records::iterator FindHeld(const std::string& path,
                                    const scenix::SharedRef<FileStream>& stream);
  static scenix::SharedRef<FSMgr> Forget();

  static Records cacheDic;
  static std::mutex m_lockObj;  // guards the records and the instance
  static scenix::SharedRef<FSMgr> instance;
};

}  // namespace Druv::Base
