/*
 * Carries a load from a bundle through its two steps, reading and then making objects. Read leaves
 * its results, or the text of what went wrong, in the request, and Finish turns them into a bundle
 * or assets, or logs the fault. Read has to be over before Finish begins, since they share these
 * members without a lock. An asset request settles in its constructor which contents it will read,
 * including those that the wanted ones refer to.
 */
#include "engine/asset/bundle_requests.h"

#include <cstdint>
#include <exception>
#include <set>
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
  // ReadScenes can throw after the file was opened, and Finish goes by file_ alone, so a half-read
  // bundle must not stay here.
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
    : bundle_(&bundle), type_(type), wantsAll_(!name) {
  const auto& entries = bundle.store_.GetFile()->GetEntries();
  for (size_t place = 0; place < entries.size(); ++place) {
    if (entries[place].kind == asset_kind::kScene) continue;
    if (!name || entries[place].name == *name) Add(bundle, place);
  }
  // Whatever is added from here on is only referred to. Read and Finish tell the two sorts apart
  // by this number.
  wanted_ = parts_.size();
  AddReferences();
}

void AssetRequest::Add(AssetBundle& bundle, size_t place) {
  parts_.push_back({&bundle, bundle.store_.GetFile(), place, bundle.store_.IsMade(place)});
}

void AssetRequest::AddReferences() {
  std::set<std::pair<const BundleFile*, size_t>> known;
  for (const Part& part : parts_) known.emplace(part.file.get(), part.place);
  // Parts added here are visited in turn, so references of references are found as well, and the
  // set keeps circles from running on. An asset that is made already is not followed further.
  for (size_t i = 0; i < parts_.size(); ++i) {
    if (parts_[i].isMade) continue;
    // A copy, because Add can move the elements of parts_ to new memory during the inner loop. The
    // references themselves belong to the file and stay where they are.
    const Ref<AssetBundle> bundle = parts_[i].bundle;
    for (const std::string& reference : parts_[i].file->GetEntries()[parts_[i].place].references) {
      const auto found = bundle->Locate(reference);
      if (found && known.emplace(found->bundle->store_.GetFile().get(), found->index).second) {
        Add(*found->bundle, found->index);
      }
    }
  }
}

void AssetRequest::Read() noexcept {
  for (size_t i = 0; i < parts_.size(); ++i) {
    Part& part = parts_[i];
    if (part.isMade) continue;
    try {
      part.stored = AssetStore::Read(*part.file, part.place);
    } catch (const std::exception& error) {
      // What is only referred to is tried again, and reported, when it is missed.
      if (i < wanted_ && fault_.empty()) fault_ = error.what();
    }
  }
}

void AssetRequest::Finish() {
  done_ = true;
  const Ref<AssetBundle> bundle = bundle_;
  if (!bundle) return;  // unloaded meanwhile
  if (!fault_.empty()) {
    Log::Error("can't load from the bundle {0}: {1}", bundle->GetName(), fault_);
    return;
  }
  // Everything that was read is offered before the first Get, because making a wanted asset can
  // call for one it refers to.
  for (Part& part : parts_) {
    if (part.stored && part.bundle) part.bundle->store_.Offer(part.place, std::move(*part.stored));
  }
  for (size_t i = 0; i < wanted_; ++i) {
    const Ref<Object> asset = bundle->store_.Get(parts_[i].place);
    if (!asset) continue;
    if (wantsAll_) {
      all_.push_back(asset);
    } else if (type_ == nullptr || asset->GetClass()->IsA(*type_)) {
      asset_ = asset;
      // Without wantsAll_, the first asset of the name that fits the type wins; one of another
      // type is passed over.
      break;
    }
  }
  for (const Part& part : parts_) {
    if (part.bundle) part.bundle->store_.DropOffers();
  }
  parts_.clear();
}

}  // namespace scenix
