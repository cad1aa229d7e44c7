#include "assets/download/bundle_catalog.h"

#include <utility>

#include "engine/base/shared_slot.h"
#include "engine/object/register.h"

namespace Druv::Base {

namespace {
scenix::SharedSlot<BundleCatalog> installed;
const auto kList = scenix::Register<BundleList>();
}  // namespace

void BundleCatalog::Install(scenix::SharedRef<BundleCatalog> catalog) {
  installed.Set(std::move(catalog));
}

scenix::SharedRef<BundleCatalog> BundleCatalog::Get() {
  return installed.Get();
}

}  // namespace Druv::Base
