#pragma once

#include <string>

#include "engine/entity/entity_store.h"
#include "world/labels/text_bake_params.h"

namespace Scenix::Entities {

// A label holds the text that it shows in the atlas, which must be there for the first of these.

// Lets go of the text that it had. One that finds no room leaves the label empty.
void ShowText(scenix::EntityStore& store, scenix::Entity label, const std::string& text,
              const Vendar::VTTextComp& style);

// Makes the labels among the linked entities of a fresh copy holders of their sources' texts.
void HoldTextsOfCopy(scenix::EntityStore& store, scenix::Entity source, scenix::Entity copy);

}  // namespace Scenix::Entities
