#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>
#include <deque>
#include <initializer_list>
#include <string>
#include <string_view>

namespace scenix::pack {

// Writes a binary data file: the records of a configuration table, and indices over them. Their
// fields follow each other without gaps.
//
//   DataFileWriter file;
//   file.Index(4).Put<int32_t>(7);
//   file.Records(8).Put<int32_t>(7).Text("seven");
//   file.Build();
class DataFileWriter {
 public:
  explicit DataFileWriter(std::endian order = std::endian::little) : order_(order) {}

  // What follows are entries of a new index, or the records. `length` is that of one.
  DataFileWriter& Index(uint32_t length);
  DataFileWriter& Records(uint32_t length);

  template <class T>
  DataFileWriter& Put(T value) {
    Append(*area_, value);
    return *this;
  }
  // Without zero bytes, in the encoding that the description tells.
  DataFileWriter& Text(std::string_view bytes);
  template <class T>
  DataFileWriter& Array(std::initializer_list<T> values) {
    Put(static_cast<uint32_t>(variable_.size()));
    Append(variable_, static_cast<int32_t>(values.size()));
    for (T value : values) Append(variable_, value);
    return *this;
  }

  std::string Build() const;

 private:
  struct Area {
    uint32_t length = 0;
    std::string bytes;
  };
  template <class T>
  void Append(std::string& to, T value) const {
    auto bytes = std::bit_cast<std::array<char, sizeof(T)>>(value);
    if (order_ != std::endian::native) std::reverse(bytes.begin(), bytes.end());
    to.append(bytes.data(), bytes.size());
  }

  std::endian order_;
  std::deque<Area> indices_;
  Area records_;
  std::string variable_;  // texts and arrays, which records refer to by their places
  std::string* area_ = &records_.bytes;
};

}  // namespace scenix::pack
