/*
 * Measures how long it takes to work out a version's downloads from a large list, set against
 * merely parsing that list. The lists are built and parsed before the two measured functions are
 * handed over, so that work isn't part of either result.
 */
#include <memory>
#include <string>

#include "assets/bundles/bundle_addresses.h"
#include "assets/bundles/hash_lists.h"
#include "benchmark/compare.h"
#include "engine/base/log.h"
#include "engine/object/json.h"
#include "launch/splitserver/hash_checker.h"

namespace Druv::Res {
namespace {

using Base::BundleAddresses;
using Base::hashCheck;
using Base::HashLists;

constexpr int kBundles = 20000;

// Every hundredth bundle has changed in version 2.
std::string ListText(int version) {
  scenix::ValueMap list;
  for (int i = 0; i < kBundles; ++i) {
    // Bundles 0, 100, 200 and so on take the list's version as their own number, so versions 1 and
    // 2 differ in 200 entries. Bundle 100 ends in 1001 in the first and 1002 in the second.
    const int own = i % 100 == 0 ? version : 1;
    list.Set(scenix::Format("art/characters/hero_{0}/model.prefab", i),
             scenix::ValueList{scenix::ToText(own), std::string(32, 'a'), "40000",
                               scenix::ToText(10 * i + own), "1"});
  }
  return scenix::WriteJson(scenix::ValueMap{{"list", list}});
}

// The scripts do it while the game runs, and can't without the list.
const scenix::bench::Row kVersionTask{
    "the downloads of a version out of a list of 20,000", "reading that list", 3, [] {
      const auto text = std::make_shared<std::string>(ListText(2));
      const auto server = hashCheck::Parse(*text, "", "");
      const auto shipped = hashCheck::Parse(ListText(1), "", "");
      const auto ours = [=] {
        scenix::Log::SetTerminal(false);
        BundleAddresses::resource_url = "https://cdn.test/$file_ver/";
        // The lists are global, so they are set before the call and emptied after it.
        HashLists::mCacheList = {std::make_shared<hashCheck>(), shipped, server};
        scenix::bench::Use(SplitServerHashChecker::GetVersionTask(server, 2, true, nullptr));
        HashLists::mCacheList.clear();
        scenix::Log::SetTerminal(true);
      };
      return scenix::bench::Pair{ours,
                                 [=] { scenix::bench::Use(hashCheck::Parse(*text, "", "")); }};
    }};

}  // namespace
}  // namespace Druv::Res
