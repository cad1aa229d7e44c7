#pragma once

#include <memory>
#include <vector>

#include "engine/draw/renderer.h"

namespace global {

// For tuning the sorting orders of the renderers on and below its object, inactive ones too.
class SkinnedMeshRendererHelper : public scenix::Component {
 public:
  struct OrderConfig {
    void ChangeOrder();  // gives the renderer `order`

    scenix::Ref<scenix::Renderer> mr;
    int order = 0;
  };

  void ChangeRenderer();       // `Edit` becomes that of `select`
  void FindAllMeshRenderer();  // fills `list`
  void SeqSorter();            // all get `SeqOrder`

  std::vector<scenix::SharedRef<OrderConfig>> list;
  scenix::Ref<scenix::Renderer> select;
  scenix::SharedRef<OrderConfig> Edit;
  int SeqOrder = 200;
};

}  // namespace global
