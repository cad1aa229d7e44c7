#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/base/ordered_map.h"
#include "engine/base/text.h"
#include "engine/object/register.h"

namespace zerk {

// An engine object of any kind under a key. Scripts know it by several class names: each is a
// `Variant`.
template <class Variant>
struct NamedObject {
  std::string key;
  scenix::Ref<scenix::Object> gameObject;

  // By UTF-16 units.
  struct Comparer {
    SCENIX_REPLACEABLE int Compare(const NamedObject& x, const NamedObject& y) const {
      return scenix::ToUtf16(x.key).compare(scenix::ToUtf16(y.key));
    }
  };

  static bool RegisterAs(std::string_view name, std::string_view comparerName) {
    scenix::Register<NamedObject>(name)
        .template Field<&NamedObject::key>("key")
        .template Field<&NamedObject::gameObject>("gameObject");
    scenix::Register<Comparer>(comparerName).template MethodNamed<&Comparer::Compare>("Compare");
    return true;
  }
};

// Gives an asset or component a stored list of them, looked up by key. Of several with one key the
// first counts.
template <class Variant, class Base>
class NamedObjects : public Base {
 public:
  using Map = scenix::OrderedMap<std::string, scenix::Ref<scenix::Object>>;

  using Base::Base;

  std::vector<NamedObject<Variant>> data;

  // Absent when there is none, or it isn't of the class.
  SCENIX_REPLACEABLE scenix::Ref<scenix::Object> Get(std::string_view key,
                                                     const scenix::Class* type = nullptr) const {
    const scenix::Ref<scenix::Object>* found = dict.Find(key);
    if (found == nullptr || !*found) return nullptr;
    return type == nullptr || (*found)->GetClass()->IsA(*type) ? *found : nullptr;
  }
  const Map& GetAll() const noexcept { return dict; }

  void OnLoaded() override { OnAfterDeserialize(); }
  SCENIX_REPLACEABLE void OnBeforeSerialize() {}
  SCENIX_REPLACEABLE void OnAfterDeserialize() {
    dict.Clear();
    for (const NamedObject<Variant>& entry : data) {
      if (!dict.Contains(entry.key)) dict.Set(entry.key, entry.gameObject);
    }
  }

  // Adds these members to the class of a holder.
  template <class Holder>
  static bool RegisterFor() {
    scenix::Extend<Holder>()
        .template Field<&NamedObjects::data>("data")
        .template MethodNamed<&NamedObjects::Get>("Get", scenix::Value())
        .template MethodNamed<&NamedObjects::OnBeforeSerialize>("OnBeforeSerialize")
        .template MethodNamed<&NamedObjects::OnAfterDeserialize>("OnAfterDeserialize");
    return true;
  }

 private:
  Map dict;
};

}  // namespace zerk
