/*
 * Registers the sheet, its sprites and their frames, and the record of a sprite in a text, so that
 * their fields can be reached by name. The constants are there for the effect of their
 * initializers, which run when the program starts. A sheet holds groups and a group holds frames,
 * so reading a sheet needs all three registrations.
 */
#include "ui/richtext/inline/sprite_asset.h"

#include "engine/object/register.h"

namespace EmojiText::Lurnip {

using namespace scenix;

namespace {
const auto kSpriteInfor = Register<SpriteInfor>()
                              .Field<&SpriteInfor::Id>()
                              .Field<&SpriteInfor::Rect>()
                              .Field<&SpriteInfor::DrawTexCoord>()
                              .Field<&SpriteInfor::Uv>();
const auto kSpriteInforGroup = Register<SpriteInforGroup>()
                                   .Field<&SpriteInforGroup::Tag>()
                                   .Field<&SpriteInforGroup::ListSpriteInfor>()
                                   .Field<&SpriteInforGroup::Width>()
                                   .Field<&SpriteInforGroup::Size>();
// Keys in stored sheets are the members' names, as "Column" and "ListSpriteGroup" in the tests'
// JSON, so renaming a member needs the data changed too.
const auto kSpriteAsset = Register<SpriteAsset, DataAsset>()
                              .Field<&SpriteAsset::Id>()
                              .Field<&SpriteAsset::IsStatic>()
                              .Field<&SpriteAsset::TexSource>()
                              .Field<&SpriteAsset::Row>()
                              .Field<&SpriteAsset::Column>()
                              .Field<&SpriteAsset::RealCount>()
                              .Field<&SpriteAsset::PLeft>()
                              .Field<&SpriteAsset::PRight>()
                              .Field<&SpriteAsset::PTop>()
                              .Field<&SpriteAsset::PBottom>()
                              .Field<&SpriteAsset::frameNum>()
                              .Field<&SpriteAsset::Speed>()
                              .Field<&SpriteAsset::ListSpriteGroup>()
                              .Stored();
// corners is not registered: it is working data of InlineText, found anew with each mesh.
const auto kSpriteTagInfo = Register<SpriteTagInfo>()
                                .Field<&SpriteTagInfo::Index>()
                                .Field<&SpriteTagInfo::NewIndex>()
                                .Field<&SpriteTagInfo::Id>()
                                .Field<&SpriteTagInfo::Tag>()
                                .Field<&SpriteTagInfo::Size>()
                                .Field<&SpriteTagInfo::Pos>()
                                .Field<&SpriteTagInfo::UVs>();
}  // namespace

}  // namespace EmojiText::Lurnip
