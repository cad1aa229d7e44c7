#pragma once

#include <string>
#include <string_view>

namespace Druv::Base {

// A checksum at the end of a saved list's JSON, which clients that don't know it pass over. Any
// thread.
std::string SealList(std::string_view json);

// Lists of older clients have none.
enum class ListSeal { None, Intact, Broken };
ListSeal CheckSeal(std::string_view list);

}  // namespace Druv::Base
