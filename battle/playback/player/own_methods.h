#pragma once

#include <memory>

#include "engine/object/shared_ref.h"

namespace Druv::Battle {

// Gives an object's methods as functions for a table that the object itself has. They don't keep it
// alive; one that a script took out throws NullReference after the object's end.
template <class T>
class OwnMethods {
 public:
  explicit OwnMethods(T* owner) : owner_(std::make_shared<T*>(owner)) {}
  OwnMethods(const OwnMethods&) = delete;
  OwnMethods& operator=(const OwnMethods&) = delete;

  template <class Method>
  auto operator()(Method method) const {
    return [owner = std::weak_ptr(owner_), method](const auto&... arguments) {
      ((*scenix::SharedRef(owner.lock()))->*method)(arguments...);
    };
  }

 private:
  scenix::SharedRef<T*> owner_;
};

}  // namespace Druv::Battle
