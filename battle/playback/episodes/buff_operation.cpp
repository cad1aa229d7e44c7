/*
 * Registers the three BuffOperation values under three script names while the program starts.
 */
#include "battle/playback/episodes/buff_operation.h"

#include "engine/object/register.h"

namespace Druv::Battle {

namespace {

// Scripts know the values under each class that uses them.
template <int>
struct OtherName {};

// T just gives a name its own type to register; the constants are BuffOperation's whatever T is.
// The result exists to initialize kNames.
template <class T>
bool Enter(std::string_view name) {
  scenix::Register<T>(name)
      .template Constant<BuffOperation::Default>()
      .template Constant<BuffOperation::Add>()
      .template Constant<BuffOperation::Remove>();
  return true;
}

const bool kNames[] = {Enter<BuffOperation>("Druv.Battle.EpisodeBuffHud.BuffOperation"),
                       Enter<OtherName<1>>("Druv.Battle.EpisodeBuffArrayHud.BuffOperation"),
                       Enter<OtherName<2>>("Druv.Battle.EpisodeBuffFxSustained.BuffOperation")};

}  // namespace

}  // namespace Druv::Battle
