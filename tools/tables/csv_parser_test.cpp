/*
 * Sends tables through the parser from text and from files and compares rows, names, saved bytes
 * and log lines, then checks the switches of BConfig. Several steps use the table or the file that
 * an earlier step left, so their order matters.
 */
#include "tools/tables/csv_parser.h"

#include <gmock/gmock.h>

#include "tools/project/test_project.h"
#include "tools/tables/b_config.h"

namespace global {
namespace {

using CSVParserTest = tools::TestProject;

TEST_F(CSVParserTest, RowsCountFromTheLastHeader) {
  // Six lines remain without the empty one: a note, two headers and three rows, which makes the
  // bias 3. The note's cell comes before there are names, and "more" is a third cell for two
  // columns, hence the two errors.
  const auto table =
      CSVParser::LoadFileData("note\r\n{name}id,title\n{type}int,text\n\n1,a\n2,a,more\n3");
  EXPECT_EQ(log.Take(),
            (Texts{"Error: 添加第0列失败，超出最大列:0", "Error: 添加第2列失败，超出最大列:2"}));
  EXPECT_EQ(table->colName, (Texts{"id", "title"}));
  EXPECT_EQ(table->MaxRecord(), 3);
  EXPECT_EQ(table->GetRecord(0)->Get("id"), "1");
  EXPECT_EQ(table->GetRecord(0)->idx, 4);
  EXPECT_EQ(table->GetRecord("title", "a").size(), 2u);
  // The note and the row "3" both lack a title; the row comes last.
  EXPECT_EQ(table->GetRecord("title", std::nullopt).back(), table->GetRecord(2));
  // Rows 3 and -4 give the places 6 and -1, just outside the six lines. The messages count rows
  // from 1 and show 4 and -3.
  EXPECT_FALSE(table->GetRecord(3) || table->GetRecord(-4));
  EXPECT_EQ(log.Take(), (Texts{"Error: 最大行数:3,行数越界:4", "Error: 最大行数:3,行数越界:-3"}));
  table->ClearRecord(false);
  EXPECT_EQ(table->MaxRecord(), 0);

  EXPECT_EQ(CSVParser::LoadFileData("{name}id,{x}y,z")->colName, (Texts{"id,{x}y", "{x}y", "z"}));
}

TEST_F(CSVParserTest, FilesKeepEmptyLinesAndTheirEncoding) {
  // Each kind of line end occurs once, and the empty line counts as a row: three rows follow the
  // header.
  Write("in.csv", "{name}id,名\r1,剑\r\n\n2,b\n");
  const auto table = CSVParser::Load("in.csv", "utf-8");
  EXPECT_EQ(table->MaxRecord(), 3);
  ASSERT_TRUE(CSVParser::Save("wide.csv", table, "utf-16"));
  // The file is UTF-16 although UTF-8 is named, so this passes only if the mark wins.
  ASSERT_TRUE(CSVParser::Save("out.csv", CSVParser::Load("wide.csv", "utf-8"), "utf-8"));
  const std::string saved = "\uFEFF{name}id,名\r\n1,剑\r\n,\r\n2,b";
  EXPECT_EQ(Read("out.csv"), saved);
  EXPECT_EQ(log.Take().back(), "Warning: 保存:out.csv, 成功。");

  EXPECT_FALSE(CSVParser::Save("out.csv", table, "runes"));
  EXPECT_EQ(Read("out.csv"), saved);
  EXPECT_THROW(CSVParser::Load("out.csv", "runes"), scenix::Error);
  EXPECT_FALSE(CSVParser::Load("none.csv", "utf-8") || CSVParser::LoadFileData(""));
  EXPECT_THAT(log.Take(), testing::ElementsAre(testing::StartsWith("Error: 保存:out.csv, 失败。"),
                                               "Error: 文件不存在:" + (root / "none.csv").string(),
                                               "Error: 文件内容为空"));
}

TEST_F(CSVParserTest, CodePagesHaveNoMarkAndLoseWhatTheyLack) {
  const std::string gbk = "{name}id,\xC3\xFB\r\n1,\xBD\xA3";
  Write("in.csv", gbk);
  const auto table = CSVParser::Load("in.csv", "GBK");
  // The same table is saved three ways: GB2312 gives back the input bytes, ASCII puts "?" for each
  // character it lacks, and UTF-8 adds a mark.
  const std::pair<std::string, std::string> cases[] = {
      {"gb2312", gbk}, {"ASCII", "{name}id,?\r\n1,?"}, {"utf-8", "\uFEFF{name}id,名\r\n1,剑"}};
  for (const auto& [encoding, saved] : cases) {
    EXPECT_TRUE(CSVParser::Save("out.csv", table, encoding));
    EXPECT_EQ(Read("out.csv"), saved) << encoding;
  }
  log.Take();
}

TEST(BConfigTest, UnknownSwitchesAreOff) {
  EXPECT_TRUE(BConfig::Instance()->GetConfig("IsOfflineOn"));
  EXPECT_FALSE(BConfig::Instance()->GetConfig("isofflineon"));
}

}  // namespace
}  // namespace global
