/*
 * Two relays for pointer events. Drag calls one delegate for each handler, with the position
 * alone; DragInforTransmit raises widget events with the whole event and folds five handlers into
 * three events, as a press runs OnDrag and a release runs OnEndDrag. Neither keeps any state
 * between calls, so a listener that needs to know whether a drag is under way must track it
 * itself.
 */
#include "ui/drag/drag_relays.h"

#include "engine/object/register.h"

namespace Druv::UI {

using namespace scenix;

void Drag::OnBeginDrag(const PointerData& eventData) {
  // A delegate that is not set is passed over, so a script can set just the ones it needs.
  if (onBeginDrag) onBeginDrag(eventData->position);
}

void Drag::OnDrag(const PointerData& eventData) {
  if (onDrag) onDrag(eventData->position);
}

void Drag::OnEndDrag(const PointerData& eventData) {
  if (onEndDrag) onEndDrag(eventData->position);
}

void Drag::OnDrop(const PointerData& eventData) {
  if (onDrop) onDrop(eventData->position);
}

void DragInforTransmit::OnBeginDrag(const PointerData& eventData) {
  Raise(m_OnBeginDrag, eventData);
}

void DragInforTransmit::OnDrag(const PointerData& eventData) {
  Raise(m_OnDrag, eventData);
}

void DragInforTransmit::OnEndDrag(const PointerData& eventData) {
  Raise(m_OnEndDrag, eventData);
}

void DragInforTransmit::OnPointerDown(const PointerData& eventData) {
  // A tap without movement therefore gives m_OnDrag and then m_OnEndDrag, with no m_OnBeginDrag
  // before them; a listener can't count on a begin.
  OnDrag(eventData);
}

void DragInforTransmit::OnPointerUp(const PointerData& eventData) {
  // When a real drag brings its own OnEndDrag as well, m_OnEndDrag is raised twice, so a listener
  // must bear a second end.
  OnEndDrag(eventData);
}

namespace {
const auto kDrag = Register<Drag, Component>()
                       .Field<&Drag::onBeginDrag>()
                       .Field<&Drag::onDrag>()
                       .Field<&Drag::onEndDrag>()
                       .Field<&Drag::onDrop>()
                       .Method<&Drag::OnBeginDrag>()
                       .Method<&Drag::OnDrag>()
                       .Method<&Drag::OnEndDrag>()
                       .Method<&Drag::OnDrop>();
// Each of the three events goes in twice, once with a name given; both entries lead to the same
// member, so listeners share one event.
const auto kDragInforTransmit = Register<DragInforTransmit, Component>()
                                    .Field<&DragInforTransmit::m_OnBeginDrag>()
                                    .Stored()
                                    .Field<&DragInforTransmit::m_OnBeginDrag>("onBeginDrag")
                                    .Stored()
                                    .Field<&DragInforTransmit::m_OnDrag>()
                                    .Stored()
                                    .Field<&DragInforTransmit::m_OnDrag>("onDrag")
                                    .Stored()
                                    .Field<&DragInforTransmit::m_OnEndDrag>()
                                    .Stored()
                                    .Field<&DragInforTransmit::m_OnEndDrag>("onEndDrag")
                                    .Stored()
                                    .Method<&DragInforTransmit::OnBeginDrag>()
                                    .Method<&DragInforTransmit::OnDrag>()
                                    .Method<&DragInforTransmit::OnEndDrag>()
                                    .Method<&DragInforTransmit::OnPointerDown>()
                                    .Method<&DragInforTransmit::OnPointerUp>();
}  // namespace

}  // namespace Druv::UI
