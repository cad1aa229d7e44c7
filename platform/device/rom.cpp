/*
 * Names the maker's Android by looking up system properties in the device profile. The first
 * question that reaches check runs Detect, which fills sName and sVersion together; later
 * questions only compare with the name that was kept. An empty sName is a finding too, so plain
 * Android is not searched for again. Clearing sName makes the next check search anew, while
 * getVersion hands out any sVersion that is still set.
 */
#include "platform/device/rom.h"

#include <utility>

#include "engine/device/device.h"
#include "engine/object/register.h"

namespace Utility {

namespace {

// The first property that is set decides.
constexpr std::pair<std::string_view, std::string_view> kMakers[] = {
    {Rom::KEY_VERSION_MIUI, Rom::ROM_MIUI},
    {Rom::KEY_VERSION_EMUI, Rom::ROM_EMUI},
    {Rom::KEY_VERSION_OPPO, Rom::ROM_OPPO},
    {Rom::KEY_VERSION_VIVO, Rom::ROM_VIVO},
    {Rom::KEY_VERSION_SMARTISAN, Rom::ROM_SMARTISAN}};

std::string_view Detect() {
  // sVersion is overwritten at each try, so after a hit it belongs to the name returned. A
  // property that is present but empty counts as unset: with MIUI empty and EMUI at "E10", the
  // second pair decides.
  for (const auto& [property, name] : kMakers) {
    Rom::sVersion = Rom::getProp(property);
    if (Rom::sVersion && !Rom::sVersion->empty()) return name;
  }
  return "";
}

}  // namespace

bool Rom::check(std::string_view rom) {
  if (!sName) sName = Detect();
  // The comparison is exact, so "emui" does not match "EMUI".
  return *sName == rom;
}

bool Rom::isMiui() {
  return check(ROM_MIUI);
}

bool Rom::isEmui() {
  return check(ROM_EMUI);
}

bool Rom::isOppo() {
  return check(ROM_OPPO);
}

bool Rom::isVivo() {
  return check(ROM_VIVO);
}

bool Rom::isSmartisan() {
  return check(ROM_SMARTISAN);
}

bool Rom::isFlyme() {
  return check(ROM_FLYME);
}

bool Rom::is360() {
  return check(ROM_QIKU) || check("360");
}

std::string Rom::getName() {
  if (!sName) check("");
  return sName.value_or("");
}

Rom::MaybeText Rom::getVersion() {
  // If the search found no version, check sees that sName is set and does not search again; the
  // caller then gets none.
  if (!sVersion) check("");
  return sVersion;
}

Rom::MaybeText Rom::getProp(std::string_view name) {
  // A missing property gives none, whereas one set to nothing gives an empty text. Detect has to
  // test for both.
  if (const scenix::Value* value = scenix::Device::Profile().systemProperties.Find(name))
    return ToText(*value);
  Log(scenix::Format("Unable to read prop {0}", name));
  return std::nullopt;
}

void Rom::Log(std::string_view) {}

namespace {
const auto kRom = scenix::Register<Rom>()
                      .Constant<&Rom::TAG>()
                      .Constant<&Rom::ROM_MIUI>()
                      .Constant<&Rom::ROM_EMUI>()
                      .Constant<&Rom::ROM_FLYME>()
                      .Constant<&Rom::ROM_OPPO>()
                      .Constant<&Rom::ROM_SMARTISAN>()
                      .Constant<&Rom::ROM_VIVO>()
                      .Constant<&Rom::ROM_QIKU>()
                      .Constant<&Rom::KEY_VERSION_MIUI>()
                      .Constant<&Rom::KEY_VERSION_EMUI>()
                      .Constant<&Rom::KEY_VERSION_OPPO>()
                      .Constant<&Rom::KEY_VERSION_SMARTISAN>()
                      .Constant<&Rom::KEY_VERSION_VIVO>()
                      .Field<&Rom::sName>()
                      .Field<&Rom::sVersion>()
                      .Method<&Rom::check>()
                      .Method<&Rom::isMiui>()
                      .Method<&Rom::isEmui>()
                      .Method<&Rom::isOppo>()
                      .Method<&Rom::isVivo>()
                      .Method<&Rom::isSmartisan>()
                      .Method<&Rom::isFlyme>()
                      .Method<&Rom::is360>()
                      .Method<&Rom::getName>()
                      .Method<&Rom::getVersion>()
                      .Method<&Rom::getProp>()
                      .Method<&Rom::Log>();
}  // namespace

}  // namespace Utility
