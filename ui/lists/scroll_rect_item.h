#pragma once

#include <string>
#include <vector>

#include "engine/lua/lua_env.h"
#include "engine/ui/rectangle.h"

namespace global::UI {

// The parts of a template that scripts work with, by name, and room for the scripts' own values.
class NamedParts : public scenix::Component {
 public:
  using Part = scenix::Ref<scenix::Object>;

  int GetLength() const;
  void Deliver(const std::string& eName);  // to `InvokeFunc`

  void Start() override;
  void OnDestroy() override;

  std::vector<std::string> names;  // of `behvs`
  std::vector<Part> behvs;
  scenix::Ref<scenix::UIRectangle> rectTransform;  // its own, unless another is given
  std::vector<scenix::Ref<scenix::SceneObject>> refers;
  scenix::Delegate<void(const std::string& eName, scenix::Ref<NamedParts> sender)> InvokeFunc;
  scenix::LuaReference data;
  float fdata = 0;

 protected:
  // Numbers count from 1; 0 for a name that isn't listed.
  int NumberOf(const std::string& name) const;
  bool Has(int number) const;
  std::string DescribeMiss(const std::string& key) const;
};

namespace PanelkitExtend {

// One view of a ScrollRectTable. A part that it doesn't have is absent; the editor warns of that.
class ScrollRectItem : public NamedParts {
 public:
  Part Get(const std::string& name, bool skipLog = false) const;
  Part Get(int index, bool skipLog = false) const;  // from 1
};

}  // namespace PanelkitExtend

namespace PanelkitExtendMini {

// The same for the mini-games; in the editor a miss is an error.
class ScrollRectItem : public NamedParts {
 public:
  Part Get(const std::string& name) const;
  Part Get(int index) const;  // from 1
};

}  // namespace PanelkitExtendMini

}  // namespace global::UI
