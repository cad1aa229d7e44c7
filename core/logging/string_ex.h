#pragma once

#include <atomic>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "engine/base/bytes.h"
#include "engine/base/delegate.h"
#include "engine/object/value.h"

namespace Druv::Base {

// Text helpers and prints of the scripts. A print is one log line: seconds, a colon, and the
// arguments joined by tabs, "null" for an absent one. Its first argument says who prints and is not
// written.
//
//   StringEx::PrintError("", {"hook res_key", oldKey, "to", newKey});
//
// Any thread, but for print and PrintLuaError.
class StringEx {
 public:
  // The frame count and real time as last published, for threads that can't ask the engine.
  static inline std::atomic<int32_t> frameCount = 0;
  static inline std::atomic<float> realtimeSinceStartup = 0;

  // Gives the current script traceback. The scripts' host sets it once they run.
  static inline scenix::Delegate<std::string()> GetluaStack;

  static void print(const scenix::Value& ob, const scenix::ValueList& args);  // since start, scaled
  static void printA(const scenix::Value& ob, const scenix::ValueList& args);  // on a later frame
  // These count real seconds since the first of them.
  static void PrintError(const scenix::Value& ob, const scenix::ValueList& args);
  static void PrintLuaError(const scenix::Value& ob, const scenix::ValueList& args);  // + traceback
  static void PrintThread(const scenix::Value& ob, const scenix::ValueList& args);    // plain level
  static void PrintEditor(const scenix::Value& ob, const scenix::ValueList& args);    // editor only
  static std::string GetLogStr(const scenix::ValueList& args);

  // Fills "{0}", "{1:F2}" with the arguments. Without a pattern or arguments: the pattern.
  static std::optional<std::string> Format(const std::optional<std::string>& format,
                                           const std::optional<scenix::ValueList>& args);

  static bool IsNullOrWhiteSpace(std::string_view str);
  static int32_t ToInt(std::string_view str);  // 0 for what is no 32-bit integer
  static std::string Append(std::string_view str, std::string_view v1);
  static std::string Append(std::string_view str, std::string_view v1, std::string_view v2);
  static bool CEndsWith(std::string_view str, std::string_view value);  // false for an empty value

  static bool IsUTFBOM(const scenix::Bytes& ss);
  // "utf-8", "utf-16" (little-endian), "utf-16BE", or nothing when it can't be told.
  static std::optional<std::string> GetEncode(const scenix::Bytes& ss);
  // By the shape of the sequences, up to six bytes each. Throws Error when the data stops inside
  // one.
  static bool IsUTF8Bytes(const scenix::Bytes& data);
};

}  // namespace Druv::Base
