/*
 * Keeps tasks by ID for cancelling and, separately, their IDs in order of adding. One mutex guards
 * both, but not a task's State, which its carrier changes without it.
 */
#include "assets/download/task_queue.h"

#include <atomic>
#include <cstdint>

namespace Druv::Base {

void TaskQueue::Add(scenix::SharedRef<Task> task) {
  std::lock_guard lock(m_dictLocker);
  const uint32_t id = task->ID;
  if (m_task.try_emplace(id, Known{std::move(task)}).second) m_lst.push_back(id);
}

scenix::SharedRef<Task> TaskQueue::GetTask() {
  std::lock_guard lock(m_dictLocker);
  while (!m_lst.empty()) {
    const auto found = m_task.find(m_lst.front());
    m_lst.pop_front();
    // Removing leaves the ID in m_lst. After adding, removing and adding 7, the list holds 7
    // twice: the first yields the task, the second is skipped.
    if (found == m_task.end() || !found->second.isWaiting) continue;
    found->second.isWaiting = false;
    return found->second.task;
  }
  return nullptr;
}

void TaskQueue::CancelRequest(uint32_t id) {
  std::lock_guard lock(m_dictLocker);
  const auto found = m_task.find(id);
  if (found == m_task.end()) return;
  std::atomic<TASK_STATE>& state = found->second.task->State;
  TASK_STATE before = state;
  // If the carrier sets Finished meanwhile, the exchange fails, reloads `before` and the loop
  // ends.
  while ((before == TASK_STATE::Ready || before == TASK_STATE::Downloading) &&
         !state.compare_exchange_weak(before, TASK_STATE::Canceling)) {
  }
}

void TaskQueue::RemoveTask(uint32_t id) {
  std::lock_guard lock(m_dictLocker);
  m_task.erase(id);
}

void TaskQueue::Clear() {
  std::lock_guard lock(m_dictLocker);
  m_task.clear();
  m_lst.clear();
}

}  // namespace Druv::Base
