#pragma once

#include <memory>

#include "engine/object/replaceable.h"
#include "engine/object/shared_ref.h"

namespace zerk::MiniGameBase {

// The one plain object of a class, from its first use until Dispose. Main thread.
template <class T>
class Singleton {
 public:
  virtual ~Singleton() = default;

  SCENIX_REPLACEABLE static scenix::SharedRef<T> Instance() {
    if (m_instance == nullptr) {
      m_instance = std::make_shared<T>();
      m_instance->OnSingletonInit();
    }
    return m_instance;
  }
  SCENIX_REPLACEABLE static void Dispose() {
    if (const scenix::SharedRef<T> instance = m_instance) instance->OnDispose();
    m_instance = nullptr;
  }
  SCENIX_REPLACEABLE void StartUp() {}  // reaching it has made the instance

  SCENIX_REPLACEABLE virtual void OnSingletonInit() {}
  SCENIX_REPLACEABLE virtual void OnDispose() {}

 private:
  static inline scenix::SharedRef<T> m_instance;
};

}  // namespace zerk::MiniGameBase
