/*
 * Checks the converter by its results: the rich text and the messages on the standard output for
 * whole texts, the sizes for single values, and the tree and the steps as a Lua script sees them.
 * The first test and the script use the shared instance, while the sizes use converters of their
 * own.
 */
#include "ui/richtext/html/html_to_rtf.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/lua/lua_env.h"

namespace Druv::Script {
namespace {

// All cases run one after another on the same instance, so those that follow a failed one also
// show that parse starts afresh.
TEST(HtmlToRtfTest, ConvertsWhatItKnowsAndTellsOfTheRest) {
  // An empty message means that nothing at all may be printed.
  struct Case {
    std::string html, text, message = "";
  };
  // Far more open elements than the reader's limit of 200; it has to end in a message and not in
  // an exhausted stack.
  std::string deep;
  for (int i = 0; i < 100000; ++i) deep += "<b>";
  for (const Case& each : std::vector<Case>{
           {"<p><p>x</p></p>", "\nx"},
           {"<strong>A</strong><br/><em>B</em>", "<b>A</b>\n<i>B</i>"},
           {R"(<font color="#ff0000" size="4">X</font>)",
            "<color=#ff0000><size=36.5>X</size></color>"},
           {R"-(<span style="color:rgb( 255, 0,9 );font-size:12px">X</span>)-",
            "<color=#ff0009><size=24>X</size></color>"},
           {R"(<span style="color:red; font-size:12px">X</span>)", "<color=red>X</color>",
            R"(Span style " font-size" is not support.)"},
           {R"-(<span style="color:rgb(256,0,0)">X</span>)-", "<color=>X</color>", "syntex error"},
           {"Hello wörld&nbsp;&lt;ÿ", "Hellowörld <ÿ"},
           {"&copy;", "", "invalid symbol :copy"},
           {"x<!-- c -->y", "x"},
           {"<del>x</del>y", "y"},
           {"<表>x</表>", "", "Invalid html tag : 表"},
           {"a\n<br>", "", "input (2,5) error: error syntex tag br not closed."},
           {"<p>a<!-- c -->b</p>", "", "tag p not closed."},
           {"<b x=\"", "", "string not close."},
           {"<b x>", "", "syntex error."},
           {deep, "", "not closed."},
       }) {
    // Cut short, as the deepest case is 300,000 characters long.
    SCOPED_TRACE(each.html.substr(0, 80));
    // Only the conversion is captured, and the capture ends before the checks, so that their own
    // failure output isn't swallowed.
    testing::internal::CaptureStdout();
    const std::string text = HtmlToRtf::GetInstance()->to_richtext(each.html);
    const std::string printed = testing::internal::GetCapturedStdout();
    EXPECT_EQ(text, each.text);
    EXPECT_EQ(printed.empty(), each.message.empty());
    EXPECT_THAT(printed, testing::HasSubstr(each.message));
  }
}

// A bare 2 gives 2 * 5 + 20 = 30. The long pixel value is beyond 32 bits and comes back undoubled,
// and without a number the medium size of 35 holds.
TEST(HtmlToRtfTest, FontSizes) {
  for (const auto& [size, expected] : {std::pair(" x-large ", "50"),
                                       {"2", "30"},
                                       {"50%", "17"},
                                       {"99999999999px", "99999999999"},
                                       {"%", "35"},
                                       {"", "35"}}) {
    EXPECT_EQ(HtmlToRtf().font_size(size), expected);
  }
}

TEST(HtmlToRtfTest, ScriptsWalkTheTree) {
  // Lists count from 1 in the script, while the places of style_pop count from 0. Its two output
  // strings arrive as further results after the returned place. The span holds just a b element,
  // so without checkChild it has that tag but no content.
  scenix::LuaEnv().Run(R"(
    local html = CS.Druv.Script.HtmlToRtf.Instance
    local tag = html:parse('<span a="1"><b>x</b></span>').content[1]
    assert(tag:is_tag() and tag.ident == "span" and tag.attributes.a == "1")
    assert(html:checkHaveTag(tag, "b", false) and not html:checkHaveContent(tag, false))
    assert(html:to_richtext(tag.content[1]) == html:to_richtext("<b>x</b>"))
    local next, key, value = html:style_pop("a:b;c:d", 0)
    assert(next == 4 and key == "a" and value == "b"))");
}

}  // namespace
}  // namespace Druv::Script
