#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "engine/object/value.h"
#include "engine/scene/scene_object.h"

namespace scenix {

// Reading of the one text format that scenes, templates and data assets are stored in: JSON with
// class names, field values by registered name (or a former name), and references. A damaged text
// ends in Error naming `source` and what is wrong, and leaves no object behind.

// Finds the asset that a stored text refers to by name; absent when there is none.
using AssetResolver = std::function<Ref<Object>(std::string_view name)>;

// A template: an object tree in no scene, for Instantiate. None of its callbacks run.
Ref<SceneObject> ReadTemplate(std::string_view text, const std::string& source,
                              const AssetResolver& assets);

// A data asset: {"class": "Druv.Base.ResKey", "fields": {...}}.
Ref<Object> ReadDataAsset(std::string_view text, const std::string& source,
                          const AssetResolver& assets);

}  // namespace scenix
