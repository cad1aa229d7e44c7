/*
 * Asks the device which storage formats, graphics formats and kinds of texture copy it supports,
 * and gathers the answers with names, categories and totals in one report. GenerateReport reads
 * the device profile, then has the two CheckAll methods append an entry for each format and count
 * the supported ones. Sizes and texture categories come from the tables at the top, not from the
 * device. GenerateTextReport makes a new report on each call, and LogReport logs that text. No
 * results are kept between calls; the constants at the end register the structs and the checker
 * with the engine.
 */
#include "world/atlas/debug/format_support_checker.h"

#include <algorithm>
#include <span>
#include <string_view>

#include "engine/base/log.h"
#include "engine/device/device.h"
#include "engine/object/register.h"

namespace Vendar::DynamicAtlas {

using scenix::Format;
using scenix::Formats;
using scenix::GraphicsFormat;
using scenix::StorageFormat;
using scenix::TextureCopy;
using Checker = TextureFormatSupportChecker;

namespace {

using enum StorageFormat;

// Whole bits per pixel, so some block formats are rounded. An ASTC block has 128 bits: 5x5 gives
// 128 / 25 = 5.12 and is entered as 5, 6x6 gives 3.56 and is entered as 4, 12x12 gives 0.89 and is
// entered as 1. A format should stand in one row only, because GetBitsPerPixel returns the first
// that holds it. The vectors are built at start-up, so static initializers in other files can't
// rely on this table.
const std::pair<int, std::vector<StorageFormat>> kBitsPerPixel[] = {
    {128, {RGBAFloat}},
    {64, {RGBAHalf, RGFloat, RGBA64}},
    {48, {RGB48}},
    {32, {RGBA32, ARGB32, BGRA32, RGHalf, RFloat, RG32}},
    {24, {RGB24}},
    {16, {ARGB4444, RGBA4444, RGB565, R16, RHalf, RG16}},
    {8, {Alpha8, R8, DXT5, DXT5Crunched, BC5, BC6H, BC7, ETC2_RGBA8, ETC2_RGBA8Crunched, ASTC_4x4}},
    {5, {ASTC_5x5}},
    {4,
     {DXT1, DXT1Crunched, BC4, PVRTC_RGB4, PVRTC_RGBA4, ETC_RGB4, ETC_RGB4Crunched, ETC2_RGB,
      ETC2_RGBA1, ASTC_6x6}},
    {2, {PVRTC_RGB2, PVRTC_RGBA2, ASTC_8x8}},
    {1, {ASTC_10x10, ASTC_12x12}}};

// A word that a format's name holds; with "^", at its beginning. The first rule that fits counts.
struct Rule {
  std::string_view word;
  const char* category;
};
// Order decides here. Float and Half come before the channel prefixes, so that RGBAHalf becomes
// HDR and not RGBA. Longer prefixes come before shorter ones, since RGB24 would also fit ^RG and
// ^R. IsCompressedFormat compares the category texts, so a change to one of the four block
// categories must be made there too.
constexpr Rule kTextureRules[] = {
    {"^ASTC", "ASTC"},       {"^ETC", "ETC"},   {"^DXT", "DXT/BC"}, {"^BC", "DXT/BC"},
    {"^PVRTC", "PVRTC"},     {"Float", "HDR"},  {"Half", "HDR"},    {"^RGBA", "RGBA"},
    {"^ARGB", "RGBA"},       {"^BGRA", "RGBA"}, {"^RGB", "RGB"},    {"^RG", "Dual Channel"},
    {"^R", "Single Channel"}};
// None of these words is tied to the beginning, so they fit anywhere in a name. The block families
// come first, so a compressed format isn't filed under HDR Float when SFloat or UFloat also occurs
// in its name.
constexpr Rule kGraphicsRules[] = {{"ASTC", "ASTC"},           {"ETC", "ETC/EAC"},
                                   {"EAC", "ETC/EAC"},         {"DXT", "DXT/BC"},
                                   {"BC", "DXT/BC"},           {"PVRTC", "PVRTC"},
                                   {"Depth", "Depth/Stencil"}, {"Stencil", "Depth/Stencil"},
                                   {"SFloat", "HDR Float"},    {"UFloat", "HDR Float"}};

const char* CategoryOf(std::string_view name, std::span<const Rule> rules, const char* otherwise) {
  // The added ^ lets one plain search serve both kinds of rule. BC7 becomes ^BC7, where ^BC can
  // only be found at the front, while a word without ^ may be found further on. The search is
  // case-sensitive.
  const std::string anchored = "^" + std::string(name);
  for (const Rule& rule : rules) {
    if (anchored.find(rule.word) != std::string::npos) return rule.category;
  }
  return otherwise;
}

template <class Info>
int CountSupported(const std::vector<Info>& formats) {
  // Counts through the member pointer, so it works for both info structs as long as each has a
  // bool isSupported.
  return static_cast<int>(std::ranges::count(formats, true, &Info::isSupported));
}

const char* Mark(bool isSupported) {
  return isSupported ? "✓" : "❌";
}

}  // namespace

// The order here is the order in both the text report and the window. The fields none and
// supportFlags are left out, so callers must show none themselves. The names are literals and stay
// valid after the support struct is gone.
std::vector<std::pair<const char*, bool>> ListKinds(const CopyTextureSupportInfo& support) {
  return {{"Basic", support.basic},
          {"Copy3D", support.copy3D},
          {"DifferentTypes", support.differentTypes},
          {"TextureToRT", support.textureToRT},
          {"RTToTexture", support.rtToTexture}};
}

FormatSupportReport Checker::GenerateReport() {
  const scenix::DeviceProfile& device = scenix::Device::Profile();
  FormatSupportReport report;
  report.deviceInfo = Format("{0} ({1})", device.model, device.deviceType);
  report.graphicsAPI = Format("{0} - {1}", device.graphicsApi, device.graphicsDevice);
  report.copyTextureSupport = CheckCopyTextureSupport();
  // Both calls fill the lists and counts of this report in place. The lists have to be empty at
  // this point, since entries are appended.
  CheckAllTextureFormats(report);
  CheckAllGraphicsFormats(report);
  return report;
}

std::string Checker::GenerateTextReport() {
  const FormatSupportReport report = GenerateReport();
  std::string text =
      "╔══════════════════════════════════════════════════════════════╗\n"
      "║           TEXTURE FORMAT SUPPORT REPORT                      ║\n"
      "╚══════════════════════════════════════════════════════════════╝\n\n";
  text += Format("【Device Info】\n  Device: {0}\n  Graphics: {1}\n\n", report.deviceInfo,
                 report.graphicsAPI);
  text += Format("【CopyTexture Support】\n  None: {0}\n", Mark(!report.copyTextureSupport.none));
  for (const auto& [kind, isSupported] : ListKinds(report.copyTextureSupport))
    text += Format("  {0}: {1}\n", kind, Mark(isSupported));
  text += Format("\n【TextureFormat】 ({0}/{1} supported)\n", report.supportedTextureFormatCount,
                 report.totalTextureFormatCount);
  for (const TextureFormatInfo& info : report.textureFormats) {
    // A format that is in no row of the size table is printed as 0bpp here, while the window shows
    // a dash for it.
    text += Format("  {0} {1} [{2}] {3}bpp {4}\n", Mark(info.isSupported), info.formatName,
                   info.category, info.bitsPerPixel, info.isCompressed ? "[Compressed]" : "");
  }
  text += Format("\n【GraphicsFormat】 ({0}/{1} supported for Sample)\n",
                 report.supportedGraphicsFormatCount, report.totalGraphicsFormatCount);
  for (const GraphicsFormatInfo& info : report.graphicsFormats) {
    text +=
        Format("  {0} {1} [{2}] {3} {4}\n", Mark(info.isSupported), info.formatName, info.category,
               info.isSRGB ? "[sRGB]" : "", info.isCompressed ? "[Compressed]" : "");
  }
  return text;
}

void Checker::LogReport() {
  // The text goes in as an argument and not as the format string, so braces in a device name
  // aren't taken for placeholders.
  scenix::Log::Info("{0}", GenerateTextReport());
}

CopyTextureSupportInfo Checker::CheckCopyTextureSupport() {
  const int flags = scenix::Device::Profile().textureCopy;
  // The field none comes from the raw flags, the other five from a CanCopy query each. Designated
  // initializers must follow the order of the struct's fields, so reordering the struct means
  // reordering these.
  return {.supportFlags = flags,
          .none = flags == 0,
          .basic = Formats::CanCopy(TextureCopy::Basic),
          .copy3D = Formats::CanCopy(TextureCopy::Copy3D),
          .differentTypes = Formats::CanCopy(TextureCopy::DifferentTypes),
          .textureToRT = Formats::CanCopy(TextureCopy::TextureToRT),
          .rtToTexture = Formats::CanCopy(TextureCopy::RTToTexture)};
}

// The entry owns a copy of the name. Compression is worked out from the category, and so from the
// name, unlike in CheckGraphicsFormat, which asks Formats for it.
TextureFormatInfo Checker::CheckTextureFormat(StorageFormat format) {
  return {.format = format,
          .isSupported = Formats::IsSupported(format),
          .formatName = std::string(Formats::GetName(format)),
          .bitsPerPixel = GetBitsPerPixel(format),
          .isCompressed = IsCompressedFormat(format),
          .category = GetTextureFormatCategory(format)};
}

// The answer holds only for the given usage, which is why the usage is stored beside it.
GraphicsFormatInfo Checker::CheckGraphicsFormat(GraphicsFormat format, scenix::FormatUsage usage) {
  return {.format = format,
          .usage = usage,
          .isSupported = Formats::IsSupported(format, usage),
          .formatName = std::string(Formats::GetName(format)),
          .isCompressed = Formats::IsCompressed(format),
          .isSRGB = Formats::IsSrgb(format),
          .componentCount = Formats::GetComponentCount(format),
          .category = GetGraphicsFormatCategory(format)};
}

// Doesn't clear the list. A second call with the same report would list each format twice, and the
// total, which is the size of the list, would double with it.
void Checker::CheckAllTextureFormats(scenix::InOut<FormatSupportReport> report) {
  std::vector<TextureFormatInfo>& formats = report.value.textureFormats;
  for (const StorageFormat format : Formats::AllStorage())
    formats.push_back(CheckTextureFormat(format));
  // Has to follow the loop, as it counts the finished entries.
  report.value.supportedTextureFormatCount = CountSupported(formats);
  report.value.totalTextureFormatCount = static_cast<int>(formats.size());
}

void Checker::CheckAllGraphicsFormats(scenix::InOut<FormatSupportReport> report) {
  std::vector<GraphicsFormatInfo>& formats = report.value.graphicsFormats;
  // Sampling is the one usage asked about, so a format marked as unsupported in the report may
  // still do for another usage. The headings in the text report and the window name this usage and
  // must change with it.
  for (const GraphicsFormat format : Formats::AllGraphics())
    formats.push_back(CheckGraphicsFormat(format, scenix::FormatUsage::Sample));
  report.value.supportedGraphicsFormatCount = CountSupported(formats);
  report.value.totalGraphicsFormatCount = static_cast<int>(formats.size());
}

int Checker::GetBitsPerPixel(StorageFormat format) {
  // Goes through the rows from the largest size down. BC7 is found in the row for 8; a format in
  // no row falls through to 0, which stands for an unknown size.
  for (const auto& [bits, formats] : kBitsPerPixel) {
    if (std::ranges::count(formats, format) != 0) return bits;
  }
  return 0;
}

// Works on the category alone. DXT5Crunched begins with DXT, gets DXT/BC and counts as compressed;
// RGB565 gets RGB and doesn't.
bool Checker::IsCompressedFormat(StorageFormat format) {
  const std::string category = GetTextureFormatCategory(format);
  return category == "ASTC" || category == "ETC" || category == "DXT/BC" || category == "PVRTC";
}

// Other is left for names that fit no rule, such as Alpha8, which begins with A but with neither
// ASTC nor ARGB.
std::string Checker::GetTextureFormatCategory(StorageFormat format) {
  return CategoryOf(Formats::GetName(format), kTextureRules, "Other");
}

std::string Checker::GetGraphicsFormatCategory(GraphicsFormat format) {
  // Indexed by the component count, which must therefore be from 0 to 4. The entry is looked up
  // before CategoryOf runs, even when a rule then decides the category.
  constexpr const char* kByComponents[] = {"Other", "Single Channel", "Other", "RGB", "RGBA"};
  return CategoryOf(Formats::GetName(format), kGraphicsRules,
                    kByComponents[Formats::GetComponentCount(format)]);
}

namespace {
using Copy = CopyTextureSupportInfo;
using Report = FormatSupportReport;
// This constant and those below exist for their initializers, which register the types at
// start-up. Fields are listed by hand, so a field added to a struct must be added here as well to
// be registered.
const auto kCopy = scenix::Register<Copy>()
                       .Field<&Copy::supportFlags>()
                       .Field<&Copy::none>()
                       .Field<&Copy::basic>()
                       .Field<&Copy::copy3D>()
                       .Field<&Copy::differentTypes>()
                       .Field<&Copy::textureToRT>()
                       .Field<&Copy::rtToTexture>();
const auto kTexture = scenix::Register<TextureFormatInfo>()
                          .Field<&TextureFormatInfo::format>()
                          .Field<&TextureFormatInfo::isSupported>()
                          .Field<&TextureFormatInfo::formatName>()
                          .Field<&TextureFormatInfo::bitsPerPixel>()
                          .Field<&TextureFormatInfo::isCompressed>()
                          .Field<&TextureFormatInfo::category>();
const auto kGraphics = scenix::Register<GraphicsFormatInfo>()
                           .Field<&GraphicsFormatInfo::format>()
                           .Field<&GraphicsFormatInfo::usage>()
                           .Field<&GraphicsFormatInfo::isSupported>()
                           .Field<&GraphicsFormatInfo::formatName>()
                           .Field<&GraphicsFormatInfo::isCompressed>()
                           .Field<&GraphicsFormatInfo::isSRGB>()
                           .Field<&GraphicsFormatInfo::componentCount>()
                           .Field<&GraphicsFormatInfo::category>();
// Stands after the structs that a report holds. Constants in one file are initialized from top to
// bottom, so those are registered first.
const auto kReport = scenix::Register<Report>()
                         .Field<&Report::deviceInfo>()
                         .Field<&Report::graphicsAPI>()
                         .Field<&Report::copyTextureSupport>()
                         .Field<&Report::textureFormats>()
                         .Field<&Report::graphicsFormats>()
                         .Field<&Report::supportedTextureFormatCount>()
                         .Field<&Report::totalTextureFormatCount>()
                         .Field<&Report::supportedGraphicsFormatCount>()
                         .Field<&Report::totalGraphicsFormatCount>();
// Covers the static methods of the class; ListKinds is a free function and isn't among them.
const auto kChecker = scenix::Register<Checker>()
                          .NoHotfix()
                          .Method<&Checker::GenerateReport>()
                          .Method<&Checker::GenerateTextReport>()
                          .Method<&Checker::LogReport>()
                          .Method<&Checker::CheckCopyTextureSupport>()
                          .Method<&Checker::CheckTextureFormat>()
                          .Method<&Checker::CheckGraphicsFormat>()
                          .Method<&Checker::CheckAllTextureFormats>()
                          .Method<&Checker::CheckAllGraphicsFormats>()
                          .Method<&Checker::GetBitsPerPixel>()
                          .Method<&Checker::IsCompressedFormat>()
                          .Method<&Checker::GetTextureFormatCategory>()
                          .Method<&Checker::GetGraphicsFormatCategory>();
}  // namespace

}  // namespace Vendar::DynamicAtlas
