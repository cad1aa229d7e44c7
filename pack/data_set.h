#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "engine/asset/bundle_file.h"

namespace scenix::pack {

// A data set of configuration tables, from a file that people write:
//
//   {"heroes": {"fields": {"id": "int32", "name": "string", "speed": "float"},
//               "records": [[1, "Ada", 0.5], [2, "Bo", 0.75]]}}
//
// It becomes the text assets `name`.dsr, the description, and one data file for each table,
// numbered from 0 on in the order of the tables. Throws Error for what doesn't fit its field.
std::vector<BundleContent> MakeDataSet(const std::string& name, const std::filesystem::path& file);

}  // namespace scenix::pack
