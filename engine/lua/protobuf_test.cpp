/*
 * Tests the module from the script's side: each test runs Lua chunks in a LuaEnv and compares the
 * text of their result or error. The fixture writes .proto sources into a folder of its own, has
 * protoc turn them into descriptor sets and loads those with pb.load, so protoc must be on the
 * path. The tests cover round trips, defaults, error texts, damaged bytes and sets that are
 * replaced, even in the middle of a call.
 */
#include "engine/lua/protobuf.h"

#include <cstdlib>
#include <filesystem>
#include <string>
#include <string_view>
#include <utility>

#include <gtest/gtest.h>
#include <unistd.h>

#include "engine/base/file.h"
#include "engine/lua/lua_env.h"

namespace scenix {
namespace {

// The fields cover the kinds that StoreValue and PushValue tell apart, and add a oneof, maps, a
// proto3 optional field, a message within its own type and a list that isn't packed.
constexpr const char* kHero = R"(
  syntax = "proto3";
  package game;
  import "item.proto";
  enum Rank { SOLDIER = 0; KING = 4; }
  message Hero {
    int32 level = 1;            sint32 debt = 2;        uint32 hash = 3;
    int64 id = 4;               uint64 mask = 5;        sfixed64 born = 6;
    float speed = 7;            double weight = 8;      bool alive = 9;
    string name = 10;           bytes face = 11;        Rank rank = 12;
    repeated int32 scores = 13; repeated string titles = 14;
    repeated Item bag = 15;     Hero mount = 16;        optional int32 age = 17;
    oneof place { string city = 18; int32 ship = 19; }
    map<string, Item> worn = 20;  map<int64, int32> debts = 21;
    repeated int32 loose = 22 [packed = false];
  })";
// Brings in what proto3 lacks: a required field, a default other than zero and a group. The group
// Mark makes a field named mark, in lower case, and scripts use that name.
constexpr const char* kItem = R"(
  syntax = "proto2";
  package game;
  message Item { required string kind = 1; optional int32 count = 2 [default = 7];
                 optional double price = 3; repeated group Mark = 4 { optional int32 at = 5; } })";

class Protobuf : public testing::Test {
 protected:
  Protobuf() {
    // hero.proto imports this file, so it has to be there before protoc runs. --include_imports
    // then puts both into one set.
    WriteFileAtomic(folder_ / "item.proto", std::string_view(kItem));
    Load("hero.proto", kHero, "--include_imports ");
  }
  ~Protobuf() override { std::filesystem::remove_all(folder_); }

  // Hands the file's descriptors to the scripts as the protocol compiler writes them.
  void Load(const std::string& file, std::string_view source, const std::string& options = "") {
    WriteFileAtomic(folder_ / file, source);
    const std::string command =
        "cd " + folder_.string() + " && protoc " + options + "-o set " + file;
    // ASSERT returns from Load but not from the test, which goes on without the new descriptors.
    ASSERT_EQ(std::system(command.c_str()), 0);
    environment_.GetGlobals().Set("descriptors", ReadFile(folder_ / "set"));
    EXPECT_EQ(Run("assert(pb.load(descriptors))"), "");
  }
  // What the chunk returns as text, or its error.
  std::string Run(const std::string& chunk) {
    // A chunk that returns nothing gives "", so tests expect "" for success, and a failed assert
    // shows its Lua message in the comparison.
    try {
      const ValueList results = environment_.Run("local pb = require 'pb' " + chunk, "=test");
      return results.empty() ? "" : ToText(results[0]);
    } catch (const LuaError& error) {
      return error.what();
    }
  }

  // The process id keeps apart test programs that run at the same time. Nothing here makes the
  // folder beforehand, so the first WriteFileAtomic has to.
  const std::filesystem::path folder_ = testing::TempDir() + "protobuf_" + std::to_string(getpid());
  LuaEnv environment_;
};

TEST_F(Protobuf, EveryKindOfFieldSurvives) {
  // The id and one key of debts are just beyond 2^53, where a double would lose the last digit.
  // hash goes in as -1 and comes back as 4294967295, so the expected value is changed after
  // encoding. age and ship are set to 0, which must not be taken for unset. The check goes through
  // the wanted fields, so extra ones in the result don't matter.
  EXPECT_EQ(Run(R"(
    local hero = {
      level = -5, debt = -70000, hash = -1, id = -9007199254740993LL, mask = 18446744073709551615ULL,
      born = "1234567890123456789", speed = 0.5, weight = 0.1, alive = true, name = "Ödön",
      face = "a\0b\255", rank = "KING", scores = {3, 0, -1}, titles = {"", "Sir"},
      bag = {{kind = "rope"}, {kind = "axe", count = 0, price = 2.5, mark = {{at = 3}}}},
      mount = {name = "Bay", mount = {level = 1}}, age = 0, ship = 0,
      worn = {head = {kind = "hat"}}, debts = {[12] = 1, ["9007199254740993"] = 2}, loose = {1, 2}}
    local function check(want, got, path)
      if type(want) ~= "table" then return assert(want == got, path .. ": " .. tostring(got)) end
      for key, value in pairs(want) do check(value, got[key], path .. "." .. key) end
    end
    hero.born = 1234567890123456789LL
    local bytes = pb.encode("game.Hero", hero)
    hero.hash = 4294967295
    check(hero, pb.decode("game.Hero", bytes), "hero")
    assert(require "protobuf" == pb)
  )"),
            "");
}

TEST_F(Protobuf, WhatIsNotSetHasItsDefault) {
  // Byte 96 is 12 * 8 + 0, the tag of rank with a plain number behind it, and 9 has no name in
  // Rank, so it arrives as a number. Proto3 fields at their default take no bytes, hence the empty
  // text for level, name and scores.
  EXPECT_EQ(Run(R"(
    local hero = pb.decode("game.Hero", "")
    assert(hero.level == 0 and hero.id == 0 and hero.name == "" and hero.alive == false)
    assert(hero.rank == "SOLDIER" and #hero.scores == 0 and next(hero.worn) == nil)
    assert(hero.mount == nil and hero.age == nil and hero.city == nil and hero.ship == nil)
    local item = pb.decode("game.Item", pb.encode("game.Item", {kind = "rope"}))
    assert(item.count == 7 and item.price == 0)
    assert(pb.encode("game.Hero", {level = 0, name = "", scores = {}}) == "")
    assert(pb.decode("game.Hero", "\96\9").rank == 9, "an enumerator of a later version")
  )"),
            "");
}

TEST_F(Protobuf, MisfitsAreErrorsThatNameTheField) {
  // Byte 8 is the tag of level, with its number missing. Bytes 130 and 1 are the tag of mount, 16
  // * 8 + 2, and 127 is its length; repeated 200 times they make 600 bytes of mounts opened inside
  // one another. 2^32 is the first number too large for 32 bits.
  const std::pair<const char*, const char*> cases[] = {
      {"pb.encode('game.Villain', {})", "no protocol message game.Villain"},
      {"pb.encode('game.Hero')", "expected a table, got no value"},
      {"pb.encode('game.Hero', {level = 'x'})", "game.Hero.level: expected number, got string"},
      {"pb.encode('game.Hero', {level = 2^32})",
       "game.Hero.level: expected int32, got 4294967296.000000"},
      {"pb.encode('game.Hero', {id = 'x1'})", "game.Hero.id: expected number, got string"},
      {"pb.encode('game.Hero', {rank = 'QUEEN'})",
       "game.Hero.rank: expected game.Rank, got \"QUEEN\""},
      {"pb.encode('game.Hero', {name = '\\255'})",
       "game.Hero.name: expected UTF-8 text, got other bytes"},
      {"pb.encode('game.Hero', {scores = 1})", "game.Hero.scores: expected table, got number"},
      {"pb.encode('game.Hero', {city = 'Ur', ship = 1})",
       "game.Hero.place: more than one member is set"},
      {"pb.encode('game.Hero', {bag = {{}}})", "game.Hero lacks bag[0].kind"},
      {"local t = {} t.mount = t pb.encode('game.Hero', t)",
       "game.Hero: messages are nested too deep"},
      {"pb.decode('game.Hero', '\\8')", "damaged game.Hero, 1 bytes"},
      {"pb.decode('game.Item', '')", "game.Item lacks kind"},
      {"pb.decode('game.Hero', ('\\130\\1\\127'):rep(200))", "damaged game.Hero, 600 bytes"},
      {"pb.load('no descriptors')", "not a set of protocol descriptors, 14 bytes"},
  };
  for (const auto& [chunk, error] : cases) EXPECT_EQ(Run(chunk), error) << chunk;
}

TEST_F(Protobuf, DamagedInputNeverCrashes) {
  // The seed is fixed, so each run damages the same way: one byte is replaced, then the end is cut
  // off. Decoding may fail, but encoding stands outside pcall, so a table that decode gives and
  // encode refuses fails the test.
  EXPECT_EQ(Run(R"(
    math.randomseed(7)
    local good = pb.encode("game.Hero", {name = "Ada", scores = {1, 2, 3}, mount = {id = 5},
                                         bag = {{kind = "axe"}}, worn = {a = {kind = "b"}}})
    for round = 1, 3000 do
      local at = math.random(#good)
      local bad = good:sub(1, at - 1) .. string.char(math.random(0, 255)) .. good:sub(at + 1)
      local ok, hero = pcall(pb.decode, "game.Hero", bad:sub(1, math.random(#bad)))
      if ok then pb.encode("game.Hero", hero) end
    end
  )"),
            "");
}

TEST_F(Protobuf, SetsComeInAnyOrderAndReplaceEachOther) {
  const char* late = "syntax = 'proto3'; message Late { int32 a = 1; }";
  WriteFileAtomic(folder_ / "late.proto", std::string_view(late));
  // Without --include_imports the set lacks late.proto. Loading it still has to work, and the gap
  // is reported when User is first used.
  Load("user.proto", "syntax = 'proto3'; import 'late.proto'; message User { Late l = 1; }");
  EXPECT_NE(Run("pb.encode('User', {})").find("late.proto"), std::string::npos);
  Load("late.proto", late);
  EXPECT_EQ(Run("return pb.decode('User', pb.encode('User', {l = {a = 3}})).l.a"), "3");
  // The field changes from number to text, so User must be tied to the new Late and not to the one
  // it was used with before.
  Load("late.proto", "syntax = 'proto3'; message Late { string b = 1; }");
  EXPECT_EQ(Run("return pb.decode('User', pb.encode('User', {l = {b = 'x'}})).l.b"), "x");
  EXPECT_EQ(Run("return pb.decode('game.Hero', '').name"), "");
}

TEST_F(Protobuf, FinalizersMayReplaceASetWhileMessagesAreReadAndWritten) {
  // Keeps the first set, as Load is about to overwrite the global `descriptors`.
  environment_.Run("one = descriptors");
  // Here titles is field 1, while in the first set field 1 is the number level and titles is 14.
  // Bytes written under one set and read under the other therefore yield no titles.
  Load("hero.proto",
       "syntax = 'proto3'; package game; message Hero { repeated string titles = 1; }");
  // Each finalizer loads the other set and leaves a new proxy with the same finalizer, so the
  // replacing goes on with each round of the collector. That at least 50 took place shows that the
  // loop really was interrupted.
  EXPECT_EQ(Run(R"(
    local rounds = 0
    local function Replace()
      rounds = rounds + 1
      pb.load(rounds % 2 == 0 and one or descriptors)
      getmetatable(newproxy(true)).__gc = Replace
    end
    Replace()
    collectgarbage("setpause", 0)  -- each step of the collector is a whole round
    collectgarbage("setstepmul", 10000000)
    collectgarbage()
    for i = 1, 50 do
      local bytes = pb.encode("game.Hero", {titles = {"King", "of", "Ys"}})
      local read = pb.decode("game.Hero", bytes)
      assert(#read.titles == 3 or #read.titles == 0)  -- the other set reads none
    end
    return rounds >= 50)"),
            "True");
}

}  // namespace
}  // namespace scenix
