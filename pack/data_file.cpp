/*
 * Collects fields in separate byte areas and joins them in Build: head, index heads, indices,
 * records, then texts and arrays.
 */
#include "pack/data_file.h"

#include "core/crypto/algorithm_utils.h"

namespace scenix::pack {

DataFileWriter& DataFileWriter::Index(uint32_t length) {
  // A deque keeps its elements in place when it grows at the end, so area_ stays valid.
  area_ = &indices_.emplace_back(Area{length, {}}).bytes;
  return *this;
}

DataFileWriter& DataFileWriter::Records(uint32_t length) {
  records_.length = length;
  area_ = &records_.bytes;
  return *this;
}

DataFileWriter& DataFileWriter::Text(std::string_view bytes) {
  // The record gets the text's place: after "seven" at 0, the next text is at 6.
  Put(static_cast<uint32_t>(variable_.size()));
  variable_.append(bytes).push_back('\0');
  return *this;
}

std::string DataFileWriter::Build() const {
  std::string heads;
  std::string areas;
  for (const Area& index : indices_) {
    // Places count from the start of the areas, not of the file.
    Append(heads, static_cast<uint32_t>(areas.size()));
    Append(heads, static_cast<uint32_t>(index.bytes.size()));
    Append(heads, index.length);
    areas += index.bytes;
  }
  areas += records_.bytes + variable_;

  // 4 + 4 + 2 + 4 + 4 bytes of numbers, 32 of hash and its zero byte.
  constexpr size_t kHeadSize = 51;
  std::string file;
  Append(file, uint32_t{0xFFEEDDBB});
  Append(file, static_cast<uint32_t>(kHeadSize + heads.size() + areas.size()));
  Append(file, static_cast<uint16_t>(indices_.size()));
  Append(file, records_.length);
  // The number of records; max avoids a division by zero when they have no length.
  Append(file, static_cast<uint32_t>(records_.bytes.size() / std::max(1u, records_.length)));
  file += Druv::Common::AlgorithmUtils::HashUtf8MD5(areas) + '\0';
  return file + heads + areas;
}

}  // namespace scenix::pack
