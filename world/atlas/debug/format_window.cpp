/*
 * Draws a debug window that shows a stored format report in three tabs: a summary by category and
 * two lists that can be filtered. Draw makes the report when there is none, puts the device part
 * and the controls on top, and then calls the method of the chosen tab. The drawing methods only
 * read report_ and the filter settings, and rely on Draw having filled the report first. The quick
 * check of key formats is the exception, as it asks the engine directly.
 */
#include "world/atlas/debug/format_window.h"

#include "engine/base/format.h"
#include "engine/base/ordered_map.h"
#include "engine/base/text.h"

namespace Vendar::DynamicAtlas {

using scenix::Format;
using scenix::ImmediateWindow;

namespace {

using enum scenix::StorageFormat;

// The value of tab_ is compared with these, and Choice offers kTabs for it, so both must keep the
// same order. The enum is unscoped so that it compares with an int.
enum Tab { kOverview, kTextureFormats, kGraphicsFormats };
const std::string kTabs[] = {"Overview", "TextureFormat", "GraphicsFormat"};
constexpr scenix::StorageFormat kKeyFormats[] = {
    RGBA32, ARGB32, RGB24, DXT1, DXT5, ETC2_RGBA8, ASTC_4x4, ASTC_6x6, BC7, RGBAHalf, RGBAFloat};
constexpr const char* kYes = "<color=green>✓</color>";

const char* Tick(bool isSupported) {
  return isSupported ? kYes : "<color=red>✗</color>";
}

template <class Info>
void DrawCategories(ImmediateWindow& window, const std::vector<Info>& formats) {
  struct Count {
    int supported = 0;
    int total = 0;
  };
  scenix::OrderedMap<std::string, Count> categories;
  for (const Info& info : formats) {
    // The bool adds 1 or 0, so one pass gives both numbers of each category.
    categories[info.category].supported += info.isSupported;
    ++categories[info.category].total;
  }
  for (const auto& [name, count] : categories) {
    // A category exists only once a format was counted in it, so total is at least 1 and 0/0 can't
    // show up as green. Of three formats, 3 supported give green, 1 or 2 yellow and 0 red.
    const char* color = count.supported == count.total ? "green"
                        : count.supported > 0          ? "yellow"
                                                       : "red";
    window.Label(
        Format("  <color={0}>• {1}: {2}/{3}</color>", color, name, count.supported, count.total));
  }
}

}  // namespace

void FormatWindow::Draw(const ImmediateWindow::Look& look) {
  // Must come first, since the methods below dereference report_ without a check.
  if (!report_) report_ = TextureFormatSupportChecker::GenerateReport();
  ImmediateWindow window("Texture Format Support", state, look);
  // Only clears the flag; the rest of the window is still drawn in this call.
  if (window.Button("X")) isShown = false;
  DrawDevice(window);
  window.Choice(kTabs, tab_);
  window.TextField("Filter:", filter_);
  window.Toggle("Supported Only", showsSupportedOnly_);
  // Comes after DrawDevice, so a new report shows in the tab at once but in the device part only
  // at the next call.
  if (window.Button("Refresh")) report_ = TextureFormatSupportChecker::GenerateReport();
  if (tab_ == kOverview) DrawOverview(window);
  if (tab_ == kTextureFormats) DrawTextureFormats(window);
  if (tab_ == kGraphicsFormats) DrawGraphicsFormats(window);
}

void FormatWindow::DrawDevice(ImmediateWindow& window) const {
  window.Label("<b>Device Information</b>");
  window.Label("Device: " + report_->deviceInfo);
  window.Label("Graphics: " + report_->graphicsAPI);
  window.Label("<b>CopyTexture Support</b>");
  for (const auto& [kind, isSupported] : ListKinds(report_->copyTextureSupport)) {
    window.Label(Format("{0} {1}", isSupported ? kYes : "<color=red>X</color>", kind));
  }
  if (report_->copyTextureSupport.none)
    window.Label("<color=red>⚠ CopyTexture NOT Supported!</color>");
}

void FormatWindow::DrawOverview(ImmediateWindow& window) const {
  window.Label("<b>Format Support Summary</b>");
  window.Label(Format("<b>TextureFormat:</b> {0} / {1} supported",
                      report_->supportedTextureFormatCount, report_->totalTextureFormatCount));
  DrawCategories(window, report_->textureFormats);
  window.Label(Format("<b>GraphicsFormat (Sample):</b> {0} / {1} supported",
                      report_->supportedGraphicsFormatCount, report_->totalGraphicsFormatCount));
  DrawCategories(window, report_->graphicsFormats);
  window.Label("<b>Key Formats Quick Check:</b>");
  // Asked anew at each draw and not read from the report, so these lines don't wait for a refresh.
  for (const scenix::StorageFormat format : kKeyFormats) {
    window.Label(Format("  {0} {1}", Tick(scenix::Formats::IsSupported(format)),
                        scenix::Formats::GetName(format)));
  }
}

// Takes the list by value and erases from that copy, so the report keeps all its entries. Both
// sides are put in lower case: "dxt" keeps DXT1 and DXT5. An empty filter is found in any name and
// removes nothing.
template <class Info>
std::vector<Info> FormatWindow::Filtered(std::vector<Info> formats) const {
  const std::string wanted = scenix::ToLower(filter_);
  std::erase_if(formats, [&](const Info& info) {
    return (showsSupportedOnly_ && !info.isSupported) ||
           scenix::ToLower(info.formatName).find(wanted) == std::string::npos;
  });
  return formats;
}

void FormatWindow::DrawTextureFormats(ImmediateWindow& window) const {
  const auto formats = Filtered(report_->textureFormats);
  // The first number is how many entries passed the filter, not how many are supported.
  window.Label(Format("<b>TextureFormat List</b> ({0}/{1})", formats.size(),
                      report_->totalTextureFormatCount));
  for (const TextureFormatInfo& info : formats) {
    window.Label(Format("{0} {1} [{2}] {3}{4}", Tick(info.isSupported), info.formatName,
                        info.category,
                        info.bitsPerPixel > 0 ? Format("{0}bpp", info.bitsPerPixel) : "-",
                        info.isCompressed ? " <color=cyan>[Compressed]</color>" : ""));
  }
}

void FormatWindow::DrawGraphicsFormats(ImmediateWindow& window) const {
  const auto formats = Filtered(report_->graphicsFormats);
  window.Label(Format("<b>GraphicsFormat List</b> ({0}/{1})", formats.size(),
                      report_->totalGraphicsFormatCount));
  // The entries were made by CheckAllGraphicsFormats, which fixes the usage to Sample.
  window.Label("Support was checked for sampling");
  for (const GraphicsFormatInfo& info : formats) {
    window.Label(Format("{0} {1} [{2}]{3}{4}", Tick(info.isSupported), info.formatName,
                        info.category, info.isSRGB ? " [sRGB]" : "",
                        info.isCompressed ? " [Compressed]" : ""));
  }
}

}  // namespace Vendar::DynamicAtlas
