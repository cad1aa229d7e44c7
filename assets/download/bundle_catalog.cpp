#include "assets/download/bundle_catalog.h"

#include <mutex>
#include <utility>

#include "engine/object/register.h"

namespace Druv::Base {

namespace {
std::mutex mutex;
std::shared_ptr<BundleCatalog> installed;
const auto kList = scenix::Register<BundleList>();
}  // namespace

void BundleCatalog::Install(std::shared_ptr<BundleCatalog> catalog) {
  std::lock_guard lock(mutex);
  installed.swap(catalog);  // the former one ends after the lock
}

std::shared_ptr<BundleCatalog> BundleCatalog::Get() {
  std::lock_guard lock(mutex);
  return installed;
}

}  // namespace Druv::Base
