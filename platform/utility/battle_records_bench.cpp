/*
 * Measures what Utility::DecompressBattle2 costs beside a bare LZO call on the same stream. Both
 * closures hold the stream without its ten-byte head, and the second reuses one buffer of the
 * exact size.
 */
#include <memory>
#include <string>

#include <lzo/lzo1x.h>

#include "benchmark/compare.h"
#include "platform/utility/utility.h"

namespace Druv::Script {
namespace {

// A stream without a length gets room for 8 MiB; a usual battle shouldn't pay for that.
const scenix::bench::Row kBare{
    "a bare battle record of 200 KiB expanded", "LZO into a buffer that is there", 2, [] {
      std::string battle;
      // The product wraps at 32 bits and the shift keeps its top 12, so hits are scattered between
      // 0 and 4095: 0, 2531, 966.
      for (uint32_t i = 0; battle.size() < 200 << 10; ++i)
        battle += scenix::Format("hero {0} hits {1};", i % 12, i * 2654435761u >> 20);
      const scenix::Bytes record = Utility::CompressBattle(battle);
      const std::string stream(record.begin() + 10, record.end());
      const auto buffer = std::make_shared<scenix::Bytes>(battle.size());
      return scenix::bench::Pair{
          [stream] { scenix::bench::Use(Utility::DecompressBattle2(stream).size()); },
          [stream, buffer] {
            // LZO takes the room from size and writes the expanded length back, so it's set anew
            // for each run.
            lzo_uint size = buffer->size();
            scenix::bench::Use(
                lzo1x_decompress_safe(reinterpret_cast<const uint8_t*>(stream.data()),
                                      stream.size(), buffer->data(), &size, nullptr));
          }};
    }};

}  // namespace
}  // namespace Druv::Script
