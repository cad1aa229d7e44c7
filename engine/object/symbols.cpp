#include "engine/object/symbols.h"

#include <algorithm>
#include <cstdint>
#include <vector>

#include <link.h>

namespace scenix {

namespace {

// The table of symbols has no length of its own; its hash table ends with its last one.
uint32_t CountSymbols(const uint32_t* hash) noexcept {
  const uint32_t bucketCount = hash[0];
  const uint32_t firstHashed = hash[1];
  const uint32_t* buckets = hash + 4 + hash[2] * (sizeof(ElfW(Addr)) / sizeof(uint32_t));
  const uint32_t* chains = buckets + bucketCount;
  uint32_t last = *std::max_element(buckets, chains);
  if (last < firstHashed) return firstHashed;
  while ((chains[last - firstHashed] & 1) == 0) ++last;
  return last + 1;
}

// The functions that the program exports, by address. dladdr would search all of them each time.
std::vector<Symbol> ReadSymbols() {
  const ElfW(Sym)* table = nullptr;
  const char* names = nullptr;
  uint32_t count = 0;
  for (const ElfW(Dyn)* entry = _DYNAMIC; entry->d_tag != DT_NULL; ++entry) {
    const auto* at = reinterpret_cast<const void*>(entry->d_un.d_ptr);
    if (entry->d_tag == DT_SYMTAB) table = static_cast<const ElfW(Sym)*>(at);
    if (entry->d_tag == DT_STRTAB) names = static_cast<const char*>(at);
    if (entry->d_tag == DT_GNU_HASH) count = CountSymbols(static_cast<const uint32_t*>(at));
  }
  const ElfW(Addr) base = _r_debug.r_map->l_addr;
  std::vector<Symbol> symbols;
  for (const ElfW(Sym)* symbol = table; symbol != table + count; ++symbol) {
    if (ELF64_ST_TYPE(symbol->st_info) != STT_FUNC || symbol->st_shndx == SHN_UNDEF) continue;
    symbols.push_back({reinterpret_cast<const void*>(base + symbol->st_value),
                       names + symbol->st_name, ELF64_ST_BIND(symbol->st_info) != STB_GLOBAL});
  }
  std::ranges::sort(symbols, {}, &Symbol::code);
  return symbols;
}

}  // namespace

const Symbol* Symbol::At(const void* code) {
  static const std::vector<Symbol> symbols = ReadSymbols();
  const auto found = std::ranges::lower_bound(symbols, code, {}, &Symbol::code);
  return found != symbols.end() && found->code == code ? &*found : nullptr;
}

}  // namespace scenix
