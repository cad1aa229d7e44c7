/*
 * Breaks a text into lines, fits them to a box and turns them into quads. Lines does the
 * measuring: its constructor reads the markup and breaks the letters, Fitted looks for the best
 * size, and Truncate cuts off what is too high. Generate runs these once, then Emit, which fills
 * the vertices, line starts, sprites and link boxes that the lookups read afterwards. The static
 * functions stop before Emit. Positions have y pointing up, while the base of a Line counts
 * downwards.
 */
#include "engine/ui/text/text_generator.h"

#include <algorithm>
#include <cmath>

#include "engine/math/scalar.h"
#include "engine/object/register.h"

namespace scenix {

namespace {

// A box of exactly the preferred size holds its text, however the sums were rounded.
constexpr float kSlack = 0.01f;
constexpr int kLargestBestFitSize = 500;
// Each one enlarges the atlas or makes the glyphs smaller; after these there is no more of either.
constexpr int kMostAtlasRenewals = 12;

struct Line {
  size_t begin = 0;  // letters
  size_t end = 0;
  float width = 0;  // without the blanks at which it was broken
  float ascent = 0;
  float descent = 0;
  float base = 0;  // below the top of the text
};

// The corners go upper left, upper right, lower right, lower left. Alignment by geometry in Emit
// counts on the lower right one being the last but one.
void AddQuad(std::vector<UIVertex>& vertices, const Rect& box, const Rect& uv, Pixel color) {
  for (const Vector2 part : {Vector2(0, 1), Vector2(1, 1), Vector2(1, 0), Vector2(0, 0)}) {
    vertices.push_back({{box.Min() + box.Size() * part, 0}, color, uv.Min() + uv.Size() * part});
  }
}

}  // namespace

// A text broken into lines.
struct TextGenerator::Lines {
  Lines(std::string_view source, const TextSettings& settings, float fontSize)
      : font(settings.font ? settings.font.Get() : Font::GetDefault().Get()),
        text(ReadMarkup(source, settings.markup,
                        {.size = fontSize, .color = settings.color, .style = settings.fontStyle})) {
    advances.reserve(text.letters.size());
    for (const Letter& letter : text.letters) advances.push_back(Advance(letter, settings));
    const float room = settings.wrap ? settings.box.width + kSlack : INFINITY;
    // Break answers at least one letter, so this ends even in a box of no width.
    for (size_t begin = 0; begin < text.letters.size(); begin = lines.back().end) {
      Add(Break(begin, room), fontSize, settings);
    }
    // An empty text, or one that ends in a line end, gets a further line without letters. No lines
    // means no letters, so that is tested before `back()`.
    if (lines.empty() || text.letters.back().character == '\n') {
      Add({text.letters.size(), text.letters.size()}, fontSize, settings);
    }
  }

  // Halves the range until one whole size is left. Rounding the middle up lets `low = size` move
  // on when only two remain. The smallest size is never tried: it is the answer even if it doesn't
  // fit. For 26 letters, each as high as the size and half as wide, in a box of 100 by 40, the
  // range 10 to 40 tries 25, 17, 13, 15 and 16, and ends at 15.
  static Lines Fitted(std::string_view source, const TextSettings& settings) {
    if (!settings.bestFit) return {source, settings, settings.fontSize};
    int low = Clamp(settings.bestFitMinSize, 1, kLargestBestFitSize);
    for (int high = Clamp(settings.bestFitMaxSize, low, kLargestBestFitSize); low < high;) {
      const int size = (low + high + 1) / 2;
      const Lines tried(source, settings, size);
      if (tried.Width() <= settings.box.width + kSlack &&
          tried.Height() <= settings.box.height + kSlack)
        low = size;
      else
        high = size - 1;
    }
    return {source, settings, static_cast<float>(low)};
  }

  // Drops the lines that the box has no room for. Answers the units of the text before them.
  int Truncate(const TextSettings& settings) {
    size_t visible = text.length;
    while (settings.truncate && !lines.empty() && Height() > settings.box.height + kSlack) {
      const size_t first = lines.back().begin;
      // When nothing is left the answer is 0, even if tags stand before the first letter. A last
      // line without letters has no source to point at and leaves the count as it is.
      if (first < text.letters.size()) visible = first == 0 ? 0 : text.letters[first].source;
      lines.pop_back();
    }
    return static_cast<int>(visible);
  }

  float Width() const {
    float width = 0;
    for (const Line& line : lines) width = std::max(width, line.width);
    return width;
  }
  float Height() const { return lines.empty() ? 0 : lines.back().base + lines.back().descent; }

  float Advance(const Letter& letter, const TextSettings& settings) const {
    if (letter.character == Letter::kRoom) return letter.width;
    if (letter.character == '\n' || letter.character == '\r') return 0;
    if (letter.character == '\t') return settings.tabSize * font->GetAdvance(' ', letter.size);
    return font->GetAdvance(letter.character, letter.size, letter.style);
  }

  // The longest line from `begin` on. It has at least one letter.
  Line Break(size_t begin, float room) const {
    Line atGap{begin, begin};
    // `width` counts all advances so far, `inked` those up to the last letter that isn't blank. In
    // a room of 100, "aaaa bbbbbbb" at 10 a letter notes the gap before the first b, with 40
    // inked. The sixth b would reach 110, so the line gets the first five letters and a width of
    // 40.
    float width = 0, inked = 0;
    for (size_t i = begin; i < text.letters.size(); ++i) {
      const char32_t character = text.letters[i].character;
      const bool isBlank = text.letters[i].IsBlank();
      if (character == '\n') return {begin, i + 1, width};
      // A blank never breaks a line for want of room: it hangs over the edge and stays with the
      // word before it.
      if (!isBlank && i > begin) {
        const Letter& before = text.letters[i - 1];
        if (before.IsBlank() || IsWideCharacter(before.character) || IsWideCharacter(character)) {
          atGap = {begin, i, inked};
        }
        if (width + advances[i] > room) return atGap.end > begin ? atGap : Line{begin, i, inked};
      }
      width += advances[i];
      if (!isBlank) inked = width;
    }
    return {begin, text.letters.size(), std::max(inked, std::min(width, room - kSlack))};
  }

  // The largest letter sets the height of its line; a line without letters takes `fontSize`.
  // Spacing stretches the step from base to base, not the first ascent: with ascent 16, descent 4
  // and spacing 1.5, two lines stand at 16 and 46, and the height is 50.
  void Add(Line line, float fontSize, const TextSettings& settings) {
    const FontFace::Line face = font->GetLine();
    float size = line.begin == line.end ? fontSize : 0;
    for (size_t i = line.begin; i < line.end; ++i) size = std::max(size, text.letters[i].size);
    line.ascent = face.ascent * size;
    line.descent = face.descent * size;
    line.base = lines.empty() ? line.ascent
                              : lines.back().base +
                                    (lines.back().descent + line.ascent) * settings.lineSpacing;
    lines.push_back(line);
  }

  Font* font;
  MarkedUpText text;
  std::vector<float> advances;
  std::vector<Line> lines;
};

void TextGenerator::Generate(std::string_view text, const TextSettings& settings) {
  Lines fitted = Lines::Fitted(text, settings);
  visibleCharacters_ = fitted.Truncate(settings);
  linkIds_ = std::move(fitted.text.links);
  lineCount_ = static_cast<int>(fitted.lines.size());

  fitted.font->GetAtlas();
  // Drawing a glyph can renew the atlas, and then the uv of the quads emitted before it no longer
  // hold. So everything is emitted again until a pass leaves the version as it was.
  for (int renewals = 0; renewals <= kMostAtlasRenewals; ++renewals) {
    const int version = fitted.font->GetAtlasVersion();
    Emit(fitted, settings);
    if (fitted.font->GetAtlasVersion() == version) break;
  }
}

void TextGenerator::Emit(const Lines& lines, const TextSettings& settings) {
  vertices_.clear();
  lineStarts_.clear();
  sprites_.clear();
  linkBoxes_.clear();
  const Rect& box = settings.box;
  const Vector2 share = GetSpareShare(settings.alignment);
  const float top = box.Max().y - (box.height - lines.Height()) * share.y;
  bounds_ = {box.x + (box.width - lines.Width()) * share.x, top - lines.Height(), lines.Width(),
             lines.Height()};

  for (const Line& line : lines.lines) {
    const size_t firstVertex = vertices_.size();
    Vector2 pen(box.x + (box.width - line.width) * share.x, top - line.base);
    lineStarts_.push_back({static_cast<int>(firstVertex), pen.y});
    for (size_t i = line.begin; i < line.end; pen.x += lines.advances[i++]) {
      const Letter& letter = lines.text.letters[i];
      // Done before blanks are skipped, so that the gap between two words of a link belongs to it.
      if (letter.link >= 0) {
        AddToLink(letter.link,
                  {pen.x, pen.y - line.descent, lines.advances[i], line.ascent + line.descent},
                  i > line.begin && lines.text.letters[i - 1].link == letter.link);
      }
      if (letter.IsBlank()) continue;
      if (letter.sprite >= 0) {
        sprites_.push_back({lines.text.sprites[letter.sprite], static_cast<int>(vertices_.size())});
      }
      // A room has no glyph: it is one font size high, from the descent up, and its uv is empty.
      // Its width comes from `letter.width`, which is added below.
      Font::Glyph glyph{{0, -lines.font->GetLine().descent, 0, 1}, {}};
      if (letter.character != Letter::kRoom) {
        glyph = lines.font->GetGlyph(letter.character, letter.size * settings.pixelsPerUnit,
                                     letter.style);
      }
      const Vector2 corner = pen + glyph.box.Min() * letter.size;
      const Vector2 size = glyph.box.Size() * letter.size + Vector2(letter.width, 0);
      const Pixel color = ToPixel(letter.color);
      AddQuad(vertices_, {corner.x, corner.y, size.x, size.y}, glyph.uv, color);
      // Such a character takes two UTF-16 units, so a second quad without extent keeps the count.
      // It stands at the right edge, where alignment by geometry looks for the end of the line.
      if (letter.character > 0xFFFF) AddQuad(vertices_, {corner.x + size.x, corner.y}, {}, color);
    }
    // Measures from the left of the first quad to the right of the last. Ink from 2 to 52,
    // centered in a box from 0 to 100, should begin at 25 and is shifted by 23.
    if (settings.alignByGeometry && vertices_.size() > firstVertex) {
      const float left = vertices_[firstVertex].position.x;
      const float inked = vertices_[vertices_.size() - 2].position.x - left;
      const float shift = box.x + (box.width - inked) * share.x - left;
      for (size_t i = firstVertex; i < vertices_.size(); ++i) vertices_[i].position.x += shift;
    }
  }
}

void TextGenerator::AddToLink(int link, const Rect& cell, bool continues) {
  if (continues)
    linkBoxes_.back().box.width += cell.width;
  else
    linkBoxes_.push_back({link, cell});
}

std::optional<std::string> TextGenerator::FindLink(const Vector2& point) const {
  for (const auto& [link, box] : linkBoxes_) {
    if (box.Contains(point)) return linkIds_[link];
  }
  return std::nullopt;
}

std::vector<Rect> TextGenerator::FindBoxes(int first, int last) const {
  std::vector<Rect> boxes;
  first = std::max(first, 0);
  // With lines starting at vertices 0 and 16, asking for 12 to 19 gives two boxes, around 12 to 15
  // and 16 to 19. The inner loop passes several starts at once where lines have no vertices.
  auto nextLine = std::ranges::upper_bound(lineStarts_, first, {}, &LineStart::vertex);
  for (int i = first; i <= last && i < std::ssize(vertices_); ++i) {
    const Vector2 point = vertices_[i].position;
    bool begins = boxes.empty();
    for (; nextLine != lineStarts_.end() && nextLine->vertex <= i; ++nextLine) begins = true;
    if (begins) boxes.push_back(Rect::Between(point, point));
    Rect& box = boxes.back();
    box = Rect::Between(glm::min(box.Min(), point), glm::max(box.Max(), point));
  }
  return boxes;
}

float TextGenerator::GetBaseline(int vertex) const {
  // A line without vertices shares its start with the next one. The last of them is taken, as it
  // holds the vertex.
  const auto next = std::ranges::upper_bound(lineStarts_, vertex, {}, &LineStart::vertex);
  return next == lineStarts_.begin() ? 0 : std::prev(next)->baseline;
}

void TextGenerator::AppendTo(UIMesh& mesh) const {
  for (size_t i = 0; i < vertices_.size(); i += 4) {
    mesh.AddQuad(std::span(vertices_).subspan(i).first<4>());
  }
}

float TextGenerator::GetPreferredWidth(std::string_view text, const TextSettings& settings) {
  TextSettings unbroken = settings;
  unbroken.wrap = false;
  return Lines(text, unbroken, settings.fontSize).Width();
}

float TextGenerator::GetPreferredHeight(std::string_view text, const TextSettings& settings) {
  return Lines(text, settings, settings.fontSize).Height();
}

int TextGenerator::CountVisibleCharacters(std::string_view text, const TextSettings& settings) {
  return Lines::Fitted(text, settings).Truncate(settings);
}

namespace {
const bool kMarkup = RegisterEnum<Markup, Markup::None, Markup::Basic, Markup::Label>();
const auto kSettings = Register<TextSettings>()
                           .Field<&TextSettings::font>()
                           .Field<&TextSettings::fontSize>()
                           .Field<&TextSettings::fontStyle>()
                           .Field<&TextSettings::color>()
                           .Field<&TextSettings::markup>()
                           .Field<&TextSettings::box>()
                           .Field<&TextSettings::alignment>()
                           .Field<&TextSettings::wrap>()
                           .Field<&TextSettings::truncate>();
const auto kGenerator =
    Register<TextGenerator>()
        .Method<&TextGenerator::Generate>()
        .Property<&TextGenerator::GetVertices>("vertices")
        .Property<&TextGenerator::GetLineCount>("lineCount")
        .Property<&TextGenerator::GetVisibleCharacterCount>("visibleCharacterCount");
}  // namespace

}  // namespace scenix
