// A loop that calls what scripts can replace goes over a Walk (engine/base/walk.h), since they may
// change its list. This reads the sources for loops over shared lists that do so and don't. It sees
// calls by `->` only, and goes by names.

#include <filesystem>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include <gtest/gtest.h>

#include "engine/base/file.h"
#include "engine/base/text.h"
#include "engine/object/class.h"
#include "engine/object/hotfix_slot.h"

namespace scenix {
namespace {

namespace fs = std::filesystem;
using Lines = std::vector<std::string>;

constexpr std::string_view kWordLetters =
    "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789_";

// Without names that mostly mean a map or an object of the engine.
std::set<std::string_view> FindReplaceableNames() {
  std::set<std::string_view> names;
  std::set<std::string_view> others = {"Add", "Contains", "Find", "Get", "Remove", "Set"};
  for (const Class* type : Class::All()) {
    for (const std::string_view name : HotfixSlot::GetNames(*type)) {
      (type->IsOfEngine() ? others : names).insert(name);
    }
  }
  for (const char* ours :
       {"Clear", "Dispose", "IsPlaying", "LateUpdate", "Play", "Stop", "Update"}) {
    others.erase(ours);
  }
  std::erase_if(names, [&](std::string_view name) { return others.contains(name); });
  return names;
}

size_t FindClosing(std::string_view text, size_t from) {
  int depth = 0;
  for (; from < text.size(); ++from) {
    if (text[from] == '(') ++depth;
    if (text[from] == ')' && depth-- == 0) break;
  }
  return from;
}

// The whole statement that begins in a line.
std::string StatementAt(const Lines& lines, size_t line) {
  std::string text;
  int depth = 0;
  for (; line < lines.size(); ++line) {
    for (const char c : lines[line]) depth += (c == '{') - (c == '}');
    text += lines[line] + '\n';
    if (depth <= 0 && (lines[line].ends_with(';') || lines[line].ends_with('}'))) break;
  }
  return text;
}

// Whether a word is the name of a function's own list, which nobody else can change.
bool IsLocal(const Lines& lines, size_t line, const std::string& word) {
  if (word.find_first_not_of(kWordLetters) != word.npos) return false;
  while (line-- > 0 && (lines[line].empty() || lines[line][0] == ' ')) {
    for (const char* end : {" =", ";", "{", "(", "[", "]", ","}) {
      const size_t at = lines[line].find(' ' + word + end);
      if (at != std::string::npos && at > 0 && lines[line][at - 1] != '&') return true;
    }
  }
  return false;
}

void CheckFile(const fs::path& file, const std::set<std::string_view>& replaceable) {
  const Lines lines = Split(*TryReadText(file), '\n');
  for (size_t i = 0; i < lines.size(); ++i) {
    const size_t colon = lines[i].find(" : ");
    if (!Trim(lines[i]).starts_with("for (") || colon == std::string::npos) continue;
    const std::string loop = StatementAt(lines, i);
    const size_t end = FindClosing(loop, colon + 3);
    const std::string range = loop.substr(colon + 3, end - colon - 3);
    if (range.ends_with(')') || range.ends_with('}') || IsLocal(lines, i, range)) continue;
    for (size_t call = end; (call = loop.find("->", call)) != std::string::npos;) {
      call += 2;
      const size_t nameEnd = loop.find_first_not_of(kWordLetters, call);
      const std::string name = loop.substr(call, nameEnd - call);
      if (loop[nameEnd] != '(' || !replaceable.contains(name)) continue;
      ADD_FAILURE() << file.native() << ":" << i + 1 << ": scripts can replace " << name
                    << ": go over Walk(" << range << ")";
      break;
    }
  }
}

TEST(Walks, AreTakenWhereALoopCallsWhatScriptsCanReplace) {
  const auto replaceable = FindReplaceableNames();
  EXPECT_TRUE(replaceable.contains("LateUpdate"));
  for (const char* folder : {"core", "assets", "pools", "luahost", "net", "platform", "launch",
                             "ui", "battle", "world", "minigames"}) {
    for (const auto& entry : fs::recursive_directory_iterator(folder)) {
      const std::string name = entry.path().filename();
      const bool isTest = name.starts_with("test_") || name.find("_test.") != name.npos;
      const std::string kind = entry.path().extension();
      if (!isTest && (kind == ".cpp" || kind == ".h")) CheckFile(entry.path(), replaceable);
    }
  }
}

}  // namespace
}  // namespace scenix
