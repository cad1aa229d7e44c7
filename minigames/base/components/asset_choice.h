#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/base/log.h"
#include "engine/base/ordered_map.h"
#include "engine/object/ref.h"

namespace zerk::MiniGameBase {

// Picks one of a component's assets. What isn't there is absent, after a log line.
template <class T>
class AssetChoice {
 public:
  using List = std::vector<scenix::Ref<T>>;

  // The names are taken once. Throws Error, and takes none, for an empty entry or a name that is
  // there twice.
  void Check(const List& assets) {
    if (byName_) return;
    scenix::OrderedMap<std::string, scenix::Ref<T>> byName;
    for (const scenix::Ref<T>& asset : assets) {
      const std::string& name = asset->GetName();
      if (byName.Contains(name)) throw scenix::Error("two assets of the list are named " + name);
      byName.Set(name, asset);
    }
    byName_ = std::move(byName);
  }

  static scenix::Ref<T> ByIndex(const List& assets, int32_t index) {
    if (index >= 0 && index < std::ssize(assets)) return assets[static_cast<size_t>(index)];
    scenix::Log::Error("索引值不正确: {0}", index);
    return nullptr;
  }

  // After Check. `kind` is what the log line calls it.
  scenix::Ref<T> ByName(const std::string& name, std::string_view kind) const {
    if (const scenix::Ref<T>* asset = byName_->Find(name)) return *asset;
    scenix::Log::Error("找不到对应名字的{0}: {1}", kind, name);
    return nullptr;
  }

 private:
  std::optional<scenix::OrderedMap<std::string, scenix::Ref<T>>> byName_;
};

}  // namespace zerk::MiniGameBase
