// Battle records, compressed as they are stored and sent.

#include <memory>

#include <lzo/lzo1x.h>

#include "core/logging/trace_log.h"
#include "engine/object/register.h"
#include "platform/utility/utility.h"

namespace Druv::Script {

using Base::TraceLog;
using scenix::Bytes;
using scenix::Format;

namespace {

constexpr std::string_view kMagic = "ZENDAK";
constexpr int32_t kLengthSize = 4;
constexpr size_t kHeadSize = kMagic.size() + kLengthSize;
constexpr size_t kLargestBare = 8 << 20;

const bool kIsLzoReady = lzo_init() == LZO_E_OK;

const uint8_t* BytesOf(std::string_view text) {
  return reinterpret_cast<const uint8_t*>(text.data());
}

std::string ErrorText(int code) {
  switch (code) {
    case LZO_E_INPUT_OVERRUN:
      return "LZO: input overrun";
    case LZO_E_OUTPUT_OVERRUN:
      return "LZO: output overrun";
    case LZO_E_LOOKBEHIND_OVERRUN:
      return "LZO: look-behind overrun";
    case LZO_E_EOF_NOT_FOUND:
      return "LZO: no end marker";
    case LZO_E_INPUT_NOT_CONSUMED:
      return "LZO: input left over";
    default:
      return Format("LZO: error {0}", code);
  }
}

struct Expansion {
  int code = LZO_E_ERROR;
  Bytes content = {};  // empty after an error

  bool IsExactly(uint32_t length) const { return code == LZO_E_OK && content.size() == length; }
};

// Only the pages that are written cost anything, so a generous `room` is cheap.
Expansion Expand(std::string_view stream, size_t room) {
  const auto buffer = std::make_unique_for_overwrite<uint8_t[]>(room);
  lzo_uint size = room;
  const int code =
      lzo1x_decompress_safe(BytesOf(stream), stream.size(), buffer.get(), &size, nullptr);
  if (code != LZO_E_OK) return {code};
  return {code, Bytes(buffer.get(), buffer.get() + size)};
}

// Earlier versions wrote the length with its low byte first, and players still have such records.
std::optional<Bytes> ExpandOlderRecord(std::string_view head, std::string_view stream,
                                       uint32_t read) {
  const uint32_t length = __builtin_bswap32(read);
  head.remove_suffix(kLengthSize);
  if (!head.ends_with(kMagic) || length > Utility::MAX_BUFF_SIZE) return std::nullopt;
  Expansion expansion = Expand(stream, length);
  if (!expansion.IsExactly(length)) return std::nullopt;
  return std::move(expansion.content);
}

}  // namespace

Bytes Utility::CompressBattle(Text src) {
  const size_t length = Needed(src).size();
  lzo_uint size = length + length / 16 + 64 + 3;  // the most that LZO1X makes of it
  const auto stream = std::make_unique_for_overwrite<uint8_t[]>(size);
  const auto work = std::make_unique_for_overwrite<uint8_t[]>(LZO1X_1_MEM_COMPRESS);
  const int code = kIsLzoReady
                       ? lzo1x_1_compress(BytesOf(src), length, stream.get(), &size, work.get())
                       : LZO_E_ERROR;
  if (code != LZO_E_OK) {
    TraceLog::PrintError(ErrorText(code));
    throw scenix::Error(Format("can't compress a battle of {0} bytes", length));
  }

  Bytes record(kMagic.begin(), kMagic.end());
  record.reserve(kHeadSize + size);
  for (const int shift : {24, 16, 8, 0}) record.push_back(static_cast<uint8_t>(length >> shift));
  record.insert(record.end(), stream.get(), stream.get() + size);
  return record;
}

Bytes Utility::DecompressBattle(Text src, int32_t src_peek) {
  if (src_peek < kLengthSize)
    throw scenix::Error(Format("no length fits before byte {0}", src_peek));
  const uint32_t length = ReadUint(src, src_peek - kLengthSize);
  const Text stream = src.substr(static_cast<size_t>(src_peek));

  Expansion expansion = length <= MAX_BUFF_SIZE ? Expand(stream, length) : Expansion();
  if (expansion.IsExactly(length)) return std::move(expansion.content);
  if (auto older =
          ExpandOlderRecord(src.substr(0, static_cast<size_t>(src_peek)), stream, length)) {
    return std::move(*older);
  }

  if (length > MAX_BUFF_SIZE) {
    TraceLog::PrintError(Format("DecompressBattle:ulength={0} too long check", length));
    return {src.begin(), src.end()};
  }
  if (expansion.code != LZO_E_OK) TraceLog::PrintError(ErrorText(expansion.code));
  if (const size_t produced = expansion.content.size(); produced != length) {
    TraceLog::PrintError(Format("DecompressBattle:ulength={0},mate_k={1}", length, produced));
  }
  return std::move(expansion.content);
}

Bytes Utility::DecompressBattle2(Text src) {
  Expansion expansion = Expand(Needed(src), kLargestBare);
  if (expansion.code != LZO_E_OK) TraceLog::PrintError(ErrorText(expansion.code));
  return std::move(expansion.content);
}

uint32_t Utility::ReadUint(Text data, int32_t start) {
  if (start < 0 || start > std::ssize(Needed(data)) - kLengthSize) {
    throw scenix::Error(Format("{0} bytes have no number at {1}", data.size(), start));
  }
  uint32_t number = 0;
  for (int32_t i = 0; i < kLengthSize; ++i) number = number << 8 | BytesOf(data)[start + i];
  return number;
}

namespace {
const auto kRecords = scenix::Extend<Utility>()
                          .Constant<&Utility::MAX_BUFF_SIZE>()
                          .Method<&Utility::CompressBattle>()
                          .Method<&Utility::DecompressBattle>()
                          .Method<&Utility::DecompressBattle2>()
                          .Method<&Utility::ReadUint>();
}  // namespace

}  // namespace Druv::Script
