// Purchases, and what the store knows of products. An order's fields are passed on unread.

#include "engine/object/register.h"
#include "platform/sdk/proxies.h"

namespace Kelvo {

using Druv::Android::JavaErrorLine;
using Druv::Android::Try;
using scenix::Log;
using Sdk = KelvoSDK_Android;
using PayProxy = Sdk::KelvoSdkPayCallback;
using DetailProxy = Sdk::QueryDetailCallback;
using ProductsProxy = Sdk::KelvoSdkProductsInfoCallback;

namespace {
// CommonPay and BrixPay share this event, so it tells that a purchase call failed but not which of
// the two.
constexpr char kPayFailedEvent[] = "pay_str_call_catch_e";
}

// Queue copies the callback and the arguments and hands them to the game thread. Watch therefore
// covers the queuing, not what the script's callback does when it runs later. A missing text stays
// missing.
void PayProxy::onResponse(int32_t code, const MaybeText& text) {
  Log::Warning("KelvoCallback onPay success");
  Watch("KelvoCallback onPay: {0}", "pay_success_catch_e",
        [&] { Queue(callback, true, code, text); });
}

// Puts an empty text in place of a missing one: onErrorResponse(5, null) ends as callback(false,
// 5, "").
void PayProxy::onErrorResponse(int32_t code, const MaybeText& text) {
  Log::Warning("KelvoCallback onPay error");
  Watch("KelvoCallback onPay Error: {0}", "pay_failure_catch_e",
        [&] { Queue(callback, false, code, text.value_or("")); });
}

// A proxy for each purchase, so that the answer to one never counts for a later one.
void Sdk::CommonPay(int32_t serverID, Text userIdStr, Text payNum, Text orderItem, Text orderNO,
                    Text orderSign, bool, int32_t, const Result& callback, Text roleId,
                    Text currencyType, Text extParams) {
  paycallback = JavaProxy<PayProxy>::Make(callback);
  // The two unnamed parameters, which the PayOrder forms fill with noLoginPay and level, go no
  // further. The list has an order of its own, with the proxy last, and must match what Java's
  // method takes.
  CallWrapperReported(kPayFailedEvent, "pay",
                      {serverID, userIdStr, payNum, orderItem, orderNO, orderSign, roleId,
                       currencyType, extParams, paycallback});
}

void Sdk::BrixPay(int32_t serverID, Text userIdStr, Text payNum, Text orderItem, Text orderNO,
                  Text orderSign, bool, int32_t, const Result& callback, Text roleId,
                  Text currencyType, Text notifyUrl) {
  paycallback = JavaProxy<PayProxy>::Make(callback);
  // Here the proxy stands before the last text, so this list can't be exchanged with the one for
  // "pay".
  CallWrapperReported(kPayFailedEvent, "brixPay",
                      {serverID, userIdStr, payNum, orderItem, orderNO, orderSign, roleId,
                       currencyType, paycallback, notifyUrl});
}

void Sdk::PayOrderNew(int32_t serverID, Text userIdStr, Text payNum, Text orderItem, Text orderNO,
                      Text orderSign, bool noLoginPay, int32_t level, const Result& callback,
                      Text roleId, Text currencyType) {
  CommonPay(serverID, userIdStr, payNum, orderItem, orderNO, orderSign, noLoginPay, level, callback,
            roleId, currencyType, "");
}

void Sdk::PayOrder(int32_t serverID, Text userIdStr, Text payNum, Text orderItem, Text orderNO,
                   Text orderSign, bool noLoginPay, int32_t level, const Result& callback,
                   Text roleId) {
  // This form takes no currency, so the order is in USD. The empty extParams is still passed,
  // which keeps Java's list at ten entries.
  CommonPay(serverID, userIdStr, payNum, orderItem, orderNO, orderSign, noLoginPay, level, callback,
            roleId, "USD", "");
}

void Sdk::PayOrderWithExtParam(int32_t serverID, Text userIdStr, Text payNum, Text orderItem,
                               Text orderNO, Text orderSign, bool noLoginPay, int32_t level,
                               const Result& callback, Text roleId, Text currencyType,
                               Text extParams) {
  CommonPay(serverID, userIdStr, payNum, orderItem, orderNO, orderSign, noLoginPay, level, callback,
            roleId, currencyType, extParams);
}

void Sdk::ReportPayment(int32_t serverID, Text userIdStr, int32_t payNum, Text orderItem,
                        Text orderNO, Text orderSign) {
  CallWrapper(JavaErrorLine("ReportPayment"), "reportPayment",
              {serverID, userIdStr, payNum, orderItem, orderNO, orderSign});
}

// Java gives no code with a success and no text with a failure. The gaps are filled, so the script
// sees (true, 0, result) or (false, code, "").
void DetailProxy::success(const MaybeText& result) {
  Queue(callback.Get(), true, 0, result);
}

void DetailProxy::failed(int32_t code) {
  Queue(callback.Get(), false, code, MaybeText(""));
}

void Sdk::QueryGoogleProductInfoById(Text id, const Result& callback) {
  // Set before the call, because Java may answer on its own thread before the call returns. The
  // proxy is shared by the queries, so an answer goes to the callback that was set last.
  detailCallback->callback.Set(callback);
  CallWrapper(JavaErrorLine("QueryGoogleProductInfoById"), "queryGoogleProductInfoById",
              {id, detailCallback});
}

void ProductsProxy::onSuccess(const MaybeText& text) {
  Log::Warning("KelvoCallback getKelvoSdkProductsInfo success");
  // The 1 is fixed here, where DetailProxy gives 0, so judge success by the flag and not by the
  // code.
  Watch("KelvoCallback getKelvoSdkProductsInfo: {0}", "get_products_info_success_catch_e",
        [&] { Queue(callback.Get(), true, 1, text); });
}

void ProductsProxy::onError(int32_t code, const MaybeText& text) {
  Log::Warning("KelvoCallback getKelvoSdkProductsInfo error");
  Watch("KelvoCallback getKelvoSdkProductsInfo Error: {0}", "get_products_info_failure_catch_e",
        [&] { Queue(callback.Get(), false, code, text.value_or("")); });
}

// An answer passes through the game thread's queue twice. The proxy queues the lambda below, which
// logs and calls tell, and tell queues the step that reads the stored callback. That callback gets
// the text alone, after a failure too.
void Sdk::SetProductIds(Text productIdsListParm, const TextCallback& callback) {
  Log::Info("Kelvo SetProductIds: {0}", productIdsListParm);
  // Refers to the callback's slot, not to its present value, and holds answered_ along with it so
  // that the slot stays alive while an answer is under way.
  const TextCallback tell = QueueFor({answered_, &answered_->_GetProductsInfoCallback});
  getProductsInfoCallback->callback.Set([tell](bool success, int32_t code, const MaybeText& text) {
    Log::Info("Kelvo GetCachedProductsWithProductIds: {0} - {1}", success, code);
    if (!success) Log::Info("Kelvo has no products: {0}", text.value_or(""));
    tell(text);
  });
  Try("SetProductIds error: {0}", [&] {
    Wrapper()->Call("SetProductIds", productIdsListParm, getProductsInfoCallback);
    // Comes after the call, so if Call throws, the earlier callback stays in place. An answer that
    // arrives meanwhile still finds the new one, because of the second pass through the queue.
    answered_->_GetProductsInfoCallback = callback;
  });
}

std::optional<std::vector<std::string>> Sdk::GetProductIds() {
  return scenix::FromValue<std::optional<std::vector<std::string>>>(
      CallWrapper("GetProductIds error: {0}", "getProductIds"));
}

void Sdk::RequestGooglePoints(Text actorId, int32_t serverId) {
  CallWrapper("RequestGooglePoints error: {0}", "requestGooglePoints", {actorId, serverId});
}

void Sdk::RegisterOnGooglePointData(const Notice& action) {
  // There is one slot: a later registration replaces the earlier, and an empty action clears it,
  // as OnGooglePointData tests before it calls.
  onGooglePointData = action;
}

void Sdk::OnGooglePointData() {
  if (onGooglePointData) onGooglePointData();
}

namespace {

const auto kPay = scenix::Register<PayProxy>()
                      .Method<&PayProxy::onResponse>()
                      .Method<&PayProxy::onErrorResponse>();
const auto kDetail =
    scenix::Register<DetailProxy>().Method<&DetailProxy::success>().Method<&DetailProxy::failed>();
const auto kProducts = scenix::Register<ProductsProxy>()
                           .Method<&ProductsProxy::onSuccess>()
                           .Method<&ProductsProxy::onError>();

// Adds to the same class that other_editions.cpp extends. A second signature for a name listed
// here would make its plain address ambiguous and call for Overload.
const auto kPayment = scenix::Extend<Sdk>()
                          .Method<&Sdk::CommonPay>()
                          .Method<&Sdk::BrixPay>()
                          .Method<&Sdk::PayOrderNew>()
                          .Method<&Sdk::PayOrder>()
                          .Method<&Sdk::PayOrderWithExtParam>()
                          .Method<&Sdk::ReportPayment>()
                          .Method<&Sdk::QueryGoogleProductInfoById>()
                          .Method<&Sdk::SetProductIds>()
                          .Method<&Sdk::GetProductIds>()
                          .Method<&Sdk::RequestGooglePoints>()
                          .Method<&Sdk::RegisterOnGooglePointData>()
                          .Method<&Sdk::OnGooglePointData>();

}  // namespace

}  // namespace Kelvo
