/*
 * Writes one sorting order to the renderers it finds, optionally on top of the order each had at
 * first. SetOrder applies at once, whereas SetUseIncrement waits for the next application.
 */
#include "ui/objects/partical_order.h"

#include "engine/draw/renderer.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace Druv::UI {

using namespace scenix;

void ParticalOrder::SetOrder(int nOrder) {
  order = nOrder;
  ApplyOrder();
}

void ParticalOrder::SetUseIncrement(bool bValue) {
  useIncrement = bValue;
}

void ParticalOrder::ApplyOrder() {
  const std::vector<Ref<Renderer>> renderers =
      GetSceneObject()->GetComponentsInChildren<Renderer>();
  // Noted before the first overwrite and not again, or an earlier result would be added as if it
  // were the renderer's own.
  if (m_originalOrder.empty()) {
    for (const Ref<Renderer>& renderer : renderers)
      m_originalOrder.push_back(renderer->sortingOrder);
  }
  for (size_t i = 0; i < renderers.size(); ++i) {
    // A renderer past the end of the noted orders gets the plain order.
    renderers[i]->sortingOrder =
        order + (useIncrement && i < m_originalOrder.size() ? m_originalOrder[i] : 0);
  }
}

namespace {
const auto kParticalOrder = Register<ParticalOrder, Component>()
                                .Field<&ParticalOrder::order>()
                                .Field<&ParticalOrder::m_originalOrder>()
                                .Field<&ParticalOrder::useIncrement>()
                                .Method<&ParticalOrder::SetOrder>()
                                .Method<&ParticalOrder::SetUseIncrement>()
                                .Method<&ParticalOrder::ApplyOrder>();
}  // namespace

}  // namespace Druv::UI
