#include <gtest/gtest.h>

#include "engine/asset/asset.h"
#include "engine/asset/bundle_file.h"
#include "engine/base/error.h"

namespace scenix {
namespace {

std::shared_ptr<const ByteSource> Container(const char* text) {
  const std::string_view content(text);
  return ByteSource::FromMemory(
      PackBundle("resources", {{"text", "i18n/default", Bytes(content.begin(), content.end())}})
          .bytes);
}

TEST(Resources, GiveTheSameAssetAtEveryCall) {
  EXPECT_FALSE(Resources::Load("i18n/default"));
  Resources::Open(Container("\xEF\xBB\xBFhello"));
  const auto text = Resources::Load<TextAsset>("i18n/default");
  ASSERT_TRUE(text);
  EXPECT_EQ(text->GetText(), "hello");
  EXPECT_EQ(text->GetBytes().size(), 8u);
  EXPECT_EQ(Resources::Load("i18n/default"), text);
  EXPECT_FALSE(Resources::Load("default"));

  EXPECT_THROW(Resources::Open(ByteSource::FromMemory({1, 2, 3})), Error);
  EXPECT_TRUE(text);
  Resources::Open(Container("bye"));
  EXPECT_FALSE(text);
  EXPECT_EQ(Resources::Load<TextAsset>("i18n/default")->GetText(), "bye");
  Resources::Close();
  ObjectTable::EndFrame();
}

}  // namespace
}  // namespace scenix
