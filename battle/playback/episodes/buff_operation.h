#pragma once

namespace Druv::Battle {

// What a step does with a buff; by default nothing.
enum class BuffOperation { Default = 0, Add = 1, Remove = 2 };

}  // namespace Druv::Battle
