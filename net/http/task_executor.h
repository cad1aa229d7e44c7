#pragma once

#include <cstdint>
#include <list>
#include <memory>

#include "core/runtime/static_cleanup.h"
#include "engine/scene/component.h"

namespace Druv::Base {

class IRunnableTask {
 public:
  virtual ~IRunnableTask() = default;
  // What its routine waits for doesn't count: it is stepped each time its turn comes.
  virtual scenix::Routine OnExcute() = 0;
};

class IRunnableTaskExecutor {
 public:
  virtual ~IRunnableTaskExecutor() = default;
  virtual void AddTask(const scenix::SharedRef<IRunnableTask>& task) = 0;  // held until it ends
  virtual void SetMaxConcurrent(int32_t v) = 0;
};

// Steps tasks in rotation, a bounded number each frame, going on where the last frame stopped. A
// task that fails is logged and dropped. Main thread.
class RunableTaskExecutor : public scenix::Component,
                            public IRunnableTaskExecutor,
                            public IStaticCleanup {
 public:
  static scenix::Ref<RunableTaskExecutor> instance();
  static void Initialize();

  void AddTask(const scenix::SharedRef<IRunnableTask>& task) override;
  void SetMaxConcurrent(int32_t v) override;

  void Awake() override;
  void Update() override;
  void OnDestroy() override;

  void CleanupStaticVariables() override;
  int GetCleanupPriority() override;
  std::string GetCleanupTargetName() override;

 private:
  struct Running {
    scenix::SharedRef<IRunnableTask> task;
    scenix::Routine routine;
  };
  using Tasks = std::list<scenix::SharedRef<Running>>;
  static constexpr int32_t kFirstConcurrentCount = 10;

  void DropTasks();

  static inline scenix::Ref<RunableTaskExecutor> _instance;

  Tasks ieContainer;
  Tasks::iterator curNode = ieContainer.end();  // the end stands for the head
  int32_t mConcurrentCount = kFirstConcurrentCount;
};

}  // namespace Druv::Base
