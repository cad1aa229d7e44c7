/*
 * Registers the fields of TaskFileInfo and VersionTask with scenix, and turns a VersionTask into a
 * map with four keys and back. ToMap writes the same key names that Of looks up, so a renamed key
 * has to change in both. Of takes a value that holds a VersionTask whole and otherwise goes by the
 * keys, with TasksOf for the list.
 */
#include "launch/splitserver/file_task.h"

#include "engine/object/register.h"

namespace Druv::Res {

using scenix::FromValue;
using scenix::Value;

namespace {

// A plain list is converted into a new vector; anything else must already hold a shared one. A
// scenix::Error from either becomes null, so that Of can still fill the other fields.
scenix::SharedRef<FileTasks> TasksOf(const Value& list) try {
  if (list.OpenTable().AsList() != nullptr)
    return std::make_shared<FileTasks>(FromValue<FileTasks>(list));
  return FromValue<scenix::SharedRef<FileTasks>>(list);
} catch (const scenix::Error&) {
  return nullptr;
}

const auto kFile = scenix::Register<TaskFileInfo>()
                       .Field<&TaskFileInfo::abName>()
                       .Field<&TaskFileInfo::abSize>()
                       .Field<&TaskFileInfo::checkSum>()
                       .Field<&TaskFileInfo::downloadUrl>()
                       .Field<&TaskFileInfo::savePath>()
                       .Field<&TaskFileInfo::finalSavePath>()
                       .Field<&TaskFileInfo::isExistInRecord>();
const auto kVersion = scenix::Register<VersionTask>()
                          .Field<&VersionTask::taskList>()
                          .Field<&VersionTask::totalSize>()
                          .Field<&VersionTask::fileCount>()
                          .Field<&VersionTask::version>();

}  // namespace

Value VersionTask::ToMap() const {
  return scenix::ValueMap{{"version", version},
                          {"taskList", scenix::ToValue(taskList)},
                          {"fileCount", fileCount},
                          {"totalSize", totalSize}};
}

VersionTask VersionTask::Of(const Value& verTask) {
  const Value map = verTask.OpenTable();
  const auto* shared = map.As<scenix::SharedObject>();
  // Another class's shared object isn't taken whole but read by key.
  if (shared != nullptr && shared->type == &scenix::ClassOf<VersionTask>()) {
    return FromValue<VersionTask>(verTask);
  }
  return {.taskList = TasksOf(map["taskList"]),
          .totalSize = map["totalSize"].ToInt(),
          .fileCount = static_cast<int32_t>(map["fileCount"].ToInt()),
          .version = static_cast<int32_t>(map["version"].ToInt())};
}

}  // namespace Druv::Res
