// Whole files, and lists of them.

#include <algorithm>
#include <exception>
#include <filesystem>

#include <fnmatch.h>

#include "core/crypto/file_ed.h"
#include "core/logging/trace_log.h"
#include "engine/base/file.h"
#include "engine/base/text.h"
#include "engine/device/device.h"
#include "engine/object/register.h"
#include "platform/utility/utility.h"

namespace Druv::Script {

using Base::TraceLog;
using scenix::Device;
namespace fs = std::filesystem;

namespace {

// The iterator's type decides the depth: a plain one stays in the folder, a recursive one goes
// into its subfolders. The pattern is held against the file's name and not its path. A folder that
// can't be opened throws.
template <class Iterator>
Utility::Texts List(const fs::path& folder, const std::string& pattern) {
  // Only "*" and "?" are wild, and "*.*" is every name.
  const std::string wild = pattern == "*.*" ? "*" : scenix::Replace(pattern, "[", "[[]");
  Utility::Texts files;
  for (const fs::directory_entry& entry : Iterator(folder)) {
    if (!entry.is_regular_file()) continue;
    // FNM_NOESCAPE makes a backslash an ordinary character. A leading dot needs no special
    // pattern, so "*" finds ".nomedia" too.
    if (fnmatch(wild.c_str(), entry.path().filename().c_str(), FNM_NOESCAPE) == 0)
      files.push_back(entry.path());
  }
  // The file system gives entries in no promised order; sorting makes the result repeatable.
  std::ranges::sort(files);
  return files;
}

}  // namespace

std::string Utility::GetPersistentDataPath() {
  if (!Device::Profile().isEditor) return Device::PersistentDataPath();
  return scenix::Replace(fs::current_path().string(), "\\", "/");
}

// False for a folder, and also when the path can't be examined, since the error is dropped.
bool Utility::FileIsExist(const std::string& path) {
  std::error_code ignored;
  return fs::is_regular_file(path, ignored);
}

// A missing file gives no value, while an empty one gives zero bytes.
std::optional<scenix::Bytes> Utility::ReadAllBytes(const std::string& path) {
  if (!FileIsExist(path)) return std::nullopt;
  return scenix::ReadFile(path);
}

// Three outcomes to tell apart: the text, an empty text if there is no such file, and no value if
// reading failed, which is logged.
Utility::MaybeText Utility::ReadTextFile(const std::string& path) {
  if (!FileIsExist(path)) return "";
  try {
    return Common::FileEd::ReadAllText(path);
  } catch (const std::exception& error) {
    scenix::Log::Exception(error);
    return std::nullopt;
  }
}

// Reports failure by returning false and doesn't let a std::exception from the writing reach the
// script; the reason goes to the log.
bool Utility::WriteTextFile(const std::string& path, const std::string& szData) {
  if (path.empty()) return false;
  try {
    scenix::WriteFileAtomic(path, szData);
    return true;
  } catch (const std::exception& error) {
    TraceLog::PrintError(TraceLog::TextOf(error));
    return false;
  }
}

// The path is added to the data path as plain text, so a separator between them must be part of
// one or the other. The list is replaced and not extended.
void Utility::SearchFiles(const std::string& path, const std::string& pattern, Texts& files) {
  files = List<fs::recursive_directory_iterator>(Device::DataPath() + path, pattern);
}

// Throws if the folder is missing, unlike the overload with a pattern, which returns an empty
// list.
Utility::Texts Utility::GetFiles(const std::string& path) {
  return List<fs::directory_iterator>(path, "*");
}

Utility::Texts Utility::GetFiles(const std::string& path, const std::string& searchPattern,
                                 SearchOption searchOption) {
  // The part after the last slash is dropped: "a/b/" lists a/b, but "a/b" lists a. To list a
  // folder, end its path with a slash.
  const fs::path folder = fs::path(path).parent_path();
  if (std::error_code ignored; !fs::is_directory(folder, ignored)) return {};
  if (searchOption == SearchOption::AllDirectories)
    return List<fs::recursive_directory_iterator>(folder, searchPattern);
  return List<fs::directory_iterator>(folder, searchPattern);
}

namespace {

using scenix::Overload;
const bool kSearchOption = scenix::RegisterEnum<SearchOption, SearchOption::TopDirectoryOnly,
                                                SearchOption::AllDirectories>();

// GetFiles has two forms, so its bare address would be ambiguous; Overload names the one meant.
const auto kFiles =
    scenix::Extend<Utility>()
        .Method<Overload<Utility::Texts(const std::string&)>(&Utility::GetFiles)>()
        .Method<Overload<Utility::Texts(const std::string&, const std::string&, SearchOption)>(
            &Utility::GetFiles)>()
        .Method<&Utility::GetPersistentDataPath>()
        .Method<&Utility::FileIsExist>()
        .Method<&Utility::ReadAllBytes>()
        .Method<&Utility::ReadTextFile>()
        .Method<&Utility::WriteTextFile>()
        .Method<&Utility::SearchFiles>();

}  // namespace

}  // namespace Druv::Script
