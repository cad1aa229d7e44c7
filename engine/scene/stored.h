#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/object/value.h"
#include "engine/scene/scene_object.h"

namespace scenix {

// The one text format that scenes, templates and data assets are stored in: JSON with class names,
// field values and references.
//
//   {"name": "Bar", "id": "bar", "active": false, "layer": 5, "tag": "Grid",   a scene object; what
//    "position": [0, 1, 0], "rotation": [0, 90, 0], "scale": [1, 1, 1],        is left out has its
//    "components": [{"class": "Druv.UI.Bar", "id": "ui", "enabled": false,     default; rotation in
//                    "fields": {"speed": 2, "title": "#label",                 degrees
//                               "icon": "art/ui/icon"}}],
//    "children": [{"name": "Label", "id": "label"}]}
//   {"objects": [...]}                                                         a scene: its roots
//   {"class": "Druv.Base.ResKey", "fields": {...}}                             a data asset
//
// A field is found by its registered name or a former one. Where it refers to an engine object, its
// value is "#" and an id of the same text, or the name of an asset. An object's id also stands for
// its first component of the field's class. A field of a record class holds the record's fields.
//
// In the text of a PartOwner the value may also be a further asset, written in place:
// {"class": "scenix.AnimationTrack", "name": "Walk", "fields": {...}}.
//
// A damaged text ends in Error naming `source` and what is wrong, and leaves no object behind. A
// missing asset is logged and leaves its field absent.

// A second base of data assets that are made of further assets, of any class.
class PartOwner {
 public:
  void Adopt(Ref<Object> part) { parts_.push_back(part); }

 protected:
  ~PartOwner() = default;
  void EndParts();  // for the owner's OnEnd

 private:
  std::vector<Ref<Object>> parts_;
};

// Finds the asset that a stored text refers to by name; absent when there is none.
using AssetResolver = std::function<Ref<Object>(std::string_view name)>;

// Told about an object before its fields are read, so that assets can refer to each other in a
// ring.
using ObjectListener = std::function<void(const Ref<Object>& object)>;

// A template: an object tree in no scene, for Instantiate. None of its callbacks run.
Ref<SceneObject> ReadTemplate(std::string_view text, const std::string& source,
                              const AssetResolver& assets, const ObjectListener& made = {});

// The roots of a scene, not in any scene yet.
std::vector<Ref<SceneObject>> ReadScene(std::string_view text, const std::string& source,
                                        const AssetResolver& assets);

// A data asset; its OnLoaded has run.
Ref<Object> ReadDataAsset(std::string_view text, const std::string& source,
                          const AssetResolver& assets, const ObjectListener& made = {});

}  // namespace scenix
