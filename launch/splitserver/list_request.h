#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "launch/fetch/file_list.h"
#include "launch/fetch/multi_fetch.h"
#include "launch/splitserver/config_store.h"

namespace Druv::Res {

// One request for the file list of a server's version: first as an archive, then as plain text. It
// holds what has come of both tries, and the steps that don't depend on how they are fetched. Main
// thread.
class ListRequest : public std::enable_shared_from_this<ListRequest> {
 public:
  using Callback = SplitServerConfigStore::Callback;
  using EventSender = SplitServerConfigStore::EventSender;

  ListRequest(const std::string& url, int32_t version, int32_t timeout, const Callback& onResult,
              EventSender send);

  // The whole request, through the fetch that never gives up. The archive is tried until its
  // failures count more than `tryUnpackAndDownloadTime`; one that doesn't unpack counts twice.
  void FetchUntilAnswered(int32_t tryUnpackAndDownloadTime);

  // --- Steps for those who fetch by themselves.
  bool HasList() const { return list_ != nullptr; }
  bool IsOverdue() const;
  double GetStartTime() const { return startTime_; }
  std::string GetListPath() const;
  void TurnToText() { isText_ = true; }
  // The reason why the form that is being tried has failed.
  void Fail(const std::string& message);
  void Fail(const std::exception& error);  // also logged
  // Puts the archive's list at the list's path. Throws when it has none.
  bool Unpack(const std::string& archive);
  scenix::Routine ReadList(bool isAsync);
  void Parse(const std::string& text);
  void Finish();  // the event, then the callback

 private:
  bool TakeArchive(const Launch::FetchedFile& file);
  void FetchText();
  void TakeText(const Launch::FetchedFile& file);
  void UseCollectionKey(const char* logged);
  void Report();

  const std::string url_;
  const int32_t version_;
  const int32_t timeout_;  // seconds
  const Callback onResult_;
  const EventSender send_;
  const double startTime_;
  Launch::ResourceKeys keys_;
  scenix::SharedRef<Base::hashCheck> list_;
  bool isText_ = false;
  std::string bytesError_;
  std::string textError_;
  int32_t failTime_ = 0;
};

}  // namespace Druv::Res
