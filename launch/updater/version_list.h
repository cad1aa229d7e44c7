#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

namespace global {

// The versions that a switch names: "3,7-9". A range may run either way; a part that is neither a
// number nor a range is ignored, and so is a negative number.
class VersionList {
 public:
  explicit VersionList(std::string_view text);

  bool IsEmpty() const noexcept { return ranges_.empty(); }
  bool Contains(int32_t version) const noexcept;
  // In the order of the text. Throws Error when they are more than any list of versions is.
  std::vector<int32_t> GetNumbers() const;

 private:
  struct Range {
    int32_t first;
    int32_t last;
  };

  std::vector<Range> ranges_;
};

}  // namespace global
