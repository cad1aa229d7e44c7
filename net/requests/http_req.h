#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "engine/scene/component.h"
#include "net/requests/script_requests.h"

namespace Druv::Script {

// Simple requests and picture downloads for the scripts, each tried once. While UseDNSOptimize
// holds, they go to HttpUtilsWithDNS instead, which then also keeps the pictures. Main thread.
class HTTPReq : public scenix::Component {
 public:
  using Texts = std::vector<std::string>;

  static bool UseDNSOptimize();

  void RequestRecord(const std::string& url, const TextCallback& callback);
  void RequestRecord_Timeout(const std::string& url, int32_t timeout,
                             const RecordCallback& callback);
  void RequestRecord_Raw(const std::string& url, const RawCallback& callback);
  void HttpPostJson(const std::string& url, const MaybeText& jsonData,
                    const RecordCallback& callback);
  // Always sent from here.
  void RequestFriendsRecords(const std::string& url, const Texts& roleids,
                             const TextCallback& callback);

  // A kept picture is delivered inside the call.
  void DownLoadImage(const std::string& url, const SpriteCallback& callback);
  void DownLoadRawImage(const std::string& url, const TextureCallback& callback);
  void ReleaseImage(const std::string& url);  // of this component's own only the sprite
  scenix::SharedRef<SpriteMap> downSpriteDic() const;
  scenix::SharedRef<TextureMap> downRawImageDic() const;

  scenix::RoutineHandle StartScenixCoroutine(
      const scenix::SharedRef<scenix::AsyncOperation>& operation,
      const scenix::Delegate<void()>& callback);

  // The component's own ways. After a failure the first five still deliver what has arrived,
  // DownSprite the error's text and DownRawImage nothing.
  scenix::Routine Req(std::string url, TextCallback callback);
  scenix::Routine Req_Raw(std::string url, RawCallback callback);
  scenix::Routine Req_Timeout(std::string url, int32_t timeout, RecordCallback callback);
  scenix::Routine PostJson(std::string url, std::string jsonData, RecordCallback callback);
  scenix::Routine ReqPost(std::string url, Texts roleids, TextCallback callback);
  scenix::Routine DownSprite(std::string url, SpriteCallback callback);
  scenix::Routine DownRawImage(std::string url, TextureCallback callback);

  void OnDestroy() override;

 private:
  const scenix::SharedRef<SpriteMap> _downSpriteDic = std::make_shared<SpriteMap>();
  const scenix::SharedRef<TextureMap> _downRawImageDic = std::make_shared<TextureMap>();
};

}  // namespace Druv::Script
