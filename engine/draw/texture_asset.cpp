/*
 * Turns the stored bytes of a bundle into Texture assets in two stages. Unpack decodes them and
 * leaves the Image in `prepared`; MakeTexture then moves that Image into a new Texture and, if the
 * asset can be read again, gives it a source that repeats the read.
 */
#include <memory>
#include <utility>

#include "engine/asset/asset_maker.h"
#include "engine/asset/bundle_file.h"
#include "engine/base/error.h"
#include "engine/draw/image_file.h"
#include "engine/object/class.h"

namespace scenix {

namespace {

// Pictures are unpacked beside the main thread.
void Unpack(StoredAsset& stored) {
  auto image = DecodeImage(stored.bytes, Texture::kLargestSide);
  if (!image) throw Error("it is no picture");
  stored.bytes = {};
  stored.prepared = std::make_shared<Image>(std::move(*image));
}

// Moves the pixels out although `stored` is const, so one StoredAsset yields its picture once. The
// cast is unchecked and relies on Unpack having put an Image there.
Image TakeImage(const StoredAsset& stored) {
  if (!stored.fault.empty()) throw Error(stored.fault);
  return std::move(*static_cast<Image*>(stored.prepared.get()));
}

Object* MakeTexture(StoredAsset stored) {
  auto* texture = Create<Texture>();
  texture->SetName(stored.name);
  texture->SetImage(TakeImage(stored));
  if (stored.readAgain) {
    texture->SetSource([read = std::move(stored.readAgain)] { return TakeImage(read()); });
  }
  return texture;
}

const bool kMaker = RegisterAssetMaker(asset_kind::kTexture, {&Unpack, &MakeTexture});

}  // namespace

}  // namespace scenix
