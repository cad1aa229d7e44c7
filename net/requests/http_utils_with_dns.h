#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "engine/scene/component.h"
#include "net/requests/script_requests.h"

namespace Druv::Script {

// The scripts' HTTP client: a request that fails is tried again at an address that HTTP-DNS finds
// for its host (retried_request.h). Each callback is called exactly once: inside the call for an
// empty URL or a kept picture, else in a later frame; never after the component's end. Time-outs
// are seconds. Main thread.
class HttpUtilsWithDNS : public scenix::Component {
 public:
  using ReplaceCallback =
      scenix::Delegate<void(bool success, const std::string& url, const MaybeText& error)>;

  static scenix::Ref<HttpUtilsWithDNS> Instance();
  // Whether the older clients hand their requests to this one: HTTP-DNS is on, and so is its stored
  // switch.
  static bool UseDNSOptimize();

  // --- The switches of DNSResolver.
  bool Inited() const;
  bool SetDNSServiceEnable(bool enable, const std::vector<std::string>& preResolveURL = {});
  void SetLogLevel(int32_t level);
  void PreResolveURL(const std::string& url);
  void PreResolveURL(const std::vector<std::string>& urls);
  static MaybeText GetDomainName(const std::string& url);
  void ResolveAndReplaceIP(const std::string& originalUrl, const ReplaceCallback& callback,
                           bool autoInit = false, float timeout = 0.4f);

  // --- Requests. Of every failure Get and Post say that it is one of the network.
  void Get(const std::string& url, int32_t timeout, const OutcomeCallback& callback);
  // Throws Error for a key that is absent or comes twice.
  void Post(const std::string& url, int32_t timeout, const FormBody& body,
            const OutcomeCallback& callback);
  void GetRaw(const std::string& url, int32_t timeout, const RawCallback& callback);
  void PostJson(const std::string& url, int32_t timeout, const MaybeText& jsonData,
                const RecordCallback& callback);
  // Resolves first and sends once.
  void PostBytes(const std::string& url, const MaybeBytes& data, const FlagCallback& callback);
  void RequestRecord(const std::string& url, const TextCallback& callback);
  void RequestRecord_Timeout(const std::string& url, int32_t timeout,
                             const RecordCallback& callback);
  void RequestRecord_Raw(const std::string& url, const RawCallback& callback);
  void HttpPostJson(const std::string& url, const MaybeText& jsonData,
                    const RecordCallback& callback);
  void ReqPostBytes(const std::string& uri, const MaybeBytes& data, const FlagCallback& callback);

  // --- Pictures. They are the component's, until ReleaseImage or its end.
  void DownLoadImage(const std::string& url, const SpriteCallback& callback);
  void DownLoadRawImage(const std::string& url, const TextureCallback& callback);
  void ReleaseImage(const std::string& url);
  scenix::SharedRef<SpriteMap> downSpriteDic = std::make_shared<SpriteMap>();
  scenix::SharedRef<TextureMap> downRawImageDic = std::make_shared<TextureMap>();

  // --- Calls back once an operation of the engine is done.
  scenix::Routine CorotineHandler(const scenix::SharedRef<scenix::AsyncOperation>& operation,
                                  const scenix::Delegate<void()>& callback);
  scenix::RoutineHandle StartScenixCoroutine(
      const scenix::SharedRef<scenix::AsyncOperation>& operation,
      const scenix::Delegate<void()>& callback);

  void OnDestroy() override;

 private:
  static const bool kSteps;

  scenix::Routine DownloadSpriteWithRetry(std::string url, SpriteCallback callback);
  scenix::Routine DownloadTextureWithRetry(std::string url, TextureCallback callback);

  static inline scenix::Ref<HttpUtilsWithDNS> _instance;
};

}  // namespace Druv::Script
