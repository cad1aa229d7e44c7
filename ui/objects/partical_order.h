#pragma once

#include <vector>

#include "engine/scene/component.h"

namespace Druv::UI {

// Gives the active renderers on and below its object a sorting order, so that effects show between
// the canvases.
class ParticalOrder : public scenix::Component {
 public:
  void SetOrder(int nOrder);
  void SetUseIncrement(bool bValue);  // for the next ApplyOrder
  void ApplyOrder();

  int order = 0;
  std::vector<int> m_originalOrder;  // the renderers' own, as they were first found
  bool useIncrement = false;         // those are added to `order`
};

}  // namespace Druv::UI
