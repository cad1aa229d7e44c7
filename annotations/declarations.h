#pragma once

#include <filesystem>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace scenix::annotations {

struct Declaration {
  std::string name = {};
  std::string type = {};     // of a variable; what an alias stands for
  std::string comment = {};  // the lines above it, or what follows on its line
  bool isFunction = false;
  std::vector<Declaration> parameters = {};  // without names where the header gives none
};

// What headers say and registrations don't know: comments, and the names of parameters. It is no
// compiler: it counts on the lines that clang-format makes, and leaves out what it doesn't
// understand.
class Declarations {
 public:
  void ReadHeader(std::string_view text);
  // The headers of all folders below this one that hold sources.
  void ReadTree(const std::filesystem::path& root);

  // Those of one name, "Druv::Battle::Role::GetName".
  std::span<const Declaration> Get(const std::string& fullName) const;
  // Those that a name means inside of a scope: its own, else those of the nearest scope around it.
  std::span<const Declaration> Find(std::string_view scope, std::string_view name) const;
  // Those of a plain name that a single scope has.
  std::span<const Declaration> FindOnly(std::string_view name) const;
  // The parameters of a callback type as a header of this scope writes it, "Delegate<void(int
  // id)>".
  std::vector<Declaration> FindParameters(std::string_view scope, std::string_view type) const;

 private:
  friend class HeaderReader;

  std::unordered_map<std::string, std::vector<Declaration>> all_;  // by full name
};

}  // namespace scenix::annotations
