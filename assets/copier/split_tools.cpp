/*
 * Asks Android, through Java calls, which split packages belong to the application and where their
 * files lie. Each question starts from the current activity, goes on to its package info and reads
 * the fields of that. Where several ways lead to an answer they are tried in order until one gives
 * something, and TryWay turns an exception in one of them into a warning so that the next still
 * gets its turn. Paths that were found stay in a cache shared by all callers until the frame
 * loop's Reset phase.
 */
#include "assets/copier/split_tools.h"

#include <algorithm>
#include <exception>
#include <filesystem>
#include <map>

#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/device/java_world.h"
#include "engine/frame/frame_loop.h"
#include "engine/object/register.h"

namespace Druv::Caching {

using JavaRef = AndroidAutoSplitTools::JavaRef;
using scenix::FromValue;
using scenix::JavaObject;
using scenix::JavaWorld;
using scenix::Log;
using scenix::Value;

namespace {

const std::string kToolsTag = "【AndroidAutoSplitTools】";
constexpr int32_t kPackageInfoFlags = 8;

// Keyed by the split name as the caller spelled it. It holds no misses, so a name that wasn't
// found is searched for again each time.
std::map<std::string, std::string> splitApkPathCache;

// The comma expression registers the step while this constant is initialised; the value true is
// there only to give the constant something to hold.
const bool kEndsWithTheLoop =
    (scenix::FrameLoop::AddStep(scenix::FrameLoop::Phase::Reset, [] { splitApkPathCache.clear(); }),
     true);

// What one way finds; nothing, after a warning, when it fails.
template <class F>
std::invoke_result_t<F> TryWay(const std::string& failure, const F& way) {
  // The empty result is a null reference, an empty string or false, depending on what the way
  // returns. Callers read it as "not found" and can't tell it from a way that ran and found
  // nothing.
  try {
    return way();
  } catch (const std::exception& error) {
    Log::Warning(kToolsTag + failure + error.what());
    return {};
  }
}

JavaRef ActivityOfTheThread() {
  JavaRef found = JavaWorld::Get().FindClass("android.app.ActivityThread");
  // Each method is called on what the one before it returned, beginning with the class itself.
  // After a null the remaining steps are skipped and null is the result.
  for (const char* step : {"currentActivityThread", "getApplication", "getCurrentActivity"}) {
    if (found != nullptr) found = FromValue<JavaRef>(found->Call(step));
  }
  return found;
}

// GetPackageInfo gives null for a null activity, so one check covers both failures and the
// activity only decides which message is logged.
JavaRef OwnPackageInfo(const std::string& noActivity, const std::string& noInfo) {
  const JavaRef activity = AndroidAutoSplitTools::GetScenixCurrentActivity();
  const JavaRef info = AndroidAutoSplitTools::GetPackageInfo(activity);
  if (info == nullptr) Log::Error(kToolsTag + (activity == nullptr ? noActivity : noInfo));
  return info;
}

Value ApplicationField(JavaObject& info, std::string_view name) {
  const auto application = FromValue<JavaRef>(info.GetField("applicationInfo"));
  // Without application info this gives a none value, which the callers treat as an empty path or
  // an empty list.
  return application ? application->GetField(name) : Value();
}

// Builds the path from the naming pattern: a base of "/d/app/base.apk" and the split "maps" give
// "/d/app/split_maps.apk". The name goes in as it was given, so its letter case matters here
// wherever the file system tells cases apart.
std::string BesideTheBasePackage(JavaObject& info, const std::string& splitName) {
  const std::filesystem::path base = ToText(ApplicationField(info, "sourceDir"));
  if (base.empty()) return {};
  const std::string candidate = base.parent_path() / ("split_" + splitName + ".apk");
  // A failed check counts as a missing file. Its own TryWay gives it a warning that says it can be
  // ignored.
  const bool exists =
      TryWay("方法3文件检查失败（可忽略）：", [&] { return std::filesystem::exists(candidate); });
  return exists ? candidate : "";
}

// `items` has one for each of the package's split names.
std::string FirstPathAmong(const Value& items, JavaObject& info, const std::string& splitName,
                           std::string (*pathOf)(const Value& item)) {
  // The two lists are matched by index. The shorter one sets the limit, and a value that isn't a
  // list gives no rounds at all.
  const auto names = FromValue<std::vector<std::string>>(info.GetField("splitNames"));
  const size_t count =
      items.AsList() == nullptr ? 0 : std::min(names.size(), items.AsList()->size());
  for (size_t i = 0; i < count; ++i) {
    if (scenix::ToLower(names[i]) != scenix::ToLower(splitName)) continue;
    // A matching name with an empty path doesn't end the search; a later entry may still have one.
    if (std::string path = pathOf(items[i]); !path.empty()) return path;
  }
  return {};
}

std::string InSourceFolders(JavaObject& info, const std::string& splitName) {
  return FirstPathAmong(ApplicationField(info, "splitSourceDirs"), info, splitName,
                        &scenix::ToText);
}

// Reads the field first and calls the method only when the field is empty. Just the call's
// JavaError is caught here; an exception from reading the field ends the whole way in
// GetSplitApkPath.
std::string PathOfSource(const Value& item) {
  const auto source = FromValue<JavaRef>(item);
  if (source == nullptr) return {};
  if (std::string path = ToText(source->GetField("sourceDir")); !path.empty()) return path;
  try {
    return ToText(source->Call("getPath"));
  } catch (const scenix::JavaError&) {
    return {};  // only some have that method
  }
}

std::string InSources(JavaObject& info, const std::string& splitName) {
  return FirstPathAmong(info.GetField("splitSources"), info, splitName, &PathOfSource);
}

// The order of the rows is the order of the attempts. The numbers in the failure texts are labels
// and don't follow it.
constexpr struct {
  std::string (*find)(JavaObject& info, const std::string& splitName);
  const char* name;
  const char* failure;
} kWaysToAPath[] = {{&BesideTheBasePackage, "路径模式匹配", "方法3（路径模式匹配）失败："},
                    {&InSourceFolders, "splitSourceDirs", "方法1（splitSourceDirs）失败："},
                    {&InSources, "splitSources", "方法2（splitSources）失败："}};

}  // namespace

// A way that returns null passes on to the next without a warning; only an exception is logged.
JavaRef AndroidAutoSplitTools::GetScenixCurrentActivity() {
  if (JavaRef field =
          TryWay("方式1获取Activity失败：", [] { return JavaWorld::Get().GetActivity(); }))
    return field;
  const auto byGetter = [] {
    return FromValue<JavaRef>(
        JavaWorld::Get().FindClass(JavaWorld::kPlayerClass)->Call("getCurrentActivity"));
  };
  if (JavaRef got = TryWay("方式2获取Activity失败：", byGetter)) return got;
  return TryWay("方式3获取Activity失败：", &ActivityOfTheThread);
}

// The handler belongs to the whole function, so an exception from any of the Java calls ends as a
// logged error and null. A null activity gives null without a log line.
JavaRef AndroidAutoSplitTools::GetPackageInfo(const JavaRef& activity) try {
  if (activity == nullptr) return nullptr;
  const auto manager = FromValue<JavaRef>(activity->Call("getPackageManager"));
  return FromValue<JavaRef>(
      manager->Call("getPackageInfo", activity->Call("getPackageName"), kPackageInfoFlags));
} catch (const std::exception& error) {
  Log::Error(kToolsTag + "获取PackageInfo失败：" + error.what());
  return nullptr;
}

std::optional<std::vector<std::string>> AndroidAutoSplitTools::GetAllSplitNames() try {
  const JavaRef info = OwnPackageInfo("获取Scenix Activity失败，无法获取Split名称！",
                                      "获取PackageInfo失败，无法获取Split名称！");
  if (info == nullptr) return std::nullopt;
  const Value splits = info->GetField("splitNames");
  if (splits.IsNone()) Log::Warning(kToolsTag + "当前应用无自动拆分的Split包");
  auto names = FromValue<std::vector<std::string>>(splits);
  std::erase(names, "");
  // Callers get either at least one non-empty name or none, so none stands for a failure as well
  // as for an application without splits.
  if (names.empty()) return std::nullopt;
  return names;
} catch (const std::exception& error) {
  Log::Error(kToolsTag + "获取Split名称失败：" + error.what() + "\n" + scenix::CallStack());
  return std::nullopt;
}

// The cache is asked before Android, so a known path needs neither an activity nor package info.
std::optional<std::string> AndroidAutoSplitTools::GetSplitApkPath(const std::string& splitName) {
  if (splitName.empty()) {
    Log::Error(kToolsTag + "Split名称不能为空！");
    return std::nullopt;
  }
  if (const auto known = splitApkPathCache.find(splitName); known != splitApkPathCache.end())
    return known->second;
  const JavaRef info = OwnPackageInfo("获取Scenix Activity失败！", "获取PackageInfo失败！");
  if (info == nullptr) return std::nullopt;

  for (const auto& way : kWaysToAPath) {
    // The package info is read once and shared by the ways. One that throws yields an empty path
    // here and the loop moves on.
    const std::string path = TryWay(way.failure, [&] { return way.find(*info, splitName); });
    if (path.empty()) continue;
    Log::Info("{0}通过{1}找到Split[{2}]路径：{3}", kToolsTag, way.name, splitName, path);
    return splitApkPathCache[splitName] = path;
  }
  Log::Warning("{0}未找到Split[{1}]的路径", kToolsTag, splitName);
  return std::nullopt;
}

namespace {
const auto kTools = scenix::Register<AndroidAutoSplitTools>()
                        .Method<&AndroidAutoSplitTools::GetScenixCurrentActivity>()
                        .Method<&AndroidAutoSplitTools::GetPackageInfo>()
                        .Method<&AndroidAutoSplitTools::GetAllSplitNames>()
                        .Method<&AndroidAutoSplitTools::GetSplitApkPath>();
}  // namespace

}  // namespace Druv::Caching
