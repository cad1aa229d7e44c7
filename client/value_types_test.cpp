// Whatever a script gives where the client wants some type is taken as that, or refused by an error
// that names what was wanted.
#include <memory>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include <fmt/core.h>
#include <gtest/gtest.h>

#include "engine/lua/lua_env.h"
#include "engine/object/call_frame.h"
#include "engine/object/class.h"
#include "engine/object/slot_table.h"
#include "engine/object/type_of.h"

namespace scenix {
namespace {

// One value of each kind that a script can have, with its name.
constexpr const char* kSamples = R"(
  local engine = CS.scenix
  host = engine.SceneObject.Create "host"
  local ended = engine.SceneObject.Create "ended"
  engine.Object.DestroyImmediate(ended)
  style = CS.Druv.Battle.BattleFloatTextStyle()
  style.scaleInfos = {{enable = true}}
  shared = CS.Wexel.AotObjectContainer.GetObjectMap()
  shared.self = shared
  local loop = {1}
  loop[2] = loop
  local ffi = require "ffi"
  return {
    {"nil"}, {"true", true}, {"false", false}, {"zero", 0}, {"fraction", 1.5}, {"negative", -1},
    {"huge", 1e300}, {"not-a-number", 0 / 0}, {"int64", -5LL}, {"uint64", 2ULL ^ 63},
    {"text", "x"}, {"empty text", ""}, {"number in text", " 12 "}, {"bytes", "\255\0"},
    {"empty table", {}}, {"list", {1, 2}}, {"list of texts", {"a"}}, {"list of tables", {{}, {}}},
    {"list of objects", {host, style}}, {"map", {x = 1}}, {"map of objects", {[host] = host}},
    {"table with metatable", setmetatable({}, {})}, {"table inside itself", loop},
    {"function", function() end}, {"function of C", print}, {"method", host.AddComponent},
    {"coroutine", coroutine.create(print)}, {"file", io.stdout}, {"userdata", newproxy(true)},
    {"C data", ffi.new "int[2]"}, {"C type", ffi.typeof "int"},
    {"vector", engine.Vector3(1, 2, 3)}, {"colour", engine.Color(1, 1, 1, 1)},
    {"class", engine.Transform}, {"class of vectors", engine.Vector3}, {"namespace", engine},
    {"enumeration", CS.zerk.GAME_STATE}, {"scene object", host}, {"component", host.transform},
    {"asset", style}, {"ended object", ended}, {"plain object", CS.Druv.Common.RandomCore(1)},
    {"record", engine.Entity()}, {"view of a record", style.scaleInfos[1]},
    {"view of a list", style.scaleInfos},
    {"view of a map", CS.CasualGame.lib_Pelvar.LuaData.wrapTypeDict}, {"shared map", shared},
  })";

// All types that the registered classes name, and those inside of them.
class TypeCollector {
 public:
  // A field's setter may take another type than its getter gives, so both go in. Methods,
  // constructors and the code in replaceable slots add their results and parameters through the
  // overload for function types.
  TypeCollector() {
    for (const Class* type : Class::All()) {
      for (const FieldInfo& field : type->GetFields()) {
        Add(field.type);
        Add(field.setterType);
      }
      for (const MethodInfo& method : type->GetMethods()) Add(*method.type);
      for (const MethodInfo& constructor : type->GetConstructors()) Add(*constructor.type);
      for (const SlotTable::Entry& replaceable : SlotTable::Of(type->GetType())) {
        Add(*replaceable.code.signature->type);
      }
    }
  }
  const std::set<const TypeInfo*>& Get() const noexcept { return types_; }

 private:
  void Add(const FunctionType& type) {
    Add(type.result);
    for (const Parameter& parameter : type.parameters) Add(parameter.type);
  }
  // Inserting before descending is what ends the recursion: a type that is met again, such as one
  // that contains itself, returns at once. Null is accepted, so callers pass keys, items and
  // results without checking. For a list of numbers, the list goes in first, then its null key is
  // skipped and its item follows.
  void Add(const TypeInfo* type) {
    if (type == nullptr || !types_.insert(type).second) return;
    Add(type->key);
    Add(type->item);
    // The container and the callback are followed only under the form that they belong to.
    if (type->form == TypeInfo::Form::Shared) Add(type->container);
    if (type->form == TypeInfo::Form::Callback) Add(*type->callback->type);
  }

  std::set<const TypeInfo*> types_;
};

// An error passes when something stands both between "expected " and ", got " and after the
// latter. The 9 and 6 are the lengths of these marks: in "expected int, got nil" the second mark
// is at 12, past 9, and the text has 21 characters, more than 18. With nothing named, as in
// "expected , got nil", the mark is at 9 and the error fails. The fixed phrases count only for
// errors without both marks.
bool NamesWhatWasWanted(std::string_view error) {
  const size_t wanted = error.find("expected ");
  const size_t got = error.find(", got ");
  if (wanted != error.npos && got != error.npos) {
    return got > wanted + 9 && error.size() > got + 6;
  }
  for (const char* text :
       {"can't be set", "no object can be made of ", "a key is no whole number"}) {
    if (error.find(text) != error.npos) return true;
  }
  return false;
}

// Holds the samples in one Lua environment and sends them through C++ and back. The samples stay
// on the Lua side in the global "samples" and are fetched by index, so each check begins with a
// fresh conversion.
class ValueTypes : public testing::Test {
 protected:
  // The chunk also leaves host, style and shared as globals, which the destructor needs to find
  // them again.
  ValueTypes() { env.GetGlobals().Set("samples", env.Load(kSamples).Call<LuaTable>()); }
  // The shared map was made to contain itself, so it is emptied to break that cycle. The two
  // objects are destroyed by hand while the environment can still run code.
  ~ValueTypes() override {
    env.Run(R"(
      shared:Clear()
      CS.scenix.Object.DestroyImmediate(host)
      CS.scenix.Object.DestroyImmediate(style))");
  }

  // Gives a sample to C++ as a value of the type, and that back to the script. Calls by name have
  // it as a Value in between. What is wrong with that, or nothing.
  std::string Check(int index, const TypeInfo& type, bool isByName) const {
    // Fetched as a Value even when the call isn't by name, since the verdict at the end depends on
    // what the sample was.
    Value value;
    Call(*sample, TypeOf<int>(), &index, TypeOf<Value>(), &value);
    CallFrame frame;
    try {
      if (isByName)
        type.fromValue(frame.Place(type), value);
      else
        Call(*sample, TypeOf<int>(), &index, type, frame.Place(type));
    } catch (const Error& error) {
      // A refusal is a right answer as long as it names the wanted type; otherwise its own text is
      // returned as the problem. Other kinds of exception aren't caught here.
      return NamesWhatWasWanted(error.what()) ? "" : error.what();
    }
    // Reached only when the conversion succeeded; a refused one has left through the handler, with
    // nothing to send back.
    frame.Keep();
    bool isThere = false;
    if (isByName)
      isThere = !type.toValue(frame[0]).IsNone();
    else
      Call(*isNotNil, type, frame[0], TypeOf<bool>(), &isThere);
    // Arriving as nil is excused only for a value that is absent, and then only if it is none or
    // the type is a shared one. A number or a text that comes back as nil is therefore lost
    // whatever the type. The "||" binds before the "?", so the whole condition picks the result.
    const bool mayBeAbsent = value.IsNone() || type.form == TypeInfo::Form::Shared;
    return isThere || (value.IsAbsent() && mayBeAbsent) ? "" : "is lost";
  }

  // Must stay above the two functions below: their initialisers load code in it, and members are
  // destroyed in reverse order, so they are released before it.
  LuaEnv env;

 private:
  // Running the chunk gives a function, which is unwrapped from its delegate. The result isn't
  // checked, so the chunk must return a function.
  std::shared_ptr<ScriptFunction> Load(const char* function) {
    const Value loaded = env.Load(function).Call<Value>();
    return (*loaded.As<std::shared_ptr<const AnyDelegate>>())->Script();
  }
  // Calls a function of one parameter with types that are known only now.
  static void Call(const ScriptFunction& function, const TypeInfo& parameterType, void* argument,
                   const TypeInfo& resultType, void* result) {
    // Builds the signature at run time from the type descriptions. Nothing checks the untyped
    // pointers, so the argument must point to a value of the parameter type and the result to room
    // for the result type.
    const Parameter parameter{&parameterType, Parameter::Way::In};
    function.Call({&resultType, {&parameter, 1}, 1, false}, &argument, result);
  }

  // Looks up "samples" when called, not when loaded, so it can be made before the constructor's
  // body sets that global.
  const std::shared_ptr<ScriptFunction> sample =
      Load("return function(index) return samples[index][2] end");
  const std::shared_ptr<ScriptFunction> isNotNil =
      Load("return function(value) return value ~= nil end");
};

TEST_F(ValueTypes, TakeEveryValueOrSayWhatTheyWant) {
  const TypeCollector types;
  // Without this, a collector that found nothing would let the loops below pass unnoticed.
  EXPECT_GT(types.Get().size(), 1000u);
  // The row for nil still has its name, so the list has no hole and ipairs reaches the end.
  const auto names =
      env.Load(
             "local names = {} for i, each in ipairs(samples) do names[i] = each[1] end "
             "return names")
          .Call<std::vector<std::string>>();
  // Problems are gathered and compared once at the end, so one run shows every failing pair of
  // sample and type.
  std::string wrong;
  for (size_t i = 0; i < names.size(); ++i) {
    for (const TypeInfo* type : types.Get()) {
      if (type->form == TypeInfo::Form::Event) continue;  // scripts only add to them
      for (const bool isByName : {false, true}) {
        // Lua counts from 1, so names[0] belongs to samples[1].
        const std::string problem = Check(static_cast<int>(i) + 1, *type, isByName);
        if (problem.empty()) continue;
        wrong += fmt::format("{} as {}{}: {}\n", names[i], type->GetName(),
                             isByName ? ", by name" : "", problem);
      }
    }
  }
  env.Tick();  // gives back what was held
  EXPECT_EQ(wrong, "");
}

}  // namespace
}  // namespace scenix
