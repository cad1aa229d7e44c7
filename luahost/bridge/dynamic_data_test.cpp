#include "luahost/bridge/dynamic_data.h"

#include <set>
#include <vector>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/base/log_recorder.h"

namespace Wexel {
namespace {

using testing::ElementsAre;

TEST(DynamicData, ANameIsReplacedOnlyWhenAsked) {
  scenix::LogRecorder log;
  DynamicDataStructure record;
  record.SetInt("a", 1, false);
  record.SetInt("a", 2, false);
  EXPECT_EQ(record.GetInt("a"), 1);
  record.SetInt("a", 2, true);
  EXPECT_EQ(record.GetInt("a"), 2);
  record.SetObject("a", "text", false);  // kept apart
  EXPECT_TRUE(record.GetObject("b").IsNone());
  EXPECT_FALSE(record.GetBool("a"));
  EXPECT_THAT(log.Take(), ElementsAre("Error: SetInt, fieldName 已存在: a",
                                      "Error: GetBool, fieldName 不存在: a"));
}

TEST(DynamicData, ThePoolKeepsRecordsWithoutTheirValues) {
  scenix::LogRecorder log;
  std::vector<DynamicDataPool::Record> records;
  for (int i = 0; i < 25; ++i) records.push_back(DynamicDataPool::Get());
  records[0]->SetInt("a", 1, false);
  for (const auto& record : records) DynamicDataPool::Return(record);

  const std::set<DynamicDataPool::Record> known(records.begin(), records.end());
  const DynamicDataPool::Record first = DynamicDataPool::Get();
  EXPECT_EQ(first, records[0]);
  first->SetInt("a", 2, false);
  EXPECT_EQ(first->GetInt("a"), 2);
  int kept = 1;
  while (known.contains(DynamicDataPool::Get())) ++kept;
  EXPECT_EQ(kept, 21);
  EXPECT_THAT(log.Take(), testing::IsEmpty());
}

}  // namespace
}  // namespace Wexel
