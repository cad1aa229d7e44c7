#pragma once

struct lua_State;

namespace scenix {

// Spreads what the script runtime does for itself over the frames.
//
// Its compiler is only worth its time for code that runs very often within a frame. Left alone it
// also compiles what runs once in each, drops everything when its room is full, and begins again.
// Here nothing is counted from one frame to the next. If the room is full nevertheless, code must
// run four times as often to be compiled from then on, so this ends by itself.
//
// Its collector works in bursts: nothing for many frames, then as much as it can in a few. Here
// each frame collects for as long as its own garbage will cost. When the heap grows faster than
// that, the runtime's own pace takes over. Scripts that stop the collector stop this too.
class RuntimePace {
 public:
  // Once, after the runtime's libraries are open. May raise.
  void Open(lua_State* state);
  // At the end of each frame. May raise what a finalizer raises.
  void Step(lua_State* state);

 private:
  void Collect(lua_State* state);

  int beginCounting_ = 0;  // reference to the function that has the compiler count anew

  // Memory in KB, times in seconds.
  double total_ = 0;      // at the end of the last step
  double live_ = 0;       // when the collector was through for the last time
  double roundTime_ = 0;  // what a round of the collector costs
  double spent_ = 0;      // on this one
  double owed_ = 0;
  bool isOurs_ = true;  // nobody else has worked on this round
};

}  // namespace scenix
