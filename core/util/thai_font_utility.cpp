/*
 * Replaces Thai marks, and a few consonants, with the forms that suit their neighbours. Adjust
 * lets text without Thai through untouched; the rest goes to UTF-16, through one Adjuster pass,
 * and back. For each unit the pass looks at what stands around it in the source text: AddTop
 * places tone marks, Other handles everything else. The Is... methods sort units into the classes
 * on which both decide.
 */
#include "core/util/thai_font_utility.h"

#include <utility>

#include "engine/base/text.h"
#include "engine/object/register.h"

namespace Druv::Common {

namespace {

constexpr char16_t kNikhahit = u'\x0E4D';
constexpr char16_t kSaraAa = u'\x0E32';
constexpr char16_t kSaraAm = u'\x0E33';  // nikhahit and sara aa in one
constexpr char16_t kThoThan = u'\x0E10';
constexpr char16_t kYoYing = u'\x0E0D';
constexpr char16_t kThoThanWithoutTail = u'\xF700';
constexpr char16_t kYoYingWithoutTail = u'\xF70F';
constexpr char16_t kNikhahitLeft = u'\xF711';

// The moved forms of a kind of mark lie in the order of the marks, this far below them.
constexpr int kTopLeft = 0x1743;
// Puts the five top marks, U+0E48 to U+0E4C, at U+F70A to U+F70E.
constexpr int kTopLow = 0x173E;
constexpr int kTopLeftAndHigh = 0x1735;
// Puts the three lower marks, U+0E38 to U+0E3A, at U+F718 to U+F71A.
constexpr int kLowerDown = 0x1720;

// The difference is negative and wraps around in 16 bits: 0x0E48 - 0x1743 is -0x8FB, which becomes
// 0xF705.
char16_t Moved(char16_t mark, int distance) {
  return static_cast<char16_t>(mark - distance);
}

// Expects a mark for which IsUpper holds. The default then covers just U+0E34 to U+0E37, which
// become U+F701 to U+F704.
char16_t UpperLeft(char16_t mark) {
  switch (mark) {
    case u'\x0E31':
      return u'\xF710';
    case u'\x0E47':
      return u'\xF712';
    case kNikhahit:
      return kNikhahitLeft;
    default:
      return static_cast<char16_t>(mark - u'\x0E34' + u'\xF701');
  }
}

// One pass over `text`. Decisions look at the text as it came, never at what was written.
class Adjuster {
 public:
  explicit Adjuster(std::u16string_view text) : text_(text) { out_.reserve(text.size()); }

  std::u16string Run() {
    for (at_ = 0; at_ < text_.size(); ++at_) {
      // A mark at the very start has nothing to stand on and goes through Other, which leaves it
      // as it is.
      if (at_ > 0 && ThaiFontUtility::IsTop(text_[at_])) {
        AddTop(text_[at_]);
      } else {
        out_ += Other(text_[at_]);
      }
    }
    // This gives the result away, so an Adjuster is good for one Run.
    return std::move(out_);
  }

 private:
  // The units around the present one; 0, which is in no class, beyond the text's ends.
  char16_t Before(size_t steps = 1) const { return at_ >= steps ? text_[at_ - steps] : u'\0'; }
  char16_t Next() const { return at_ + 1 < text_.size() ? text_[at_ + 1] : u'\0'; }

  // Chooses the place of a tone mark by what is below it and what comes next. U+0E01 U+0E48 has
  // room, so the mark moves down to U+F70A; after the tall U+0E1B it moves left to U+F705.
  void AddTop(char16_t mark) {
    // A vowel below takes no room above, so the consonant before it decides: in U+0E01 U+0E38
    // U+0E48 the base is U+0E01.
    const bool overLower = at_ > 1 && ThaiFontUtility::IsLower(Before());
    const char16_t base = overLower ? Before(2) : Before();
    const bool amFollows = Next() == kSaraAm || Next() == kNikhahit;
    if (ThaiFontUtility::IsBase(base)) {
      if (ThaiFontUtility::IsBaseAsc(base) && amFollows) return AddTopWithAm(mark);
      if (ThaiFontUtility::IsBaseAsc(base)) {
        mark = Moved(mark, kTopLeft);
      } else if (!amFollows) {
        mark = Moved(mark, kTopLow);
      }
    } else if (ThaiFontUtility::IsUpper(Before()) && ThaiFontUtility::IsBaseAsc(Before(2))) {
      mark = Moved(mark, kTopLeftAndHigh);
    }
    out_ += mark;
  }

  // Over a consonant that reaches up, the circle of "am" comes first and the tone mark above it.
  void AddTopWithAm(char16_t mark) {
    out_ += kNikhahitLeft;
    out_ += Moved(mark, kTopLeftAndHigh);
    // The circle has been written already, so only the second half of sara am is left: U+0E48
    // U+0E33 becomes U+F711 U+F713 U+0E32. A lone nikhahit has no such half.
    if (Next() == kSaraAm) out_ += kSaraAa;
    // Skips the unit that was just dealt with; otherwise Run would write it a second time.
    ++at_;
  }

  char16_t Other(char16_t unit) const {
    if (ThaiFontUtility::IsUpper(unit) && ThaiFontUtility::IsBaseAsc(Before())) {
      return UpperLeft(unit);
    }
    if (ThaiFontUtility::IsLower(unit) && ThaiFontUtility::IsBaseDesc(Before())) {
      return Moved(unit, kLowerDown);
    }
    // For these two the consonant changes and the mark below keeps its place, unlike the case
    // above, where the mark moves.
    if (ThaiFontUtility::IsLower(Next())) {
      if (unit == kThoThan) return kThoThanWithoutTail;
      if (unit == kYoYing) return kYoYingWithoutTail;
    }
    return unit;
  }

  std::u16string_view text_;
  std::u16string out_;
  size_t at_ = 0;
};

}  // namespace

bool ThaiFontUtility::IsThaiString(std::string_view s) {
  // U+0E00 to U+0E7F are the characters that begin with the bytes E0 B8 and E0 B9.
  for (size_t at = s.find('\xE0'); at != s.npos; at = s.find('\xE0', at + 1)) {
    // If E0 is the last byte, this is an empty view, which equals neither value.
    const std::string_view second = s.substr(at + 1, 1);
    if (second == "\xB8" || second == "\xB9") return true;
  }
  return false;
}

std::optional<std::string> ThaiFontUtility::Adjust(std::optional<std::string_view> s) {
  if (!s) return std::nullopt;
  if (!IsThaiString(*s)) return std::string(*s);
  // The temporary UTF-16 string lives until the end of this statement, long enough for the view
  // that Adjuster keeps.
  return scenix::FromUtf16(Adjuster(scenix::ToUtf16(*s)).Run());
}

bool ThaiFontUtility::IsTop(char16_t c) {
  return c >= u'\x0E48' && c <= u'\x0E4C';
}

bool ThaiFontUtility::IsUpper(char16_t c) {
  return c == u'\x0E31' || (c >= u'\x0E34' && c <= u'\x0E37') || c == u'\x0E47' || c == kNikhahit;
}

bool ThaiFontUtility::IsLower(char16_t c) {
  return c >= u'\x0E38' && c <= u'\x0E3A';
}

// The tall consonants of IsBaseAsc all lie within this class, which is why AddTop can ask for it
// first.
bool ThaiFontUtility::IsBase(char16_t c) {
  return (c >= u'\x0E01' && c <= u'\x0E30') || c == u'\x0E40' || c == u'\x0E41';
}

bool ThaiFontUtility::IsBaseAsc(char16_t c) {
  return c == u'\x0E1B' || c == u'\x0E1D' || c == u'\x0E1F' || c == u'\x0E2C';
}

bool ThaiFontUtility::IsBaseDesc(char16_t c) {
  return c == u'\x0E0E' || c == u'\x0E0F';
}

static const auto kThaiFontUtility = scenix::Register<ThaiFontUtility>()
                                         .AnyThread()
                                         .Method<&ThaiFontUtility::IsThaiString>()
                                         .Method<&ThaiFontUtility::Adjust>()
                                         .Method<&ThaiFontUtility::IsTop>()
                                         .Method<&ThaiFontUtility::IsUpper>()
                                         .Method<&ThaiFontUtility::IsLower>()
                                         .Method<&ThaiFontUtility::IsBase>()
                                         .Method<&ThaiFontUtility::IsBaseAsc>()
                                         .Method<&ThaiFontUtility::IsBaseDesc>();

}  // namespace Druv::Common
