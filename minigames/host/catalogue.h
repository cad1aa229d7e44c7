#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "engine/asset/asset.h"

namespace zerk::MiniGameBase {

// "fx/hit" for "fx/hit.bundle". A dot in a folder's name begins no extension.
std::string_view WithoutExtension(std::string_view name) noexcept;

struct BaseMiniConfigStruct {
  std::string MiniGameName;
  bool UseLuaOpen = true;
  std::string MiniGameEnterCSharp;
  bool isJP = false;
  bool isVerfy = false;
  int32_t levelNum = 64;
  std::string MiniGameEnterLua;

  // For editing tools, which fill in the name of a file.
  void OnMiniGameEnterCSharpChange();
  void OnMiniGameEnterLuaChange();
};

// The list of all mini-games, for scripts and tools.
class BaseMiniConfig : public scenix::DataAsset {
 public:
  std::vector<BaseMiniConfigStruct> miniGameConfigs;
};

}  // namespace zerk::MiniGameBase
