/*
 * Passes raycasts on to the engine's raycaster unless one static switch is set, and turns extra
 * shader channels of the canvas on and off. The canvas is looked up on first use and then kept in
 * m_Canvas, through which both channel methods reach it. The registration at the end exposes the
 * class to scripts and stored screens.
 */
#include "ui/pointer/g_raycaster.h"

#include "engine/draw/camera.h"
#include "engine/object/register.h"
#include "engine/ui/canvas.h"
#include "engine/ui/graphics/graphic.h"

namespace Druv::UI {

using namespace scenix;

void GRaycaster::Raycast(const PointerData& eventData,
                         std::vector<RaycastResult>& resultAppendList) {
  // While blocked, the list is left as it came, with the hits that other raycasters have already
  // appended.
  if (!BlockAll) UIGraphicRaycaster::Raycast(eventData, resultAppendList);
}

void GRaycaster::Raycast(const Ref<UICanvas>&, const Ref<Camera>& eventCamera,
                         const Vector2& pointerPosition, const Graphics& foundGraphics,
                         Graphics& results) {
  // Needs no raycaster instance and does not look at BlockAll, so it finds hits even while the
  // switch is set.
  FindHits(eventCamera, pointerPosition, foundGraphics, results);
}

Ref<UICanvas> GRaycaster::GetCanvas() {
  // A canvas that was assigned beforehand wins over the one the base class would find.
  if (!m_Canvas) m_Canvas = UIGraphicRaycaster::GetCanvas();
  return m_Canvas;
}

void GRaycaster::AddShaderChannel(int value) {
  // Adding a channel that is already on changes nothing: 5 | 4 stays 5.
  GetCanvas()->additionalShaderChannels |= value;
}

void GRaycaster::DeductShaderChannel(int value) {
  GetCanvas()->additionalShaderChannels ^= value;
}

namespace {
using Blocking = GRaycaster::BlockingObjects;
using OfPointer = void(const PointerData&, std::vector<RaycastResult>&);
using OfGraphics = void(const Ref<UICanvas>&, const Ref<Camera>&, const Vector2&,
                        const GRaycaster::Graphics&, GRaycaster::Graphics&);
const bool kBlocking =
    RegisterEnum<Blocking, Blocking::None, Blocking::TwoD, Blocking::ThreeD, Blocking::All>();
// One field answers to both m_BlockingObjects and blockingObjects, so either spelling reaches the
// same value. Raycast is overloaded, so each entry has to name its signature.
const auto kGRaycaster = Register<GRaycaster, UIGraphicRaycaster>()
                             .Constant<&GRaycaster::kNoEventMaskSet>()
                             .Field<&GRaycaster::BlockAll>()
                             .Field<&GRaycaster::ignoreReversedGraphics>("m_IgnoreReversedGraphics")
                             .Field<&GRaycaster::m_BlockingObjects>()
                             .Field<&GRaycaster::m_BlockingObjects>("blockingObjects")
                             .Field<&GRaycaster::m_BlockingMask>()
                             .Field<&GRaycaster::m_Canvas>()
                             .Method<Overload<OfPointer>(&GRaycaster::Raycast)>()
                             .Method<Overload<OfGraphics>(&GRaycaster::Raycast)>()
                             .Method<&GRaycaster::AddShaderChannel>()
                             .Method<&GRaycaster::DeductShaderChannel>();
}  // namespace

}  // namespace Druv::UI
