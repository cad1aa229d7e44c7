#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/object/replaceable.h"
#include "engine/scene/component.h"
#include "engine/scene/record_json.h"

namespace global {

// A tag, and the resources that are packed under it.
struct ResTagItem {
  void addList();  // does nothing
  void ClearAddList();
  void ClearList();
  // Withdrawn: they write nothing and answer nothing.
  void ExportTag();
  std::optional<std::vector<std::string>> Export(const std::string& path);

  void ExportClipBoard();  // a line for each entry
  void ImportClipBoard();  // adds what stands between blanks; line breaks don't separate

  std::string tag;
  std::vector<scenix::Ref<scenix::Object>> adds;
  std::vector<std::string> list;
  std::vector<std::string> clist;
};

// The editor's book of resource tags.
class ResTag : public scenix::Component {
 public:
  std::vector<std::string> GetTags() const;
  static std::string GetCurcentTag();

  static std::string ToJson(const scenix::Value& o);
  template <class T>
  SCENIX_REPLACEABLE static T ToObj(
      std::string_view s) {  // throws Error for what is no JSON of a T
    return scenix::ReadRecordJson<T>(s);
  }

  std::string cTag = "mini";
  std::vector<scenix::SharedRef<ResTagItem>> tags;
  static inline std::string curTag = "shoubao1";
  std::string parseList;  // these two are the editor's
  scenix::Ref<scenix::Object> parsefile;
};

// Marks the object on which the lines of a map are edited.
class SpaceExplorationMapLineEditHelper : public scenix::Component {};

}  // namespace global
