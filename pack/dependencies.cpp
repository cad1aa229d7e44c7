/*
 * Reads a bundle's contents with the engine's own readers and a resolver that notes each reference
 * but resolves none, then turns the noted names into bundles. The constructor indexes the bundles
 * by name. Find collects the references, skips those that the bundle itself satisfies and lets
 * FindBundle place the rest. An instance keeps a reference to the caller's list and views of the
 * names in it, so that list must outlive it and stay unchanged.
 */
#include "pack/dependencies.h"

#include <algorithm>
#include <set>

#include "engine/base/error.h"
#include "engine/base/log.h"
#include "engine/base/nearest.h"
#include "engine/scene/stored.h"

namespace scenix::pack {

namespace {

// Keeps the log off the terminal: the reader misses every asset that it isn't given.
struct Quiet {
  Quiet() { Log::SetTerminal(false); }
  // Runs also when a reader throws, so a bad text doesn't leave the terminal log switched off.
  ~Quiet() { Log::SetTerminal(true); }
};

std::vector<Ref<Object>> ReadObjects(const BundleContent& content, const AssetResolver& assets) {
  const std::string_view text(reinterpret_cast<const char*>(content.bytes.data()),
                              content.bytes.size());
  if (content.kind == asset_kind::kTemplate) return {ReadTemplate(text, content.name, assets)};
  if (content.kind == asset_kind::kData) return {ReadDataAsset(text, content.name, assets)};
  if (content.kind != asset_kind::kScene) return {};
  const auto roots = ReadScene(text, content.name, assets);
  return {roots.begin(), roots.end()};
}

std::vector<std::string> FindReferences(const BundleContent& content) {
  const Quiet quiet;
  std::vector<std::string> references;
  // Only the side effect of the resolver counts: it notes the name and answers with an empty Ref.
  // A name that occurs twice is noted twice.
  const auto objects = ReadObjects(content, [&](std::string_view reference) {
    references.emplace_back(reference);
    return Ref<Object>();
  });
  for (const Ref<Object>& object : objects) DestroyImmediate(object);
  ObjectTable::EndFrame();
  return references;
}

// A scene is no target for a reference, so one that names a scene goes on to the search among the
// bundles.
bool Holds(const SourceBundle& bundle, std::string_view asset) {
  return std::any_of(bundle.files.begin(), bundle.files.end(), [&](const SourceFile& file) {
    return file.name == asset && file.kind != asset_kind::kScene;
  });
}

}  // namespace

Dependencies::Dependencies(const std::vector<SourceBundle>& bundles) : bundles_(bundles) {
  for (uint32_t place = 0; place < bundles_.size(); ++place) {
    places_.emplace(bundles_[place].name, place);
  }
}

std::vector<uint32_t> Dependencies::Find(const SourceBundle& bundle,
                                         std::vector<BundleContent>& contents) const {
  if (!bundle.keyStoreClass.empty()) return {};  // holds plain contents
  // The set drops duplicates and gives the rising order.
  std::set<uint32_t> needed;
  for (BundleContent& content : contents) {
    try {
      content.references = FindReferences(content);
      for (const std::string& reference : content.references) {
        if (!Holds(bundle, reference)) needed.insert(FindBundle(reference, bundle, content));
      }
    } catch (const Error& error) {
      throw Error("bundle " + bundle.name + ": " + error.what());
    }
  }
  // A text may name its own bundle, as in "ui:first" within ui, but a bundle doesn't need itself.
  // The call to at() throws for a bundle that the constructor didn't get.
  needed.erase(places_.at(bundle.name));
  return {needed.begin(), needed.end()};
}

uint32_t Dependencies::FindBundle(std::string_view reference, const SourceBundle& bundle,
                                  const BundleContent& from) const {
  const size_t colon = reference.find(':');
  // For "common:frame" the colon is at 6, so "common" is looked up and must hold "frame". Without
  // a colon substr takes the whole text, and "icon.txt" must be a bundle itself.
  const auto found = places_.find(reference.substr(0, colon));
  if (found == places_.end() || (colon != std::string_view::npos &&
                                 !Holds(bundles_[found->second], reference.substr(colon + 1)))) {
    const std::string nearest = FindNearest(reference, ListNames(bundle));
    throw Error(Format("{0} refers to {1}, which is no asset{2}", from.name, reference,
                       nearest.empty() ? "" : "; did you mean " + nearest + "?"));
  }
  return found->second;
}

// All that a text in the bundle may refer to.
std::vector<std::string> Dependencies::ListNames(const SourceBundle& bundle) const {
  std::vector<std::string> names;
  for (const SourceFile& file : bundle.files) names.push_back(file.name);
  for (const SourceBundle& other : bundles_) {
    names.push_back(other.name);
    for (const SourceFile& file : other.files) names.push_back(other.name + ":" + file.name);
  }
  return names;
}

}  // namespace scenix::pack
