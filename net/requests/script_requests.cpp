#include "net/requests/script_requests.h"

#include <algorithm>

#include "engine/object/class.h"

namespace Druv::Script {

using scenix::Ref;

namespace {

void DestroyWithTexture(Ref<scenix::Sprite> sprite) {
  if (!sprite) return;
  const Ref<scenix::Texture> texture = sprite->texture;
  scenix::DestroyImmediate(sprite);
  scenix::DestroyImmediate(texture);
}

}  // namespace

bool HasPairs(const FormBody& body) {
  return !body.empty() && body.size() % 2 == 0;
}

scenix::WebHeaders ToFormFields(const FormBody& body) {
  scenix::WebHeaders fields;
  for (size_t i = 0; i + 1 < body.size(); i += 2) {
    const MaybeText& key = body[i];
    if (!key) throw scenix::Error("can't send a form with a field that has no key");
    if (std::ranges::any_of(fields, [&](const auto& field) { return field.first == *key; })) {
      throw scenix::Error("can't send a form that has the key \"" + *key + "\" twice");
    }
    fields.emplace_back(*key, body[i + 1].value_or(""));
  }
  return fields;
}

scenix::WebRequestOptions MakePost(std::string url, const std::string& body,
                                   const char* contentType) {
  return {.method = "POST",
          .url = std::move(url),
          .headers = {{"Content-Type", contentType}},
          .body = {body.begin(), body.end()}};
}

scenix::Routine Later(scenix::SharedRef<const scenix::AsyncOperation> operation) {
  do {
    co_await scenix::NextFrame();
  } while (operation && !operation->IsDone());
}

scenix::Routine CallWhenDone(scenix::SharedRef<scenix::AsyncOperation> operation,
                             scenix::Delegate<void()> callback,
                             void (*complain)(const std::string& reason)) {
  co_await Later(operation);
  try {
    CallIfGiven(callback);
  } catch (const std::exception& error) {
    complain(error.what());
  }
}

Ref<scenix::Texture> DecodeTexture(const scenix::Bytes& file) {
  const Ref<scenix::Texture> texture = scenix::Create<scenix::Texture>();
  if (texture->LoadImage(file)) return texture;
  scenix::DestroyImmediate(texture);
  return nullptr;
}

Ref<scenix::Sprite> MakeWholeSprite(Ref<scenix::Texture> texture) {
  return scenix::Sprite::Create(texture, {0, 0, static_cast<float>(texture->GetWidth()),
                                          static_cast<float>(texture->GetHeight())});
}

void ReleaseSprite(SpriteMap& sprites, const std::string& url) {
  const Ref<scenix::Sprite> sprite = FindPicture(sprites, url);
  sprites.Erase(url);
  DestroyWithTexture(sprite);
}

void ReleaseSprites(SpriteMap& sprites) {
  for (const auto& [url, sprite] : std::exchange(sprites, {})) DestroyWithTexture(sprite);
}

}  // namespace Druv::Script
