/*
 * Turns bracket tags in a text into the engine's rich text, and keeps sprites and links in step
 * with the mesh laid out from it. Setting a text makes the output and a record for each sprite and
 * link, with vertex numbers counted while the output grows. When the mesh is filled, these numbers
 * lead to the sprites' corners, which go to the InlineManager, and to the links' boxes, which take
 * clicks. Records come from pools, so whoever takes one must overwrite what it held.
 */
#include "ui/richtext/inline/inline_text.h"

#include <algorithm>

#include "core/util/thai_font_utility.h"
#include "engine/base/text.h"
#include "engine/base/walk.h"
#include "engine/object/register.h"
#include "ui/richtext/bracket_tag.h"
#include "ui/richtext/link_parts.h"

namespace EmojiText::Lurnip {

using namespace scenix;
using Druv::Common::ThaiFontUtility;
using Druv::UI::BracketTag;
using Druv::UI::kVerticesPerCharacter;

namespace {

constexpr float kUnderlineShare = 0.2f;  // of the font size
constexpr Pixel kBlue{0, 0, 255, 255};

// Counts UTF-16 units and not bytes, so a Thai letter of three UTF-8 bytes adds 4 and not 12.
int FourTimesLength(std::string_view text) {
  return kVerticesPerCharacter * static_cast<int>(Utf16Length(text));
}

std::string QuadTagOf(const SpriteInforGroup& sprite) {
  return Format("<quad size={0} width={1} />", sprite.Size, sprite.Width);
}

}  // namespace

std::string InlineText::GetText() const {
  return textInlineGetHandle ? textInlineGetHandle(this, text_) : text_;
}

// An empty text is compared with the output, others with the raw text, so clearing still works
// when only text_ holds something. A script's handle replaces all of this, the comparison too.
void InlineText::SetText(const std::string& text) {
  if (textInlineSetHandle) return textInlineSetHandle(this, text);
  if (text.empty() ? text_.empty() : text == _text) return;
  text_ = GetOutputText(text);
  _text = ThaiFontUtility::Adjust(text).value_or("");
  SetAllDirty();
}

std::string InlineText::GetRawText() const {
  return _text;
}

void InlineText::SetRawText(const std::string& text) {
  _text = text;
}

// Copies the text before each accepted tag, then the tag's replacement, and keeps two counters:
// place grows with all output, markup included, vertex only with what is visible. For
// "a[1&smile]b" with size 20 and width 1.5, the sprite gets Index 4 and NewIndex 4; its quad tag
// of 26 characters then moves place to 108, but vertex only to 8. The old records go back first,
// so a call from a script also replaces those of the current text.
std::string InlineText::GetOutputText(const std::string& input) {
  ReleaseSpriteTageInfo();
  ReleaseHrefInfos();
  const std::string modern = BracketTag::Modernized(input);
  const std::string_view text = modern;
  std::string output;
  size_t taken = 0;  // of the input
  int vertex = 0;    // of the next visible character
  int place = 0;     // four times the length of the output
  const auto append = [&](std::string_view piece) {
    output += piece;
    place += FourTimesLength(piece);
  };
  const auto appendText = [&](std::string_view piece) {
    const std::string adjusted = ThaiFontUtility::Adjust(piece).value_or("");
    append(adjusted);
    vertex += FourTimesLength(ReplaceRichText(adjusted));
  };
  for (size_t from = 0;
       const auto tag = BracketTag::Find(text, from, BracketTag::Values::Allowed);) {
    from = tag->end;
    // A skipped tag leaves taken alone, so it is copied as text with the next piece. INT32_MIN is
    // skipped because -id below would overflow.
    if (!tag->key || *tag->key == INT32_MIN) continue;
    const int id = *tag->key;
    const auto sprite = id >= 0 ? FindSprite(id, tag->name) : nullptr;
    if (id >= 0 && !sprite) continue;
    const std::string name(tag->name);
    appendText(text.substr(taken, tag->begin - taken));
    taken = tag->end;
    if (sprite) {
      NewSprite(id, name, *sprite, vertex).Index = place;
      append(QuadTagOf(*sprite));
      vertex += kVerticesPerCharacter;
    } else {
      append("<color=blue>");
      // For "x [-2&Go:here] y" the bracket starts at vertex 8 and place 56, after 2 letters and
      // the 12 of the color tag. The last vertex is 23 and EndIndex 71, each one before the next
      // character. Id becomes 2.
      HrefInfo& link = NewLink(-id, name, std::string(tag->value), vertex, vertex);
      link.StartIndex = place;
      appendText("[" + name + "]");
      link.EndIndex = place - 1;
      link.NewEndIndex = vertex - 1;
      append("</color>");
    }
  }
  appendText(text.substr(taken));
  return output;
}

std::string InlineText::ReplaceRichText(const std::string& str) const {
  return GetVisibleText(str, Markup::Basic);
}

SharedRef<SpriteInforGroup> InlineText::FindSprite(int id, std::string_view tag) const {
  return _inlineManager ? _inlineManager->FindSprite(id, tag) : nullptr;
}

std::string InlineText::GetSquadContent(int id, const std::string& tag) const {
  const auto sprite = FindSprite(id, tag);
  return sprite ? QuadTagOf(*sprite) : "";
}

void InlineText::AddSpriteTagInfo(int id, const std::string& tag, int index) {
  if (const auto sprite = FindSprite(id, tag)) NewSprite(id, tag, *sprite, index);
}

// Fills a pooled record, whose old corners would put the sprite in a wrong place until the next
// mesh. Index is not set here, and Pos is filled by UpdateDrawSprite. The sprite needs at least
// one frame, for front().
SpriteTagInfo& InlineText::NewSprite(int id, const std::string& tag, const SpriteInforGroup& sprite,
                                     int index) {
  SpriteTagInfo& info = *_spriteInfo.emplace_back(Pool<SpriteTagInfo>::Get());
  info.NewIndex = index;
  info.Id = id;
  info.Tag = tag;
  info.Size = {sprite.Size * sprite.Width, sprite.Size};
  info.UVs = sprite.ListSpriteInfor.front().Uv;
  info.corners.reset();
  return info;
}

void InlineText::AddHrefInfo(int id, const std::string& name, const std::string& hrefValue,
                             int startIndex, int endIndex) {
  NewLink(id, name, hrefValue, startIndex, endIndex);
}

HrefInfo& InlineText::NewLink(int id, std::string name, std::string hrefValue, int startIndex,
                              int endIndex) {
  HrefInfo& info = *_listHrefInfos.emplace_back(Pool<HrefInfo>::Get());
  info.Id = id;
  info.NewStartIndex = startIndex;
  info.NewEndIndex = endIndex;
  info.Name = std::move(name);
  info.HrefValue = std::move(hrefValue);
  info.Boxes.clear();
  return info;
}

// Each record is looked up once, by its old number, so a map of 4 to 8 and 8 to 4 swaps two
// sprites. Numbers that are not in the map stay.
void InlineText::UpdateIndex(const OrderedMap<int, int>& map) {
  for (const auto& info : _spriteInfo) {
    if (const int* moved = map.Find(info->NewIndex)) info->NewIndex = *moved;
  }
}

void InlineText::ReleaseSpriteTageInfo() {
  for (const auto& info : _spriteInfo) Pool<SpriteTagInfo>::Release(info);
  _spriteInfo.clear();
}

void InlineText::ReleaseHrefInfos() {
  for (const auto& info : _listHrefInfos) Pool<HrefInfo>::Release(info);
  _listHrefInfos.clear();
}

std::string InlineText::GetOutputTextExtern(const std::string& input) {
  return GetOutputText(input);
}

void InlineText::ReleaseSpriteTageInfoExtern() {
  ReleaseSpriteTageInfo();
}

void InlineText::ReleaseHrefInfosExtern() {
  ReleaseHrefInfos();
}

// The order matters: the sprites' quads are read by number before underlines are added, and the
// manager hears of the corners only once they are known. A script's handle comes last and gets the
// finished mesh.
void InlineText::OnPopulateMesh(const SharedMesh& toFill) {
  UIText::OnPopulateMesh(toFill);
  DealSpriteTagInfo(toFill);
  DealHrefInfo(toFill);
  UpdateDrawSprite(true);
  if (textInlinePopulateHandle) textInlinePopulateHandle(this, text_, toFill);
}

void InlineText::DealSpriteTagInfo(const SharedMesh& toFill) {
  UIMesh& mesh = *toFill;
  for (const auto& info : _spriteInfo) {
    info->corners.reset();
    // A quad that the layout cut off has no vertices. With 20 in the mesh, 16 is the last number
    // that still has four.
    if (info->NewIndex < 0 || info->NewIndex > mesh.GetVertexCount() - 4) continue;
    const std::span<UIVertex> quad = mesh.GetVertices().subspan(info->NewIndex, 4);
    // With one uv for all four corners the quad samples a single point of the font texture instead
    // of a glyph.
    for (UIVertex& corner : quad) corner.uv = Vector2(0);
    info->corners = {quad[0].position, quad[1].position, quad[2].position, quad[3].position};
  }
}

void InlineText::DealHrefInfo(const SharedMesh& toFill) {
  if (_listHrefInfos.empty()) return;
  for (const auto& link : _listHrefInfos) {
    link->Boxes = GetGenerator().FindBoxes(link->NewStartIndex, link->NewEndIndex);
  }
  const SharedRef<TextGenerator> generator = Pool<TextGenerator>::Get();
  UIQuad underline = Druv::UI::SetUnderscore(*generator, GetSettings());
  Pool<TextGenerator>::Release(generator);
  for (UIVertex& corner : underline) corner.color = kBlue;
  // The one quad is placed anew for each box; at font size 20 it is 4 high and as wide as the box.
  for (const auto& link : Walk(_listHrefInfos)) {
    for (const Rect& box : Walk(link->Boxes)) {
      Druv::UI::PlaceQuad(underline, {box.x, box.y, box.width, kUnderlineShare * GetFontSize()});
      toFill->AddQuad(underline);
    }
  }
}

// Withdraws all that was reported last time, then reports the sprites that have corners, grouped
// by sheet. Without the first step, a sheet that the text no longer uses would keep its old
// sprites. New records have no corners until the next mesh, and are left out till then.
void InlineText::UpdateDrawSprite(bool visible) {
  if (!_inlineManager) return;
  for (const int id : std::exchange(_lastRenderIndexs, {})) {
    _inlineManager->UpdateTextInfo(this, id, std::nullopt, visible);
  }
  OrderedMap<int, InlineManager::Sprites> bySheet;
  for (const auto& info : _spriteInfo) {
    if (!info->corners) continue;
    info->Pos.clear();
    for (const Vector3& corner : *info->corners) {
      info->Pos.push_back(Utility::TransformPoint2World(GetTransform(), corner) + Offset_Emoji);
    }
    bySheet[info->Id].push_back(info);
  }
  for (auto& [id, sprites] : bySheet) {
    _inlineManager->UpdateTextInfo(this, id, std::move(sprites), visible);
    _lastRenderIndexs.push_back(id);
  }
}

void InlineText::OnPointerClick(const PointerData& eventData) {
  const auto link = std::ranges::find_if(_listHrefInfos, [&](const auto& each) {
    return Druv::UI::IsClickIn(each->Boxes, *this, *eventData);
  });
  if (link != _listHrefInfos.end()) Raise(OnHrefClick, (*link)->HrefValue, (*link)->Id);
}

float InlineText::GetPreferredWidth() {
  if (getInlinePreferredWidthHandle) return getInlinePreferredWidthHandle(this);
  const float width = UIText::GetPreferredWidth();
  return Wraps() ? std::min(width, GetRectangle()->GetSizeDelta().x) : width;
}

float InlineText::GetPreferredHeight() {
  if (getInlinePreferredHeightHandle) return getInlinePreferredHeightHandle(this);
  const float height = UIText::GetPreferredHeight();
  return Truncates() ? std::min(height, GetRectangle()->GetSizeDelta().y) : height;
}

// Asks UIText directly, past the caps above and the scripts' handles. A text that fills its box
// exactly counts as full.
bool InlineText::AutoLF() {
  const Vector2 size = GetRectangle()->GetSizeDelta();
  return (Wraps() && UIText::GetPreferredWidth() >= size.x) ||
         (Truncates() && UIText::GetPreferredHeight() >= size.y);
}

void InlineText::FindManager() {
  if (!_inlineManager) _inlineManager = GetSceneObject()->GetComponentInParent<InlineManager>();
}

void InlineText::OnLoaded() {
  if (_text.empty()) _text = text_;
}

void InlineText::OnEnable() {
  UIText::OnEnable();
  SetRichText(true);
  SetAlignByGeometry(true);
  FindManager();
  UpdateDrawSprite(true);
}

// The records are not registered fields, so a copied text has to parse its raw text to get them.
// The manager must be found first, or each sprite tag would stay text. With a script's handle set,
// the output is left to the script.
void InlineText::Start() {
  FindManager();
  if (!textInlineSetHandle) text_ = GetOutputText(_text);
  SetAllDirty();
}

void InlineText::OnDisable() {
  UIText::OnDisable();
  UpdateDrawSprite(false);
}

// The manager would keep its hidden quads for ever.
void InlineText::OnDestroy() {
  // With the records gone first, UpdateDrawSprite only withdraws; the other way round it would
  // report the sprites once more, as hidden.
  ReleaseSpriteTageInfo();
  ReleaseHrefInfos();
  UpdateDrawSprite(false);
}

namespace {
const auto kHrefInfo = Register<HrefInfo>()
                           .Field<&HrefInfo::Id>()
                           .Field<&HrefInfo::StartIndex>()
                           .Field<&HrefInfo::EndIndex>()
                           .Field<&HrefInfo::NewStartIndex>()
                           .Field<&HrefInfo::NewEndIndex>()
                           .Field<&HrefInfo::Name>()
                           .Field<&HrefInfo::HrefValue>()
                           .Field<&HrefInfo::Boxes>();
const auto kInlineText = Register<InlineText, UIText>()
                             .Field<&InlineText::getInlinePreferredHeightHandle>()
                             .Field<&InlineText::getInlinePreferredWidthHandle>()
                             .Field<&InlineText::textInlineGetHandle>()
                             .Field<&InlineText::textInlineSetHandle>()
                             .Field<&InlineText::textInlinePopulateHandle>()
                             .Field<&InlineText::Offset_Emoji>()
                             .Field<&InlineText::OnHrefClick>()
                             .Stored()
                             .Property<&InlineText::GetText, &InlineText::SetText>("text")
                             .Field<&InlineText::_text>()
                             .Property<&InlineText::GetRawText>("rawText")
                             .Method<&InlineText::SetRawText>()
                             .Method<&InlineText::GetOutputText>()
                             .Method<&InlineText::ReplaceRichText>()
                             .Method<&InlineText::GetSquadContent>()
                             .Method<&InlineText::AddSpriteTagInfo>()
                             .Method<&InlineText::AddHrefInfo>()
                             .Method<&InlineText::UpdateIndex>()
                             .Method<&InlineText::ReleaseSpriteTageInfo>()
                             .Method<&InlineText::ReleaseHrefInfos>()
                             .Method<&InlineText::GetOutputTextExtern>()
                             .Method<&InlineText::ReleaseSpriteTageInfoExtern>()
                             .Method<&InlineText::ReleaseHrefInfosExtern>()
                             .Method<&InlineText::UpdateDrawSprite>()
                             .Method<&InlineText::AutoLF>()
                             .Method<&InlineText::OnPopulateMesh>()
                             .Method<&InlineText::OnPointerClick>();
}  // namespace

// A static member, because the two steps are private and can't be named from the namespace above.
const bool InlineText::kSteps =
    Extend<InlineText>().Step<&InlineText::DealSpriteTagInfo>().Step<&InlineText::DealHrefInfo>();

}  // namespace EmojiText::Lurnip
