/*
 * Turns a tree of plain values into bytes and back. Serialize writes the mark and lets Writer walk
 * the tree, appending to one buffer; Deserialize cuts out the asked range, checks the mark and
 * lets Reader rebuild the tree from a view that shrinks with each read. Both sides recurse once
 * for each level of lists and maps, and must agree on the letters, the widths of numbers and the
 * depth limit. Reader reports damage by throwing, and Deserialize turns that into None.
 */
#include "core/crypto/binary_format.h"

#include <algorithm>
#include <array>
#include <bit>
#include <span>
#include <string>
#include <utility>

#include <fmt/core.h>

#include "engine/base/error.h"
#include "engine/base/log.h"
#include "engine/object/register.h"

namespace global {

// A mark, then the value: a letter for its kind, then its content. Numbers are little-endian;
// texts, bytes, lists and maps begin with their count.
namespace {

using scenix::Bytes;
using scenix::Value;
using Kind = scenix::Value::Kind;

// As a little-endian number this puts the bytes 44 42 46 31 at the front.
constexpr uint32_t kMark = 0x31464244;  // "DBF1"
constexpr int kDeepest = 128;

class Writer {
 public:
  template <class T>
  void Number(T number) {
    // Takes the bytes in the processor's own order, so the format relies on a little-endian
    // machine. The width follows from T: callers must pass exactly the type that Reader asks for.
    const auto raw = std::bit_cast<std::array<uint8_t, sizeof(T)>>(number);
    out.insert(out.end(), raw.begin(), raw.end());
  }

  template <class Content>
  void Counted(const Content& content) {
    Count(content.size());
    out.insert(out.end(), content.begin(), content.end());
  }

  void Write(const Value& value, int depth = 0) {
    // The outermost value has depth 0, so 129 lists can be nested as long as the innermost is
    // empty. A value that contains itself has no end and is caught here before the stack runs out.
    if (depth > kDeepest) throw scenix::Error("can't serialize a value: it holds itself");
    switch (value.GetKind()) {
      case Kind::None:
        return Letter('n');
      case Kind::Bool:
        return Letter(*value.As<bool>() ? 't' : 'f');
      case Kind::Int32:
        return Letter('i'), Number(*value.As<int32_t>());
      case Kind::UInt32:
        return Letter('u'), Number(*value.As<uint32_t>());
      case Kind::Int64:
        return Letter('l'), Number(*value.As<int64_t>());
      case Kind::UInt64:
        return Letter('w'), Number(*value.As<uint64_t>());
      case Kind::Float:
        return Letter('r'), Number(*value.As<float>());
      case Kind::Double:
        return Letter('d'), Number(*value.As<double>());
      case Kind::Text:
        return Letter('s'), Counted(*value.AsText());
      case Kind::Bytes:
        return Letter('b'), Counted(*value.AsBytes());
      case Kind::List:
        Letter('a');
        Count(value.AsList()->size());
        for (const Value& item : *value.AsList()) Write(item, depth + 1);
        return;
      case Kind::Map:
        Letter('m');
        Count(value.AsMap()->Size());
        for (const auto& [key, item] : *value.AsMap()) {
          Counted(key);
          Write(item, depth + 1);
        }
        return;
      case Kind::Shared:
        // A shared value that opens as a table is written as what it opens to, at the same depth,
        // because opening adds no level to the bytes. One that stays shared is refused like an
        // object.
        if (const Value opened = value.OpenTable(); opened.GetKind() != Kind::Shared) {
          return Write(opened, depth);
        }
        [[fallthrough]];
      case Kind::Object:
      case Kind::Callable:
        throw scenix::Error("can't serialize " + ToText(value) + ": it is no plain value");
    }
  }

  Bytes out;

 private:
  void Letter(char letter) { out.push_back(static_cast<uint8_t>(letter)); }
  void Count(size_t count) { Number(static_cast<uint32_t>(count)); }
};

class Reader {
 public:
  explicit Reader(std::span<const uint8_t> bytes) : rest_(bytes) {}

  template <class T>
  T Number() {
    std::array<uint8_t, sizeof(T)> raw;
    std::ranges::copy(Take(sizeof(T)), raw.begin());
    return std::bit_cast<T>(raw);
  }

  Value Read(int depth = 0) {
    // The same limit as in Writer, so whatever was written can be read, and nested bytes can't
    // exhaust the stack.
    if (depth > kDeepest) Fail();
    switch (Take(1)[0]) {
      case 'n':
        return {};
      case 't':
        return true;
      case 'f':
        return false;
      case 'i':
        return Number<int32_t>();
      case 'u':
        return Number<uint32_t>();
      case 'l':
        return Number<int64_t>();
      case 'w':
        return Number<uint64_t>();
      case 'r':
        return Number<float>();
      case 'd':
        return Number<double>();
      case 's':
        return Text();
      case 'b': {
        const auto content = Take(Number<uint32_t>());
        return Bytes(content.begin(), content.end());
      }
      case 'a': {
        scenix::ValueList list;
        // Nothing is reserved for the count: an item takes at least one byte, so a count that is
        // too high ends in Fail once the bytes run out.
        for (uint32_t left = Number<uint32_t>(); left > 0; --left) list.push_back(Read(depth + 1));
        return list;
      }
      case 'm': {
        scenix::ValueMap map;
        for (uint32_t left = Number<uint32_t>(); left > 0; --left) {
          // The key needs a statement of its own. As two arguments of Set, the key and the value
          // could be read in either order.
          const std::string key = Text();
          map.Set(key, Read(depth + 1));
        }
        return map;
      }
    }
    Fail();
  }

  [[noreturn]] static void Fail() { throw scenix::Error("the bytes hold no serialized value"); }

 private:
  std::span<const uint8_t> Take(size_t size) {
    // Checked before the view moves, so no read goes past the end. The result points into the
    // caller's bytes and is copied by whoever keeps it.
    if (size > rest_.size()) Fail();
    const auto taken = rest_.first(size);
    rest_ = rest_.subspan(size);
    return taken;
  }
  std::string Text() {
    const auto content = Take(Number<uint32_t>());
    return std::string(content.begin(), content.end());
  }

  std::span<const uint8_t> rest_;
};

}  // namespace

Bytes BinaryFormat::Serialize(const Value& Urobject) {
  // None inside a list or map is fine; at the top it would read back just like a failed
  // Deserialize.
  if (Urobject.IsNone()) throw scenix::Error("can't serialize nothing");
  Writer writer;
  writer.Number(kMark);
  writer.Write(Urobject);
  // A member isn't moved on return by itself; without the move the whole buffer would be copied.
  return std::move(writer.out);
}

Value BinaryFormat::Deserialize(const Bytes& bytes, int32_t index, int32_t size) {
  try {
    const auto total = static_cast<int64_t>(bytes.size());
    if (index < 0 || size < 0 || index > total) {
      throw scenix::Error(fmt::format("there are no {} bytes at {} of {}", size, index, total));
    }
    // With 10 bytes, index 3 and size 100 this gives 7. A length below 4 passes here and fails at
    // the mark.
    const int64_t length = std::min<int64_t>(size, total - index);
    Reader reader({bytes.data() + index, static_cast<size_t>(length)});
    if (reader.Number<uint32_t>() != kMark) Reader::Fail();
    return reader.Read();
  } catch (const scenix::Error& error) {
    scenix::Log::Error("Deserialize error:" + error.Trace() + error.what());
    return {};
  }
}

static const auto kBinaryFormat = scenix::Register<BinaryFormat>()
                                      .AnyThread()
                                      .Method<&BinaryFormat::Serialize>()
                                      .Method<&BinaryFormat::Deserialize>();

}  // namespace global
