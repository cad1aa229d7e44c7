#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/base/bytes.h"

namespace Fog {

// For other ways to show a fog than FogKit's.
class IFogMask {
 public:
  virtual ~IFogMask() = default;
  virtual void CreateFogMap(int width, int height) = 0;
  virtual void UpdateFogMap(const std::vector<int32_t>& data) = 0;
  virtual void RefreshFogMap() = 0;
  virtual void ClearFogMap() = 0;
};

// A byte for each cell of a grid, row by row. Outside of it a cell reads as 0 and isn't written.
class FogMaskData final {
 public:
  FogMaskData(int width, int height);

  int Width() const;
  int Height() const;
  bool ValidateCoordinates(int x, int y) const;

  const scenix::Bytes& GetMapData() const;
  void SetMapData(const std::vector<int32_t>& data);  // the low byte of each
  void ClearMapData();
  uint8_t GetMapDataNode(int x, int y) const;
  void SetMapDataNode(int x, int y, uint8_t state);

 private:
  int width_;
  int height_;
  scenix::Bytes cells_;
};

class FogDebug {
 public:
  // Both at the ordinary level.
  static void Log(const std::string& text);
  static void LogError(const std::string& text);
  static void LogAllocSize(const std::string& text, int baseSize, int num);  // does nothing

  // Of `num` items of `baseSize` bytes: "1024 B", "1.5 KB".
  static std::string GetSize(int baseSize, int num);
};

}  // namespace Fog
