#pragma once

#include <optional>
#include <string>

#include "engine/base/ordered_map.h"

namespace Druv {

// Scripts tell nil from the empty text in what requests report.
using MaybeText = std::optional<std::string>;
// Headers and form fields.
using TextMap = scenix::OrderedMap<std::string, std::string>;

}  // namespace Druv
