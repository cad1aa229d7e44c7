/*
 * Plays the Java side from a script in JSON that lists classes with their fields and methods. A
 * call is recorded, its answer is looked up by signature or name, and the answer's text is
 * evaluated into a value, an exception or calls to a proxy. Those calls go through a queue to one
 * thread, as Java would make them on a thread of its own. mutex_ guards the script, the objects'
 * fields and the record; queueMutex_ guards the queue and is the inner one when both are held.
 * Evaluating an answer can read a field, which takes mutex_ again on the same thread, so it has to
 * be a recursive one.
 */
#include "engine/device/scripted_java.h"

#include <algorithm>
#include <cstdint>
#include <memory>
#include <span>
#include <stop_token>
#include <string>
#include <string_view>
#include <utility>

#include <fmt/core.h>

#include "engine/base/guard.h"
#include "engine/base/text.h"
#include "engine/device/device.h"
#include "engine/object/json.h"
#include "engine/object/register.h"

namespace scenix {

namespace {

// What the client itself needs of Android. The profile's script adds to it.
constexpr std::string_view kAndroid = R"json({
  "org.scenix.Player": {
    "fields": {"currentActivity": {"new": "org.scenix.GameActivity"}, "inputDialog": null},
    "methods": {
      "getCurrentActivity": {"returns": {"field": "currentActivity"}},
      "getView": {"returns": {"new": "android.view.View"}}
    }
  },
  "org.scenix.GameActivity": {
    "fields": {"player": {"new": "org.scenix.Player"}},
    "methods": {
      "getApplicationContext": {"returns": {"new": "android.content.Context"}},
      "getWindow": {"returns": {"new": "android.view.Window"}},
      "getPackageName": {"returns": "org.scenix.game"},
      "getPackageManager": {"returns": {"new": "android.content.pm.PackageManager"}},
      "getAssets": {"returns": {"new": "android.content.res.AssetManager"}},
      "runOnUiThread": {"calls": [{"method": "run"}]}
    }
  },
  "android.content.pm.PackageManager": {
    "methods": {
      "getPackageInfo(String,int)": {"returns": {"new": "android.content.pm.PackageInfo"}},
      "getApplicationInfo(String,int)": {"returns": {"new": "android.content.pm.ApplicationInfo"}},
      "getInstalledPackages(int)": {"returns": {"new": "java.util.List"}},
      "hasSystemFeature(String)": {"returns": false}
    }
  },
  "android.content.pm.PackageInfo": {
    "fields": {
      "packageName": "org.scenix.game",
      "splitNames": null,
      "splitSources": null,
      "applicationInfo": {"new": "android.content.pm.ApplicationInfo"}
    }
  },
  "android.content.pm.ApplicationInfo": {
    "fields": {
      "sourceDir": "/data/app/org.scenix.game/base.apk",
      "splitSourceDirs": null,
      "metaData": null
    }
  },
  "java.util.List": {"methods": {"size()": {"returns": 0}}},
  "android.content.Context": {},
  "android.os.SystemProperties": {"methods": {"getInt(String,int)": {"returns": {"argument": 1}}}},
  "android.view.Window": {
    "methods": {
      "getDecorView": {"returns": {"new": "android.view.View"}},
      "getAttributes": {"returns": {"new": "android.view.WindowManager$LayoutParams"}},
      "setAttributes": {},
      "setFlags(int,int)": {}
    }
  },
  "android.view.WindowManager$LayoutParams": {"fields": {"layoutInDisplayCutoutMode": 0, "y": 0}},
  "android.view.View": {
    "methods": {
      "getRootWindowInsets": {"returns": {"new": "android.view.WindowInsets"}},
      "getWindowVisibleDisplayFrame": {},
      "getHeight": {"returns": {"device": "screenHeight"}}
    }
  },
  "android.view.WindowInsets": {"methods": {"getDisplayCutout": {}}},
  "android.graphics.Rect": {"methods": {"height": {"returns": {"device": "visibleHeight"}}}},
  "android.content.res.AssetManager": {},
  "android.media.MediaScannerConnection": {"methods": {"scanFile": {}}}
})json";

constexpr size_t kMostRecords = 1000;  // a start tells of some sixty events, each in 400 bytes

const auto kJavaObject = Register<JavaObject>();

// A static inside a function, so that AddLibrary can be called while static objects are still
// being set up. The texts aren't copied and must outlive the process's last SetScript.
std::vector<std::string_view>& Libraries() {
  static std::vector<std::string_view> libraries{kAndroid};
  return libraries;
}

// Null for what isn't a shared object and for an object of the scripts.
SharedRef<JavaObject> ToObject(const Value& value) {
  return value.As<SharedObject>() == nullptr || value.AsScript() != nullptr
             ? nullptr
             : FromValue<SharedRef<JavaObject>>(value);
}

// A type as Java writes it: "int", "String[]", "android.app.Activity".
std::string TypeOf(const Value& value) {
  switch (value.GetKind()) {
    case Value::Kind::None:
      return "null";
    case Value::Kind::Bool:
      return "boolean";
    case Value::Kind::Int32:
      return "int";
    case Value::Kind::Int64:
    case Value::Kind::UInt64:
      return "long";
    case Value::Kind::Float:
      return "float";
    case Value::Kind::Double:
      return "double";
    case Value::Kind::Text:
      return "String";
    case Value::Kind::Bytes:
      return "byte[]";
    case Value::Kind::List:
      // The first item speaks for the whole list: {"/a.jpg"} is a String[], a list of int lists an
      // int[][], and an empty list an Object[].
      return (value.AsList()->empty() ? "Object" : TypeOf(value.AsList()->front())) + "[]";
    case Value::Kind::Shared:
      if (const auto object = ToObject(value)) return object->GetClassName();
      [[fallthrough]];
    default:
      throw JavaError("Java has no type for this argument: " + ToText(value));
  }
}

// Java keeps what it is given, and works on it on threads of its own.
ValueList DataOf(std::span<const Value> arguments) {
  ValueList data;
  for (const Value& argument : arguments) data.push_back(argument.ToData());
  return data;
}

Value DeviceFact(std::string_view name) {
  const DeviceProfile& profile = Device::Profile();
  // What the keyboard leaves free: a screen of 1920 with a keyboard of 800 gives 1120.
  if (name == "visibleHeight") return profile.screenHeight - profile.keyboardHeight;
  if (name == "clipboard") return Device::GetClipboard();
  const FieldInfo* field = ClassOf<DeviceProfile>().FindField(name);
  if (field == nullptr) throw Error(fmt::format("the device has no fact \"{}\"", name));
  // The field's getter wants a pointer that isn't const; the profile is only read through it.
  return field->Get(const_cast<DeviceProfile*>(&profile));
}

// Gives the form of the script's keys, without blanks: setUser with "Ann" and int64_t 5 is
// "setUser(String,long)". A null argument is written as "null", so it doesn't match a key that
// names a type there.
std::string Signature(std::string_view name, std::span<const Value> arguments) {
  std::vector<std::string> types;
  for (const Value& argument : arguments) types.push_back(TypeOf(argument));
  return fmt::format("{}({})", name, Join(types, ","));
}

}  // namespace

JavaWorld& JavaWorld::Get() {
  return ScriptedJava::Get();
}

SharedRef<JavaObject> JavaWorld::GetActivity() {
  // The field makes the activity when first read and then keeps it, so callers get the same object
  // until the script is replaced.
  return FromValue<SharedRef<JavaObject>>(FindClass(kPlayerClass)->GetField("currentActivity"));
}

// An object or a class out of the script.
class ScriptedJava::Scripted : public JavaObject {
 public:
  Scripted(ScriptedJava& world, std::string_view className, ValueMap fields = {})
      : world_(world), className_(className), fields_(std::move(fields)) {}

  const std::string& GetClassName() const noexcept override { return className_; }

  Value CallWith(std::string_view method, std::span<const Value> arguments) override {
    return world_.Answer({*this, method, DataOf(arguments)});
  }

  // A field of the class takes its value when it is first asked for, so that objects can hold each
  // other.
  Value GetField(std::string_view name) override {
    std::lock_guard lock(world_.mutex_);
    // A value that was set, given at construction or read before goes ahead of the script's.
    if (const Value* own = fields_.Find(name)) return *own;
    const ValueMap* declared = world_.GetClass(className_)["fields"].AsMap();
    const Value* first = declared == nullptr ? nullptr : declared->Find(name);
    if (first == nullptr) {
      throw JavaError(fmt::format("java.lang.NoSuchFieldError: {}.{}", className_, name));
    }
    // Evaluated without a call, so a field's text can't refer to an argument or to another field.
    // The player and its activity name each other in the script; making both at once would never
    // end.
    return fields_.Set(name, world_.Evaluate(*first, nullptr));
  }

  void SetField(std::string_view name, Value value) override {
    // Called for its exception: a field that the script doesn't declare can't be set either.
    GetField(name);
    value = value.ToData();
    std::lock_guard lock(world_.mutex_);
    fields_.Set(name, std::move(value));
  }

 private:
  ScriptedJava& world_;
  const std::string className_;
  ValueMap fields_;
};

// An object whose methods are C++ functions. As a Scripted it has the interface as its class name,
// which is also its type in signatures. Its methods are found by name alone, run on the calling
// thread and don't go into the record.
class ScriptedJava::Proxy final : public Scripted {
 public:
  Proxy(ScriptedJava& world, std::string_view interfaceName, JavaMethods methods)
      : Scripted(world, interfaceName), methods_(std::move(methods)) {}

  // Also from C++, as Java itself would do it.
  Value CallWith(std::string_view method, std::span<const Value> arguments) override {
    const auto found = methods_.find(method);
    if (found == methods_.end()) {
      throw JavaError(
          fmt::format("java.lang.AbstractMethodError: {}", Signature(method, arguments)));
    }
    return found->second(arguments);
  }

 private:
  const JavaMethods methods_;
};

ScriptedJava& ScriptedJava::Get() {
  static ScriptedJava java;
  return java;
}

ScriptedJava::ScriptedJava() {
  // Takes the libraries known by now. One that is added later counts from the next SetScript on.
  SetScript({});
}

ScriptedJava::~ScriptedJava() {
  // Must be done before the members are destroyed, since the thread uses the queue. It still runs
  // the calls that are waiting.
  thread_ = {};  // joins
}

bool ScriptedJava::AddLibrary(std::string_view script) {
  Libraries().push_back(script);
  // The result lets a static object's initialiser make the call.
  return true;
}

void ScriptedJava::SetScript(const ValueMap& script) {
  // Before the lock, because a proxy's method may need mutex_ itself, and both sides would then
  // wait for each other.
  Wait();
  std::lock_guard lock(mutex_);
  script_.Clear();
  // Libraries go first and in order, so the script given has the last word on each entry.
  for (const std::string_view library : Libraries()) Merge(*ParseJson(library).AsMap());
  Merge(script);
  // Static fields are lost with their class objects and take their first values again.
  classes_.clear();
  proxies_.clear();
  calls_.clear();
}

// Adds entry by entry: a script that gives GameActivity a toast leaves its getPackageName in
// place, and an entry of the same key is replaced. A class given as null is taken out.
void ScriptedJava::Merge(const ValueMap& script) {
  for (const auto& [name, members] : script) {
    if (members.IsNone()) {
      script_.Erase(name);
      continue;
    }
    Value& known = script_[name];
    if (known.AsMap() == nullptr) known = ValueMap();
    if (members.AsMap() == nullptr) throw Error("Java class " + name + " has no members");
    for (const auto& [kind, entries] : *members.AsMap()) {
      Value& knownEntries = (*known.AsMap())[kind];
      if (knownEntries.AsMap() == nullptr) knownEntries = ValueMap();
      if (entries.AsMap() == nullptr) throw Error(name + "." + kind + " holds no names");
      for (const auto& [key, entry] : *entries.AsMap()) knownEntries.AsMap()->Set(key, entry);
    }
  }
}

const Value& ScriptedJava::GetClass(std::string_view name) const {
  if (const Value* members = script_.Find(name)) return *members;
  throw JavaError(fmt::format("java.lang.ClassNotFoundException: {}", name));
}

SharedRef<JavaObject> ScriptedJava::FindClass(std::string_view fullName) {
  std::lock_guard lock(mutex_);
  // Throws for an unknown class before an entry for it is made.
  GetClass(fullName);
  auto& known = classes_[std::string(fullName)];
  // One object for each class, so that all callers share its static fields.
  if (!known) known = std::make_shared<Scripted>(*this, fullName);
  return known;
}

SharedRef<JavaObject> ScriptedJava::ConstructWith(std::string_view className,
                                                  std::span<const Value> arguments) {
  const ValueList data = DataOf(arguments);
  std::lock_guard lock(mutex_);
  // The class must be in the script, but the arguments of a constructor are only recorded, not
  // checked.
  GetClass(className);
  Record(fmt::format("new {}", className), data);
  return std::make_shared<Scripted>(*this, className);
}

// The interface needn't be in the script. CallProxy finds the proxy only once it was an argument
// of a recorded call.
SharedRef<JavaObject> ScriptedJava::MakeProxy(std::string_view interfaceName, JavaMethods methods) {
  return std::make_shared<Proxy>(*this, interfaceName, std::move(methods));
}

// The result points into the script, so mutex_ must be held for as long as it is used.
const Value* ScriptedJava::FindAnswer(const Call& call) {
  const ValueMap* methods = GetClass(call.receiver.GetClassName())["methods"].AsMap();
  if (methods == nullptr) return nullptr;
  const Value* found = methods->Find(Signature(call.method, call.arguments));
  // The exact signature goes first and the bare name takes the rest, whatever the types.
  if (found == nullptr) found = methods->Find(call.method);
  if (found == nullptr || found->AsList() == nullptr) return found;
  for (const Value& answer : *found->AsList()) {
    // Alternatives are tried in order, and one without "arguments" fits every call, so it belongs
    // at the end. If none fits, the method counts as missing, even if the bare name has an entry
    // too.
    if (answer["arguments"].IsNone()) return &answer;
    const Value expected = Evaluate(answer["arguments"], &call);
    if (std::ranges::equal(*expected.AsList(), call.arguments)) return &answer;
  }
  return nullptr;
}

Value ScriptedJava::Answer(const Call& call) {
  std::lock_guard lock(mutex_);
  const std::string& className = call.receiver.GetClassName();
  // Comes before the search, so that calls that fail are recorded as well.
  Record(fmt::format("{}.{}", className, call.method), call.arguments);
  const Value* answer = FindAnswer(call);
  // An empty {} is a method that returns nothing; null is no method, which lets a script take away
  // one of a library's.
  if (answer == nullptr || answer->IsNone()) {
    throw JavaError(fmt::format("java.lang.NoSuchMethodError: {}.{}", className,
                                Signature(call.method, call.arguments)));
  }
  if (const std::string* message = (*answer)["throws"].AsText()) throw JavaError(*message);
  if (const Value& copied = (*answer)["copies"]; !copied.IsNone()) {
    Device::SetClipboard(ToText(Evaluate(copied, &call)));
  }
  if (const ValueList* callbacks = (*answer)["calls"].AsList()) {
    // Only queued here. The proxy may hear of it before or after this call has returned.
    for (const Value& callback : *callbacks) CallBack(call, callback);
  }
  return Evaluate((*answer)["returns"], &call);
}

// Turns the script's text into a value. `call` is null where there is none, as for the first value
// of a field.
Value ScriptedJava::Evaluate(const Value& text, const Call* call) {
  if (const int64_t* number = text.As<int64_t>()) {
    // A whole number is an int if it fits, as in Java source: 7 becomes an int, while 3000000000
    // doesn't survive the narrowing and stays a long.
    const auto narrow = static_cast<int32_t>(*number);
    return narrow == *number ? Value(narrow) : text;
  }
  if (const ValueList* items = text.AsList()) {
    ValueList values;
    for (const Value& item : *items) values.push_back(Evaluate(item, call));
    return values;
  }
  return text.AsMap() == nullptr ? text : EvaluateMap(text, call);
}

Value ScriptedJava::EvaluateMap(const Value& text, const Call* call) {
  // For small numbers that Java has as a long; the plain form would make them an int.
  if (text["long"].IsNumber()) return text["long"].ToInt();
  if (text["float"].IsNumber()) return static_cast<float>(text["float"].ToDouble());
  if (const std::string* fact = text["device"].AsText()) return DeviceFact(*fact);
  if (const std::string* className = text["new"].AsText()) {
    GetClass(*className);
    ValueMap fields;
    // These are evaluated now, while the call's arguments are at hand. Fields that aren't given
    // wait for the first GetField.
    if (const ValueMap* given = text["fields"].AsMap()) {
      for (const auto& [name, value] : *given) fields.Set(name, Evaluate(value, call));
    }
    return ToValue<SharedRef<JavaObject>>(
        std::make_shared<Scripted>(*this, *className, std::move(fields)));
  }
  if (call != nullptr && text["field"].AsText() != nullptr) {
    // The receiver is the object called, also when this is evaluated for a callback's arguments.
    return call->receiver.GetField(*text["field"].AsText());
  }
  // A missing index becomes the largest number and a negative one wraps to a huge one, so both
  // fail the next test and end in the error.
  const auto index = static_cast<size_t>(text["argument"].ToInt(INT64_MAX));
  if (call != nullptr && index < call->arguments.size()) return call->arguments[index];
  throw Error("the Java script has an answer that means nothing: " + WriteJson(text));
}

void ScriptedJava::Record(std::string_view what, std::span<const Value> arguments) {
  std::vector<std::string> texts;
  for (const Value& argument : arguments) {
    std::string text = TypeOf(argument);
    if (const auto proxy = std::dynamic_pointer_cast<Proxy>(ToObject(argument))) {
      // A later proxy for the same interface takes the place of the earlier one. The map keeps it
      // for CallProxy until the next SetScript.
      proxies_[text] = proxy;
    } else if (const Bytes* bytes = argument.AsBytes()) {
      // Only the size, as in "byte[] of 512", to keep the record short. Objects and null show
      // their type alone.
      text += fmt::format(" of {}", bytes->size());
    } else if (!argument.IsNone() && ToObject(argument) == nullptr) {
      text += ' ' + ToText(argument);
    }
    texts.push_back(std::move(text));
  }
  // When the record is full the oldest call goes.
  if (calls_.size() == kMostRecords) calls_.pop_front();
  calls_.push_back(fmt::format("{}({})", what, Join(texts, ", ")));
}

std::vector<std::string> ScriptedJava::TakeCalls() {
  std::lock_guard lock(mutex_);
  const auto calls = std::exchange(calls_, {});
  return {calls.begin(), calls.end()};
}

void ScriptedJava::CallBack(const Call& call, const Value& callback) {
  for (const Value& argument : call.arguments) {
    const auto proxy = std::dynamic_pointer_cast<Proxy>(ToObject(argument));
    if (!proxy) continue;
    // Evaluated here and not on the other thread, because `call` refers to its receiver and lasts
    // only as long as the answer is worked out.
    const Value arguments = Evaluate(callback["arguments"], &call);
    // The first proxy among the arguments gets the call, and the search ends.
    return Post(proxy, FromValue<std::string>(callback["method"]),
                arguments.IsNone() ? ValueList() : *arguments.AsList());
  }
  throw Error(fmt::format("the Java script calls back, but {} got no proxy", call.method));
}

void ScriptedJava::CallProxy(std::string_view interfaceName, std::string_view method,
                             ValueList arguments) {
  std::lock_guard lock(mutex_);
  const auto found = proxies_.find(interfaceName);
  if (found == proxies_.end())
    throw JavaError(fmt::format("nobody handed over a {}", interfaceName));
  // Returns without waiting for the method; Wait does that.
  Post(found->second, std::string(method), std::move(arguments));
}

void ScriptedJava::Post(SharedRef<Proxy> proxy, std::string method, ValueList arguments) {
  std::lock_guard lock(queueMutex_);
  // Copies everything, so the proxy lives until its method has run.
  queue_.push_back([=] { proxy->CallWith(method, arguments); });
  if (!thread_.joinable()) thread_ = std::jthread([this](auto stop) { RunThread(stop); });
  // Wait and the thread sleep on the same condition; waking just one could miss the thread.
  queueChanged_.notify_all();
}

void ScriptedJava::Wait() {
  std::unique_lock lock(queueMutex_);
  // A running call has left the queue already, so busy_ is needed too. For the same reason a
  // proxy's method must not wait here on the Java thread: it would wait for its own end.
  queueChanged_.wait(lock, [&] { return queue_.empty() && !busy_; });
}

void ScriptedJava::RunThread(std::stop_token stop) {
  std::unique_lock lock(queueMutex_);
  // With a stop asked for, this still gives true while calls are queued, so none is lost.
  while (queueChanged_.wait(lock, stop, [&] { return !queue_.empty(); })) {
    const auto action = std::move(queue_.front());
    queue_.pop_front();
    busy_ = true;
    // The method may run long or queue further calls, which needs this lock.
    lock.unlock();
    Guard(action);
    lock.lock();
    busy_ = false;
    queueChanged_.notify_all();
  }
}

}  // namespace scenix
