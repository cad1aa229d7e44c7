#pragma once

#include <unordered_map>

#include "engine/object/hotfix_slot.h"

struct lua_State;

namespace scenix {

class LuaHeld;

// The methods that the scripts of one environment have replaced. Scripts do it with
//
//   hotfix(CS.Druv.Base.Config, "GetConfig", function(config, key) return "mine" end)
//   hotfix(CS.Druv.Base.Config, "GetConfig", nil)            -- as it was written
//
// The function stands in for all methods of the name, for the objects of that class. It gets the
// object first, then the arguments, and returns the result and then the out parameters. What it
// raises reaches the method's caller as an exception. To run the method as it was written, a
// replacement takes itself out, calls the method and puts itself back.
class Hotfixes {
 public:
  Hotfixes() = default;
  Hotfixes(const Hotfixes&) = delete;
  Hotfixes& operator=(const Hotfixes&) = delete;
  ~Hotfixes() { Clear(); }

  // Throws Error when the method can't be replaced.
  void Fill(HotfixSlot& slot, std::shared_ptr<LuaHeld> function);
  void Empty(HotfixSlot& slot);
  // Restores every method that still has a replacement of this environment.
  void Clear();

  // Gives scripts the function `hotfix`. May raise.
  static void Open(lua_State* state);

 private:
  std::unordered_map<HotfixSlot*, HotfixSlot::Replacement> filled_;
};

}  // namespace scenix
