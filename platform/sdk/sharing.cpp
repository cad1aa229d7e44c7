// Links and pictures that leave the game, and the player's consent.

#include "engine/object/register.h"
#include "platform/sdk/proxies.h"

namespace Kelvo {

using Druv::Android::JavaErrorLine;
using Druv::Android::Try;
using scenix::Log;
using Sdk = KelvoSDK_Android;
using ShareProxy = Sdk::KelvoSDKShareCallback;
using UploadProxy = Sdk::KelvoSdkUploadImageCallback;
using ReviewProxy = Sdk::KelvoSdkImageStatusResultCallback;
using PrivacyProxy = Sdk::KelvoPrivacyCallback;
using ConsentProxy = Sdk::KelvoCMPCallback;

// ShareFacebook passes no listener, so there may be none; then the result is only logged.
// Otherwise it goes through QueueWatched with true, code 0 and no message.
void ShareProxy::onSuccess() {
  Log::Warning("KelvoCallback facebook share success");
  if (const Result tell = callback.Get()) {
    QueueWatched("KelvoCallback onSuccess: {0}", "", tell, true, 0, {});
  }
}

void ShareProxy::onError(const MaybeText& message) {
  Log::Warning("KelvoCallback facebook share failed");
  if (const Result tell = callback.Get()) {
    QueueWatched("KelvoCallback onFailed: {0}", "", tell, false, 0, message);
  }
}

// A cancelled share is reported as false with code 0 and no message, so the listener can't tell it
// from an onError whose message was null.
void ShareProxy::onCancel() {
  Log::Warning("KelvoCallback facebook share cancel");
  if (const Result tell = callback.Get()) {
    QueueWatched("KelvoCallback onCancel: {0}", "", tell, false, 0, {});
  }
}

// Takes no listener: the outcome goes to whatever shareCallback holds when Java answers.
void Sdk::ShareFacebook(Text url) {
  Log::Warning("ShareFacebook: {0}", url);
  CallWrapper(JavaErrorLine("ShareFacebook"), "facebookShareUrL", {url, shareCallback});
}

void UploadProxy::onSuccess(const MaybeText& data) {
  Log::Warning("上传图片成功 success");
  // The data goes on as it came, so it may be none even for a success; onError turns a missing
  // text into an empty one.
  QueueWatched("KelvoSdkUploadImageCallback uploadImage: {0}", "", callback.Get(), true, 0, data);
}

void UploadProxy::onError(int32_t code, const MaybeText& msg) {
  Log::Warning("上传图片失败 failure");
  QueueWatched("KelvoSdkUploadImageCallback uploadImage Error: {0}", "", callback.Get(), false,
               code, msg.value_or(""));
}

void Sdk::UploadImage(Text url, Text _appId, Text _pid, Text _serverId, Text _actorId,
                      Text _actorName, int32_t _limitMemorySize, Text _imageId, bool _isCropper,
                      const Result& callback) {
  // Must come before the Java call, because the proxy looks up its listener when the answer
  // arrives. Uploads share this one proxy: if a second one starts before the first has answered,
  // both answers go to the second listener.
  uploadCallback->callback.Set(callback);
  CallWrapper("UploadImage Error: {0}", "uploadImage",
              {url, _appId, _pid, _serverId, _actorId, _actorName, _limitMemorySize, _imageId,
               _isCropper, uploadCallback});
}

void ReviewProxy::onSuccess(const MaybeText& data) {
  Log::Warning("审核单张图片成功 success");
  QueueWatched("KelvoSdkImageStatusResultCallback getImageReviewStatus: {0}", "", callback.Get(),
               true, 0, data);
}

void ReviewProxy::onError(int32_t code, const MaybeText& msg) {
  Log::Warning("审核单张图片失败 failure");
  QueueWatched("KelvoSdkImageStatusResultCallback getImageReviewStatus Error: {0}", "",
               callback.Get(), false, code, msg.value_or(""));
}

// Follows the order of UploadImage with a separate proxy, so an upload and a review can wait at
// the same time, but two reviews can't keep separate listeners.
void Sdk::GetImageReviewStatus(Text _imageId, const Result& callback) {
  resultCallback->callback.Set(callback);
  CallWrapper("GetImageReviewStatus Error: {0}", "getImageReviewStatus",
              {_imageId, resultCallback});
}

bool Sdk::SaveImageToGallery(const scenix::Bytes& bytes, int32_t) {
  // Without bytes Java isn't called at all. The unnamed second parameter has no effect.
  if (bytes.empty()) return false;
  return Try(JavaErrorLine("saveImageToGallery"), [&] {
    return Wrapper()->Call("saveImageToGallery", CurrrentActivity(), bytes).ToBool();
  });
}

// The listener takes one text and no flag, and onError hands its text to the same one, so the call
// alone doesn't show whether it was a success.
void PrivacyProxy::onSuccess(const MaybeText& privacyCbType) {
  Log::Warning("KelvoCallback KelvoPrivacyCallback success");
  Try("KelvoCallback IKelvoPrivacyCallback: {0}", [&] { Queue(callback.Get(), privacyCbType); });
}

void PrivacyProxy::onError(const MaybeText& text) {
  Log::Warning("KelvoCallback KelvoPrivacyCallback error");
  Try("KelvoCallback KelvoPrivacyCallback Error: {0}", [&] { Queue(callback.Get(), text); });
}

void Sdk::OpenProlicy(const TextCallback& _prolicyCb) {
  // The proxy gets the address of the slot in answered_, not _prolicyCb itself, because the slot
  // is filled only after the Java call.
  kelvoprivacyCallback->callback.Set(QueueFor({answered_, &answered_->_OpenPrivacyCallback}));
  Try("ProlicyDateType error: {0}", [&] {
    Wrapper()->Call("OpenPrivacyPolicy", kelvoprivacyCallback);
    // Reached only if the call returned. After an exception the slot keeps the listener of the
    // previous OpenProlicy.
    answered_->_OpenPrivacyCallback = _prolicyCb;
  });
}

void ConsentProxy::onSuccess(const MaybeText& resultJson) {
  Log::Warning("CMP KelvoCallback KelvoCMPCallback success:{0}", resultJson.value_or(""));
  Try("CMP KelvoCallback KelvoCMPCallback: {0}", [&] { Queue(callback.Get(), resultJson); });
}

void ConsentProxy::onError(const MaybeText& text) {
  Log::Warning("KelvoCallback KelvoCMPCallback error");
  Try("KelvoCallback KelvoCMPCallback Error: {0}", [&] { Queue(callback.Get(), text); });
}

// Works as OpenProlicy does, with its own proxy and slot, so neither replaces the other's
// listener.
void Sdk::OpenCMP(const TextCallback& _CMPCb) {
  kelvoCMPCallback->callback.Set(QueueFor({answered_, &answered_->_OpenCMPCallback}));
  Log::Info("CMP CallStatic OpenCMP ");
  Try("OpenCMP error: {0}", [&] {
    Wrapper()->Call("OpenCMP", kelvoCMPCallback);
    answered_->_OpenCMPCallback = _CMPCb;
  });
}

// Constant: no answer to OpenProlicy or OpenCMP changes it.
bool Sdk::GetIsAgreePri() {
  return true;
}

namespace {

const auto kShare = scenix::Register<ShareProxy>()
                        .Method<&ShareProxy::onSuccess>()
                        .Method<&ShareProxy::onError>()
                        .Method<&ShareProxy::onCancel>();
const auto kUpload = scenix::Register<UploadProxy>()
                         .Method<&UploadProxy::onSuccess>()
                         .Method<&UploadProxy::onError>();
const auto kReview = scenix::Register<ReviewProxy>()
                         .Method<&ReviewProxy::onSuccess>()
                         .Method<&ReviewProxy::onError>();
const auto kPrivacy = scenix::Register<PrivacyProxy>()
                          .Method<&PrivacyProxy::onSuccess>()
                          .Method<&PrivacyProxy::onError>();
const auto kConsent = scenix::Register<ConsentProxy>()
                          .Method<&ConsentProxy::onSuccess>()
                          .Method<&ConsentProxy::onError>();

// Adds to the registration of Sdk, as tracking.cpp does with its own methods, so a new method here
// needs an entry in this list.
const auto kSharing = scenix::Extend<Sdk>()
                          .Method<&Sdk::ShareFacebook>()
                          .Method<&Sdk::UploadImage>()
                          .Method<&Sdk::GetImageReviewStatus>()
                          .Method<&Sdk::SaveImageToGallery>()
                          .Method<&Sdk::OpenProlicy>()
                          .Method<&Sdk::OpenCMP>()
                          .Method<&Sdk::GetIsAgreePri>();

}  // namespace

}  // namespace Kelvo
