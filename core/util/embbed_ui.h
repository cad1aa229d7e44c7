#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/object/class.h"
#include "engine/object/value.h"
#include "engine/scene/transform.h"

namespace global {

// Fills the fields of a UI script with the children they stand for. The class marks them once,
// beside its registration:
//
//   const bool kChildren = EmbbedUI::Mark<Login>({{"Panel_Title_txt"}, {"close", "Top/Close"}});
//
// The first field gets what it can hold of the child "Panel/Title": the object itself, or its
// component of the field's type.
class EmbbedUI {
 public:
  struct Field {
    std::string_view name;      // of a registered field
    std::string_view key = {};  // the child's path; empty: EscapePath of the name
  };

  template <class T>
  static bool Mark(std::vector<Field> fields) {
    return Mark(scenix::ClassOf<T>(), std::move(fields));
  }

  // Binds the marked fields of `c` to children below `parent`, inactive ones included. A missing
  // child is logged and leaves its field as it is; a missing component leaves the field empty.
  static void MakeEmbbedUI(const scenix::Value& c, const scenix::Ref<scenix::SceneObject>& parent);

  // "Panel_Title_txt" is the child "Panel/Title": the last word tells the kind.
  static std::string EscapePath(std::string_view name);

  // The first result of `predict(param, t)` for the transforms in order that isn't null.
  template <class Param, class Predict>
  static auto TrackTransform(const std::vector<scenix::Ref<scenix::Transform>>& box,
                             const Param& param, const Predict& predict) {
    for (const auto& transform : box) {
      if (auto result = predict(param, transform)) return result;
    }
    return decltype(predict(param, box.front())){};
  }

 private:
  static bool Mark(const scenix::Class& type, std::vector<Field> fields);
};

}  // namespace global
