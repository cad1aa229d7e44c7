/*
 * Thin helpers over the Java world that turn its results into typed values. ObjectOf,
 * CurrentActivity and Player throw a JavaError in place of null, so their callers can use the
 * object at once; the OrNull functions leave the test to the caller. ApiLevel does not call Java
 * but reads the device profile's text.
 */
#include "platform/java/java_calls.h"

#include "engine/base/text.h"
#include "engine/device/device.h"

namespace Druv::Android {

using scenix::JavaError;
using scenix::JavaWorld;
using scenix::Value;

JavaRef FindClass(std::string_view fullName) {
  return JavaWorld::Get().FindClass(fullName);
}

JavaRef CurrentActivity() {
  if (JavaRef activity = JavaWorld::Get().GetActivity()) return activity;
  throw JavaError("java.lang.NullPointerException: there is no current activity");
}

JavaRef ObjectOf(const Value& result) {
  if (JavaRef object = ObjectOrNull(result)) return object;
  throw JavaError("java.lang.NullPointerException: null where an object was expected");
}

JavaRef ObjectOrNull(const Value& result) {
  return scenix::FromValue<JavaRef>(result);
}

std::optional<std::string> TextOrNull(const Value& result) {
  return scenix::FromValue<std::optional<std::string>>(result);
}

JavaRef Player() {
  // Throws both when there is no activity and when its player field holds null.
  return ObjectOf(CurrentActivity()->GetField(JavaWorld::kPlayerField));
}

int32_t VisibleHeightOf(scenix::JavaObject& view) {
  const JavaRef frame = JavaWorld::Get().Construct("android.graphics.Rect");
  // Java fills the frame passed in, so its height can be read only after this call.
  view.Call("getWindowVisibleDisplayFrame", frame);
  return scenix::FromValue<int32_t>(frame->Call("height"));
}

// "Android OS 13 / API-33 (TP1A)"
int32_t ApiLevel() {
  constexpr std::string_view kMark = "API-";
  constexpr size_t kDigits = 2;
  const std::string_view system = scenix::Device::Profile().operatingSystem;
  const size_t mark = system.find(kMark);
  // 0 stands for a system that is not Android or names no level.
  if (system.find("Android") == system.npos || mark == system.npos) return 0;
  // Takes two characters after the mark, "33" in the example above. A text that ends sooner, as in
  // "API-9", gives 0.
  const std::string_view digits = system.substr(mark + kMark.size(), kDigits);
  return digits.size() < kDigits ? 0 : scenix::ParseInt32(digits).value_or(0);
}

std::string JavaErrorLine(std::string_view operation) {
  // The {0} stays in the text as the place for the error's message.
  return "Java call failed: " + std::string(operation) + "() error: {0}";
}

}  // namespace Druv::Android
