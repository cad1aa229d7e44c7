/*
 * Answers questions about a task while another thread may be carrying it, and describes the task
 * types to the object registry. Each getter is a single read, so two calls in a row may show
 * different moments, such as a Length newer than the State read before it. GetHandler hands out a
 * reference of its own, which keeps the handler alive for the caller.
 */
#include "assets/download/task.h"

#include "engine/object/register.h"

namespace Druv::Base {

int64_t Task::GetSize() const {
  return Size;
}

int64_t Task::GetLength() const {
  return Length;
}

int64_t Task::GetStartPos() const {
  return StartPos;
}

scenix::SharedRef<DownloadHandler> Task::GetHandler() const {
  return Handler;
}

TASK_STATE Task::GetState() const {
  return State;
}

namespace {

const auto kTask = scenix::Register<Task>()
                       .AnyThread()
                       .Field<&Task::ID>()
                       .Field<&Task::Url>()
                       .Field<&Task::Path>()
                       .Property<&Task::GetSize>("Size")
                       .Property<&Task::GetLength>("Length")
                       .Property<&Task::GetStartPos>("StartPos")
                       .Field<&Task::EndPos>()
                       .Property<&Task::GetHandler>("Handler")
                       .Property<&Task::GetState>("State");

const auto kHandler = scenix::Register<DownloadHandler>()
                          .AnyThread()
                          .Method<&DownloadHandler::OnDataStream>()
                          .Method<&DownloadHandler::OnFinished>()
                          .Method<&DownloadHandler::OnError>();

using enum TASK_STATE;
// The enumerators are listed by hand, so a new state has to be added here too.
const bool kStates =
    scenix::RegisterEnum<TASK_STATE, Ready, Downloading, Finished, Canceling, Canceled, Error>();

}  // namespace

}  // namespace Druv::Base
