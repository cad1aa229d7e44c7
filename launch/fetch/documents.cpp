#include "launch/fetch/documents.h"

#include "engine/base/file.h"
#include "engine/base/numbers.h"
#include "engine/base/text.h"
#include "engine/object/json.h"

namespace Launch {

using scenix::Value;

std::string ReadText(const std::string& path) {
  return scenix::DecodeText(scenix::ReadFile(path));
}

std::shared_ptr<scenix::ValueMap> ParseMap(std::string_view text) {
  const Value document = scenix::TryParseJson(text).value_or(Value());
  const auto* map = document.As<std::shared_ptr<scenix::ValueMap>>();
  return map == nullptr ? nullptr : *map;
}

int64_t NumberOf(const Value& value, int64_t fallback) {
  const std::string* text = value.AsText();
  return text == nullptr ? value.ToInt(fallback) : scenix::ParseInt64(*text).value_or(fallback);
}

std::vector<std::string> TextsOf(const Value& list) {
  std::vector<std::string> texts;
  if (list.AsList() == nullptr) return texts;
  for (const Value& item : *list.AsList()) texts.push_back(scenix::ToText(item));
  return texts;
}

}  // namespace Launch
