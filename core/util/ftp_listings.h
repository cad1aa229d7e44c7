#pragma once

#include <string>
#include <vector>

// Reads what FTP servers list.
namespace Druv::Base::FtpListings {

using Lines = std::vector<std::string>;

Lines SplitListing(const std::string& listing);
// Of a detailed listing: the line of the total, and those of "." and "..".
bool IsNoEntry(const std::string& line);
Lines NotEmpty(Lines lines);  // throws Error when they are
// Those that begin with what stands before the "*"; all for "" and "*.*". Throws Error for another
// mask without one.
void KeepMatching(Lines& names, const std::string& mask);
bool Holds(const Lines& names, const std::string& wanted);  // blanks around them don't count

// In a line of details the name begins at a fixed column, unless wider fields before it push it to
// the right.
constexpr size_t kNameColumn = 54;
std::string NameIn(const std::string& line);

}  // namespace Druv::Base::FtpListings
