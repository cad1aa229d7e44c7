#pragma once

#include <cstddef>
#include <deque>
#include <typeinfo>
#include <vector>

#include "engine/object/hotfix_slot.h"
#include "engine/object/signature.h"

namespace scenix {

// The code of one method, and the replacements that classes have for it: several classes may share
// it by a base. While there are any, its calls are caught and go to the replacement of the class
// that is nearest to the object's. There for the life of the process; any thread.
class MethodPatch {
 public:
  // Which calls come by the code's entry.
  enum class Reach { AllCallers, Header, OneFile };

  // Of `code`, which objects of `type` run for `method`. Null when it has no room for a jump.
  static MethodPatch* At(const void* code, const MethodCode& method, const std::type_info& type);

  Reach GetReach() const noexcept { return reach_; }

  // Throws Error when the code can't be changed.
  void Put(const Class& owner, HotfixSlot::Replacement replacement);
  // With `only`, unless the class has another replacement by now.
  void Remove(const Class& owner, const ScriptFunction* only);

 private:
  friend void detail::CatchCall(void* object, void* const* slots, void* result);

  // A way into the method. Calls through a second base have one of their own, which the compiler
  // may have filled with a copy of the method.
  struct Door {
    MethodPatch* patch;
    const void* code;
    ptrdiff_t offset;  // of the object that it is called with, from the method's own
    const void* relay = nullptr;
  };
  struct Filling {
    const Class* owner = nullptr;
    HotfixSlot::Replacement replacement;
  };

  MethodPatch(const void* code, const MethodSignature& signature);
  void AddDoorsOfBases(const std::type_info& type);
  void LeadCallsAway();
  Filling Choose(void* object) const;
  // False when the method must do its work itself.
  bool Replace(const Filling& filling, void* object, void* const* slots, void* result) const;

  const MethodSignature& signature_;
  Reach reach_;
  std::deque<Door> doors_;  // the method's own is the first
  std::vector<Filling> fillings_;
};

}  // namespace scenix
