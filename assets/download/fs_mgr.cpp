#include "assets/download/fs_mgr.h"

#include <algorithm>
#include <filesystem>
#include <utility>

#include "core/logging/trace_log.h"
#include "engine/base/file.h"
#include "engine/base/log.h"
#include "engine/device/device.h"
#include "engine/object/register.h"

namespace Druv::Base {

namespace {

// One spelling for each file. Nothing for a path outside the data folder or with a ".." step: names
// in it may come from a list that a server sent, and must not lead elsewhere.
std::string Normalise(const std::string& path) {
  const std::filesystem::path given(path);
  const std::string normal = given.lexically_normal().string();
  const bool isInside = normal.starts_with(scenix::Device::PersistentDataPath() + "/") &&
                        given.has_filename() && path.find('\0') == std::string::npos &&
                        std::find(given.begin(), given.end(), "..") == given.end();
  return isInside ? normal : "";
}

void Delete(const std::string& path) {
  scenix::MakeRoomForFile(path);
  std::filesystem::remove(path);
}

}  // namespace

FSMgr::Records FSMgr::cacheDic;
std::mutex FSMgr::m_lockObj;
scenix::SharedRef<FSMgr> FSMgr::instance;

scenix::SharedRef<FSMgr> FSMgr::Instance() {
  std::unique_lock lock(m_lockObj);
  if (instance) return instance;
  const auto made = instance = std::make_shared<FSMgr>();
  lock.unlock();
  StaticVariableCleanupManager::RegisterCleanupTarget(made);
  return made;
}

scenix::SharedRef<FileStream> FSMgr::Get(const std::string& path) {
  if (path.empty()) return nullptr;
  const std::string key = Normalise(path);
  if (key.empty()) {
    TraceLog::PrintError("FileStream Get, not in the data folder: " + path);
    return nullptr;
  }
  std::unique_lock lock(m_lockObj);
  FileStreamVO& record = cacheDic[key];
  if (record.mReference >= 1) {
    lock.unlock();
    TraceLog::PrintError("FilsStream Get mReference >= 1：" + path);
    return nullptr;
  }
  try {
    record.mFs = std::make_shared<FileStream>(key);
    record.mReference = 1;
    return record.mFs;
  } catch (const std::exception& error) {
    lock.unlock();
    scenix::Log::Error("{0}", error.what());
    return nullptr;
  }
}

void FSMgr::Return(const std::string& path, const scenix::SharedRef<FileStream>& stream) {
  std::unique_lock lock(m_lockObj);
  const auto record = FindHeld(path, stream);
  if (record == cacheDic.end()) {
    lock.unlock();
    scenix::Log::Info("Return false:{0}", path);
    return;
  }
  record->second.mFs->Close();
  cacheDic.erase(record);
}

void FSMgr::ReturnAndDelete(const std::string& path, const scenix::SharedRef<FileStream>& stream) {
  std::lock_guard lock(m_lockObj);
  const auto record = FindHeld(path, stream);
  if (record == cacheDic.end()) return;
  record->second.mFs->Close();
  const std::string file = record->first;
  cacheDic.erase(record);
  Delete(file);
}

// The record that `stream` holds; scripts may leave the stream out.
FSMgr::Records::iterator FSMgr::FindHeld(const std::string& path,
                                         const scenix::SharedRef<FileStream>& stream) {
  const auto record = cacheDic.find(Normalise(path));
  if (record == cacheDic.end() || record->second.mReference == 0) return cacheDic.end();
  return stream && stream != record->second.mFs ? cacheDic.end() : record;
}

bool FSMgr::IsFree(const std::string& path) const {
  if (path.empty()) return false;
  std::lock_guard lock(m_lockObj);
  const auto record = cacheDic.find(Normalise(path));
  return record == cacheDic.end() || record->second.mReference == 0;
}

bool FSMgr::isOccupate(const std::string& path) const {
  std::lock_guard lock(m_lockObj);
  const auto record = cacheDic.find(Normalise(path));
  return record != cacheDic.end() && record->second.mReference == 0;
}

bool FSMgr::DeleteIfFree(const std::string& path, const std::function<bool()>& isBad) {
  const std::string key = Normalise(path);
  if (key.empty()) throw scenix::Error("can't delete " + path + ": not in the data folder");
  std::lock_guard lock(m_lockObj);
  const auto record = cacheDic.find(key);
  if (record != cacheDic.end() && record->second.mReference > 0) return false;
  if (!isBad()) return false;
  Delete(key);
  return true;
}

void FSMgr::Print() const {
  std::lock_guard lock(m_lockObj);
  for (const auto& [path, record] : cacheDic) {
    if (record.mFs) scenix::Log::Error("Fsmgr error:{0}:{1}", path, record.mReference);
  }
}

void FSMgr::Dispose() {
  const auto self = Forget();
  StaticVariableCleanupManager::UnregisterCleanupTarget(this);
}

void FSMgr::CleanupStaticVariables() {
  Dispose();
}

// Closes every file. The object itself ends with whoever still holds it.
scenix::SharedRef<FSMgr> FSMgr::Forget() {
  std::lock_guard lock(m_lockObj);
  for (const auto& [path, record] : std::exchange(cacheDic, {})) {
    if (record.mFs) record.mFs->Close();
  }
  return std::exchange(instance, nullptr);
}

int FSMgr::GetCleanupPriority() {
  return 300;
}

std::string FSMgr::GetCleanupTargetName() {
  return "FSMgr";
}

namespace {

const auto kFSMgr = scenix::Register<FSMgr, IStaticCleanup>()
                        .Property<&FSMgr::Instance>("Instance")
                        .Method<&FSMgr::Get>()
                        .Method<&FSMgr::Return>()
                        .Method<&FSMgr::IsFree>()
                        .Method<&FSMgr::isOccupate>()
                        .Method<&FSMgr::Print>()
                        .Method<&FSMgr::Dispose>();

}  // namespace

}  // namespace Druv::Base
