#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "engine/base/bytes.h"

namespace Druv::Common {
class ABPathKey;
}

namespace Druv::Base {

// How a package keeps its bundles: maybe under other names, behind filler, or with bytes inverted.
// It is made on the main thread and never changes, so that any thread can read by it.
class ShippedBundles {
 public:
  // Each byte at a multiple of `inverted` is inverted; 0: none. With both of the others at least 1,
  // filler surrounds each bundle that isn't protected.
  ShippedBundles(int32_t inverted, int32_t baseOffset, int32_t nameMod);
  static ShippedBundles OfThisPackage();  // by the parameters of the build

  // The stored path of a file that the client knows by a path below `root`, or else by `otherName`.
  // None when it is stored as it is called.
  std::optional<std::string> FindStored(const std::string& path, const std::string& root,
                                        const std::string& otherName = {}) const;

  bool HasFiller() const noexcept { return baseOffset >= 1 && nameMod >= 1; }
  // The bytes of it at each end of a bundle.
  uint64_t GetFillerOf(const std::string& bundle) const;

  static int64_t GetLength(const std::string& storedPath);  // below 1 when there is no such file
  // A whole file of the package, with its bytes as they were. Throws Error.
  scenix::Bytes Read(const std::string& storedPath) const;
  void Restore(scenix::Bytes& content) const;  // turns inverted bytes back

  const int32_t inverted;
  const int32_t baseOffset;
  const int32_t nameMod;

 private:
  const Common::ABPathKey* names_;
};

}  // namespace Druv::Base
