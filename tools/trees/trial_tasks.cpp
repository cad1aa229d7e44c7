/*
 * Two tasks whose argument picks the status they end with; L leaves the work to LVoid and then
 * reads the status back.
 */
#include "tools/trees/trial_tasks.h"

#include "core/logging/obj_ex.h"
#include "engine/object/register.h"
#include "tools/trees/behaviour_tree.h"

namespace global {

using namespace scenix;
using tools::TreeTask;

bool Test::L(const std::string& m, int a1) {
  LVoid(m, a1);
  return TreeTask::Current().status == TreeTask::Status::Succeeded;
}

void Test::LVoid(const std::string& m, int a1) {
  static constexpr const char* kNames[] = {"Ready", "Running", "Succeeded", "Failed"};
  TreeTask::Status& status = TreeTask::Current().status;
  const auto wanted = static_cast<TreeTask::Status>(a1);
  // Other numbers don't reach the status, so it stays a valid index into kNames: a 7 leaves it as
  // it was.
  if (wanted == TreeTask::Status::Succeeded || wanted == TreeTask::Status::Failed) status = wanted;
  ObjEx::Print(Ref(this), ValueList{m, a1, kNames[static_cast<int>(status)]});
}

namespace {
const auto kTest = Register<Test, Component>().Method<&Test::L>().Method<&Test::LVoid>();
}  // namespace

}  // namespace global
