/*
 * Watches a running client from outside and turns what it writes into test results. The game's
 * output and the log are read anew for each question, so that only the deadline and the process
 * carry over from call to call. The waits go through WaitUntil, which looks for faults while it
 * polls. Whatever goes wrong ends in Fail, which kills the process and quotes both texts. Finish,
 * End and Kill are three ways to judge an end.
 */
#include "client/scenarios/test_client_run.h"

#include <algorithm>
#include <cstdlib>
#include <span>
#include <thread>
#include <utility>

#include "client/options.h"

namespace client {

namespace {

// What game/bundles/luascript/scenario.lua prints for us.
constexpr std::string_view kStoryEnd = "scenario: the end";
constexpr std::string_view kStoryFailure = "scenario: failed: ";
constexpr std::string_view kStoryExpectation = "scenario: expects the error: ";

constexpr size_t kLinesShown = 150;

// atoi gives 0 for text that is no number. Even then WaitUntil tests its condition once, since it
// looks at the deadline last.
std::chrono::seconds GetRunPatience() {
  const char* seconds = std::getenv("SCENARIO_SECONDS");
  return std::chrono::seconds(seconds == nullptr ? 120 : std::atoi(seconds));
}

bool IsErrorLine(std::string_view line) {
  return line.starts_with("Error: ") || line.starts_with("Exception: ") ||
         line.starts_with("Assert: ");
}

bool HasPart(std::string_view line, std::string_view part) {
  return line.find(part) != line.npos;
}

std::vector<std::string> ExpectedErrorsIn(const std::vector<std::string>& lines) {
  std::vector<std::string> parts;
  for (const std::string& line : lines) {
    if (line.starts_with(kStoryExpectation)) parts.push_back(line.substr(kStoryExpectation.size()));
  }
  return parts;
}

// Of 200 lines, "..." and the last 150 are shown.
std::string LastLinesOf(std::span<const std::string> lines) {
  std::string text = lines.size() > kLinesShown ? "  ...\n" : "";
  for (const std::string& line : lines.last(std::min(lines.size(), kLinesShown))) {
    text += "  " + line + "\n";
  }
  return text;
}

}  // namespace

ClientRun::ClientRun(std::vector<std::string> arguments, std::vector<std::string> variables,
                     const std::filesystem::path& files, std::vector<std::string> allowedErrors)
    : allowedErrors_(std::move(allowedErrors)),
      deadline_(std::chrono::steady_clock::now() + GetRunPatience()),
      process_("client", std::move(arguments), std::move(variables), files) {}

// A failure that the story reports wins over errors in the log. An error line is forgiven when it
// contains a part from the constructor's list or one that the story has announced so far.
std::string ClientRun::FindFault() const {
  const std::vector<std::string> log = GetLog();  // first: an error is announced before it comes
  const std::vector<std::string> lines = GetLines();
  for (const std::string& line : lines) {
    if (line.starts_with(kStoryFailure)) return line.substr(kStoryFailure.size());
  }
  std::vector<std::string> allowed = ExpectedErrorsIn(lines);
  allowed.insert(allowed.end(), allowedErrors_.begin(), allowedErrors_.end());
  for (const std::string& line : log) {
    const auto isIn = [&](const std::string& part) { return HasPart(line, part); };
    if (IsErrorLine(line) && std::ranges::none_of(allowed, isIn)) return "it logged " + line;
  }
  return "";
}

bool ClientRun::HasPrinted(std::string_view part) const {
  return std::ranges::any_of(GetLines(), [&](const auto& line) { return HasPart(line, part); });
}

testing::AssertionResult ClientRun::Fail(const std::string& reason) {
  // Killed first, so that both texts are complete when they are read and no client outlives a
  // failed run.
  process_.Kill();
  return testing::AssertionFailure()
         << "\nThe client's log:\n"
         << LastLinesOf(GetLog()) << "The game printed:\n"
         << LastLinesOf(GetLines()) << "The run failed: " << reason << "\n";
}

testing::AssertionResult ClientRun::WaitUntil(const std::function<bool()>& condition) {
  for (int round = 1;; ++round) {
    // Asked before the condition, so that what the client wrote just before its end is there to be
    // read. In the other order, a line written between the two questions would be missed and the
    // run blamed for ending too early.
    const bool hasEnded = process_.HasEnded();
    const bool isMet = condition();
    // FindFault reads both files whole, so most rounds go without it; 500 rounds of 2 ms put at
    // least a second between two looks.
    if (isMet || hasEnded || round % 500 == 0) {
      if (const std::string fault = FindFault(); !fault.empty()) return Fail(fault);
    }
    if (isMet) return testing::AssertionSuccess();
    if (hasEnded) return Fail("the client has ended too early. " + process_.DescribeBadEnd());
    if (std::chrono::steady_clock::now() > deadline_) return Fail("its time is up");
    std::this_thread::sleep_for(std::chrono::milliseconds(2));
  }
}

testing::AssertionResult ClientRun::WaitForLine(std::string_view part) {
  return WaitUntil([&] { return HasPrinted(part); });
}

testing::AssertionResult ClientRun::WaitForEnd(std::string_view goodEnd) {
  if (auto ended = WaitUntil([&] { return process_.HasEnded(); }); !ended) return ended;
  // This needs the status that HasEnded has stored in the wait above.
  const std::string end = process_.DescribeBadEnd();
  return end.empty() || end == goodEnd ? testing::AssertionSuccess()
                                       : Fail("the client has ended with " + end);
}

testing::AssertionResult ClientRun::End() {
  process_.AskToEnd();
  return WaitForEnd("status " + std::to_string(kNoGame));
}

testing::AssertionResult ClientRun::Finish() {
  if (auto ended = WaitForEnd(); !ended) return ended;
  if (!HasPrinted(kStoryEnd)) return Fail("the story hasn't reached its end");
  const std::vector<std::string> log = GetLog();
  // The reverse of FindFault: each error that the story has announced must also have been logged.
  for (const std::string& part : ExpectedErrorsIn(GetLines())) {
    const auto isIt = [&](const auto& line) { return IsErrorLine(line) && HasPart(line, part); };
    if (std::ranges::none_of(log, isIt)) return Fail("no error was logged with: " + part);
  }
  return testing::AssertionSuccess();
}

testing::AssertionResult ClientRun::Kill() {
  // A client that has already ended by itself is judged like a whole run. Otherwise the end by
  // SIGKILL is no fault, and only what came before it counts.
  if (process_.HasEnded()) return Finish();
  process_.Kill();
  const std::string fault = FindFault();
  return fault.empty() ? testing::AssertionSuccess() : Fail(fault);
}

}  // namespace client
