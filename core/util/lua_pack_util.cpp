/*
 * Lays out a pack in memory and writes it to disk. Pack walks the files twice in the same order:
 * the first pass works out the entries, their offsets and the total size, the second appends names
 * and contents behind the header and the entries. Both passes must skip the same files, or the
 * offsets point at the wrong records. Records are written field by field, so neither struct
 * padding nor the machine's byte order reaches the file.
 */
#include "core/util/lua_pack_util.h"

#include <algorithm>
#include <concepts>
#include <vector>

#include <locale.h>
#include <wctype.h>

#include "engine/base/file.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/object/register.h"

namespace LuaVFS {

namespace {

constexpr uint64_t kPage = 4096;

// Appends the lowest byte first and as many bytes as T has, so changing a field's type changes the
// file layout. The magic 0x5041554C becomes 4C 55 41 50.
template <std::unsigned_integral T>
void Put(scenix::Bytes& writer, T value) {
  for (size_t i = 0; i < sizeof(T); ++i) writer.push_back(static_cast<uint8_t>(value >> 8 * i));
}

// Of every alphabet: packs also come from tools that know them all.
char16_t Lower(char16_t unit) {
  // Created once, on the first call, and kept for the life of the process. Where it can't be had,
  // towlower follows the locale currently set.
  static const locale_t unicode = newlocale(LC_CTYPE_MASK, "C.UTF-8", locale_t());
  return static_cast<char16_t>(unicode == locale_t() ? towlower(unit) : towlower_l(unit, unicode));
}

}  // namespace

PackHeader PackHeader::Create(PackFlags flags, uint32_t count, uint64_t tocOffset,
                              uint64_t dataOffset) {
  // packSize stays 0 here; Pack sets it before the header is written.
  PackHeader header;
  header.flags = static_cast<uint16_t>(flags);
  header.count = count;
  header.tocOffset = tocOffset;
  header.dataOffset = dataOffset;
  return header;
}

uint64_t LuaPackUtil::Fnv1a64(std::string_view text) {
  uint64_t hash = 0xcbf29ce484222325;
  for (const char16_t unit : scenix::ToUtf16(text)) {
    // Lowering must come before the cut to eight bits. U+0141 becomes U+0142 and then 0x42; cut
    // first, it would pass for an "A" and end as 0x61.
    hash ^= static_cast<uint8_t>(unit == '\\' ? u'/' : Lower(unit));
    hash *= 0x100000001b3;
  }
  return hash;
}

// The order of the calls is the file format. The widths 4 + 2 + 2 + 4 + 5 * 8 add up to
// PackHeader::kSize, 52, which Pack relies on for the place of the entries.
void LuaPackUtil::WriteHeader(scenix::InOut<scenix::Bytes> writer, const PackHeader& header) {
  Put(writer, header.magic);
  Put(writer, header.version);
  Put(writer, header.flags);
  Put(writer, header.count);
  Put(writer, header.tocOffset);
  Put(writer, header.dataOffset);
  Put(writer, header.packSize);
  Put(writer, header.tocCRC64);
  Put(writer, header.dataCRC64);
}

// Two fields of 8 bytes and four of 4 make TocEntry::kSize, 32.
void LuaPackUtil::WriteToc(scenix::InOut<scenix::Bytes> writer, const TocEntry& entry) {
  Put(writer, entry.nameHash);
  Put(writer, entry.offset);
  Put(writer, entry.size);
  Put(writer, entry.zsize);
  Put(writer, entry.chunkId);
  Put(writer, entry.nameLen);
}

scenix::Bytes LuaPackUtil::Pack(const Files& files, bool isLZ4) {
  std::vector<TocEntry> entries;
  uint64_t end = 0;
  for (const auto& [name, content] : files) {
    if (content.empty()) continue;
    const auto size = static_cast<uint32_t>(content.size());
    // The offset is that of the name; the content starts nameLen bytes later. The ids count from 0
    // over the files kept, without gaps for skipped ones.
    entries.push_back({Fnv1a64(name), end, size, size, static_cast<uint32_t>(entries.size()),
                       static_cast<uint32_t>(name.size())});
    end += name.size() + content.size();
  }
  const uint64_t tocEnd = PackHeader::kSize + TocEntry::kSize * entries.size();
  // Rounds up to a whole page: one entry ends at 52 + 32 = 84, so the data starts at 4096. An end
  // at exactly 4096 stays there.
  const uint64_t dataOffset = (tocEnd + kPage - 1) / kPage * kPage;
  const PackFlags flags = isLZ4 ? PackFlags::LZ4 : PackFlags::RAW;
  PackHeader header = PackHeader::Create(flags, static_cast<uint32_t>(entries.size()),
                                         PackHeader::kSize, dataOffset);
  // The header goes first, so the final size has to be known before anything is written.
  header.packSize = dataOffset + end;

  scenix::Bytes pack;
  pack.reserve(header.packSize);
  WriteHeader(pack, header);
  for (const TocEntry& entry : entries) WriteToc(pack, entry);
  // Growing the buffer fills the gap behind the entries with zeros.
  pack.resize(dataOffset);
  for (const auto& [name, content] : files) {
    if (content.empty()) continue;
    pack.insert(pack.end(), name.begin(), name.end());
    pack.insert(pack.end(), content.begin(), content.end());
  }
  return pack;
}

void LuaPackUtil::RunPack(const Files& files, const std::string& outputFile, bool isLZ4) {
  const scenix::Bytes pack = Pack(files, isLZ4);
  // Counts as Pack does, without the empty files, so the log agrees with the header.
  const auto count = std::count_if(files.begin(), files.end(),
                                   [](const auto& file) { return !file.second.empty(); });
  scenix::WriteFileAtomic(outputFile, pack);
  scenix::Log::Info("Wrote {0} | files={1} | flags={2} | size={3:F1} KB", outputFile, count,
                    isLZ4 ? "LZ4" : "RAW", static_cast<double>(pack.size()) / 1024);
}

namespace {
const bool kPackFlags = scenix::RegisterEnum<PackFlags, PackFlags::RAW, PackFlags::LZ4>();
const auto kPackHeader = scenix::Register<PackHeader>()
                             .Field<&PackHeader::magic>()
                             .Field<&PackHeader::version>()
                             .Field<&PackHeader::flags>()
                             .Field<&PackHeader::count>()
                             .Field<&PackHeader::tocOffset>()
                             .Field<&PackHeader::dataOffset>()
                             .Field<&PackHeader::packSize>()
                             .Field<&PackHeader::tocCRC64>()
                             .Field<&PackHeader::dataCRC64>()
                             .Method<&PackHeader::Create>();
const auto kTocEntry = scenix::Register<TocEntry>()
                           .Field<&TocEntry::nameHash>()
                           .Field<&TocEntry::offset>()
                           .Field<&TocEntry::size>()
                           .Field<&TocEntry::zsize>()
                           .Field<&TocEntry::chunkId>()
                           .Field<&TocEntry::nameLen>();
const auto kPackUtil = scenix::Register<LuaPackUtil>()
                           .Method<&LuaPackUtil::RunPack>()
                           .Method<&LuaPackUtil::Fnv1a64>()
                           .Method<&LuaPackUtil::WriteHeader>()
                           .Method<&LuaPackUtil::WriteToc>();
}  // namespace

}  // namespace LuaVFS
