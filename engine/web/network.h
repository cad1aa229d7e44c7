#pragma once

namespace scenix {

// Whether the device has an address that reaches further than itself. Any thread.
bool HasNetwork();

}  // namespace scenix
