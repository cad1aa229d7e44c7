#pragma once

#include <string>
#include <vector>

namespace Druv::Base {

// The static variables of a class (by its full C++ name) and of its methods that can be changed and
// are in no StaticGroup, out of the running program's symbols. Constants, named like kLimit,
// aren't counted. Throws Error when the class has no static variables at all: the name is wrong.
std::vector<std::string> FindUngroupedStatics(const std::string& className);

}  // namespace Druv::Base
