// The SDK's customer service, and the channel's own.

#include "engine/object/register.h"
#include "platform/sdk/proxies.h"

namespace Kelvo {

using scenix::Log;
using Sdk = KelvoSDK_Android;
using InitProxy = Sdk::KelvoSdkAIHelpInitCallBack;
using UnreadProxy = Sdk::KelvoSdkAIHelpUnReadMsgCallBack;

void InitProxy::onInitialized() {
  Log::Warning("KelvoCallback KelvoSdkAIHelpInitCallBack success");
  Watch("KelvoCallback KelvoSdkAIHelpInitCallBack: {0}",
        "KelvoSdkAIHelpInitCallBack_success_catch_e",
        [&] { KelvoHelper::RunOnGameThread(callback.Get()); });
}

void UnreadProxy::onMessageCountArrived(int32_t msgCount) {
  Log::Warning("KelvoCallback KelvoSdkAIHelpUnReadMsgCallBack success");
  Watch("KelvoCallback aihelpUnReadMsgCallback: {0}",
        "KelvoSdkAIHelpUnReadMsgCallBack_success_catch_e",
        [&] { Queue(callback.Get(), msgCount); });
}

bool Sdk::AIHelpInit(Text _appKey, Text _domain, Text _appId, const Notice& callback,
                     const CodeCallback& msgCallback) {
  if (!isEnableAIHelp) return false;
  if (!aihelpInitCallback) aihelpInitCallback = JavaProxy<InitProxy>::Make();
  if (!aihelpUnReadMsgCallback) aihelpUnReadMsgCallback = JavaProxy<UnreadProxy>::Make();
  aihelpInitCallback->callback.Set(callback);
  aihelpUnReadMsgCallback->callback.Set(msgCallback);
  return Druv::Android::Try("AIHelp Init: {0}", [&] {
    Wrapper()->Call("aiHelpInit", CachedActivity(), _appKey, _domain, _appId, aihelpInitCallback,
                    aihelpUnReadMsgCallback);
    return true;
  });
}

void Sdk::CallAIHelp(std::string_view failure, std::string_view method,
                     const scenix::ValueList& args) {
  if (isEnableAIHelp) CallWrapper(failure, method, args);
}

void Sdk::AIHelpUnReadMsgListen(Text userId) {
  CallAIHelp(Druv::Android::JavaErrorLine("AIHelpUnReadMsgListen"), "aiHelpInitializedCallback",
             {userId});
}

void Sdk::AIHelpShowConversation(int32_t type, Text storyNodeUserSay, Text welcomeHelp,
                                 bool alwaysShowHumanSupportButtonInBotPage) {
  CallAIHelp("AIHelp ShowConversation: {0}", "aiHelpShowConversation",
             {type, storyNodeUserSay, welcomeHelp, alwaysShowHumanSupportButtonInBotPage});
}

void Sdk::AIHelpConversation(int32_t type) {
  CallAIHelp("AIHelp aiHelpShowConversation: {0}", "aiHelpShowConversation", {type});
}

void Sdk::AIHelpUpdateUserInfo(Text userId) {
  CallAIHelp("AIHelp aiHelpUpdateUserInfo: {0}", "aiHelpUpdateUserInfo", {userId});
}

void Sdk::AIHelpUserInfo(Text gameUserId, int32_t roleId, Text roleName, int32_t vipLevel,
                         int32_t serverId, Text ip, Text device, Text totalRecharge, Text tag) {
  CallAIHelp("AIHelp aiHelpUserInfo: {0}", "aiHelpUserInfo",
             {gameUserId, roleId, roleName, vipLevel, serverId, ip, device, totalRecharge, tag});
}

void Sdk::AIHelpCreateRole(Text gameUserId, int32_t roleId, Text roleName, int32_t serverId,
                           Text ip, Text device, Text createRoleTime, Text tag) {
  CallAIHelp("AIHelp aiHelpCreateRole: {0}", "aiHelpCreateRole",
             {gameUserId, roleId, roleName, serverId, ip, device, createRoleTime, tag});
}

void Sdk::AIHelpLogin(Text gameUserId, int32_t roleId, Text roleName, int32_t vipLevel,
                      int32_t serverId, Text ip, Text device, Text tag) {
  CallAIHelp("AIHelp aiHelpLogin: {0}", "aiHelpLogin",
             {gameUserId, roleId, roleName, vipLevel, serverId, ip, device, tag});
}

void Sdk::AIHelpHelpEnableDebug(bool isDebug) {
  CallAIHelp("AIHelp aiHelpEnableDebug: {0}", "aiHelpEnableDebug", {isDebug});
}

void Sdk::AIHelpUpdateLanguage(Text lan) {
  CallAIHelp("AIHelp aiHelpUpdateLanguage: {0}", "aiHelpUpdateLanguage", {lan});
}

void Sdk::AIHelpSetUploadLogPath(Text logPath) {
  CallAIHelp("AIHelp AIHelpSetUploadLogPath: {0}", "aiHelpSetUploadLogPath", {logPath});
}

void Sdk::ChannelCustomer() {
  CallWrapper("ChannelShowCustomerService error: {0}", "showCustomerService");
}

namespace {

const auto kInit = scenix::Register<InitProxy>().Method<&InitProxy::onInitialized>();
const auto kUnread = scenix::Register<UnreadProxy>().Method<&UnreadProxy::onMessageCountArrived>();

const auto kService = scenix::Extend<Sdk>()
                          .Method<&Sdk::AIHelpInit>()
                          .Method<&Sdk::AIHelpUnReadMsgListen>()
                          .Method<&Sdk::AIHelpShowConversation>()
                          .Method<&Sdk::AIHelpConversation>()
                          .Method<&Sdk::AIHelpUpdateUserInfo>()
                          .Method<&Sdk::AIHelpUserInfo>()
                          .Method<&Sdk::AIHelpCreateRole>()
                          .Method<&Sdk::AIHelpLogin>()
                          .Method<&Sdk::AIHelpHelpEnableDebug>()
                          .Method<&Sdk::AIHelpUpdateLanguage>()
                          .Method<&Sdk::AIHelpSetUploadLogPath>()
                          .Method<&Sdk::ChannelCustomer>();

}  // namespace

}  // namespace Kelvo
