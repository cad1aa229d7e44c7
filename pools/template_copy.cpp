/*
 * Makes a separate copy of a template, whatever its kind. Scene objects are instantiated directly,
 * while other assets go through CopyOfAsset, which tries one type after another and answers null
 * for a kind it can't copy. CopyTemplate hands that null on, so its callers have to expect it.
 */
#include "pools/template_copy.h"

#include "engine/asset/asset.h"
#include "engine/draw/material.h"
#include "engine/draw/mesh.h"
#include "engine/draw/texture.h"
#include "engine/object/class.h"
#include "engine/scene/copy_fields.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/stored.h"

namespace Druv::Base {

namespace {

scenix::Ref<scenix::Object> CopyPicture(const scenix::Texture& original) {
  auto* copy = scenix::Create<scenix::Texture>(original.GetWidth(), original.GetHeight(),
                                               original.GetFormat());
  copy->CopyFrom(original, 0, 0);
  copy->graphicsFormat = original.graphicsFormat;
  copy->filter = original.filter;
  copy->wrap = original.wrap;
  return copy;
}

scenix::Ref<scenix::Object> CopyAuthoredFields(scenix::DataAsset& original) {
  // Its parts would end with the original.
  if (dynamic_cast<scenix::PartOwner*>(&original) != nullptr) return nullptr;
  scenix::Object* const copy = original.GetClass()->CreateObject();
  copy->SetName(original.GetName());
  scenix::CopyStoredFields(original, *copy);
  // Called only after name and fields are in place, so the hook sees the copied values and not the
  // defaults.
  copy->OnLoaded();
  return copy;
}

scenix::Ref<scenix::Object> CopyOfAsset(scenix::Object& original) {
  if (auto* material = dynamic_cast<scenix::Material*>(&original)) return material->Clone();
  if (auto* mesh = dynamic_cast<scenix::Mesh*>(&original)) return mesh->Clone();
  if (auto* data = dynamic_cast<scenix::DataAsset*>(&original)) return CopyAuthoredFields(*data);
  if (auto* picture = dynamic_cast<scenix::Texture*>(&original)) return CopyPicture(*picture);
  if (auto* text = dynamic_cast<scenix::TextAsset*>(&original)) {
    return scenix::Create<scenix::TextAsset>(text->GetName(), text->GetBytes());
  }
  return nullptr;
}

}  // namespace

scenix::Ref<scenix::Object> CopyTemplate(scenix::Object& original) {
  if (auto* object = dynamic_cast<scenix::SceneObject*>(&original)) {
    return scenix::SceneObject::Instantiate(object);
  }
  const scenix::Ref<scenix::Object> copy = CopyOfAsset(original);
  // Replaces the plain name that text and data copies took from their original: "Banner" becomes
  // "Banner(Clone)". Scene objects have returned before this line.
  if (copy) copy->SetName(original.GetName() + "(Clone)");
  return copy;
}

}  // namespace Druv::Base
