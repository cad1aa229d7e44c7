/*
 * Writes the updater's files and its persistent list to disk, and decides by the beginning of a
 * bundle's name whether its path gets the ending ".zip". The list is written through SaveFile,
 * like other content. The set of beginnings starts out empty, so until SetEncryptSets or a script
 * fills it, paths come back unchanged.
 */
#include "launch/updater/assets_sync.h"

#include <algorithm>
#include <filesystem>

#include "assets/versions/hash_check.h"
#include "engine/base/file.h"
#include "engine/base/log.h"
#include "engine/object/register.h"

namespace global {

using scenix::Log;

// A null list is accepted and, like a clean one, leaves the disk as it is.
void AssetsSync::UpdateFileTxt(const scenix::SharedRef<Druv::Base::hashCheck>& hashLocal) {
  if (!hashLocal || !hashLocal->IsDirty()) return;
  hashLocal->SetDirty(false);  // first, or a change during the writing would never be written
  try {
    const std::string json = hashLocal->ToJson();
    Log::Info("UpdateFileTxt:{0} {1}", hashLocal->Count(), json);
    SaveFile(m_BaseDownloadingPath + "files.txt", json, "");
  } catch (...) {
    // The list isn't on disk, so it counts as changed again and the next call retries. The error
    // still reaches the caller.
    hashLocal->SetDirty(true);
    throw;
  }
}

// The value itself tells whether it is text or bytes; with another kind this throws before a file
// is touched.
void AssetsSync::SaveFile(const std::string& path, const scenix::Value& bytes, const std::string&) {
  Log::Info("SaveFile:" + path);
  if (const std::string* text = bytes.AsText())
    scenix::WriteFileAtomic(path, *text);
  else if (const scenix::Bytes* content = bytes.AsBytes())
    scenix::WriteFileAtomic(path, *content);
  else
    scenix::ThrowWrongValue("text or bytes", bytes);
}

// Makes the folders above the path, not the path itself: "a/b/c.txt" gives "a/b". Folders that
// exist are no error.
void AssetsSync::CheckDir(const std::string& path) {
  std::filesystem::create_directories(std::filesystem::path(path).parent_path());
}

void AssetsSync::SetEncryptSets() {
  sAssetEncrptSets = {"luascript", "configs", "art/characters"};
}

// A plain comparison of beginnings that isn't bound to whole folder names: "configs" also covers
// "configs2/x".
bool AssetsSync::IsEncryptType(const std::string& fileName) const {
  return std::ranges::any_of(sAssetEncrptSets,
                             [&](const std::string& set) { return fileName.starts_with(set); });
}

// The name decides and the path is changed: for "luascript/edition.lua" the path gets ".zip", for
// "art/note.txt" it doesn't. A manifest keeps its path whatever its name.
std::string AssetsSync::GetEncryPath(const std::string& path, bool isManifest,
                                     const std::string& fileName) const {
  return !isManifest && IsEncryptType(fileName) ? path + ".zip" : path;
}

std::string AssetsSync::ToJson(const scenix::Value& o) {
  return Launch::Utils::ToJson(o);
}

void AssetsSync::print(const scenix::Value& message) {
  Log::Info(scenix::ToText(message));
}

namespace {

// The empty string is the default for SaveFile's last argument, so scripts may leave it out. ToObj
// is a template and needs one type and a name given here.
const auto kSync = scenix::Register<AssetsSync>()
                       .Property<&AssetsSync::Instance>()
                       .Field<&AssetsSync::m_BaseDownloadingPath>()
                       .Field<&AssetsSync::file_url>()
                       .Field<&AssetsSync::resource_url>()
                       .Field<&AssetsSync::sAssetEncrptSets>()
                       .Method<&AssetsSync::UpdateFileTxt>()
                       .Method<&AssetsSync::SaveFile>(std::string())
                       .Method<&AssetsSync::CheckDir>()
                       .Method<&AssetsSync::SetEncryptSets>()
                       .Method<&AssetsSync::IsEncryptType>()
                       .Method<&AssetsSync::GetEncryPath>()
                       .Method<&AssetsSync::ToJson>()
                       .MethodNamed<&AssetsSync::ToObj<scenix::Value>>("ToObj")
                       .Method<&AssetsSync::print>();

}  // namespace

}  // namespace global
