#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "core/runtime/static_cleanup.h"
#include "engine/frame/routine.h"
#include "net/texts.h"

namespace Druv::Base {

// The game's one switch for HTTP-DNS, and its way to the kit. While it is off, every resolution
// answers "no" at once. Main thread.
class DNSResolver : public IStaticCleanup {
 public:
  using Answer = scenix::Delegate<void(bool ok, const MaybeText& ip)>;
  using FailureTimes = scenix::OrderedMap<std::string, double>;

  static constexpr std::string_view kSwitchKey = "sw_use_new_httpWithDNS";
  static constexpr std::string_view DNS_ERROR_ALL_FAILED = "All DNS services failed";
  static constexpr std::string_view DNS_ERROR_INVALID_URL = "Invalid";

  // At first use it is switched on when the stored switch holds 1. A restart switches it off.
  static const scenix::SharedRef<DNSResolver>& Instance();

  // Answers whether it is on afterwards.
  bool EnableDNSService(bool enable, const std::vector<std::string>& preResolveURLs = {});
  bool IsEnabled() const noexcept { return _isEnabled; }

  // These call back once, after `timeout` seconds of real time at the latest; with a kept answer in
  // their first step.
  scenix::Routine ResolveURL(std::string url, float timeout, Answer callback);
  scenix::Routine ResolveHostName(std::string hostName, float timeout, Answer callback);
  // Begin resolving, so that a later question finds the answer kept.
  void PreResolveURLs(const std::vector<std::string>& urls);
  void PreResolveURL(const std::string& url);

  static MaybeText ExtractHostName(const std::string& url);
  static std::string ReplaceHostWithIP(const std::string& url, const std::string& ip);

  // A URL that no service could resolve isn't asked for again for a while of game time.
  bool CheckAndMarkFailedURL(const std::string& url, const std::string& error);
  bool HasFailedLately(const std::string& url) const;
  const FailureTimes& GetFailedUrlMap() const noexcept { return _failedUrlMap; }
  float GetErrUrlTTL() const noexcept { return _errUrlTTL; }

  // Level 0: problems, at most one a second unless more is asked for; 1: failures; 2: progress.
  void Log(int32_t level, const std::string& message);
  void SetLogLevel(int32_t level);  // and stores it
  int32_t GetLogLevel() const noexcept { return _logLevel; }

  void CleanupStaticVariables() override;
  int GetCleanupPriority() override;
  std::string GetCleanupTargetName() override;

 private:
  struct Question;

  DNSResolver();
  scenix::Routine Resolve(Question question, float timeout, Answer callback);
  void ApplyLogLevel();

  static constexpr float _ignoreLevelZeroLogInterval = 1;
  static constexpr float _errUrlTTL = 5;

  bool _isEnabled = false;
  int32_t _logLevel;
  double _lastLogOutputTime = 0;
  FailureTimes _failedUrlMap;
};

}  // namespace Druv::Base
