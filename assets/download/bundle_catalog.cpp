#include "assets/download/bundle_catalog.h"

#include <atomic>

#include "engine/object/register.h"

namespace Druv::Base {

namespace {
std::atomic<std::shared_ptr<BundleCatalog>> installed;
const auto kList = scenix::Register<BundleList>();
}  // namespace

void BundleCatalog::Install(std::shared_ptr<BundleCatalog> catalog) {
  installed = std::move(catalog);
}

std::shared_ptr<BundleCatalog> BundleCatalog::Get() {
  return installed;
}

}  // namespace Druv::Base
