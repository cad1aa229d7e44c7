/*
 * Turns an element, which may be a component or a scene object, into its transform, and reports
 * what goes wrong. The lookups hand Check a text chosen by their caller, so that a failure is
 * described in the caller's terms. PrintError puts the time since start before a message and then
 * logs or throws it, depending on the level.
 */
#include "ui/util/ui_util.h"

#include "core/logging/trace_log.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"

namespace Common_Util {

using namespace scenix;
using Druv::Base::TraceLog;

void UIUtil::PrintError(Text error, ErrorLevel errorLevel) {
  const std::string message =
      Format("[UIUtil Error]:{0}", static_cast<float>(Time::SinceStartup())) + error;
  if (errorLevel == ErrorLevel::Waring) TraceLog::PrintWarning(message);
  if (errorLevel == ErrorLevel::Error) TraceLog::PrintError(message);
  if (errorLevel == ErrorLevel::Exception) throw Error(message);
}

// A component, a transform included, gives the transform of its object. Null and other kinds of
// object fail both casts and give null.
UIUtil::Place UIUtil::PlaceOf(Element obj) {
  if (const auto* component = dynamic_cast<const Component*>(obj.Get())) {
    return component->GetTransform();
  }
  const auto* object = dynamic_cast<const SceneObject*>(obj.Get());
  return object == nullptr ? nullptr : object->GetTransform();
}

UIUtil::Place UIUtil::Require(Element obj, std::string_view failure) {
  const Place place = PlaceOf(obj);
  Check(place, failure);
  return place;
}

UIUtil::Place UIUtil::Resolve(Element obj, Path path, std::string_view failure,
                              std::string_view detail) {
  const Place place = GetTrans(obj, path);
  Check(place, failure, detail);
  return place;
}

UIUtil::Place UIUtil::ResolveBoth(Element obj, Path path, std::string_view noElement,
                                  std::string_view noTarget, std::string_view detail) {
  // The element is checked first, so that a missing one is reported as `noElement` and not as a
  // wrong path.
  return Check(obj, noElement) ? Resolve(obj, path, noTarget, detail) : nullptr;
}

namespace {
using Level = UIUtil::ErrorLevel;
const bool kLevels = RegisterEnum<Level, Level::Waring, Level::Error, Level::Exception>();
const auto kUIUtil = Register<UIUtil>().Method<&UIUtil::PrintError>(Level::Error);
}  // namespace

}  // namespace Common_Util
