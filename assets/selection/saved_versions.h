#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "assets/versions/hash_check.h"

namespace Druv::Base {

// The versions on this phone besides the shipped one. Each is a file list in the root of the
// download cache, saved when all of its bundles were there. They are read anew at each question,
// and one that is rejected is deleted: it comes back when the server gives it anew. Main thread,
// but for what says otherwise.
class SavedVersions {
 public:
  using List = scenix::SharedRef<hashCheck>;

  // While one is made, what Take has refused isn't found any more.
  struct Choice {
    ~Choice() { refused.clear(); }
  };

  // By the beginning of their files' names, which may have a mark in it; the highest first.
  static std::vector<int32_t> Find(std::string_view prefix);
  static bool Has(const std::filesystem::path& file);

  // The list, if the whole game can be played with it; else null. One that is damaged, or lacks
  // what a start needs, is rejected. One that only lacks a server stays for a start that has one.
  static List Take(const std::filesystem::path& file, bool hasServer);
  // Whether the game's manifest and scripts are on the phone as the list names them, or else, by
  // the list, on the server. Damaged copies of them go, so that sound ones take their place.
  static bool CanStart(const hashCheck& list, bool hasServer);
  static void Reject(const std::filesystem::path& file, std::string_view reason);
  // Of all marks; `isUnwanted` gets the number that a list's name ends in, if it has one. Gives the
  // number of lists that went. Throws when a file can't be deleted.
  static int32_t Delete(const std::function<bool(std::optional<int32_t>)>& isUnwanted);

  // Has all bundles that were written to the cache reach the disk, before a list that names them
  // does. Throws Error. Any thread.
  static void FlushBundles();

 private:
  static inline std::set<std::string> refused;  // names of files
};

}  // namespace Druv::Base
