#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/draw/sprite.h"
#include "engine/object/value.h"
#include "engine/web/web_request.h"
#include "net/texts.h"

// What the scripts' HTTP clients have in common.
namespace Druv::Script {

using MaybeBytes = std::optional<scenix::Bytes>;

// An empty callback is allowed everywhere.
using OutcomeCallback =
    scenix::Delegate<void(const std::string& url, bool isNetworkError, bool isHttpError,
                          const MaybeText& error, int32_t code, const MaybeText& text)>;
using TextCallback = scenix::Delegate<void(const MaybeText& text)>;
using RawCallback = scenix::Delegate<void(const MaybeBytes& bytes, bool isError)>;
using RecordCallback =
    scenix::Delegate<void(const MaybeText& text, const MaybeText& error, const MaybeBytes& bytes)>;
using FlagCallback = scenix::Delegate<void(bool success)>;
using SpriteCallback = scenix::Delegate<void(const scenix::Value& spriteOrError)>;
using TextureCallback = scenix::Delegate<void(scenix::Ref<scenix::Texture> texture)>;

template <class Callback, class... A>
void CallIfGiven(const Callback& callback, const A&... arguments) {
  if (callback) callback(arguments...);
}

// Key, value, key, value ...
using FormBody = std::vector<MaybeText>;
bool HasPairs(const FormBody& body);
// Throws Error for a key that is absent or comes twice.
scenix::WebHeaders ToFormFields(const FormBody& body);

scenix::WebRequestOptions MakePost(std::string url, const std::string& body,
                                   const char* contentType);
constexpr char kJsonType[] = "application/json;charset=utf-8";

// Waits for an operation, and for one frame at least: scripts rely on not being answered inside
// their call.
scenix::Routine Later(scenix::SharedRef<const scenix::AsyncOperation> operation);

// Waits for `operation` and calls back; `complain` gets the callback's failure.
scenix::Routine CallWhenDone(scenix::SharedRef<scenix::AsyncOperation> operation,
                             scenix::Delegate<void()> callback,
                             void (*complain)(const std::string& reason));

// Downloaded pictures by their URL.
using SpriteMap = scenix::OrderedMap<std::string, scenix::Ref<scenix::Sprite>>;
using TextureMap = scenix::OrderedMap<std::string, scenix::Ref<scenix::Texture>>;

// Absent when there is none, or when somebody else has destroyed it.
template <class T>
scenix::Ref<T> FindPicture(const scenix::OrderedMap<std::string, scenix::Ref<T>>& pictures,
                           const std::string& url) {
  const scenix::Ref<T>* found = pictures.Find(url);
  return found != nullptr && *found ? *found : nullptr;
}

constexpr char kNoPicture[] = "what arrived is no picture";
scenix::Ref<scenix::Texture> DecodeTexture(const scenix::Bytes& file);  // absent when it is none
scenix::Ref<scenix::Sprite> MakeWholeSprite(scenix::Ref<scenix::Texture> texture);
// These take sprites out of the map and destroy them with their textures.
void ReleaseSprite(SpriteMap& sprites, const std::string& url);
void ReleaseSprites(SpriteMap& sprites);

}  // namespace Druv::Script
