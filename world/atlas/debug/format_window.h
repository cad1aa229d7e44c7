#pragma once

#include <optional>
#include <string>

#include "engine/ui/immediate_window.h"
#include "world/atlas/debug/format_support_checker.h"

namespace Vendar::DynamicAtlas {

// The debugger's window about the formats that the device supports.
class FormatWindow {
 public:
  // Inside the immediate pass. The report is made at the first call, and again on "Refresh".
  void Draw(const scenix::ImmediateWindow::Look& look);

  bool isShown = false;
  scenix::ImmediateWindow::State state;

 private:
  void DrawDevice(scenix::ImmediateWindow& window) const;
  void DrawOverview(scenix::ImmediateWindow& window) const;
  void DrawTextureFormats(scenix::ImmediateWindow& window) const;
  void DrawGraphicsFormats(scenix::ImmediateWindow& window) const;
  template <class Info>
  std::vector<Info> Filtered(std::vector<Info> formats) const;

  std::optional<FormatSupportReport> report_;
  int tab_ = 0;
  std::string filter_;
  bool showsSupportedOnly_ = false;
};

}  // namespace Vendar::DynamicAtlas
