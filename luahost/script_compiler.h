#pragma once

#include <condition_variable>
#include <cstdint>
#include <deque>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include "core/runtime/worker_thread.h"
#include "engine/base/bytes.h"

struct lua_State;

namespace Druv::Script {

// A pack of scripts to compile: what the cache calls it, and its chunks by name.
struct CompileInfo {
  std::string rawName;
  std::vector<std::pair<std::string, scenix::Bytes>> files;
};

// Compiles scripts to byte code on a thread of its own and writes them as packs into the pack
// folder. What can't be compiled, such as protocol descriptions, is packed as it is. Its end
// finishes the pack at hand and drops the rest.
class ScriptCompiler {
 public:
  void Start();
  void Queue(CompileInfo job);  // any thread; also before Start
  struct Finished {
    std::string name;
    uint32_t checkSum;  // of the file
  };
  // The packs that were written since the last call.
  std::vector<Finished> TakeFinished();

 private:
  void Run(const std::stop_token& stop);
  // Gives the checksum of the pack.
  static uint32_t Compile(lua_State* state, const CompileInfo& job);

  std::mutex lock_;
  std::condition_variable_any wake_;
  std::deque<CompileInfo> jobs_;
  std::vector<Finished> finished_;
  Base::WorkerThread thread_;  // last: it uses all of it
};

}  // namespace Druv::Script
