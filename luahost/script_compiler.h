#pragma once

#include <condition_variable>
#include <cstdint>
#include <deque>
#include <mutex>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include "engine/base/bytes.h"

struct lua_State;

namespace Druv::Script {

// A pack of scripts to compile: what the cache calls it, and its chunks by name.
struct CompileInfo {
  std::string rawName;
  std::vector<std::pair<std::string, scenix::Bytes>> files;
};

// Compiles scripts to byte code on a thread of its own and writes them as packs into the pack
// folder. What can't be compiled, such as protocol descriptions, is packed as it is.
class ScriptCompiler {
 public:
  ScriptCompiler() = default;
  ~ScriptCompiler();  // finishes the pack it is at, drops the rest

  void Start();
  void Queue(CompileInfo job);  // any thread; also before Start
  struct Finished {
    std::string name;
    uint32_t checkSum;  // of the file
  };
  // The packs that were written since the last call.
  std::vector<Finished> TakeFinished();

 private:
  void Run();
  // Gives the checksum of the pack.
  static uint32_t Compile(lua_State* state, const CompileInfo& job);

  std::mutex lock_;
  std::condition_variable wake_;
  std::deque<CompileInfo> jobs_;
  std::vector<Finished> finished_;
  bool stop_ = false;
  std::thread thread_;
};

}  // namespace Druv::Script
