/*
 * Takes the project's list line by line, turns each entry into an absolute path below the effects
 * folder, and logs whether a folder is there, then the totals. Main ignores its arguments.
 */
#include "tools/project/folder_checker.h"

#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/object/register.h"
#include "tools/project/text_files.h"

namespace global {

using namespace scenix;
namespace fs = std::filesystem;

namespace {

constexpr char kList[] = R"(Assets\Scripts\ExecLua\list.txt)";
constexpr char kEffects[] = R"(Assets\Art\Effects\Effects)";
constexpr char kMetadataSuffix[] = ".meta";

// The project writes its paths with backslashes.
fs::path AsPath(std::string_view written) {
  return Replace(written, "\\", "/");
}

}  // namespace

void FolderChecker::Main(const std::vector<std::string>&) {
  CheckFolder();
}

void FolderChecker::CheckFolder() {
  int allNum = 0;
  int dirNum = 0;
  for (const std::string& line : tools::ReadLines(AsPath(kList))) {
    // Blank lines are left out of both totals.
    if (Trim(line).empty()) continue;
    // Relative parts are resolved as text from the working folder, so the path needn't exist.
    const fs::path full = absolute(AsPath(kEffects) / AsPath(Trim(line))).lexically_normal();
    // An entry may name the metadata beside a folder: "Fire.meta" is looked up as "Fire".
    const std::string path = Replace(full.string(), kMetadataSuffix, "");
    const bool exists = fs::is_directory(path);
    Log::Info(path);
    Log::Info("{0} {1}", path, exists);
    ++allNum;
    if (exists) ++dirNum;
  }
  Log::Info("allNum={0} dirNum={1}", allNum, dirNum);
}

namespace {
const auto kFolderChecker =
    Register<FolderChecker>().Method<&FolderChecker::Main>().Method<&FolderChecker::CheckFolder>();
}  // namespace

}  // namespace global
