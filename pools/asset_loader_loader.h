#pragma once

#include <memory>
#include <string>

#include "engine/base/delegate.h"
#include "engine/object/value.h"

namespace Druv::Base {

class IOSystem_Loader;

// Holds the main asset of one bundle under a tag, from Load to Dispose. To hold another one,
// dispose it, set `assetPath` and load again. Main thread.
class AssetLoader_Loader : public std::enable_shared_from_this<AssetLoader_Loader> {
 public:
  using Handle = scenix::SharedRef<AssetLoader_Loader>;
  using Callback = scenix::Delegate<void(const Handle& loader)>;

  AssetLoader_Loader(std::string abName, std::string tag);

  // Calls back with the handle: at once when it holds the asset already, else on a later step, with
  // `asset` none when it can't be had. The handle lives at least that long. A further Load before
  // the answer takes it over.
  void Load(const Callback& cb);
  void Dispose();

  bool HasReady() const;
  bool LoaderDisposeState() const;

  std::string assetPath;
  const std::string tag;
  scenix::Value asset;

 private:
  struct Request {
    Handle loader;
    Callback callback;
  };

  static void TakeAsset(const scenix::SharedRef<Request>& request, const scenix::Value& delivered);
  void GiveBack();

  bool hasDispose = true;
  std::string _assetPath;                  // the bundle that it holds, or is getting
  std::weak_ptr<IOSystem_Loader> lender_;  // who lent it; the next start has another one
  std::weak_ptr<Request> request_;         // the one that is yet to be answered
};

}  // namespace Druv::Base
