#pragma once

#include <condition_variable>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <span>
#include <stop_token>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

#include "engine/device/java_world.h"

namespace scenix {

// Stands for the Java side on a machine without one. It knows the classes of a script, `java` in
// the device's profile, besides those of Android that the client itself needs:
//
//   "com.example.Sdk": {
//     "fields": {"LOGIN_OK": 1},
//     "methods": {
//       "getToken": {"returns": "abc"},
//       "setUser(String,long)": {},
//       "getText": [{"arguments": ["name"], "returns": "Ann"}, {"returns": {"argument": 1}}],
//       "connect": {"throws": "no network"},
//       "login": {"calls": [{"method": "onLogin", "arguments": [{"new": "com.example.User"}]}]}
//   }}
//
// A method is written with its argument types or stands for all of its name. Of several answers
// the first holds whose arguments are those of the call. Whole numbers are int, or long when they
// need it or are written as {"long": 5}; {"new": "class", "fields": {...}} is a new object,
// {"argument": 0} an argument of the call and {"field": "name"} a field of the called object.
// {"device": "screenWidth"} is an entry of the profile, "visibleHeight" (above the keyboard) or
// "clipboard", which an answer's "copies" fills.
// A class or method that is null doesn't exist, even if Android or a library has it.
// "calls" go to the first proxy among the arguments, in their order and on the Java thread.
class ScriptedJava final : public JavaWorld {
 public:
  static ScriptedJava& Get();

  // Makes the classes of a Java library known, as a script in JSON that stays for the life of the
  // process. The profile's script changes and adds to them. For the start of the program.
  static bool AddLibrary(std::string_view script);

  // Begins anew, without the objects and records of before.
  void SetScript(const ValueMap& script);

  // What was called since the last time: `com.example.Sdk.setUser(String Ann, long 5)`.
  std::vector<std::string> TakeCalls();

  // Calls, on the Java thread, the proxy of this interface that was last handed over in a call.
  // Throws JavaError when there is none.
  void CallProxy(std::string_view interfaceName, std::string_view method, ValueList arguments = {});
  // Returns when the Java thread has nothing left to do.
  void Wait();

  SharedRef<JavaObject> FindClass(std::string_view fullName) override;
  SharedRef<JavaObject> ConstructWith(std::string_view className,
                                      std::span<const Value> arguments) override;
  SharedRef<JavaObject> MakeProxy(std::string_view interfaceName, JavaMethods methods) override;

 private:
  class Scripted;
  class Proxy;
  struct Call {
    Scripted& receiver;
    std::string_view method;
    std::span<const Value> arguments;
  };

  ScriptedJava();
  ~ScriptedJava() override;

  void Merge(const ValueMap& script);
  // The members of a class in the script; throws when there is no such class.
  const Value& GetClass(std::string_view name) const;
  const Value* FindAnswer(const Call& call);
  Value Answer(const Call& call);
  Value Evaluate(const Value& text, const Call* call);
  Value EvaluateMap(const Value& text, const Call* call);
  void Record(std::string_view what, std::span<const Value> arguments);
  void CallBack(const Call& call, const Value& callback);
  void Post(SharedRef<Proxy> proxy, std::string method, ValueList arguments);
  void RunThread(std::stop_token stop);

  std::recursive_mutex mutex_;  // guards all but the queue of the Java thread
  ValueMap script_;
  std::map<std::string, SharedRef<Scripted>, std::less<>> classes_;
  std::map<std::string, SharedRef<Proxy>, std::less<>> proxies_;
  std::deque<std::string> calls_;

  std::mutex queueMutex_;  // guards what follows
  std::condition_variable_any queueChanged_;
  std::deque<std::function<void()>> queue_;
  bool busy_ = false;
  std::jthread thread_;
};

}  // namespace scenix
