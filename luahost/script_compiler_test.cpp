/*
 * Compiles one pack of 300 modules and then destroys the compiler, so that the end of its thread
 * and of its Lua state is tested too. The job is queued before Start, whose thread must find it
 * waiting.
 */
#include "luahost/script_compiler.h"

#include <filesystem>
#include <string>
#include <thread>

#include <gtest/gtest.h>

#include "engine/base/test_folder.h"
#include "engine/device/device.h"
#include "luahost/lua_vfs.h"

namespace Druv::Script {
namespace {

// So many modules follow the literal that the collector runs before the thread ends.
TEST(ScriptCompiler, EndsAfterScriptsWithLongLiterals) {
  const scenix::TestFolder folder;
  scenix::Device::SetFolders(folder.Path(), folder / "package");
  std::filesystem::create_directories(::LuaVFS::LuaVFS::Root());
  CompileInfo job{"scripts", {}};
  // Modules 0, 100 and 200 have the literal; with 50 functions in each module, 15,000 are
  // compiled.
  for (int module = 0; module < 300; ++module) {
    std::string text = module % 100 == 0 ? "local id = 1LL " : "";
    for (int i = 0; i < 50; ++i) text += scenix::Format("function f{0}_{1}() end ", module, i);
    job.files.emplace_back(std::to_string(module), scenix::Bytes(text.begin(), text.end()));
  }
  ScriptCompiler compiler;
  compiler.Queue(job);
  compiler.Start();
  while (compiler.TakeFinished().empty()) std::this_thread::yield();
}

}  // namespace
}  // namespace Druv::Script
