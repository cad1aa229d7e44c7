#pragma once

#include <cstdint>

#include "engine/object/ref.h"

namespace Vendar {

class VTTextAtlasShelf;

// A text that somebody holds, and the atlas that it is in: another one has its own texts. By
// default it is none. Copying it makes no second holder.
struct HeldText {
  HeldText AddRef() const;  // for another holder; none when the atlas has lost it
  void Release();           // leaves none
  explicit operator bool() const noexcept { return key != 0; }

  scenix::Ref<VTTextAtlasShelf> atlas;
  int64_t key = 0;
};

}  // namespace Vendar
