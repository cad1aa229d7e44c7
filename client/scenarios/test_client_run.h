#pragma once

#include <chrono>
#include <filesystem>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include <gtest/gtest.h>

#include "client/scenarios/test_process.h"

namespace client {

// One run of the client that plays a scenario's story. No wait lasts longer than two minutes from
// its start (or SCENARIO_SECONDS). A failure tells why, with what the game printed and the log.
class ClientRun {
 public:
  ClientRun(std::vector<std::string> arguments, std::vector<std::string> variables,
            const std::filesystem::path& files, std::vector<std::string> allowedErrors);

  // Waits for the end. Good when the story has reached its own, no check has failed, no error was
  // logged but the allowed and the expected ones, and the process has ended with the status 0.
  testing::AssertionResult Finish();

  // These fail as soon as the run has gone wrong, or has ended without it.
  testing::AssertionResult WaitUntil(const std::function<bool()>& condition);
  testing::AssertionResult WaitForLine(std::string_view part);  // that the game prints

  // As when the system ends it, wherever the story is. Good when all was, and the process has ended
  // with the status 0, or with that for a game that hadn't come yet.
  testing::AssertionResult End();
  // As when the battery is empty. Fails when the run had gone wrong before.
  testing::AssertionResult Kill();

  bool HasPrinted(std::string_view part) const;
  std::vector<std::string> GetLines() const { return process_.ReadOutput(); }  // of the game
  std::vector<std::string> GetLog() const { return process_.ReadErrors(); }

 private:
  testing::AssertionResult WaitForEnd(std::string_view goodEnd = {});  // besides the status 0
  std::string FindFault() const;                                       // empty: none so far
  testing::AssertionResult Fail(const std::string& reason);

  const std::vector<std::string> allowedErrors_;
  const std::chrono::steady_clock::time_point deadline_;
  TestProcess process_;
};

}  // namespace client
