#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "engine/base/bytes.h"
#include "engine/object/ref.h"

namespace scenix {

// A content of a bundle on its way to becoming an object.
struct StoredAsset {
  std::string name;
  Bytes bytes;
  std::string source;  // where it is from, for messages
  // Finds an asset that it refers to; absent when there is none.
  std::function<Ref<Object>(std::string_view name)> assets;
};

// Makes assets of one kind, on the main thread. Throws Error when the bytes are no such asset.
using AssetMaker = Object* (*)(StoredAsset stored);

// Each kind has one maker, entered at program start:
//   const bool kClip = RegisterAssetMaker("clip", &MakeClip);
bool RegisterAssetMaker(std::string_view kind, AssetMaker maker);

Object* MakeAsset(std::string_view kind, StoredAsset stored);

}  // namespace scenix
