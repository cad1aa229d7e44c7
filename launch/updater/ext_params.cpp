// The SDK's extension parameters: the operators' switches, and their changes to the update file.
#include <algorithm>

#include "assets/bundles/track_events.h"
#include "engine/base/guard.h"
#include "engine/base/text.h"
#include "launch/fetch/documents.h"
#include "launch/updater/assets_updator.h"
#include "platform/sdk/kelvo_sdk.h"

namespace global {

using scenix::ToText;
using scenix::Value;
using U = AssetsUpdator;

namespace {

constexpr int32_t kMostTries = 30;
constexpr float kSecondsBetweenAsks = 0.1f;

}  // namespace

struct U::ExtParamsWait {
  enum Operation : int32_t { kNone, kListed, kSet };

  bool hasArrived = false;
  Operation operation = kNone;
  int32_t tries = 0;
};

scenix::Routine U::WaitForExtParams() {
  Track("getExtParam_start");
  const auto wait = std::make_shared<ExtParamsWait>();
  const Kelvo::TextCallback take = [self = scenix::Ref(this), wait](Kelvo::MaybeText answer) {
    if (self) self->TakeExtParams(answer.value_or(""), *wait);
  };
  while (!wait->hasArrived && wait->tries < kMostTries) {
    const auto sdk = Kelvo::KelvoSDK::Find();
    if (sdk) sdk->GetExtParams(take);
    if (wait->hasArrived) break;
    ++wait->tries;
    if (!ExtParams || !sdk) co_await scenix::Seconds(kSecondsBetweenAsks);
  }
  Track("getExtParam_end", {{"tryGetExtTime", wait->tries},
                            {"isGetExtParams", wait->hasArrived},
                            {"isGetOperation", int32_t{wait->operation}}});
}

void U::TakeExtParams(const std::string& answer, ExtParamsWait& wait) try {
  if (answer.empty()) {
    ++wait.tries;
    return;
  }
  if (answer == "not support") {
    ExtParams = std::make_shared<scenix::ValueMap>();
    wait.hasArrived = true;
    return;
  }
  scenix::RaiseGuarded(OnUpdateDriverNodeUrl, answer);
  const Map parameters = Launch::ParseMap(answer);
  if (!parameters) return;
  wait.hasArrived = true;
  if (!ExtParams) ExtParams = std::make_shared<scenix::ValueMap>();
  for (const auto& [name, value] : *parameters) ExtParams->Set(name, ToText(value));
  ExtParams->Set("jsonStr", answer);
  const scenix::ValueList* entries = Value(parameters)["extConfig"].AsList();
  if (entries == nullptr || entries->empty()) return;
  wait.operation = ExtParamsWait::kListed;
  for (const Value& entry : *entries) TakeExtConfig(entry, wait);
} catch (const std::exception& error) {
  LogError(scenix::Format(" 扩展参数异常 AssetsUpdator ExtParams Exception： {0} ", error.what()));
  Track("getExtParam_Exception", {{"tryGetExtTime", wait.tries}, {"exception", error.what()}});
}

void U::TakeExtConfig(const Value& entry, ExtParamsWait& wait) {
  const std::string key = ToText(entry["Key"]);
  ExtParams->Set(key, entry["Value"]);
  if (key == "operationConfig") {
    Log("AssetsUpdator ExtParams operationConfig");
    operationConfig = std::make_shared<scenix::ValueMap>();
    *operationConfig = Druv::Base::Analytics::ToObj<scenix::ValueMap>(ToText(entry["Value"]));
    Log("AssetsUpdator ExtParams operationConfig end");
    if (!operationConfig->Empty()) wait.operation = ExtParamsWait::kSet;
  } else if (key == "update") {
    const Map changes = Launch::ParseMap(ToText(entry["Value"]));
    if (!changes) return;
    const Value package(assetsUpdateInfo);
    std::vector<std::string> fixed;
    if (package["use_specific_updatejson"] == Value(true)) {
      fixed = scenix::Split(ToText(package["specific_updatejson"]), ',');
    }
    for (const auto& [name, value] : *changes) {
      if (std::ranges::count(fixed, name) == 0) assetsUpdateInfo->Set(name, value);
    }
  }
}

}  // namespace global
