#include "engine/asset/bundle_requests.h"

#include <cstdint>
#include <exception>
#include <string_view>
#include <utility>

#include "engine/base/log.h"
#include "engine/object/class.h"

namespace scenix {

CreateRequest::CreateRequest(Bytes content, uint32_t checksum)
    : name_("from memory"),
      checksum_(checksum),
      source_(ByteSource::FromMemory(std::move(content))) {}

void CreateRequest::Read() noexcept try {
  if (!source_) source_ = ByteSource::Open(name_, offset_);
  file_ = BundleFile::Open(std::move(source_), checksum_);
  scenes_ = file_->ReadScenes();
} catch (const std::exception& error) {
  file_ = nullptr;
  fault_ = error.what();
}

void CreateRequest::Finish() {
  done_ = true;
  if (file_) {
    bundle_ = Create<AssetBundle>(std::move(file_), std::move(scenes_));
  } else {
    Log::Error("can't load the bundle {0}: {1}", name_, fault_);
  }
}

AssetRequest::AssetRequest(AssetBundle& bundle, std::optional<std::string_view> name,
                           const Class* type)
    : bundle_(&bundle), file_(bundle.store_.GetFile()), type_(type), wantsAll_(!name) {
  const auto& entries = file_->GetEntries();
  for (size_t place = 0; place < entries.size(); ++place) {
    if (entries[place].kind == asset_kind::kScene) continue;
    if (!name || entries[place].name == *name) {
      parts_.push_back({place, !bundle.store_.IsMade(place)});
    }
  }
}

void AssetRequest::Read() noexcept try {
  for (Part& part : parts_) {
    if (part.isNeeded) part.stored = AssetStore::Read(*file_, part.place);
  }
} catch (const std::exception& error) {
  fault_ = error.what();
}

void AssetRequest::Finish() {
  done_ = true;
  AssetBundle* bundle = bundle_.Get();
  if (bundle == nullptr) return;  // unloaded meanwhile
  if (!fault_.empty()) {
    Log::Error("can't load from the bundle {0}: {1}", bundle->GetName(), fault_);
    return;
  }
  for (Part& part : parts_) {
    const Ref<Object> asset = bundle->store_.Get(part.place, std::move(part.stored));
    if (!asset) continue;
    if (wantsAll_) {
      all_.push_back(asset);
    } else if (type_ == nullptr || asset->GetClass()->IsA(*type_)) {
      asset_ = asset;
      break;
    }
  }
  parts_.clear();
}

}  // namespace scenix
