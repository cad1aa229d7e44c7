/*
 * Packs bytes into gzip form and unpacks them again with zlib, in memory. Gzip knows an upper
 * bound for its result and so needs one call of deflate, while Gunzip can't know the size and
 * grows its buffer piece by piece. Both refuse input whose length doesn't fit zlib's uInt
 * counters, and both turn zlib's result codes into Error.
 */
#include "engine/base/gzip.h"

#include <cstdint>
#include <limits>
#include <memory>

#include <fmt/core.h>
#include <zlib.h>

#include "engine/base/error.h"

namespace scenix {

namespace {
// Added to MAX_WBITS, this makes zlib use a gzip header and trailer instead of its own.
constexpr int kGzipFormat = 16;
}

Bytes Gzip(std::span<const uint8_t> content) {
  if (content.size() > std::numeric_limits<uInt>::max()) throw Error("can't compress that much");
  z_stream stream{};
  if (deflateInit2(&stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, MAX_WBITS + kGzipFormat, 8,
                   Z_DEFAULT_STRATEGY) != Z_OK) {
    throw Error("can't compress: no memory");
  }
  // The bound is asked for after deflateInit2, so it covers the chosen settings and wrapper, and a
  // single Z_FINISH can complete the stream.
  Bytes packed(deflateBound(&stream, content.size()));
  stream.next_in = const_cast<Bytef*>(content.data());
  stream.avail_in = static_cast<uInt>(content.size());
  stream.next_out = packed.data();
  stream.avail_out = static_cast<uInt>(packed.size());
  const int result = deflate(&stream, Z_FINISH);
  packed.resize(stream.total_out);
  // Comes before the check of the result, so that a failed deflate releases its state too.
  deflateEnd(&stream);
  if (result != Z_STREAM_END) throw Error(fmt::format("can't compress {} bytes", content.size()));
  return packed;
}

Bytes Gunzip(std::span<const uint8_t> packed) {
  constexpr size_t kPiece = 64 << 10;
  if (packed.size() > std::numeric_limits<uInt>::max()) throw Error("can't decompress that much");
  z_stream stream{};
  if (inflateInit2(&stream, MAX_WBITS + kGzipFormat) != Z_OK) {
    throw Error("can't decompress: no memory");
  }
  // Calls inflateEnd however the function is left, also when resize throws.
  const std::unique_ptr<z_stream, int (*)(z_stream*)> end(&stream, &inflateEnd);
  stream.next_in = const_cast<Bytef*>(packed.data());
  stream.avail_in = static_cast<uInt>(packed.size());
  Bytes content;
  int result = Z_OK;
  while (result == Z_OK) {
    // Resizing may move the buffer, so next_out is worked out anew each round. 100,000 bytes take
    // two rounds: 65,536 first, then the rest.
    content.resize(stream.total_out + kPiece);
    stream.next_out = content.data() + stream.total_out;
    stream.avail_out = kPiece;
    result = inflate(&stream, Z_NO_FLUSH);
  }
  // Input that is cut short or empty ends the loop with an error code, as inflate can get no
  // further; zlib then leaves no message.
  if (result != Z_STREAM_END) {
    throw Error(fmt::format("can't decompress {} bytes: {}", packed.size(),
                            stream.msg == nullptr ? "they end too early" : stream.msg));
  }
  content.resize(stream.total_out);
  return content;
}

}  // namespace scenix
