#include "engine/draw/image_file.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <span>

#include <zlib.h>

namespace {

// What the image library calls in place of its own, slower compression. It frees the result.
unsigned char* Compress(unsigned char* data, int size, int* compressedSize, int) {
  uLongf bound = compressBound(static_cast<uLong>(size));
  auto* result = static_cast<unsigned char*>(std::malloc(bound));
  if (result == nullptr) return nullptr;
  compress2(result, &bound, data, static_cast<uLong>(size), Z_BEST_SPEED);
  *compressedSize = static_cast<int>(bound);
  return result;
}

}  // namespace

#define STB_IMAGE_IMPLEMENTATION
#define STB_IMAGE_STATIC
#define STBI_ONLY_PNG
#define STBI_ONLY_JPEG
#define STBI_NO_STDIO
#include <stb_image.h>

#define STB_IMAGE_WRITE_IMPLEMENTATION
#define STB_IMAGE_WRITE_STATIC
#define STBI_WRITE_NO_STDIO
#define STBIW_ZLIB_COMPRESS Compress
#include <stb_image_write.h>

namespace scenix {

namespace {

constexpr int kParts = sizeof(Pixel);

// Every row as its difference from the one above. Trying all filters for each row makes a file no
// smaller to speak of and takes more than twice the time.
const bool kFilter = [] {
  stbi_write_force_png_filter = 2;
  return true;
}();

}  // namespace

std::optional<Image> DecodeImage(std::span<const uint8_t> file, int largestSide) {
  const int size = static_cast<int>(std::min<size_t>(file.size(), INT32_MAX));
  Image image{};
  int parts = 0;
  // The size first: a small file can announce more pixels than there is memory.
  if (!stbi_info_from_memory(file.data(), size, &image.width, &image.height, &parts) ||
      image.width > largestSide || image.height > largestSide) {
    return std::nullopt;
  }
  const std::unique_ptr<stbi_uc, decltype(&std::free)> rows(
      stbi_load_from_memory(file.data(), size, &image.width, &image.height, &parts, kParts),
      &std::free);
  if (!rows) return std::nullopt;
  const auto width = static_cast<size_t>(image.width);
  const auto height = static_cast<size_t>(image.height);
  image.pixels.resize(width * height);
  for (size_t y = 0; y < height; ++y) {
    std::memcpy(&image.pixels[(height - 1 - y) * width], rows.get() + y * width * kParts,
                width * kParts);
  }
  return image;
}

Bytes EncodePng(std::span<const Pixel> pixels, int width, int height) {
  Bytes file;
  const auto write = [](void* context, void* data, int size) {
    const auto* bytes = static_cast<const uint8_t*>(data);
    static_cast<Bytes*>(context)->assign(bytes, bytes + size);
  };
  const Pixel* top = &pixels[static_cast<size_t>(width) * static_cast<size_t>(height - 1)];
  stbi_write_png_to_func(write, &file, width, height, kParts, top, -width * kParts);
  return file;
}

}  // namespace scenix
