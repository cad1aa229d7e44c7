#pragma once

#include <cstdint>
#include <filesystem>
#include <span>
#include <string_view>

namespace scenix::pack {

// Takes `folder` for new output. What an earlier run left there is removed; a folder with anything
// else in it is refused with an Error, and stays as it is.
void ClaimOutput(const std::filesystem::path& folder);
// Ends the run: what lies in `folder` now is its output, for the next ClaimOutput.
void SealOutput(const std::filesystem::path& folder);

// Writes a file that nobody reads yet, making its folder when missing.
void WriteOutput(const std::filesystem::path& file, std::span<const uint8_t> content);
void WriteOutput(const std::filesystem::path& file, std::string_view content);

// Makes a zip archive of the files below `folder`. The same files give the same bytes.
void ArchiveFolder(const std::filesystem::path& folder, const std::filesystem::path& archive);

// Makes a zip archive that holds one file.
void ArchiveFile(const std::filesystem::path& file, const std::filesystem::path& archive);

}  // namespace scenix::pack
