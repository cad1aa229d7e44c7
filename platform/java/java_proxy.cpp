#include "platform/java/java_proxy.h"

namespace Druv::Android {

JavaRef Implement(std::string_view interfaceName, const scenix::SharedObject& target) {
  scenix::JavaMethods methods;
  for (const scenix::MethodInfo& method : target.type->GetMethods()) {
    methods.emplace(method.name, [&method, object = target.object](auto arguments) {
      return method.Call(object.get(), arguments);
    });
  }
  return scenix::JavaWorld::Get().MakeProxy(interfaceName, std::move(methods));
}

}  // namespace Druv::Android
