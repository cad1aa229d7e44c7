/*
 * Checks a tag item's way through JSON and the clipboard, and the folder check that looks up
 * listed names under the effects folder.
 */
#include "tools/project/res_tag.h"

#include "tools/project/folder_checker.h"
#include "tools/project/test_project.h"

namespace global {
namespace {

using namespace scenix;
using ResourceBookTest = tools::TestProject;

TEST_F(ResourceBookTest, ClipboardSplitsAtBlanksAndJoinsWithLines) {
  auto item = ResTag::ToObj<ResTagItem>(R"({"tag": "t", "list": ["a"]})");
  // The accent is a character of its own here and is expected back joined to its letter.
  Device::SetClipboard("x\ny  e\u0301");
  item.ImportClipBoard();
  EXPECT_EQ(ResTag::ToJson(ToValue(item)),
            R"({"tag":"t","adds":[],"list":["a","x\ny","","é"],"clist":[]})");
  item.ExportClipBoard();
  EXPECT_EQ(Device::GetClipboard(), "a\nx\ny\n\né\n");
}

TEST_F(ResourceBookTest, ListedFoldersAreCounted) {
  EXPECT_THROW(FolderChecker::CheckFolder(), Error);
  // Blanks, the backslash, ".meta" and the empty line are cleared away, which leaves fire/big and
  // ice; only the first has a folder.
  Write("Assets/Scripts/ExecLua/list.txt", " fire\\big.meta \r\n\r\nice");
  Write("Assets/Art/Effects/Effects/fire/big/a", "");
  FolderChecker::Main({});
  const std::string at = "Log: " + (root / "Assets/Art/Effects/Effects/").string();
  EXPECT_EQ(log.Take(), (Texts{at + "fire/big", at + "fire/big True", at + "ice", at + "ice False",
                               "Log: allNum=2 dirNum=1"}));
}

}  // namespace
}  // namespace global
