/*
 * Checks that a running job isn't started twice, that it is told once for each run, and that the
 * manager copes when scripts replace its steps. The work of Job blocks until Finish is called, so
 * a test decides which pass finds it complete.
 */
#include "world/vegetation/job_handle_manger.h"

#include <atomic>
#include <functional>
#include <thread>

#include <gtest/gtest.h>

#include "engine/lua/lua_env.h"

namespace Vegetation {
namespace {

struct Job final : JobHandleManger::IJobProxy {
  scenix::JobHandle CreateJobHandle() override {
    ++starts;
    // Returns at once when mayEnd is already true, so later starts of the same job don't block.
    return scenix::Jobs::Schedule([this] { mayEnd.wait(false); });
  }
  void OnJobCompleted() override {
    ++completions;
    if (then) then();
  }
  void Finish() {
    mayEnd = true;
    mayEnd.notify_all();
  }

  std::atomic<bool> mayEnd = false;
  int starts = 0;
  int completions = 0;
  std::function<void()> then;
};

TEST(JobHandleManger, TellsAJobOnceAndOnlyWhenItIsThrough) {
  JobHandleManger manager;
  Job job, removed;
  // Runs in the middle of a pass: it takes out another job that is due as well, and restarts its
  // own job after the first run only.
  job.then = [&] {
    manager.RemoveJob(removed);
    if (job.starts == 1) manager.ExecuteJob(job);
  };
  manager.ExecuteJob(job);
  manager.ExecuteJob(job);
  manager.ExecuteJob(removed);
  manager.OnLateUpdate();
  EXPECT_EQ(std::pair(job.starts, job.completions), std::pair(1, 0));

  job.Finish();
  removed.Finish();
  scenix::Jobs::CompleteAll();
  manager.OnLateUpdate();
  // Both were due, but job was started first, so it removed the other before that one's turn.
  EXPECT_EQ(std::pair(job.starts, job.completions), std::pair(2, 1));
  manager.CompleteJob(job);
  // Finds no entry, so completions stays at 2.
  manager.CompleteJob(job);
  EXPECT_EQ(std::pair(job.completions, removed.completions), std::pair(2, 0));
}

// A pass whose step does nothing must come to its end, and what a job works on may go at any time.
TEST(JobHandleManger, ForgetsAJobWhateverScriptsHaveReplaced) {
  scenix::LuaEnv scripts;
  JobHandleManger manager;
  Job job;
  job.mayEnd = true;
  manager.ExecuteJob(job);
  scenix::Jobs::CompleteAll();
  // One replacement does nothing and one raises an error; under both, the pass has to return with
  // the job untold.
  for (const char* function : {"function() end", "function() error 'no' end"}) {
    scripts.Run(std::string("for _, name in ipairs{'ExecuteJob', 'RemoveJob', 'CompleteJob'} do "
                            "hotfix(CS.Vegetation.JobHandleManger, name, ") +
                function + ") end");
    manager.OnLateUpdate();
    EXPECT_EQ(std::pair(job.starts, job.completions), std::pair(1, 0));
  }
  manager.Forget(job);
  // With the real CompleteJob back, an entry that Forget had left would be told here.
  scripts.Run("hotfix(CS.Vegetation.JobHandleManger, 'CompleteJob', nil)");
  manager.CompleteJob(job);
  EXPECT_EQ(job.completions, 0);
}

}  // namespace
}  // namespace Vegetation
