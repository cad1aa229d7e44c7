/*
 * Sets scripts against the collector while C++ reads values for them. A Shelf is registered once
 * for the process, and each script runs in a LuaEnv of its own, where it reaches the class as
 * CS.Mirror.Shelf. The first test lets finalizers replace the fields that are being read; the
 * other two watch the peak of collectgarbage "count" against its value after a full collection.
 */
#include "engine/lua/collector.h"

#include <gtest/gtest.h>

#include "engine/lua/test_scripts.h"
#include "engine/object/register.h"

namespace Mirror {

// The getters return references and Tell passes its fields on by reference, so what is read is the
// field itself, which a finalizer may replace. Getters that returned copies would leave less to
// test.
class Shelf {
 public:
  using Books = std::vector<std::string>;
  using Prices = std::map<std::string, std::string>;

  const std::string& GetLabel() const { return label; }
  const Books& GetBooks() const { return books; }
  const Prices& GetPrices() const { return prices; }
  std::string Judge(const scenix::Value& opinion) const { return scenix::ToText(opinion); }
  void Move(scenix::Vector3) const {}
  void Tell(const scenix::Delegate<void(const std::string&, const Books&)>& listener) const {
    listener(label, books);
  }

  std::string label;
  scenix::Bytes cover;
  Books books;
  Prices prices;
};
// A constant at namespace scope, so that the class is registered before main runs any test.
const auto kShelf = scenix::Register<Shelf>()
                        .Field<&Shelf::label>()
                        .Field<&Shelf::cover>()
                        .Field<&Shelf::books>()
                        .Field<&Shelf::prices>()
                        .Method<&Shelf::GetLabel>()
                        .Method<&Shelf::GetBooks>()
                        .Method<&Shelf::GetPrices>()
                        .Method<&Shelf::Judge>()
                        .Method<&Shelf::Move>()
                        .Method<&Shelf::Tell>();

namespace {

using scenix::ExpectScript;
using scenix::LuaEnv;

// Each round of the collector ends a value whose finalizer gives all fields new content, and each
// of its steps is a round.
constexpr char kRenewing[] = R"(
  shelf, rounds = CS.Mirror.Shelf(), 0
  local function Renew()
    rounds = rounds + 1
    local text = string.char(97 + rounds % 26):rep(100)
    shelf.label, shelf.cover = text, text
    shelf.books, shelf.prices = {}, {}
    for i = 1, 1 + rounds % 20 do shelf.books[i], shelf.prices[text .. i] = text, text end
    getmetatable(newproxy(true)).__gc = Renew
  end
  Renew()
  function IsWhole(text) return #text == 100 and text == text:sub(1, 1):rep(100) end
  collectgarbage("setpause", 0)
  collectgarbage("setstepmul", 10000000)
  collectgarbage()
)";

// After the first Renew, rounds is 1: label is "b" 100 times, and there are two books and two
// prices, with keys of 101 characters. A text that was replaced halfway would fail IsWhole by its
// length or by mixed letters.
TEST(Collector, FinalizersChangeNothingThatIsJustRead) {
  for (const char* read : {
           "assert(IsWhole(shelf.label))",
           "assert(IsWhole(shelf:GetLabel()))",
           "assert(IsWhole(shelf.cover))",
           "local text = shelf.books[1] assert(not text or IsWhole(text))",
           "for _, text in ipairs(shelf:GetBooks()) do assert(IsWhole(text)) end",
           "for key, text in pairs(shelf:GetPrices()) do assert(IsWhole(text) and #key > 100) end",
           "for key in pairs(shelf.prices) do assert(IsWhole(key:sub(1, 100))) end",
           R"(shelf:Tell(function(label, books)
                assert(IsWhole(label))
                for _, text in ipairs(books) do assert(text == label) end
              end))",
       }) {
    SCOPED_TRACE(read);
    LuaEnv env;
    // The last assertion proves that finalizers ran during the reads. Without it the test would
    // also pass if the collector had stood still.
    ExpectScript(env, std::string(kRenewing) + "for i = 1, 100 do " + read + " end " +
                          "assert(rounds >= 100, rounds)");
  }
}

// What C++ makes for a script is collected too when the script itself makes nothing.
TEST(Collector, GarbageThatOnlyCallsMakeIsCollected) {
  LuaEnv env;
  // Each list that GetBooks gives is dropped at once, so a peak of four times the start means that
  // the dropped ones pile up.
  ExpectScript(env, R"(
    local shelf = CS.Mirror.Shelf()
    for i = 1, 1000 do shelf.books[i] = "book " .. i end
    collectgarbage()
    local before = collectgarbage "count"
    local most = 0
    for i = 1, 3000 do
      shelf:GetBooks()
      most = math.max(most, collectgarbage "count")
    end
    assert(most < 4 * before, most)
  )");
}

// Reading a value may call a script of its own, which may run for long.
TEST(Collector, ScriptsThatReadingCallsDontFillTheMemory) {
  for (const char* read : {
           "shelf:Judge(setmetatable({}, {__tostring = function() return Work() .. '' end}))",
           "shelf:Move(setmetatable({}, {__index = function() return Work() end}))",
       }) {
    SCOPED_TRACE(read);
    LuaEnv env;
    // Work keeps just its latest table in `kept`, so nearly all of the 20000 are garbage. That
    // `most` is above 0 shows that the read did call Work.
    ExpectScript(env, std::string(R"(
      local shelf = CS.Mirror.Shelf()
      local most = 0
      local function Work()
        for i = 1, 20000 do
          kept = {i}
          most = math.max(most, collectgarbage "count")
        end
        return 1
      end
      collectgarbage()
      local before = collectgarbage "count"
    )") + read + " assert(most > 0 and most < 4 * before, most)");
  }
}

}  // namespace
}  // namespace Mirror
