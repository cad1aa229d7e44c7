#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "assets/bundles/direct_bundles.h"
#include "core/util/file_modes.h"
#include "engine/base/event.h"
#include "engine/base/log.h"
#include "engine/device/system_language.h"
#include "engine/math/shapes.h"
#include "engine/object/value.h"
#include "platform/device/platform_types.h"
#include "platform/utility/zip_streams.h"

namespace scenix {
class Camera;
class Component;
class LuaTable;
class PropertyBlock;
class Renderer;
class RenderTarget;
class SceneObject;
class Timeline;
class Transform;
class UICanvas;
class UIRectangle;
struct TimelineOutput;
struct WebRequestOptions;
}  // namespace scenix

namespace Druv::Script {

enum class SearchOption { TopDirectoryOnly, AllDirectories };

// What the scripts lack or would be slow at; a file for each area. Main thread, but for what says
// otherwise. Errors reach the caller, a script's nil for a needed argument among them.
class Utility : public Base::DirectBundles {
 public:
  using Text = std::string_view;
  using MaybeText = std::optional<std::string>;
  using Texts = std::vector<std::string>;
  template <class T>
  using Ref = scenix::Ref<T>;

  // --- Hashes, cipher and chance (hashes.cpp). Digests are hexadecimal.
  static uint32_t BKDRHash(Text strToHash);  // below 32749
  static std::string Md5(Text val);
  static std::string SHA1(Text content, const MaybeText& encode = {});  // upper case
  static std::string GetSHA256(Text text);
  static std::string GetSHA256Upper(Text text);
  static MaybeText GetHmacSHA256Code(Text data, Text secret);
  // AES-256 and Base64, under the game configuration's "UTILITY_PASS_PHRASE". `iv` has 16 bytes.
  static std::string Encryptor(Text plain, Text iv);
  static std::string Decryptor(Text encrypted, Text iv);
  static void SetSeed(uint64_t seed);
  static double GenerateNum();  // 0 to 32767, the same series on every device
  static std::string NewGUID();

  // --- Battle records (battle_records.cpp): "ZENDAK", the length with its high byte first, LZO1X.
  static constexpr uint32_t MAX_BUFF_SIZE = 16 << 20;
  static scenix::Bytes CompressBattle(Text src);
  // `src_peek` is where the stream begins, after its length. A damaged stream is logged and gives
  // no bytes; a length above the limit gives `src` back.
  static scenix::Bytes DecompressBattle(Text src, int32_t src_peek);
  static scenix::Bytes DecompressBattle2(Text src);  // a bare stream of at most 8 MiB
  static uint32_t ReadUint(Text data, int32_t start);

  // --- Zip archives (archives.cpp). Callbacks get the texts "true" and "false".
  using Unpacked = scenix::Delegate<void(const std::string& success)>;
  using UnpackedFrom = scenix::Delegate<void(const std::string& success, const std::string& url)>;
  // False after a log line; what was written by then stays. Entries whose names lead out of the
  // folder are passed over. Any thread.
  static bool DecompressFile(const scenix::SharedRef<ZipInputStream>& zipInputStream,
                             const std::string& zipedFilePath,
                             const std::string& saveDirectoryPath);
  static void DecompressFileAsync(const std::string& zipedFilePath,
                                  const std::string& saveDirectoryPath, const Unpacked& callback,
                                  const std::string& password);
  // Calls back on the worker's thread.
  static void DecompressFileAsync2(const std::string& zipedFilePath,
                                   const std::string& saveDirectoryPath, const Unpacked& callback,
                                   const std::string& password);
  // For an archive of bundles with their "files.txt": those of the current version enter the
  // download cache.
  static void DecompressFileAndUpdateNewCachingAsync(const std::string& zipedFilePath,
                                                     const std::string& saveDirectoryPath,
                                                     const UnpackedFrom& callback,
                                                     const std::string& url, bool updateNewCaching,
                                                     bool deleteZipFile, bool deleteSaveDirPath,
                                                     const std::string& password);
  static void CreateZip(const std::string& outPathName, const std::string& password,
                        const std::string& rootDirPath, const Texts& fileList, int32_t zipLevel,
                        Base::FileAccess access, Base::FileShare share);
  static void CreateZip(const std::string& outPathName, const std::string& password,
                        const std::string& folderName, int32_t zipLevel, Base::FileAccess access,
                        Base::FileShare share);
  // A missing file is passed over. The stream has a buffer of its own.
  static void CompressFile(const std::string& rootDirPath,
                           const scenix::SharedRef<ZipOutputStream>& zipStream,
                           const scenix::Bytes& buffer, const std::string& filePath,
                           Base::FileAccess access, Base::FileShare share);
  // An entry is named by its file's path without the first `folderOffset` characters.
  static void CompressFolder(const std::string& path,
                             const scenix::SharedRef<ZipOutputStream>& zipStream,
                             int32_t folderOffset, Base::FileAccess access, Base::FileShare share);
  static void SetZipwellDefaultCodePage(int32_t codePage);  // any thread

  // --- Bundles (bundles.cpp), beside those of DirectBundles.
  // Of a table of bundle names, those that need no download, each once.
  static Texts IsLocalFile(const scenix::Value& names);
  // Loading from the sources, which only an editor can: nothing.
  static Asset LoadSimulate(const std::string& assetBundleName, const std::string& assetName,
                            const scenix::Class* type, std::string& path, Bundle& bundle);
  static std::optional<std::vector<Asset>> LoadSimulateAllAssets(const std::string& assetBundleName,
                                                                 const scenix::Class* type,
                                                                 std::string& path, Bundle& bundle);

  // --- Android (android.cpp). A failure is logged and gives the default, or nothing.
  static void CallSDKFunc_void(const std::string& method, const scenix::ValueList& args);
  static scenix::Value CallSDKFunc(const std::string& method, const scenix::ValueList& args);
  static void CallScenixFunc(const std::string& method, const scenix::ValueList& args);
  static void QuitGame();
  static void Toast(const std::string& toastStr);
  static void GotoAppSetting(const std::string& packageName);
  static void CopyTextToClipboard(const std::string& text);
  static std::string GetTextFromClipboard();
  static bool checkFacebookExist(const std::string& pageName);  // whether a package is installed
  void OpenFacebook(const std::string& url1, const std::string& url2);  // in its app, else `url2`
  // Out of the manifest, as the type of the default.
  static scenix::Value GetAppProperty(const std::string& key, const scenix::Value& defaultValue,
                                      const std::string& filedName, int32_t propertyType);
  static scenix::Value GetAppIntProperty(const std::string& key, int32_t defaultValue,
                                         const std::string& filedName, int32_t propertyType);
  // 0, or 2 when the application has no such bundle of values. These two throw JavaError.
  static int32_t GetApplicationProperty(const std::string& key, const scenix::Value& defaultValue,
                                        const std::string& bundleName, int32_t propertyType,
                                        scenix::Value& value);
  static int32_t GetApplicationIntProperty(const std::string& key, int32_t defaultValue,
                                           const std::string& bundleName, int32_t propertyType,
                                           scenix::Value& value);

  // --- The device, its locale and the network (device_queries.cpp).
  static inline bool IsRTLLanguage = false;  // set by the scripts; widgets then mirror themselves
  static int32_t GetCPUCount();
  static std::string GetCPUType();
  static int32_t GetSystemMemory();  // megabytes
  static std::string GetDeviceModel();
  static std::string GetOperatingSystem();
  static int32_t getSystemVersion();
  static double GetBatteryLevel();  // as DeviceProfile has these two
  static double GetBatteryStatus();
  static std::string GetMacAddress();
  static bool IsInEditor();
  static ClientType GetClientType();
  static int32_t GetClientTypeNumber();
  static WebGL::PlatformType NumberToPlatformType(int32_t platform);
  static int32_t GetKeyboardHeight();
  static bool IsSystemLanguage(scenix::SystemLanguage language);
  static bool IsSupportArLanguage();
  static std::string GetSystemLanguage_Android();
  static std::string GetTimezoneStr();
  static int32_t GetRegion();  // the group of the phone's country, 1 to 3
  // These three block for a look-up of a name. The first gives an empty text when that fails. Any
  // thread, once the game's configuration is loaded.
  static std::string GetHostAddresses(const std::string& serverAddress);
  static std::string getIP(const std::string& domain);
  // Which list of the game configuration's "AREA_ADDRESSES" holds the address that this network
  // gives its "AREA_PROBE_HOST" (scrambled by ChangeString with 2); -1: none.
  static int32_t GetAreaScope();
  // Swaps every `skip`-th character with its partner from the other end.
  static MaybeText ChangeString(const MaybeText& str, int32_t skip);
  // A POST of JSON for WebRequest::Send; null without a URL.
  static scenix::SharedRef<scenix::WebRequestOptions> ScenixWebRequestPost(const std::string& url,
                                                                           const std::string& body);

  // --- Files (files.cpp). In patterns "*" is any text and "?" one character. Lists are sorted.
  static std::string GetPersistentDataPath();
  static bool FileIsExist(const std::string& path);
  static std::optional<scenix::Bytes> ReadAllBytes(const std::string& path);
  // Empty when it is missing, none when it can't be read.
  static MaybeText ReadTextFile(const std::string& path);
  static bool WriteTextFile(const std::string& path, const std::string& szData);
  static void SearchFiles(const std::string& path, const std::string& pattern, Texts& files);
  static Texts GetFiles(const std::string& path);
  static Texts GetFiles(const std::string& path, const std::string& searchPattern,
                        SearchOption searchOption);  // in the folder that `path` lies in

  // --- Texts, numbers and arrays (texts.cpp). Characters are UTF-16 units, counted from 1.
  static bool VersionIsHigher(Text left, Text right);  // "1.2.0" is higher than "1.2"
  static int32_t GetStringByteLen(Text str);
  static std::string LimitString(int32_t maxLength, Text str);  // in bytes; whole characters
  static MaybeText GetCharInString(Text str, int32_t index);
  static MaybeText GetSubString(Text str, int32_t index, int32_t count);
  static Texts GetCharArray(Text str);
  static Texts GetRichTextElements(Text str);           // tags, and the characters between them
  static scenix::Color HexToColor(Text hex);            // "RRGGBBAA"
  static scenix::LuaTable IntToBiteArray(int64_t num);  // keys 0 to 31
  using Components = std::optional<std::vector<Ref<scenix::Component>>>;
  static Ref<scenix::Component> GetArrayIndex(const Components& array, int32_t index);  // from 0
  template <class T>
  static T GetArrayIndex(const std::vector<T>* array, int32_t index) {
    if (array == nullptr) scenix::Log::Error("GetArrayIndex generic array can not be empty!");
    return array != nullptr && index >= 0 && index < std::ssize(*array) ? (*array)[index] : T();
  }
  // A shared list. Vectors, enumerations and records begin as zeros, all else as nil.
  static scenix::Value CreateInstance(const scenix::Class& type, int32_t size);
  static bool IsObjNull(const scenix::Value& object);  // nil, or an engine object that has ended
  static double GetNowMiliseconds();

  // --- Scene and drawing (scene.cpp).
  static void SetLayer(Ref<scenix::SceneObject> go, int32_t layer);  // with all below it
  static void SyncPositionAndRotate(Ref<scenix::Transform> src, Ref<scenix::Transform> dst);
  // Puts `tT` where `tCam` shows it at the place at which `goCam` shows `go`.
  static void SyncPos(Ref<scenix::Transform> go, Ref<scenix::Camera> goCam,
                      Ref<scenix::Camera> tCam, Ref<scenix::Transform> tT,
                      const scenix::Vector3& offset);
  // `type` 1: the float `v.x`; 2: a colour; else a vector. The renderer's other values stay.
  static void SetMaterialBlockProperty(int32_t type, Ref<scenix::Renderer> renderer,
                                       const std::string& m_PropertyName, const scenix::Vector4& v);
  static void SetMaterialBlockProperty(int32_t type,
                                       const scenix::SharedRef<scenix::PropertyBlock>& block,
                                       Ref<scenix::Renderer> renderer, int32_t m_PropertyID,
                                       const scenix::Vector4& v);
  static Ref<scenix::RenderTarget> GetTemporaryRT();  // of the screen's size
  static void ReleaseTemporaryRT(Ref<scenix::RenderTarget> rt);
  static std::vector<scenix::TimelineOutput> TimelineAssetOutputs(Ref<scenix::Timeline> timeline);
  static scenix::Vector2 GetTouchPosition();

  // --- The user interface (interface.cpp). ui/ adds SyncPosUI and ExecuteUIEvents.
  // Moves an element over a point of the world, and gives its anchored position.
  static scenix::Vector3 SyncW2UI(const scenix::Vector3& position, Ref<scenix::Camera> goCam,
                                  Ref<scenix::UICanvas> cv, Ref<scenix::Transform> tT,
                                  const scenix::Vector2& offset);
  static scenix::Rect RectTransform2ScreenSpace(Ref<scenix::Camera> camera,
                                                Ref<scenix::UIRectangle> rectTransform);

  // --- Diagnostics (diagnostics.cpp).
  static std::string OpenGameId;  // tells this run from others
  static inline scenix::EventOf<void(const std::string& name)> OnBeginSample;
  static inline scenix::Event<> OnEndSample;
  static std::string GetGameStackInfo();
  static int32_t AppendProfilerString(const std::string& str);  // gives its number for BeginSample
  static void BeginSample(int32_t idx);
  static void EndSample();
  static void CallLowMemory();

 private:
  // A script's nil arrives as a view of nothing: throws NullReference for that.
  static Text Needed(Text text);
};

}  // namespace Druv::Script
