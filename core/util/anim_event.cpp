/*
 * Raises animEvent with the message it is given, and registers the field and the method for the
 * component.
 */
#include "core/util/anim_event.h"

#include "engine/object/register.h"

namespace Druv::Common {

void AnimEvent::SenAnimEvent(const std::string& msg) {
  animEvent(msg);
}

static const auto kAnimEvent = scenix::Register<AnimEvent, scenix::Component>()
                                   .Field<&AnimEvent::animEvent>()
                                   .Method<&AnimEvent::SenAnimEvent>();

}  // namespace Druv::Common
