#pragma once

#include <exception>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>

#include "engine/base/log.h"
#include "engine/device/java_world.h"

// What all callers of the Java side share. Any thread.
namespace Druv::Android {

using JavaRef = scenix::SharedRef<scenix::JavaObject>;

// These throw JavaError: for a missing class, without an activity, and for Java's null.
JavaRef FindClass(std::string_view fullName);
JavaRef CurrentActivity();
JavaRef ObjectOf(const scenix::Value& result);

// These give nothing for Java's null.
JavaRef ObjectOrNull(const scenix::Value& result);
std::optional<std::string> TextOrNull(const scenix::Value& result);

// The engine's player object in the activity, and how many pixel rows of a view no keyboard hides.
// Both throw JavaError.
JavaRef Player();
int32_t VisibleHeightOf(scenix::JavaObject& view);

// Android's API level; 0 when the system doesn't tell it.
int32_t ApiLevel();

// The usual line for a failed operation, with "{0}" for the error's message.
std::string JavaErrorLine(std::string_view operation);

// What `call` gives. When it fails: `failure` is logged as an error with the message for "{0}", and
// the result is false, 0, empty or none.
//
//   return Try(JavaErrorLine("GetUUID"), [&] { return TextOrNull(sdk->Call("uuid")); });
template <class F>
std::invoke_result_t<F> Try(std::string_view failure, const F& call) {
  try {
    return call();
  } catch (const std::exception& error) {
    scenix::Log::Error(failure, error.what());
    return std::invoke_result_t<F>();
  }
}

}  // namespace Druv::Android
