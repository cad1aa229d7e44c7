#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <vector>

#include "engine/object/value.h"

namespace scenix::pack {

// How a source folder is packed: its "pack.json". What that leaves out has the default. What is
// named in capitals is the client's, in "resources/game_config.json".
struct Settings {
  std::string platform = "Android";  // the folder of the bundles, and the name of their manifest
  int32_t version = 1;               // of the resources; the server has a folder for each
  std::vector<std::string> scenes;   // of the package, in build order: "launch"
  std::vector<std::string> onlyOnServer;  // beginnings of names of bundles that don't ship
  ValueMap lists;                         // further members of the file lists: "key2mark"

  std::vector<std::string> protectedEnds = {"luascript"};  // of names of bundles to encrypt
  std::string resourcePhrase;                              // RESOURCE_PASS_PHRASE

  // How shipped bundles differ from those on the server; the client reads it as resource "bconfig".
  // With both of the first two, filler surrounds a bundle: abBaseOffset bytes and the length of its
  // name modulo abNameMod more.
  int32_t abBaseOffset = 0;
  int32_t abNameMod = 0;

  // Other names under which files of the bundle folder ship; the client reads them as resource
  // "garbleABPath". Update files that have one are encrypted.
  ValueMap storedNames;
  std::string updatePhrase;  // UPDATE_CONFIG_PASS_PHRASE

  int32_t launchVersion = 1;  // of the launcher's files
  bool loadsCodeAtStart = true;
  std::string launchPhrase;  // LAUNCH_PASS_PHRASE

  bool allowsPlainHttp = false;  // ALLOW_PLAIN_HTTP
};

// A file that holds a JSON object. Throws Error with its path.
ValueMap ReadMap(const std::filesystem::path& file);

Settings ReadSettings(const std::filesystem::path& source);

}  // namespace scenix::pack
