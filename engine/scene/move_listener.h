#pragma once

namespace scenix {

class Transform;

// Told of each transform that has got another parent, for what depends on the parent beyond the
// place: the rectangles of the user interface. `former` is null for one that was a root.
using MoveListener = void (*)(Transform& moved, const Transform* former, bool keptWorldPlacement);
void SetMoveListener(MoveListener listener) noexcept;

}  // namespace scenix
