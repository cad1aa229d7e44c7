/*
 * Builds a tree of nodes from JSON and runs it one tick per update. Start reads the script, and
 * Update resets a tree that isn't running before it ticks the root. A leaf calls a component's
 * method, which can reach its task through Current(), and an inner node takes its status from its
 * children in turn.
 */
#include "tools/trees/behaviour_tree.h"

#include <utility>

#include "engine/base/guard.h"
#include "engine/object/json.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace tools {

using namespace scenix;
using Status = TreeTask::Status;

namespace {

TreeTask* current = nullptr;

}  // namespace

TreeTask& TreeTask::Current() {
  if (current == nullptr) throw Error("no task of a behaviour tree is being run");
  return *current;
}

Status BehaviourTree::GetStatus() const {
  return root_.status;
}

void BehaviourTree::Start() {
  // A script that can't be read leaves the component disabled.
  SetEnabled(Guard([&] { root_ = Read(ParseJson(script)); }, this));
}

void BehaviourTree::Update() {
  if (root_.status != Status::Running) root_.Reset();
  root_.Tick();
}

void BehaviourTree::Node::Tick() {
  // Finished children keep their result until Reset, so the next tick goes on at the child that is
  // still running.
  if (status == Status::Succeeded || status == Status::Failed) return;
  status = Status::Running;
  if (method != nullptr) {
    // The outer task is put back afterwards, so calls may nest. A task whose status nobody changes
    // stays Running and is called again at the next tick.
    TreeTask* const outer = std::exchange(current, this);
    if (!Guard([&] { method->Call(static_cast<Object*>(&*owner), arguments); }))
      status = Status::Failed;
    current = outer;
    return;
  }
  for (Node& child : children) {
    child.Tick();
    status = child.status;
    // A fallback goes on at Failed: after a failed child the next one is tried, and any other
    // status ends the tick. If all fail, so does the node.
    if (status != goesOnAt) return;
  }
  status = goesOnAt;
}

void BehaviourTree::Node::Reset() {
  status = Status::Ready;
  for (Node& child : children) child.Reset();
}

BehaviourTree::Node BehaviourTree::Read(const Value& stored) const {
  // A filled list is a task, with its name first and then its arguments.
  if (const ValueList* call = stored.AsList(); call != nullptr && !call->empty())
    return ReadTask(*call);
  Node node;
  const ValueList* children = stored["sequence"].AsList();
  if (children == nullptr) {
    children = stored["fallback"].AsList();
    node.goesOnAt = Status::Failed;
  }
  if (children == nullptr) throw Error("no node of a behaviour tree: " + ToText(stored));
  for (const Value& child : *children) node.children.push_back(Read(child));
  return node;
}

BehaviourTree::Node BehaviourTree::ReadTask(const ValueList& call) const {
  Node task;
  task.arguments.assign(call.begin() + 1, call.end());
  for (const Ref<Component>& component : GetSceneObject()->GetComponents(ClassOf<Component>())) {
    for (const MethodInfo* method : component->GetClass()->FindMethods(ToText(call[0]))) {
      // Only the number of arguments is compared, not their types, and the first fitting method in
      // component order is taken.
      if (method->type->inputs != task.arguments.size()) continue;
      task.owner = component;
      task.method = method;
      return task;
    }
  }
  throw Error(Format("no component of {0} has the task {1}", GetName(), Value(call)));
}

namespace {
const auto kBehaviourTree = Register<BehaviourTree, Component>()
                                .Field<&BehaviourTree::script>()
                                .Property<&BehaviourTree::GetStatus>("status");
}  // namespace

}  // namespace tools
