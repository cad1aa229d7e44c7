/*
 * Packs scripts into a file, once raw and once compressed, and checks that they come back by name
 * and that a damaged file is refused or read within its bounds. The Packs tests share one pattern:
 * Write makes the file, PackStore::Map takes it under key 1, and TearDown removes that key.
 */
#include "luahost/pack_store.h"

#include <cstring>
#include <fstream>
#include <optional>
#include <string>

#include <gmock/gmock.h>

#include "core/util/lua_pack_util.h"
#include "engine/base/error.h"
#include "engine/base/file.h"
#include "engine/base/test_folder.h"
#include "luahost/lua_vfs.h"

namespace LuaVFS {
namespace {

using scenix::Bytes;

class Packs : public testing::TestWithParam<bool> {
 protected:
  void Write(const LuaPackUtil::Files& files) { LuaPackUtil::RunPack(files, file, GetParam()); }
  // The store is static: without this the pack would still be there in the next test.
  void TearDown() override { PackStore::Unmap(1); }

  const scenix::TestFolder folder;
  const std::string file = folder / "scripts.luapack";
};
INSTANTIATE_TEST_SUITE_P(RawAndCompressed, Packs, testing::Bool());

TEST(LuaPackUtil, HashesNamesAsOtherToolsDo) {
  EXPECT_EQ(LuaPackUtil::Fnv1a64("abc"), 0xe71fa2190541574b);
  EXPECT_EQ(LuaPackUtil::Fnv1a64("ABC"), 0xe71fa2190541574b);
  EXPECT_EQ(LuaPackUtil::Fnv1a64("UI\\Ж"), LuaPackUtil::Fnv1a64("ui/ж"));
}

Bytes Script(const std::string& text) {
  return {text.begin(), text.end()};
}

TEST_P(Packs, GiveBackScriptsHoweverTheirNameIsWritten) {
  const Bytes large = Script(std::string(100'000, 'x') + "end");
  LuaPackUtil::Files files;
  files.Set("UI/Main", large);
  files.Set("tiny", Script("1"));
  Write(files);
  PackStore::Map(file, 1);
  Bytes content;
  // Folding x\.., dropping the single dot and the ending, and turning the slashes leads to
  // UI/Main.
  EXPECT_TRUE(LuaVFS::TryGet("UI\\x\\..\\.\\Main.lua", content));
  EXPECT_EQ(content, large);
  EXPECT_TRUE(LuaVFS::TryGet("tiny", content));
  EXPECT_EQ(content, Script("1"));
  EXPECT_FALSE(LuaVFS::TryGet("absent", content));
}

// A pack may have been cut off or changed on the device; that must never read outside the file.
TEST_P(Packs, DamagedOnesAreRefusedOrReadInsideTheFile) {
  LuaPackUtil::Files files;
  files.Set("a", Script(std::string(3000, 'a')));
  files.Set("b", Script("return 2"));
  Write(files);
  const Bytes sound = *scenix::TryReadFile(file);
  const auto readsAll = [&](const Bytes& content) {
    std::ofstream(file, std::ios::binary | std::ios::trunc)
        .write(reinterpret_cast<const char*>(content.data()), static_cast<long>(content.size()));
    try {
      PackStore::Map(file, 1);
      // Only a throw counts; a name that isn't found gives an empty result and passes.
      for (const char* name : {"a", "b"}) PackStore::Load(LuaVFS::Fnv1a64(name));
      return true;
    } catch (const scenix::Error&) {
      return false;
    }
  };
  ASSERT_TRUE(readsAll(sound));
  // The last length keeps the whole header, so the comparison with the recorded file size refuses
  // it.
  for (const size_t size : {size_t{0}, size_t{1}, size_t{51}, size_t{60}, sound.size() - 1}) {
    EXPECT_FALSE(readsAll({sound.begin(), sound.begin() + static_cast<long>(size)})) << size;
  }
  for (size_t at = 0; at < PackHeader::kSize + 2 * TocEntry::kSize; ++at) {
    for (const uint8_t value : {0x00, 0x7F, 0xFF}) {
      Bytes damaged = sound;
      damaged[at] = value;
      // No result is expected: some bytes, such as those of a chunk's id, which ReadTable skips,
      // can change without effect.
      readsAll(damaged);
    }
  }
}

}  // namespace
}  // namespace LuaVFS
