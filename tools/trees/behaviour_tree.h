#pragma once

#include <string>
#include <vector>

#include "engine/object/class.h"
#include "engine/scene/component.h"

namespace tools {

// A node of a tree. While its method is being called it is the current one.
class TreeTask {
 public:
  enum class Status { Ready, Running, Succeeded, Failed };

  static TreeTask& Current();  // throws Error when no task is being run

  Status status = Status::Ready;
};

// Runs a tree once a frame, and from its start again after it has ended. The tree is JSON:
//
//   {"sequence": [["LReset"], {"fallback": [["L", "move", "3"], ["L", "wait"]]}]}
//
// A sequence runs its nodes until one fails, a fallback until one succeeds. A list is a task: the
// registered method with that name and number of arguments, of the first component of this object
// that has one. It is called in each frame until it sets the status of the current task.
class BehaviourTree : public scenix::Component {
 public:
  TreeTask::Status GetStatus() const;

  void Start() override;  // a tree that is damaged, or names an unknown task, doesn't run
  void Update() override;

  std::string script;

 private:
  struct Node : TreeTask {
    void Tick();
    void Reset();

    scenix::Ref<scenix::Component> owner;  // these three of a task
    const scenix::MethodInfo* method = nullptr;
    scenix::ValueList arguments;
    std::vector<Node> children;  // these two of the others
    Status goesOnAt = Status::Succeeded;
  };

  Node Read(const scenix::Value& stored) const;
  Node ReadTask(const scenix::ValueList& call) const;

  Node root_;
};

}  // namespace tools
