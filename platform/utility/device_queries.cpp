// What the phone is, where it is, and how its network sees the world.

#include <algorithm>
#include <exception>
#include <utility>

#include "core/config/game_config.h"
#include "engine/base/text.h"
#include "engine/device/device.h"
#include "engine/device/screen.h"
#include "engine/object/register.h"
#include "engine/web/host_lookup.h"
#include "engine/web/web_request.h"
#include "platform/device/mini_sdk.h"
#include "platform/java/java_calls.h"
#include "platform/utility/utility.h"

namespace Druv::Script {

using scenix::Device;
using scenix::Value;

namespace {

// The place of a group plus one is the region's number. The spaces keep a two-letter code from
// matching across two neighbours: "OT" isn't found in "MO TW".
constexpr std::string_view NationZipCodes[] = {"MO TW CN", "CA US", "MM HK ID KH MY PH SG TH VN"};

std::string QueryFailure(const std::string& operation) {
  return Android::JavaErrorLine("Druv.Script.Utility." + operation);
}

// The fallback waits in the variable that the answer overwrites. When the call or the conversion
// to text throws, the assignment isn't reached and the fallback is still there to return.
std::string AskActivity(const std::string& operation, std::string_view method,
                        std::string otherwise) {
  Android::Try(QueryFailure(operation),
               [&] { otherwise = ToText(Android::CurrentActivity()->Call(method)); });
  return otherwise;
}

}  // namespace

int32_t Utility::GetCPUCount() {
  return Device::Profile().processorCount;
}

std::string Utility::GetCPUType() {
  return Device::Profile().processorType;
}

int32_t Utility::GetSystemMemory() {
  return Device::Profile().memoryMegabytes;
}

std::string Utility::GetDeviceModel() {
  return Device::Profile().model;
}

std::string Utility::GetOperatingSystem() {
  return Device::Profile().operatingSystem;
}

// A number that rises with each Android release, such as 33 for Android 13, and not the release's
// own number.
int32_t Utility::getSystemVersion() {
  return Android::ApiLevel();
}

double Utility::GetBatteryLevel() {
  return Device::Profile().batteryLevel;
}

double Utility::GetBatteryStatus() {
  return Device::Profile().batteryStatus;
}

// A fixed text: no address is read from the device.
std::string Utility::GetMacAddress() {
  return "nomacaddress";
}

bool Utility::IsInEditor() {
  return false;
}

// Any platform but iOS and WebGL counts as Android. Under WebGL the host's SDK decides between the
// two mini-game hosts, and a missing or different host means a plain web page. The other
// enumerators, such as PC, don't come from here.
ClientType Utility::GetClientType() {
  const std::string& platform = Device::Profile().platform;
  if (platform == "iOS") return ClientType::IOS;
  if (platform != "WebGL") return ClientType::Android;
  const auto host = WebGL::WebGLSDKMgr::Instance()->GetSDK();
  if (host && host->platformType == WebGL::PlatformType::WeChat) return ClientType::Applet;
  if (host && host->platformType == WebGL::PlatformType::ByteGame) return ClientType::DouYin;
  return ClientType::Web;
}

int32_t Utility::GetClientTypeNumber() {
  return static_cast<int32_t>(GetClientType());
}

// The cast checks nothing, so a number without an enumerator passes through and equals none of the
// named platforms.
WebGL::PlatformType Utility::NumberToPlatformType(int32_t platform) {
  return static_cast<WebGL::PlatformType>(platform);
}

// Starts from the engine's own figure and replaces it with the part of the screen that the Android
// view doesn't show: a height of 2400 with 1500 visible gives 900. If a Java call throws, the
// engine's figure stays.
int32_t Utility::GetKeyboardHeight() {
  int32_t height = scenix::Screen::GetKeyboardHeight();
  Android::Try(QueryFailure("GetKeyboardHeight"), [&] {
    const Android::JavaRef view = Android::ObjectOf(Android::Player()->Call("getView"));
    height = scenix::Screen::GetHeight() - Android::VisibleHeightOf(*view);
  });
  return height;
}

bool Utility::IsSystemLanguage(scenix::SystemLanguage language) {
  return language == scenix::GetSystemLanguage();
}

bool Utility::IsSupportArLanguage() {
  return true;
}

std::string Utility::GetSystemLanguage_Android() {
  return AskActivity("GetSystemLanguage_Android", "getLocalLanguage", "en");
}

std::string Utility::GetTimezoneStr() {
  return AskActivity("GetTimezoneStr", "getTimezoneStr", "");
}

// Turns the country's code into a region from 1 to 3: "TW" gives 1, "US" gives 2 and "SG" gives 3.
// A failed call counts as "CN", and a code that is in no group gets region 1 as well.
int32_t Utility::GetRegion() {
  const std::string country = AskActivity("GetRegion", "getCountryZipCode", "CN");
  for (int32_t group = 0; group < std::ssize(NationZipCodes); ++group) {
    if (NationZipCodes[group].find(country) != std::string_view::npos) return group + 1;
  }
  return 1;
}

// Gives the first address found. A failed lookup becomes a warning in the log and an empty text,
// so callers must check for that; getIP throws instead.
std::string Utility::GetHostAddresses(const std::string& serverAddress) {
  try {
    return scenix::LookUpHost(serverAddress).front().GetHost();
  } catch (const std::exception& error) {
    scenix::Log::Warning(error.what());
    return {};
  }
}

std::string Utility::getIP(const std::string& domain) {
  // Nothing but the scheme is taken off, so the domain must come without a path.
  const std::string host = scenix::Replace(scenix::Replace(domain, "http://", ""), "https://", "");
  return scenix::LookUpHost(host).front().GetHost();
}

// Finds out which configured list holds the address that the probe host resolves to here, and
// returns that list's index, or -1 if none does. Addresses are compared as text, so they must be
// written just as the lookup writes them. It needs the network, and a failed lookup throws.
int32_t Utility::GetAreaScope() {
  const Value config = Base::GameConfig::GetCfg();
  const std::string* scrambled = config["AREA_PROBE_HOST"].AsText();
  if (scrambled == nullptr) throw scenix::Error("the game's configuration has no AREA_PROBE_HOST");
  // The host is stored with its characters swapped by the same steps of 2, and swapping again
  // restores it. A text that is present never comes back absent, so there is a value to take.
  const std::string address = getIP(*ChangeString(*scrambled, 2));

  const auto lists = scenix::FromValue<std::vector<Texts>>(config["AREA_ADDRESSES"]);
  for (int32_t scope = 0; scope < std::ssize(lists); ++scope) {
    if (std::ranges::count(lists[scope], address) > 0) return scope;
  }
  return -1;
}

// Swaps every skip-th unit of the first half with its mirror image in the second. With a skip of
// 2, "abcdef" becomes "fbdcea"; with 1 it is reversed. The swapped pairs don't overlap, so a
// second call with the same skip undoes the first.
Utility::MaybeText Utility::ChangeString(const MaybeText& str, int32_t skip) {
  // This comes before the check of skip, so an absent or empty text is returned even with a skip
  // that would otherwise throw.
  if (!str || str->empty()) return str;
  // A skip of 0 would keep the loop below at its first pair for ever.
  if (skip < 1)
    throw scenix::Error(scenix::Format("can't go through a text in steps of {0}", skip));
  // Places are counted in UTF-16 units. Swapping UTF-8 bytes would tear apart a letter such as é.
  std::u16string units = scenix::ToUtf16(*str);
  for (size_t i = 0; i < units.size() / 2; i += skip)
    std::swap(units[i], units[units.size() - 1 - i]);
  return scenix::FromUtf16(units);
}

// Only describes the request; nothing is sent here. An empty URL gives null, which callers must
// expect.
scenix::SharedRef<scenix::WebRequestOptions> Utility::ScenixWebRequestPost(
    const std::string& url, const std::string& body) {
  if (url.empty()) return nullptr;
  // The bytes go in unchanged under a header that promises JSON in UTF-8, so the caller must pass
  // just that.
  return std::make_shared<scenix::WebRequestOptions>(
      scenix::WebRequestOptions{.method = "POST",
                                .url = url,
                                .headers = {{"Content-Type", "application/json;charset=utf-8"}},
                                .body = scenix::Bytes(body.begin(), body.end())});
}

namespace {

using enum ClientType;
// Android is qualified because the bare name also stands for the scope of the Java calls used
// above.
const bool kClientType =
    scenix::RegisterEnum<ClientType, None, IOS, ClientType::Android, Web, PC, Applet, MiniProgram,
                         SubIOS, DouYin, Harmony, HWQuickGame, VivoMinGame, XiaomiMinGame,
                         OppoMinGame, ZFBMinGame>();

const auto kQueries = scenix::Extend<Utility>()
                          .Field<&Utility::IsRTLLanguage>()
                          .Method<&Utility::GetCPUCount>()
                          .Method<&Utility::GetCPUType>()
                          .Method<&Utility::GetSystemMemory>()
                          .Method<&Utility::GetDeviceModel>()
                          .Method<&Utility::GetOperatingSystem>()
                          .Method<&Utility::getSystemVersion>()
                          .Method<&Utility::GetBatteryLevel>()
                          .Method<&Utility::GetBatteryStatus>()
                          .Method<&Utility::GetMacAddress>()
                          .Method<&Utility::IsInEditor>()
                          .Method<&Utility::GetClientType>()
                          .Method<&Utility::GetClientTypeNumber>()
                          .Method<&Utility::NumberToPlatformType>()
                          .Method<&Utility::GetKeyboardHeight>()
                          .Method<&Utility::IsSystemLanguage>()
                          .Method<&Utility::IsSupportArLanguage>()
                          .Method<&Utility::GetSystemLanguage_Android>()
                          .Method<&Utility::GetTimezoneStr>()
                          .Method<&Utility::GetRegion>()
                          .Method<&Utility::GetHostAddresses>()
                          .Method<&Utility::getIP>()
                          .Method<&Utility::GetAreaScope>()
                          .Method<&Utility::ChangeString>()
                          .Method<&Utility::ScenixWebRequestPost>();

}  // namespace

}  // namespace Druv::Script
