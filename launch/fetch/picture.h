#pragma once

#include "engine/draw/texture.h"
#include "engine/object/class.h"

namespace Launch {

// The background of the launch screen and of the update scene, among the shipped files.
constexpr char kShippedPictureName[] = "updatehero1.png";

// Makes `texture` the picture of a file; an absent one is made first, and belongs to the caller.
// False when the file is no picture.
inline bool LoadPicture(scenix::Ref<scenix::Texture>& texture, const scenix::Bytes& file) {
  if (!texture) texture = scenix::Create<scenix::Texture>();
  return texture->LoadImage(file);
}

}  // namespace Launch
