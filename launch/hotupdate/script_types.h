#pragma once

#include <exception>
#include <functional>

#include "engine/code/code_loader.h"

namespace Launch {

// Makes an assembly's classes known to the game's scripts, but for those made from templates. One
// that fails is handed to `failed`, and the next one follows. Main thread.
void ShowTypesToScripts(const scenix::Assembly& assembly,
                        const std::function<void(const std::exception&)>& failed);

}  // namespace Launch
