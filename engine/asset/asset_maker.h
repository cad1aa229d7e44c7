#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "engine/base/bytes.h"
#include "engine/object/ref.h"

namespace scenix {

// A content of a bundle on its way to becoming an object.
struct StoredAsset {
  std::string name;
  Bytes bytes;
  SharedRef<void> prepared = {};  // what the first step left
  std::string fault = {};         // why it failed
  std::string source = {};        // where the content is from, for messages
  // Finds an asset that it refers to; absent when there is none.
  std::function<Ref<Object>(std::string_view name)> assets = {};
  // May be told of the object before it is complete, so that what it refers to finds it.
  std::function<void(const Ref<Object>& object)> made = {};
  // Reads and prepares the same content anew. Throws Error once its bundle is gone.
  std::function<StoredAsset()> readAgain = {};
};

// How assets of one kind are made, in two steps: `prepare` on any thread, of name and bytes alone,
// and `make` on the main thread. Both throw Error when the bytes are no such asset.
struct AssetMaker {
  void (*prepare)(StoredAsset& stored);  // null when there is nothing to do beforehand
  Object* (*make)(StoredAsset stored);
};

// Each kind has one maker, entered at program start:
//   const bool kClip = RegisterAssetMaker("clip", {nullptr, &MakeClip});
bool RegisterAssetMaker(std::string_view kind, AssetMaker maker);

StoredAsset PrepareAsset(std::string_view kind, std::string_view name, Bytes bytes) noexcept;
Object* MakeAsset(std::string_view kind, StoredAsset stored);  // throws Error

}  // namespace scenix
