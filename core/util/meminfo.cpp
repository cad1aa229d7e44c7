/*
 * Reads the kernel's memory summary and keeps its figures in the static minf. A fresh read goes
 * from getMemInfo through getMemInfoAndroid to Parse, which takes each number out with mVal.
 * getAvailableMem only looks at what is stored, so a read has to come before it.
 */
#include "core/util/meminfo.h"

#include <algorithm>
#include <memory>
#include <string>
#include <utility>

#include <fmt/core.h>

#include "engine/base/error.h"
#include "engine/base/file.h"
#include "engine/base/text.h"
#include "engine/object/register.h"

namespace Druv::Base {

meminfo::meminf meminfo::minf;

// With the cache no file is touched: the answer is whether the stored available memory comes to at
// least one whole megabyte.
bool meminfo::getMemInfo(bool useCache) {
  return useCache ? getAvailableMem() != 0 : getMemInfoAndroid();
}

int32_t meminfo::getAvailableMem() {
  // The division drops the remainder: 2047 kB counts as 1 MB.
  return minf.memavailable / 1024;
}

bool meminfo::getMemInfoAndroid() {
  const auto text = scenix::TryReadText("/proc/meminfo");
  // Without a text, minf keeps the figures of the last successful read.
  if (text) Parse(*text);
  return text.has_value();
}

// A line may name several values ("Inactive(file)" is also active), and later lines win.
void meminfo::Parse(std::string_view text) {
  // These names must be lower case and free of spaces, because the lines are brought into that
  // form before the search.
  const std::pair<std::string_view, int32_t*> values[] = {{"memtotal", &minf.memtotal},
                                                          {"memfree", &minf.memfree},
                                                          {"active", &minf.active},
                                                          {"inactive", &minf.inactive},
                                                          {"cached", &minf.cached},
                                                          {"swapcached", &minf.swapcached},
                                                          {"swaptotal", &minf.swaptotal},
                                                          {"swapfree", &minf.swapfree},
                                                          {"memavailable", &minf.memavailable}};
  for (const std::string& original : scenix::Split(text, '\n')) {
    // "MemTotal:   8000000 kB" becomes "memtotal:8000000kb".
    const std::string line = scenix::Replace(scenix::ToLower(original), " ", "");
    const bool isSwapCached = line.find("swapcached") != std::string::npos;
    for (const auto& [name, value] : values) {
      if (line.find(name) == std::string::npos) continue;
      // "swapcached" contains "cached". Without this check a SwapCached line after the Cached one
      // would overwrite its value.
      if (value == &minf.cached && isSwapCached) continue;
      *value = mVal(line);
    }
  }
}

// find_first_of gives npos when nothing is found; capping it at the size keeps substr within range
// and leaves an empty piece. A number too large for 32 bits also ends in the error. Thrown during
// Parse, it leaves the values of earlier lines stored.
int32_t meminfo::mVal(std::string_view s) {
  constexpr std::string_view kDigits = "0123456789";
  const size_t begin = std::min(s.find_first_of(kDigits), s.size());
  const size_t end = std::min(s.find_first_not_of(kDigits, begin), s.size());
  if (const auto number = scenix::ParseInt32(s.substr(begin, end - begin))) return *number;
  throw scenix::Error(fmt::format("no 32-bit number in the line \"{}\"", s));
}

namespace {

const auto kMeminf = scenix::Register<meminfo::meminf>()
                         .Field<&meminfo::meminf::memtotal>()
                         .Field<&meminfo::meminf::memfree>()
                         .Field<&meminfo::meminf::active>()
                         .Field<&meminfo::meminf::inactive>()
                         .Field<&meminfo::meminf::cached>()
                         .Field<&meminfo::meminf::swapcached>()
                         .Field<&meminfo::meminf::swaptotal>()
                         .Field<&meminfo::meminf::swapfree>()
                         .Field<&meminfo::meminf::memavailable>();
const auto kMeminfo = scenix::Register<meminfo>()
                          .Field<&meminfo::minf>()
                          .Method<&meminfo::getMemInfo>()
                          .Method<&meminfo::getAvailableMem>()
                          .Method<&meminfo::getMemInfoAndroid>()
                          .Method<&meminfo::mVal>();

}  // namespace

}  // namespace Druv::Base
