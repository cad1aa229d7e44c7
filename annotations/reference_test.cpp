/*
 * Checks the generated Lua reference against the classes that are really registered. The first
 * test writes the reference into a temporary folder, runs each file in a Lua environment, and lets
 * three Lua scripts compare the result with the live classes. The other two skip the generated
 * files: they parse the headers and look up each method that the registered classes list. The
 * source tree is given as ".", so the tests count on being run from its root.
 */
#include "annotations/reference.h"

#include <algorithm>
#include <filesystem>
#include <string>

#include <gtest/gtest.h>

#include "annotations/lookup.h"
#include "engine/base/file.h"
#include "engine/base/test_folder.h"
#include "engine/lua/lua_env.h"
#include "engine/lua/pinned_array.h"

namespace scenix::annotations {
namespace {

// Goes over all that is described beside what scripts have.
constexpr std::string_view kCompare = R"lua(
  local described = ...
  local wrong = {}
  local function Compare(described, live, path)
    for name, value in pairs(described) do
      local isThere, found = pcall(function() return live[name] end)
      local place = path .. "." .. name
      if type(value) == "table" then
        if isThere and found then Compare(value, found, place) else table.insert(wrong, place) end
      elseif type(value) == "function" then
        local isStatic = debug.getlocal(value, 1) ~= "self"
        if isStatic and type(found) ~= "function" then table.insert(wrong, place .. "()") end
      elseif found ~= value then
        table.insert(wrong, place .. " = " .. tostring(value))
      end
    end
  end
  Compare(described.CS, CS, "CS")
  return table.concat(wrong, "\n"))lua";

// Names the types that are used, but not declared.
constexpr std::string_view kFindUnknown = R"lua(
  local known, unknown = {}, {}
  local text = ...
  for name in text:gmatch "%-%-%-@class ([%w_.]+)" do known[name] = true end
  for name in text:gmatch "%-%-%-@enum ([%w_.]+)" do known[name] = true end
  for line in text:gmatch "%-%-%-@([^\n#]+)" do
    for name in line:gmatch "[%w_.]+" do
      local isOurs = name:find "^CS%." or name:find "^client%."
      if isOurs and not known[name] then table.insert(unknown, name) end
    end
  end
  return table.concat(unknown, "\n"))lua";

// Names what is said to be replaceable, and isn't.
constexpr std::string_view kReplace = R"lua(
  local wrong, count = {}, 0
  for methods, class in (...):gmatch "`hotfix` also takes([^@]+)@class (CS[%w_.]+)" do
    local found = _G
    for part in class:gmatch "[^.]+" do found = found[part] end
    for method in methods:gmatch "[%w_]+" do
      count = count + 1
      local isTaken = pcall(hotfix, found, method, print)
      if isTaken then hotfix(found, method, nil) else table.insert(wrong, class .. "." .. method) end
    end
  end
  return count > 100 and table.concat(wrong, "\n") or "nearly none")lua";

TEST(Reference, TellsWhatScriptsHave) {
  const TestFolder folder;
  WriteReference(".", folder.Path());
  LuaEnv env;
  // Collects what the files define, apart from the live globals: kCompare reads CS from this table
  // and holds it against the global CS.
  const LuaTable described = env.NewTable();
  std::string text;
  const auto load = [&](const std::filesystem::path& file) {
    const std::string content = TryReadText(file).value();
    EXPECT_LT(content.size(), 500'000u) << "the language server leaves it out: " << file;
    EXPECT_NO_THROW(env.Run(content, file.filename(), &described)) << file;
    text += content;
  };
  // A directory iterator gives files in no fixed order, so this one is loaded by name before the
  // rest, and skipped in the loop to keep it from running twice.
  load(folder / "CS.lua");  // the namespaces
  for (const auto& file : std::filesystem::directory_iterator(folder.Path())) {
    if (file.path().filename() != "CS.lua") load(file.path());
  }
  // The walk goes from the description to the live classes, so a live member that isn't described
  // goes unnoticed. Functions whose first parameter is `self` aren't looked up.
  EXPECT_EQ(env.Load(kCompare).Call<std::string>(described), "");
  EXPECT_EQ(env.Load(kFindUnknown).Call<std::string>(text), "");
  // An empty result passes only if more than 100 methods were tried. Should the wording that the
  // pattern looks for change, the script returns "nearly none" and the test fails instead of
  // passing on nothing.
  EXPECT_EQ(env.Load(kReplace).Call<std::string>(text), "");
  EXPECT_EQ(text.find(".cpp"), text.npos) << "script writers don't open those";
}

TEST(Reference, FindsNearlyAllNamesOfParameters) {
  Declarations headers;
  headers.ReadTree(".");
  int count = 0;
  int named = 0;
  for (const Class* type : Class::All()) {
    for (const MethodInfo& method : type->GetMethods()) {
      count += static_cast<int>(method.type->parameters.size());
      for (const Declaration& each :
           FindFunction(headers, *type, method.name, *method.type).parameters) {
        // `count` comes from the registered signature and `named` from the header, so a
        // declaration found without parameters lowers the share. Of 1000 parameters, 960 named
        // ones pass and 940 don't.
        named += each.name.empty() ? 0 : 1;
      }
    }
  }
  EXPECT_GT(named, count * 0.95) << "of " << count;
}

// The types of such parameters are all the same.
TEST(Reference, TellsWhatEachPinnedArrayHolds) {
  Declarations headers;
  headers.ReadTree(".");
  int count = 0;
  for (const Class* type : Class::All()) {
    for (const MethodInfo& method : type->GetMethods()) {
      const auto& parameters = method.type->parameters;
      const auto isPinned = [](const Parameter& each) {
        return each.type == &TypeOf<PinnedArray>();
      };
      if (std::ranges::none_of(parameters, isPinned)) continue;
      const Declaration found = FindFunction(headers, *type, method.name, *method.type);
      for (const Declaration& each : found.parameters) {
        // Counts each parameter of a method that takes a pinned array, not just the array, and the
        // comment must name them all.
        ++count;
        EXPECT_NE(found.comment.find(each.name), found.comment.npos)
            << type->GetFullName() << "." << method.name << " doesn't tell of " << each.name;
      }
    }
  }
  // Without this, finding no such methods would pass.
  EXPECT_GT(count, 50);
}

}  // namespace
}  // namespace scenix::annotations
