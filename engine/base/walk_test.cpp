/*
 * Changes containers from inside a walk and checks which items are still visited. Lists cover
 * removal, insertion and reordering; maps and a set are replaced as a whole during the walk. The
 * visited texts are gathered after each change, so they also show that the walk holds its own copy
 * of the current item.
 */
#include "engine/base/walk.h"

#include <functional>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <unordered_map>

#include <gmock/gmock.h>

#include "engine/base/ordered_map.h"

namespace scenix {
namespace {

using testing::ElementsAre;

using List = std::vector<std::shared_ptr<std::string>>;

TEST(Walk, VisitsWhatIsStillInAList) {
  struct Case {
    const char* when;
    std::function<void(List&, const std::string&)> change;
    std::string visited;
  };
  const auto erase = [](List& list, const std::string& text) {
    std::erase_if(list, [&](const auto& item) { return *item == text; });
  };
  // The walk remembers a to e at the start. When each visit removes the following letter, a takes
  // out b, c takes out d, and e finds no f, hence "ace".
  const Case cases[] = {
      {"nothing changes", [](List&, const std::string&) {}, "abcde"},
      {"each takes itself out", erase, "abcde"},
      {"the next one goes",
       [&](List& list, const std::string& text) { erase(list, {static_cast<char>(text[0] + 1)}); },
       "ace"},
      {"the first ones go",
       [&](List& list, const std::string& text) {
         // With a and b gone, d moves from index 3 to 1, in front of where the walk looks first,
         // and must still be found.
         if (text == "c") list.erase(list.begin(), list.begin() + 2);
       },
       "abcde"},
      {"all go", [](List& list, const std::string&) { List().swap(list); }, "a"},
      {"new ones come in front and behind",
       [](List& list, const std::string&) {
         // Each visit shifts the remaining items by one; neither x nor y was there at the start,
         // so neither is visited.
         list.insert(list.begin(), std::make_shared<std::string>("x"));
         list.push_back(std::make_shared<std::string>("y"));
       },
       "abcde"},
      {"the order turns round",
       [](List& list, const std::string&) { std::reverse(list.begin(), list.end()); }, "abcde"},
  };
  for (const Case& one : cases) {
    SCOPED_TRACE(one.when);
    List list;
    for (const char letter : std::string("abcde")) {
      list.push_back(std::make_shared<std::string>(1, letter));
    }
    std::string visited;
    for (const auto& item : Walk(list)) {
      one.change(list, *item);
      visited += *item;  // it lives, whether it is in the list or not
    }
    EXPECT_EQ(visited, one.visited);
  }
}

template <class Map>
std::vector<std::string> ChangeWhileWalking(Map map) {
  std::vector<std::string> visited;
  for (const auto& [key, value] : Walk(map)) {
    if (key == 1) {
      // Replaces everything while 1 is visited. Its value is still "one", as that was copied
      // before; 2 is gone, 3 is looked up on its turn and gives the new text, and 4 came too late.
      map = Map{{1, "gone"}, {3, "new three"}, {4, "four"}};
    }
    visited.push_back(value);
  }
  return visited;
}

TEST(Walk, GivesTheEntriesOfAMapAsTheyAre) {
  const std::initializer_list<std::pair<const int, std::string>> entries = {
      {1, "one"}, {2, "two"}, {3, "three"}};
  EXPECT_THAT(ChangeWhileWalking(std::map<int, std::string>(entries)),
              ElementsAre("one", "new three"));
  EXPECT_THAT(ChangeWhileWalking(OrderedMap<int, std::string>(entries)),
              ElementsAre("one", "new three"));
}

TEST(Walk, VisitsWhatIsStillInASet) {
  std::set<std::string> names = {"a", "b", "c"};
  std::string visited;
  for (const std::string& name : Walk(names)) {
    // This destroys the element being visited, yet `name` stays usable. b is gone by its turn, c
    // is present again, and d wasn't there at the start.
    names = {"c", "d"};
    visited += name;
  }
  EXPECT_EQ(visited, "ac");
}

}  // namespace
}  // namespace scenix
