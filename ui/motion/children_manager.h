#pragma once

#include <cstdint>
#include <vector>

#include "engine/scene/transform.h"

namespace Druv::Script {

// Collects objects below its own and shows them page by page. With `autoHide`, its frame is shown
// only while it has two or more.
class ChildrenManager : public scenix::Component {
 public:
  void Add(scenix::Ref<scenix::Transform> child);     // its local placement stays
  void Remove(scenix::Ref<scenix::Transform> child);  // its world placement stays
  void Clear();                                       // forgets them where they are
  void Show();
  void Hide();
  void ShowPage(int32_t page);  // from 1 on

  void Awake() override;

  scenix::Ref<scenix::Transform> parentTrans;  // the frame
  bool autoHide = false;
  int32_t PageItemCount = 9;  // 0: all on one page

 private:
  std::vector<scenix::Ref<scenix::Transform>> m_ChildrenList;
};

}  // namespace Druv::Script
