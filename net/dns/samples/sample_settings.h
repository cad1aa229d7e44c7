#pragma once

#include <string>
#include <vector>

// What the kit's samples share. Their servers and their account come from the game configuration,
// by the keys named here; without those they are names that lead nowhere.
namespace Kelvo::Network::DNS::Sample {

std::string EchoUrl(const std::string& path);     // DNS_SAMPLE_ECHO_HOST, over https
std::string JsonApiUrl(const std::string& path);  // DNS_SAMPLE_JSON_HOST, over https
std::string CdnUrl(const std::string& path);      // DNS_SAMPLE_CDN_HOST, over http
std::string FileListUrl();
std::string BundleUrl();                    // on the same host, over https
std::string LoginUrl();                     // DNS_SAMPLE_API_HOST
std::vector<std::string> HostsToPrewarm();  // those two, and DNS_SAMPLE_GAME_CDN_HOST
std::string UserName();                     // DNS_SAMPLE_USER
std::string Password();                     // DNS_SAMPLE_PASSWORD

// False, with a log line, in an editor that runs no frames.
bool CheckPlaying();

// Counts the answers to requests that were sent together.
struct Batch {
  int total;
  int successes = 0;
  int failures = 0;

  bool IsComplete() const noexcept { return successes + failures == total; }
  void LogCounts() const;
};

}  // namespace Kelvo::Network::DNS::Sample
