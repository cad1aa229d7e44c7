// What the SDK offers in other editions of the game only. Scripts are the same for all editions,
// so the operations exist. None of them answers.

#include "engine/object/register.h"
#include "platform/sdk/kelvo_sdk_android.h"

namespace Kelvo {

using scenix::Log;
using scenix::Overload;
using Sdk = KelvoSDK_Android;

namespace {

// Used both as an argument and, in the Track methods, as the whole message in place of a format.
// Keep braces out of it, since there they could be read as placeholders.
constexpr std::string_view kNotOffered = "overseas 不支持";

// Gives refused operations one form in the log, such as "overseas 不支持 Pay". Each caller spells out
// its own name, so renaming a method means changing its text too.
void WarnNotOffered(std::string_view operation) {
  Log::Warning("{0} {1}", kNotOffered, operation);
}

}  // namespace

// The callback is dropped without a call, so a script that waits here for a login result gets
// neither success nor failure. The operations down to BindConfirm that take a callback do the
// same, and so none of them may be a step that a script's flow depends on.
void Sdk::OneKeyLogin(Text, Text, const LoginAction&) {
  WarnNotOffered("OneKeyLogin");
}

void Sdk::CheckRetrieveAccount(Text, const CodeCallback&) {
  WarnNotOffered("CheckRetrieveAccount");
}

void Sdk::CheckRetrieveCaptcha(Text, Text, const TextResult&) {
  WarnNotOffered("CheckRetrieveCaptcha");
}

void Sdk::RetrievePwd(Text, Text, Text, const TextResult&) {
  WarnNotOffered("RetrievePwd");
}

void Sdk::RequestRegisterCaptcha(Text, const TextResult&) {
  WarnNotOffered("RequestRegisterCaptcha");
}

void Sdk::CheckRegisterCaptcha(Text, Text, int32_t, const TextResult&) {
  WarnNotOffered("CheckRegisterCaptcha");
}

void Sdk::RegisterByPhone(Text, Text, Text, int32_t, const TextResult&) {
  WarnNotOffered("RegisterByPhone");
}

void Sdk::CheckUsernameExists(Text, const TextResult&) {
  WarnNotOffered("CheckUsernameExists");
}

void Sdk::RegisterByUsername(Text, Text, int32_t, const TextResult&) {
  WarnNotOffered("RegisterByUsername");
}

// Shares its name with the overload that takes a bool, so the registration at the end has to pick
// each by its signature. Of the two, this one puts its name in the log.
void Sdk::IdAuth(Text, Text, const TextResult&) {
  WarnNotOffered("IdAuth");
}

void Sdk::SessionLogin(const LoginAction&) {
  WarnNotOffered("SessionLogin");
}

void Sdk::BindPhone(Text, const TextResult&) {
  WarnNotOffered("BindPhone");
}

void Sdk::BindPhoneConfirm(Text, Text, const TextResult&) {
  WarnNotOffered("BindPhoneConfirm");
}

void Sdk::LoginWithBind(Text, Text, int32_t, const LoginAction&) {
  WarnNotOffered("LoginWithBind");
}

// Returns before anything reaches Java, so no order is sent. The purchases that do call the
// wrapper are in payment.cpp under other names.
void Sdk::Pay(int32_t, Text, int32_t, Text, Text, Text, bool, const Result&) {
  WarnNotOffered("Pay");
}

void Sdk::PrepareBind(Text, const PrepareBindResult&) {
  WarnNotOffered("PrepareBind");
}

void Sdk::BindCheck(Text, Text, const TextResult&) {
  WarnNotOffered("BindCheck");
}

void Sdk::BindConfirm(Text, Text, Text, const TextResult&) {
  WarnNotOffered("BindConfirm");
}

// The caller needs a value at once, and false keeps a script from going on as if there were a
// session. It writes its own line because WarnNotOffered logs warnings, while this goes out as an
// error.
bool Sdk::SessionValid() {
  Log::Error("{0} SessionValid", kNotOffered);
  return false;
}

// Reads no state and gives 0 on every call. The message names no operation, so in the log it looks
// the same as the one from the bool overload of IdAuth.
int32_t Sdk::GetIdAuth() {
  Log::Warning("nothing to do");
  return 0;
}

void Sdk::IdAuth(bool, const FlagCallback&) {
  Log::Warning("nothing to do");
}

// The Track methods log the bare text, so their lines can't be told apart, and the arguments are
// not logged either.
void Sdk::TrackUserLoginSession(Text) {
  Log::Warning(kNotOffered);
}

void Sdk::TrackUserLoginSessionError(Text, Text) {
  Log::Warning(kNotOffered);
}

void Sdk::TrackUpdateBegin() {
  Log::Warning(kNotOffered);
}

void Sdk::TrackUpdateEnd() {
  Log::Warning(kNotOffered);
}

void Sdk::TrackUpdateError(Text) {
  Log::Warning(kNotOffered);
}

void Sdk::TrackSelectServer(int32_t, Text) {
  Log::Warning(kNotOffered);
}

// These say nothing either.
void Sdk::isOpenEmailTest() {}
void Sdk::QuerySkuDetailsAsync(Text) {}
void Sdk::logAchieveLevelEvent(Text) {}
void Sdk::logAdClickEvent(Text) {}
void Sdk::logAdImpressionEvent(Text) {}
// Calls with four texts and with three are separate signatures, each registered on its own below.
// A change to either parameter list has to be made in the matching Overload too.
void Sdk::logAddToCartEvent(Text, Text, Text, Text, double) {}
void Sdk::logAddToCartEvent(Text, Text, Text, double) {}
void Sdk::logAddToWishlistEvent(Text, Text, Text, double) {}
void Sdk::logAddToWishlistEvent(Text, Text, Text, Text, double) {}
void Sdk::logCompleteRegistrationEvent(Text) {}
void Sdk::logCompleteTutorialEvent(Text, Text, bool) {}
void Sdk::logContactEvent() {}
void Sdk::logCustomizeProductEvent() {}
void Sdk::logDonateEvent() {}
void Sdk::logFindLocationEvent() {}
void Sdk::logInitiateCheckoutEvent(Text, Text, Text, int32_t, bool, Text, double) {}
void Sdk::logRateEvent(Text, Text, Text, int32_t, double) {}
void Sdk::logScheduleEvent() {}
void Sdk::logSearchEvent(Text, Text, Text, Text, bool) {}
void Sdk::logSpendCreditsEvent(Text, Text, Text, double) {}
void Sdk::logStartTrialEvent(Text, Text, double) {}
void Sdk::logSubmitApplicationEvent() {}
void Sdk::logSubscribeEvent(Text, Text, double) {}
void Sdk::logUnlockAchievementEvent(Text) {}
void Sdk::logViewContentEvent(Text, Text, Text, Text, double) {}
void Sdk::logPurchase(double, Text, Text) {}
void Sdk::logPurchaseWithRMB(double, Text) {}
void Sdk::logCustomEvent(Text, Text) {}

namespace {
// The constant is not read here: its initialiser does the registering while the namespace's
// statics are set up. A method defined above but left out of this chain would still compile.
// Overload is needed where a name has two signatures, as &Sdk::IdAuth alone does not say which is
// meant; the form with bool and FlagCallback picks the one that logs "nothing to do".
const auto kOtherEditions =
    scenix::Extend<Sdk>()
        .Method<&Sdk::OneKeyLogin>()
        .Method<&Sdk::CheckRetrieveAccount>()
        .Method<&Sdk::CheckRetrieveCaptcha>()
        .Method<&Sdk::RetrievePwd>()
        .Method<&Sdk::RequestRegisterCaptcha>()
        .Method<&Sdk::CheckRegisterCaptcha>()
        .Method<&Sdk::RegisterByPhone>()
        .Method<&Sdk::CheckUsernameExists>()
        .Method<&Sdk::RegisterByUsername>()
        .Method<Overload<void(Text, Text, const TextResult&)>(&Sdk::IdAuth)>()
        .Method<&Sdk::SessionValid>()
        .Method<&Sdk::SessionLogin>()
        .Method<&Sdk::BindPhone>()
        .Method<&Sdk::BindPhoneConfirm>()
        .Method<&Sdk::LoginWithBind>()
        .Method<&Sdk::GetIdAuth>()
        .Method<Overload<void(bool, const FlagCallback&)>(&Sdk::IdAuth)>()
        .Method<&Sdk::Pay>()
        .Method<&Sdk::TrackUserLoginSession>()
        .Method<&Sdk::TrackUserLoginSessionError>()
        .Method<&Sdk::TrackUpdateBegin>()
        .Method<&Sdk::TrackUpdateEnd>()
        .Method<&Sdk::TrackUpdateError>()
        .Method<&Sdk::TrackSelectServer>()
        .Method<&Sdk::logAchieveLevelEvent>()
        .Method<&Sdk::logAdClickEvent>()
        .Method<&Sdk::logAdImpressionEvent>()
        .Method<Overload<void(Text, Text, Text, Text, double)>(&Sdk::logAddToCartEvent)>()
        .Method<Overload<void(Text, Text, Text, double)>(&Sdk::logAddToCartEvent)>()
        .Method<Overload<void(Text, Text, Text, double)>(&Sdk::logAddToWishlistEvent)>()
        .Method<Overload<void(Text, Text, Text, Text, double)>(&Sdk::logAddToWishlistEvent)>()
        .Method<&Sdk::logCompleteRegistrationEvent>()
        .Method<&Sdk::logCompleteTutorialEvent>()
        .Method<&Sdk::logContactEvent>()
        .Method<&Sdk::logCustomizeProductEvent>()
        .Method<&Sdk::logDonateEvent>()
        .Method<&Sdk::logFindLocationEvent>()
        .Method<&Sdk::logInitiateCheckoutEvent>()
        .Method<&Sdk::logRateEvent>()
        .Method<&Sdk::logScheduleEvent>()
        .Method<&Sdk::logSearchEvent>()
        .Method<&Sdk::logSpendCreditsEvent>()
        .Method<&Sdk::logStartTrialEvent>()
        .Method<&Sdk::logSubmitApplicationEvent>()
        .Method<&Sdk::logSubscribeEvent>()
        .Method<&Sdk::logUnlockAchievementEvent>()
        .Method<&Sdk::logViewContentEvent>()
        .Method<&Sdk::logPurchase>()
        .Method<&Sdk::logPurchaseWithRMB>()
        .Method<&Sdk::logCustomEvent>()
        .Method<&Sdk::PrepareBind>()
        .Method<&Sdk::BindCheck>()
        .Method<&Sdk::BindConfirm>()
        .Method<&Sdk::isOpenEmailTest>()
        .Method<&Sdk::QuerySkuDetailsAsync>();
}  // namespace

}  // namespace Kelvo
