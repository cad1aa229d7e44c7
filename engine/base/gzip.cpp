#include "engine/base/gzip.h"

#include <cstdint>
#include <limits>

#include <fmt/core.h>
#include <zlib.h>

#include "engine/base/error.h"

namespace scenix {

Bytes Gzip(std::span<const uint8_t> content) {
  constexpr int kGzipFormat = 16;
  if (content.size() > std::numeric_limits<uInt>::max()) throw Error("can't compress that much");
  z_stream stream{};
  if (deflateInit2(&stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, MAX_WBITS + kGzipFormat, 8,
                   Z_DEFAULT_STRATEGY) != Z_OK) {
    throw Error("can't compress: no memory");
  }
  Bytes packed(deflateBound(&stream, content.size()));
  stream.next_in = const_cast<Bytef*>(content.data());
  stream.avail_in = static_cast<uInt>(content.size());
  stream.next_out = packed.data();
  stream.avail_out = static_cast<uInt>(packed.size());
  const int result = deflate(&stream, Z_FINISH);
  packed.resize(stream.total_out);
  deflateEnd(&stream);
  if (result != Z_STREAM_END) throw Error(fmt::format("can't compress {} bytes", content.size()));
  return packed;
}

}  // namespace scenix
