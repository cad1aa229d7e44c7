/*
 * Registers the text asset class and the maker that turns a stored entry of the text kind into a
 * TextAsset, moving its bytes in. The bytes stay as stored; GetText makes a new string at each
 * call.
 */
#include "engine/asset/asset.h"
#include "engine/asset/asset_maker.h"
#include "engine/asset/bundle_file.h"
#include "engine/object/register.h"

namespace scenix {

namespace {

const auto kAssetClass = Register<Asset, Object>();
const auto kTextAssetClass = Register<TextAsset, Asset>()
                                 .Property<&TextAsset::GetText>("text")
                                 .Property<&TextAsset::GetBytes>("bytes");

const bool kMaker = RegisterAssetMaker(asset_kind::kText, [](StoredAsset stored) -> Object* {
  return Create<TextAsset>(stored.name, std::move(stored.bytes));
});

}  // namespace

TextAsset::TextAsset(std::string_view name, Bytes bytes) : bytes_(std::move(bytes)) {
  SetName(name);
}

std::string TextAsset::GetText() const {
  const std::string_view text(reinterpret_cast<const char*>(bytes_.data()), bytes_.size());
  constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";
  // Only a mark at the very beginning is dropped, which is three bytes long.
  return std::string(text.starts_with(kByteOrderMark) ? text.substr(3) : text);
}

}  // namespace scenix
