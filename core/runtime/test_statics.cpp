/*
 * Reads the running executable's symbol table to find a class's changeable static variables that
 * no StaticGroup holds. FindUngroupedStatics maps the program's own file, keeps the variables that
 * lie in .data or .bss, and picks the class's by their demangled names. A symbol's value is an
 * address as linked, so LoadAddress is added before StaticGroup is asked. The file needs its
 * .symtab section: without one no variable is found, and the search throws.
 */
#include "core/runtime/test_statics.h"

#include <cctype>
#include <cstdint>
#include <cstdlib>
#include <filesystem>
#include <memory>
#include <span>
#include <string_view>

#include <cxxabi.h>
#include <elf.h>
#include <fcntl.h>
#include <link.h>
#include <sys/mman.h>
#include <unistd.h>

#include "core/runtime/static_group.h"
#include "engine/base/error.h"

namespace Druv::Base {

namespace {

scenix::SharedRef<const char> MapOwnProgram() {
  const auto path = std::filesystem::read_symlink("/proc/self/exe");
  const size_t size = std::filesystem::file_size(path);
  const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
  void* const image = mmap(nullptr, size, PROT_READ, MAP_PRIVATE, file, 0);
  // The mapping stays valid without the descriptor. When open fails, mmap gets -1 and fails as
  // well, so the one check below covers both.
  close(file);
  if (image == MAP_FAILED) throw scenix::Error("can't read the running program");
  return {static_cast<const char*>(image), [=](const char*) { munmap(image, size); }};
}

uintptr_t LoadAddress() {
  uintptr_t address = 0;
  const auto takeFirst = [](dl_phdr_info* program, size_t, void* result) {
    *static_cast<uintptr_t*>(result) = program->dlpi_addr;
    // A result other than 0 ends the walk after the first entry, which is the main program.
    return 1;
  };
  dl_iterate_phdr(takeFirst, &address);
  return address;
}

std::string ReadableName(const char* symbol) {
  // The demangler allocates with malloc, so free has to release the name. For a symbol that isn't
  // a mangled C++ name it gives null, which becomes an empty string.
  const std::unique_ptr<char, decltype(&std::free)> name(
      abi::__cxa_demangle(symbol, nullptr, nullptr, nullptr), &std::free);
  return name ? name.get() : "";
}

}  // namespace

std::vector<std::string> FindUngroupedStatics(const std::string& className) {
  const auto program = MapOwnProgram();
  const char* const image = program.get();
  const auto& head = *reinterpret_cast<const Elf64_Ehdr*>(image);
  const std::span sections(reinterpret_cast<const Elf64_Shdr*>(image + head.e_shoff), head.e_shnum);
  const auto isVariable = [&](const Elf64_Sym& symbol) {
    // Reserved section indexes, such as that of absolute symbols, lie beyond the table and are
    // refused before they could index it.
    if (ELF64_ST_TYPE(symbol.st_info) != STT_OBJECT || symbol.st_shndx >= sections.size()) {
      return false;
    }
    const std::string_view section =
        image + sections[head.e_shstrndx].sh_offset + sections[symbol.st_shndx].sh_name;
    return section == ".data" || section == ".bss";
  };

  std::vector<std::string> ungrouped;
  bool hasStatics = false;
  for (const Elf64_Shdr& table : sections) {
    if (table.sh_type != SHT_SYMTAB) continue;
    const char* const names = image + sections[table.sh_link].sh_offset;
    const std::span symbols(reinterpret_cast<const Elf64_Sym*>(image + table.sh_offset),
                            table.sh_size / sizeof(Elf64_Sym));
    for (const Elf64_Sym& symbol : symbols) {
      if (!isVariable(symbol)) continue;
      const std::string name = ReadableName(names + symbol.st_name);
      if (!name.starts_with(className + "::")) continue;
      hasStatics = true;
      // Foo::Run()::count gives count, and Foo::kLimit gives kLimit, a constant. A variable named
      // key isn't one, as its second letter is small.
      const std::string_view own = std::string_view(name).substr(name.rfind(':') + 1);
      const bool isConstant = own.size() > 1 && own[0] == 'k' && std::isupper(own[1]) != 0;
      const auto* address = reinterpret_cast<const void*>(LoadAddress() + symbol.st_value);
      if (!isConstant && !StaticGroup::IsGrouped(address)) ungrouped.push_back(name);
    }
  }
  if (!hasStatics) throw scenix::Error("the program has no static variables of " + className);
  return ungrouped;
}

}  // namespace Druv::Base
