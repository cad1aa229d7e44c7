/*
 * Keeps the state of the simulated phone in one object: its profile, its folders, the clipboard,
 * the opened addresses and the low-memory event. A profile file is matched by name against the
 * registered fields and laid over the defaults. Setting the profile or the folders also passes
 * parts of them on to the scripted Java side, the authorities, the package reader and the
 * preferences. Only the clipboard and the addresses are locked, so the profile and folders have to
 * be in place before other threads read them.
 */
#include "engine/device/device.h"

#include <mutex>
#include <utility>

#include <fmt/core.h>

#include "engine/asset/package_reader.h"
#include "engine/base/file.h"
#include "engine/base/guard.h"
#include "engine/device/preferences.h"
#include "engine/device/scripted_java.h"
#include "engine/object/json.h"
#include "engine/object/register.h"
#include "engine/web/authorities.h"

namespace scenix {

namespace {

struct State {
  DeviceProfile profile;
  std::string dataPath = "data";
  std::string packagePath = "data/package";
  // Takes its default from packagePath, which must therefore be declared before it.
  std::string installedPath = packagePath;
  Event<> lowMemory;

  std::mutex mutex;  // guards what follows
  std::string clipboard;
  std::vector<std::string> openedUrls;
};

// The state is made at the first call, so code that runs during static initialization can use it
// too.
State& Get() noexcept {
  static State state;
  return state;
}

// Making the path absolute keeps it valid if the working directory changes later. From /game,
// "data/../save/" becomes "/game/save". The root keeps its only slash.
std::string WithoutSlash(const std::filesystem::path& folder) {
  std::string text = std::filesystem::absolute(folder).lexically_normal().string();
  while (text.size() > 1 && text.back() == '/') text.pop_back();
  return text;
}

// Sets only the fields that the JSON names, so the rest keep the values that profile came with. An
// unknown name is an error, because a misspelt entry would otherwise go unnoticed and leave the
// default in force.
void Fill(DeviceProfile& profile, const Value& json) {
  if (json.AsMap() == nullptr) throw Error("it is no JSON object");
  for (const auto& [name, value] : *json.AsMap()) {
    const FieldInfo* field = ClassOf<DeviceProfile>().FindField(name);
    if (field == nullptr) throw Error(fmt::format("it has an unknown entry \"{}\"", name));
    try {
      field->Set(&profile, value);
    } catch (const Error& error) {
      // Puts the entry's name before the message. Load then puts the file's name before that, so
      // the reader learns both.
      throw Error(fmt::format("\"{}\": {}", name, error.what()));
    }
  }
  // Checked after the loop, when the given entries and the remaining defaults are together. A file
  // that sets only "screenWidth": 0 is refused here.
  if (profile.screenWidth <= 0 || profile.screenHeight <= 0 || profile.screenDotsPerInch <= 0) {
    throw Error("its screen has no size");
  }
  // Either no numbers or exactly four: a list of two would leave the size open.
  if (!profile.safeArea.empty() && profile.safeArea.size() != 4) {
    throw Error("its safe area is not x, y, width and height");
  }
}

// Fill finds entries only among these fields, so a new member of DeviceProfile can't be set from a
// file until it is added here.
const auto kProfile = Register<DeviceProfile>()
                          .Field<&DeviceProfile::platform>()
                          .Field<&DeviceProfile::isEditor>()
                          .Field<&DeviceProfile::model>()
                          .Field<&DeviceProfile::operatingSystem>()
                          .Field<&DeviceProfile::uniqueId>()
                          .Field<&DeviceProfile::language>()
                          .Field<&DeviceProfile::applicationVersion>()
                          .Field<&DeviceProfile::engineVersion>()
                          .Field<&DeviceProfile::processorType>()
                          .Field<&DeviceProfile::memoryMegabytes>()
                          .Field<&DeviceProfile::processorCount>()
                          .Field<&DeviceProfile::deviceType>()
                          .Field<&DeviceProfile::graphicsApi>()
                          .Field<&DeviceProfile::graphicsDevice>()
                          .Field<&DeviceProfile::textureCopy>()
                          .Field<&DeviceProfile::unsupportedFormats>()
                          .Field<&DeviceProfile::screenWidth>()
                          .Field<&DeviceProfile::screenHeight>()
                          .Field<&DeviceProfile::screenDotsPerInch>()
                          .Field<&DeviceProfile::orientation>()
                          .Field<&DeviceProfile::safeArea>()
                          .Field<&DeviceProfile::keyboardHeight>()
                          .Field<&DeviceProfile::batteryLevel>()
                          .Field<&DeviceProfile::batteryStatus>()
                          .Field<&DeviceProfile::font>()
                          .Field<&DeviceProfile::trustedAuthorities>()
                          .Field<&DeviceProfile::systemProperties>()
                          .Field<&DeviceProfile::location>()
                          .Field<&DeviceProfile::java>();

const auto kDevice = Register<Device>()
                         .Method<&Device::PersistentDataPath>()
                         .Method<&Device::StreamingAssetsPath>()
                         .Method<&Device::DataPath>()
                         .Method<&Device::GetClipboard>()
                         .Method<&Device::SetClipboard>()
                         .Method<&Device::OpenUrl>()
                         .Method<&Device::RaiseLowMemory>();

}  // namespace

DeviceProfile DeviceProfile::Load(const std::filesystem::path& file) {
  DeviceProfile profile;
  const Bytes text = ReadFile(file);
  try {
    Fill(profile, ParseJson({reinterpret_cast<const char*>(text.data()), text.size()}));
  } catch (const Error& error) {
    throw Error(fmt::format("can't use device profile {}: {}", file.string(), error.what()));
  }
  return profile;
}

const DeviceProfile& Device::Profile() noexcept {
  return Get().profile;
}

// The script and the certificates are handed over first, because the final move empties the
// parameter. If one of these steps throws, the old profile stays, though what was handed over
// before it remains in effect.
void Device::SetProfile(DeviceProfile profile) {
  ScriptedJava::Get().SetScript(profile.java);
  for (const std::string& file : profile.trustedAuthorities) {
    const Bytes certificate = ReadFile(file);
    Authorities::Trust({reinterpret_cast<const char*>(certificate.data()), certificate.size()});
  }
  Get().profile = std::move(profile);
}

const std::string& Device::PersistentDataPath() noexcept {
  return Get().dataPath;
}

const std::string& Device::StreamingAssetsPath() noexcept {
  return Get().packagePath;
}

const std::string& Device::DataPath() noexcept {
  return Get().installedPath;
}

void Device::SetFolders(const std::filesystem::path& data, const std::filesystem::path& package) {
  Get().dataPath = WithoutSlash(data);
  // Both begin as the plain path. Only packagePath is replaced below by the root that the reader
  // gives, so DataPath goes on naming the package itself.
  Get().packagePath = Get().installedPath = WithoutSlash(package);
  // A package that doesn't exist isn't given to the reader, and both paths then stay alike.
  if (std::filesystem::exists(package)) {
    PackageReader::SetUp(Get().packagePath);
    Get().packagePath = PackageReader::GetRoot();
  }
  // Needs the new dataPath, so it can't come before the first assignment.
  Preferences::Open(Get().dataPath + "/preferences.txt");
}

std::string Device::GetClipboard() {
  std::lock_guard lock(Get().mutex);
  // Returns a copy made under the lock, since a reference could be read while another thread sets
  // the text.
  return Get().clipboard;
}

void Device::SetClipboard(std::string_view text) {
  std::lock_guard lock(Get().mutex);
  Get().clipboard = text;
}

void Device::OpenUrl(std::string_view url) {
  std::lock_guard lock(Get().mutex);
  Get().openedUrls.emplace_back(url);
}

std::vector<std::string> Device::GetOpenedUrls() {
  std::lock_guard lock(Get().mutex);
  return Get().openedUrls;
}

Event<>& Device::LowMemory() noexcept {
  return Get().lowMemory;
}

void Device::RaiseLowMemory() {
  // Guarded, so that a listener that throws doesn't keep the later ones from being called.
  RaiseGuarded(Get().lowMemory);
}

}  // namespace scenix
