/*
 * Checks through the public calls that a later assembly replaces an earlier one of its name and
 * that unsuitable images throw Error. Loaded assemblies stay for the whole process, so the first
 * test compares counts instead of expecting a fixed number.
 */
#include "engine/code/code_loader.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/base/bytes.h"
#include "engine/base/error.h"
#include "engine/object/class.h"

namespace scenix {
namespace {

Bytes CodeImage(std::string_view text) {
  return Bytes(text.begin(), text.end());
}

TEST(CodeLoader, TheLastAssemblyOfANameCounts) {
  CodeLoader::LoadAssembly(CodeImage(R"({"assembly": "Twice"})"));
  // Counted with the first "Twice" already in, so replacing it must leave the number unchanged.
  const size_t count = CodeLoader::GetAssemblies().size();
  const auto second =
      CodeLoader::LoadAssembly(CodeImage(R"({"assembly": "Twice", "classes": ["scenix.Scenes"]})"));
  EXPECT_THAT(second->classes, testing::ElementsAre(Class::Find("scenix.Scenes")));
  EXPECT_THAT(CodeLoader::GetAssemblies(),
              testing::AllOf(testing::SizeIs(count), testing::Contains(second)));
}

TEST(CodeLoader, RefusesWhatItDoesNotKnow) {
  for (const char* text :
       {"",
        "\x7f"
        "ELF",
        "[]", R"({"metadata": "A"})", R"({"assembly": "A", "classes": ["No.Such"]})",
        R"({"assembly": "A", "classes": ["Scenes"]})"}) {
    EXPECT_THROW(CodeLoader::LoadAssembly(CodeImage(text)), Error) << text;
  }
  // A well-formed image of the other kind is refused too.
  EXPECT_THROW(CodeLoader::RegisterMetadata(CodeImage(R"({"assembly": "A"})")), Error);
}

}  // namespace
}  // namespace scenix
