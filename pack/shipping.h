#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/asset/bundle_file.h"
#include "engine/base/bytes.h"
#include "pack/settings.h"

namespace scenix::pack {

bool IsProtected(std::string_view bundle, const Settings& settings);

// The name of a bundle's file, on the server and in the lists.
std::string FileNameOf(std::string_view bundle, const Settings& settings);

// Encrypts the content of a file. Only who knows the phrase and the name can read it.
Bytes Encrypt(const Bytes& content, std::string_view phrase, std::string_view name);

// A bundle's file as it ships: `stored` with the filler and inversion of the settings.
Bytes ShippedForm(Bytes stored, std::string_view bundle, const Settings& settings);

// The name under which a file of the bundle folder ships.
std::string ShippedName(const std::string& fileName, const Settings& settings);

// The resources that tell the client about all this.
std::vector<BundleContent> ShippingResources(const Settings& settings);

}  // namespace scenix::pack
