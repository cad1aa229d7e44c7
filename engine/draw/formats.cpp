/*
 * Answers questions about formats mostly from their registered names: the name tells whether a
 * format is sRGB, how many channels it has and whether the device offers it. The device profile
 * lists words for what is unsupported and holds the bits for copying. Only IsCompressed goes by
 * the order of the enumerators instead.
 */
#include "engine/draw/formats.h"

#include <algorithm>

#include "engine/device/device.h"
#include "engine/object/register.h"

namespace scenix {

namespace {

using enum StorageFormat;
using enum GraphicsFormat;

// clang-format off
const bool kStorage = RegisterEnum<StorageFormat,
    Alpha8, R8, R16, RG16, RG32, RGB24, RGB48, RGB565, RGBA32, RGBA64, RGBA4444, ARGB32,
    ARGB4444, BGRA32, RHalf, RGHalf, RGBAHalf, RFloat, RGFloat, RGBAFloat, RGB9e5Float, YUY2,
    DXT1, DXT5, DXT1Crunched, DXT5Crunched, BC4, BC5, BC6H, BC7, PVRTC_RGB2, PVRTC_RGBA2,
    PVRTC_RGB4, PVRTC_RGBA4, ETC_RGB4, ETC_RGB4Crunched, ETC2_RGB, ETC2_RGBA1, ETC2_RGBA8,
    ETC2_RGBA8Crunched, EAC_R, EAC_R_SIGNED, EAC_RG, EAC_RG_SIGNED, ASTC_4x4, ASTC_5x5,
    ASTC_6x6, ASTC_8x8, ASTC_10x10, ASTC_12x12, ASTC_HDR_4x4, ASTC_HDR_5x5, ASTC_HDR_6x6,
    ASTC_HDR_8x8, ASTC_HDR_10x10, ASTC_HDR_12x12>();
// A new format must be listed here as well as in the enum. Without an entry it has no name, is
// missing from AllGraphics and counts as unsupported.
const bool kGraphics = RegisterEnum<GraphicsFormat,
    None, R8_UNorm, R8G8_UNorm, R8G8B8_UNorm, R8G8B8_SRGB, R8G8B8A8_UNorm, R8G8B8A8_SRGB,
    B8G8R8A8_UNorm, R5G6B5_UNorm, R16_UNorm, R16_SFloat, R16G16_SFloat, R16G16B16_SFloat,
    R16G16B16A16_SFloat, R32_SFloat, R32G32B32A32_SFloat, B10G11R11_UFloat, Depth16,
    Depth24_Stencil8, Stencil8, RGBA_DXT1_UNorm, RGBA_DXT1_SRGB, RGBA_DXT5_UNorm,
    RGBA_DXT5_SRGB, RGBA_BC7_UNorm, RGBA_BC7_SRGB, RGBA_PVRTC4_UNorm, RGB_ETC2_UNorm,
    RGB_ETC2_SRGB, RGBA_ETC2_UNorm, RGBA_ETC2_SRGB, R_EAC_UNorm, RGBA_ASTC4X4_UNorm,
    RGBA_ASTC4X4_SRGB, RGBA_ASTC6X6_UNorm, RGBA_ASTC6X6_SRGB, RGBA_ASTC8X8_UNorm,
    RGBA_ASTC8X8_SRGB>();
// clang-format on
const bool kUsages = RegisterEnum<FormatUsage, FormatUsage::Sample, FormatUsage::Render>();

template <class Format>
std::vector<Format> All() {
  std::vector<Format> formats;
  for (const Constant& each : ClassOf<Format>().GetConstants())
    formats.push_back(FromValue<Format>(each.value));
  return formats;
}

template <class Format>
std::string_view NameOfFormat(Format format) {
  for (const Constant& each : ClassOf<Format>().GetConstants()) {
    if (FromValue<Format>(each.value) == format) return each.name;
  }
  return {};
}

// One word can rule out a whole family: "DXT1" matches DXT1, DXT1Crunched and RGBA_DXT1_SRGB. Case
// and underscores count, so "ASTC_4x4" doesn't match RGBA_ASTC4X4_UNorm. An empty name, from a
// number that is no format, is never offered.
bool IsOffered(std::string_view name) {
  const auto isInName = [&](const std::string& word) { return name.find(word) != name.npos; };
  return !name.empty() && std::ranges::none_of(Device::Profile().unsupportedFormats, isInName);
}

}  // namespace

std::vector<StorageFormat> Formats::AllStorage() {
  return All<StorageFormat>();
}

std::vector<GraphicsFormat> Formats::AllGraphics() {
  std::vector<GraphicsFormat> formats = All<GraphicsFormat>();
  // None is registered so that it has a name, but it is no format to choose.
  std::erase(formats, None);
  return formats;
}

std::string_view Formats::GetName(StorageFormat format) {
  return NameOfFormat(format);
}

std::string_view Formats::GetName(GraphicsFormat format) {
  return NameOfFormat(format);
}

// Holds only while the compressed formats stand together at the end of the enum; a new
// uncompressed one belongs before RGBA_DXT1_UNorm.
bool Formats::IsCompressed(GraphicsFormat format) {
  return format >= RGBA_DXT1_UNorm;
}

bool Formats::IsSrgb(GraphicsFormat format) {
  return GetName(format).ends_with("_SRGB");
}

unsigned Formats::GetComponentCount(GraphicsFormat format) {
  // The count below stops at the first underscore and would see only the D of Depth.
  if (format == Depth24_Stencil8) return 2;
  // None would count as one channel for its N, so it gets an empty name and thus 0.
  const std::string_view name = format == None ? "" : GetName(format);
  const auto isChannel = [](char letter) { return letter >= 'A' && letter <= 'Z'; };
  // Counts capitals up to the first underscore: R8G8B8A8_UNorm gives 4, B10G11R11_UFloat 3 and
  // R_EAC_UNorm 1. Depth16 has no underscore, so the whole name is searched and gives 1.
  return static_cast<unsigned>(std::ranges::count_if(name.substr(0, name.find('_')), isChannel));
}

bool Formats::IsSupported(StorageFormat format) {
  return IsOffered(GetName(format));
}

bool Formats::IsSupported(GraphicsFormat format, FormatUsage usage) {
  // Compressed formats can be sampled but not rendered to, whatever the profile says.
  if (format == None || (usage == FormatUsage::Render && IsCompressed(format))) return false;
  return IsOffered(GetName(format));
}

bool Formats::CanCopy(TextureCopy kind) {
  // Each kind is one bit: a profile value of 5 allows Basic and DifferentTypes, but not
  // TextureToRT.
  return (Device::Profile().textureCopy & static_cast<int>(kind)) != 0;
}

}  // namespace scenix
