/*
 * Declares the results of a format check and the static methods that produce them. A
 * FormatSupportReport joins the copy support with a list of entries and two counts for each of the
 * two format families. GenerateReport fills a whole report, while the single Check methods give
 * its parts. The structs are plain values that own their strings, so a report can be kept as a
 * snapshot.
 */
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/draw/formats.h"
#include "engine/object/method_shape.h"

namespace Vendar::DynamicAtlas {

struct CopyTextureSupportInfo {
  int supportFlags = 0;
  // True by default, so a struct that was never filled reads as no support, in line with the flags
  // below.
  bool none = true;
  bool basic = false;
  bool copy3D = false;
  bool differentTypes = false;
  bool textureToRT = false;
  bool rtToTexture = false;
};

struct TextureFormatInfo {
  scenix::StorageFormat format{};
  bool isSupported = false;
  std::string formatName;
  int bitsPerPixel = 0;  // 0: not known
  // For storage formats this follows from the category.
  bool isCompressed = false;
  std::string category;
};

struct GraphicsFormatInfo {
  scenix::GraphicsFormat format{};
  scenix::FormatUsage usage{};
  bool isSupported = false;
  std::string formatName;
  bool isCompressed = false;
  bool isSRGB = false;
  uint32_t componentCount = 0;
  std::string category;
};

struct FormatSupportReport {
  std::string deviceInfo;
  std::string graphicsAPI;
  CopyTextureSupportInfo copyTextureSupport;
  std::vector<TextureFormatInfo> textureFormats;
  std::vector<GraphicsFormatInfo> graphicsFormats;  // whether they can be sampled
  // The counts are stored and not computed on demand, so code that changes the lists must set them
  // anew.
  int supportedTextureFormatCount = 0;
  int totalTextureFormatCount = 0;
  int supportedGraphicsFormatCount = 0;
  int totalGraphicsFormatCount = 0;
};

// Tells developers why the atlas copies or draws on a device, and which formats its pages can take.
class TextureFormatSupportChecker {
 public:
  static FormatSupportReport GenerateReport();
  static std::string GenerateTextReport();
  static void LogReport();

  static CopyTextureSupportInfo CheckCopyTextureSupport();
  static TextureFormatInfo CheckTextureFormat(scenix::StorageFormat format);
  static GraphicsFormatInfo CheckGraphicsFormat(scenix::GraphicsFormat format,
                                                scenix::FormatUsage usage);
  static void CheckAllTextureFormats(scenix::InOut<FormatSupportReport> report);
  static void CheckAllGraphicsFormats(scenix::InOut<FormatSupportReport> report);

  static int GetBitsPerPixel(scenix::StorageFormat format);
  static bool IsCompressedFormat(scenix::StorageFormat format);
  static std::string GetTextureFormatCategory(scenix::StorageFormat format);
  static std::string GetGraphicsFormatCategory(scenix::GraphicsFormat format);
};

// The five kinds of copy by their names, and whether the device has each.
std::vector<std::pair<const char*, bool>> ListKinds(const CopyTextureSupportInfo& support);

}  // namespace Vendar::DynamicAtlas
