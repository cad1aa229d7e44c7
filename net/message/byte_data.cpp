/*
 * Checks that a requested part of a buffer lies inside it, and registers buffers, their nodes and
 * their queues for scripts.
 */
#include "net/message/byte_data.h"

#include "engine/object/register.h"

namespace Druv::Base {

std::span<const uint8_t> PartOf(const scenix::Bytes& bytes, int32_t offset, int32_t size) {
  // The sum is made in 64 bits, since an offset of 2147483647 plus 1 would overflow 32. No bytes
  // at the very end is a valid part.
  if (offset < 0 || size < 0 || int64_t{offset} + size > std::ssize(bytes)) [[unlikely]] {
    throw scenix::Error(scenix::Format("a buffer of {0} bytes has no {1} bytes from {2} on",
                                       bytes.size(), size, offset));
  }
  return std::span(bytes).subspan(offset, size);
}

namespace {
using Queue = NodeQueue<ByteData>;
const auto kData = scenix::Register<ByteData>().Field<&ByteData::data>().Field<&ByteData::nLen>();
const auto kByteDataNode = scenix::Register<Node<ByteData>>("Druv.Base.ByteDataNode")
                               .Constructor<scenix::SharedRef<ByteData>>()
                               .Field<&Node<ByteData>::item>("item");
// Scripts can take from a queue and count it, but get no Push.
const auto kQueue = scenix::Register<Queue>("Druv.Base.ByteDataQueue")
                        .NoHotfix()
                        .MethodNamed<&Queue::Pop>("Pop")
                        .MethodNamed<&Queue::Size>("Size");
}  // namespace

}  // namespace Druv::Base
