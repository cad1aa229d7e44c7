/*
 * Turns the stored bytes of a bundle's entries into objects, with one maker for each of the kinds
 * text, data and template. A text asset takes over the bytes as they are, while data assets and
 * templates are read from them as text, with references looked up through the stored `assets`.
 */
#include "engine/asset/asset.h"

#include <utility>

#include "engine/asset/asset_maker.h"
#include "engine/asset/bundle_file.h"
#include "engine/object/register.h"
#include "engine/scene/stored.h"

namespace scenix {

namespace {

const auto kAsset = Register<Asset, Object>();
const auto kDataAsset = Register<DataAsset, Asset>();
const auto kTextAsset = Register<TextAsset, Asset>()
                            .Property<&TextAsset::GetText>("text")
                            .Property<&TextAsset::GetBytes>("bytes");

// A view without a copy: it holds only as long as the bytes do.
std::string_view TextOf(const Bytes& bytes) {
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

Object* MakeText(StoredAsset stored) {
  return Create<TextAsset>(stored.name, std::move(stored.bytes));
}

Object* MakeData(StoredAsset stored) {
  // Named at once: its OnLoaded, and that of assets that refer to it in a ring, may read the name.
  const auto made = [&](const Ref<Object>& asset) {
    asset->SetName(stored.name);
    // The callback may be empty, so it is tested before the call.
    if (stored.made) stored.made(asset);
  };
  return ReadDataAsset(TextOf(stored.bytes), stored.source, stored.assets, made).Get();
}

Object* MakeTemplate(StoredAsset stored) {
  return ReadTemplate(TextOf(stored.bytes), stored.source, stored.assets, stored.made).Get();
}

const bool kMakers = RegisterAssetMaker(asset_kind::kText, {nullptr, &MakeText}) &&
                     RegisterAssetMaker(asset_kind::kData, {nullptr, &MakeData}) &&
                     RegisterAssetMaker(asset_kind::kTemplate, {nullptr, &MakeTemplate});

}  // namespace

TextAsset::TextAsset(std::string_view name, Bytes bytes) : bytes_(std::move(bytes)) {
  SetName(name);
}

std::string TextAsset::GetText() const {
  std::string_view text = TextOf(bytes_);
  // Only the returned copy loses the three bytes; GetBytes still has them.
  if (text.starts_with("\xEF\xBB\xBF")) text.remove_prefix(3);
  return std::string(text);
}

}  // namespace scenix
