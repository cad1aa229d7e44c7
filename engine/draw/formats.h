#pragma once

#include <string_view>
#include <vector>

// The formats that a phone's graphics processor knows. They tell what a texture would be there; its
// pixels here are as TextureFormat says.
namespace scenix {

// clang-format off
// As artists choose it for a texture.
enum class StorageFormat {
  Alpha8, R8, R16, RG16, RG32, RGB24, RGB48, RGB565, RGBA32, RGBA64, RGBA4444, ARGB32, ARGB4444,
  BGRA32,
  RHalf, RGHalf, RGBAHalf, RFloat, RGFloat, RGBAFloat, RGB9e5Float, YUY2,
  DXT1, DXT5, DXT1Crunched, DXT5Crunched, BC4, BC5, BC6H, BC7,
  PVRTC_RGB2, PVRTC_RGBA2, PVRTC_RGB4, PVRTC_RGBA4,
  ETC_RGB4, ETC_RGB4Crunched, ETC2_RGB, ETC2_RGBA1, ETC2_RGBA8, ETC2_RGBA8Crunched,
  EAC_R, EAC_R_SIGNED, EAC_RG, EAC_RG_SIGNED,
  ASTC_4x4, ASTC_5x5, ASTC_6x6, ASTC_8x8, ASTC_10x10, ASTC_12x12,
  ASTC_HDR_4x4, ASTC_HDR_5x5, ASTC_HDR_6x6, ASTC_HDR_8x8, ASTC_HDR_10x10, ASTC_HDR_12x12
};

// As the processor sees it: the channels, their layout, and how the numbers are read.
enum class GraphicsFormat {
  None = 0, R8_UNorm, R8G8_UNorm, R8G8B8_UNorm, R8G8B8_SRGB, R8G8B8A8_UNorm, R8G8B8A8_SRGB,
  B8G8R8A8_UNorm, R5G6B5_UNorm, R16_UNorm,
  R16_SFloat = 45, R16G16_SFloat, R16G16B16_SFloat, R16G16B16A16_SFloat, R32_SFloat,
  R32G32B32A32_SFloat, B10G11R11_UFloat,
  Depth16, Depth24_Stencil8, Stencil8,
  RGBA_DXT1_UNorm, RGBA_DXT1_SRGB, RGBA_DXT5_UNorm, RGBA_DXT5_SRGB, RGBA_BC7_UNorm, RGBA_BC7_SRGB,
  RGBA_PVRTC4_UNorm, RGB_ETC2_UNorm, RGB_ETC2_SRGB, RGBA_ETC2_UNorm, RGBA_ETC2_SRGB, R_EAC_UNorm,
  RGBA_ASTC4X4_UNorm, RGBA_ASTC4X4_SRGB, RGBA_ASTC6X6_UNorm, RGBA_ASTC6X6_SRGB, RGBA_ASTC8X8_UNorm,
  RGBA_ASTC8X8_SRGB
};
// clang-format on

enum class FormatUsage { Sample, Render };

// The bits of the profile's `textureCopy`.
enum class TextureCopy {
  Basic = 1,
  Copy3D = 2,
  DifferentTypes = 4,
  TextureToRT = 8,
  RTToTexture = 16
};

// What there is to know of formats. Support is as the device's profile says.
class Formats {
 public:
  static std::vector<StorageFormat> AllStorage();
  static std::vector<GraphicsFormat> AllGraphics();  // without None

  // Empty for a number that is no format.
  static std::string_view GetName(StorageFormat format);
  static std::string_view GetName(GraphicsFormat format);

  static bool IsCompressed(GraphicsFormat format);
  static bool IsSrgb(GraphicsFormat format);
  static unsigned GetComponentCount(GraphicsFormat format);

  static bool IsSupported(StorageFormat format);
  static bool IsSupported(GraphicsFormat format, FormatUsage usage);
  static bool CanCopy(TextureCopy kind);
};

}  // namespace scenix
