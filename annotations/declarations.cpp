/*
 * Reads C++ headers line by line into a table of declarations by full name, with their comments,
 * types and parameters. HeaderReader gathers lines into a statement until it ends; Enter then
 * takes it as a scope, an alias, a function or a variable, and Add stores it under the names of
 * the open scopes. Comment lines wait for the next declaration or go on with the last one. The
 * lookups hand out spans into the table, which hold until more headers are read.
 */
#include "annotations/declarations.h"

#include <algorithm>
#include <cctype>
#include <utility>

#include <fmt/core.h>

#include "engine/base/file.h"
#include "engine/base/text.h"

namespace scenix::annotations {

namespace {

bool IsOfWord(char c) noexcept {
  return std::isalnum(static_cast<unsigned char>(c)) != 0 || c == '_';
}

std::string_view FirstWord(std::string_view text) noexcept {
  return {text.begin(), std::ranges::find_if_not(text, IsOfWord)};
}

std::string_view LastWord(std::string_view text) noexcept {
  size_t begin = text.size();
  while (begin > 0 && IsOfWord(text[begin - 1])) --begin;
  return text.substr(begin);
}

// Where the first of `wanted` stands that is in no brackets; else the end.
size_t FindOutside(std::string_view text, std::string_view wanted) noexcept {
  int depth = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    // Tested before the depth changes, so a bracket can be wanted itself: for Inside, the first
    // closing bracket at depth 0 is the partner.
    if (depth == 0 && wanted.find(text[i]) != wanted.npos) return i;
    if (std::string_view("<([{").find(text[i]) != wanted.npos) ++depth;
    if (std::string_view(">)]}").find(text[i]) != wanted.npos) --depth;
  }
  return text.size();
}

// What stands between the bracket at `begin` and its partner.
std::string_view Inside(std::string_view text, size_t begin) noexcept {
  // FindOutside gives the size of the text when it finds nothing; a `begin` like that is clamped
  // here and leaves an empty text.
  text.remove_prefix(std::min(begin + 1, text.size()));
  return text.substr(0, FindOutside(text, ">)]}"));
}

// "const std::string& name = {}"
Declaration ReadVariable(std::string_view text) {
  static constexpr std::string_view kTypes[] = {"bool",   "int",  "float",    "double",
                                                "size_t", "char", "unsigned", "long"};
  text = Trim(text.substr(0, FindOutside(text, "={")));
  const std::string_view name = LastWord(text);
  const std::string_view type = Trim(text.substr(0, text.size() - name.size()));
  // A last word after nothing, "const" or "::" belongs to the type: "std::string" splits into
  // "std::" and "string", and "unsigned int" ends in a word of kTypes.
  const bool isUnnamed = type.empty() || type == "const" || type.ends_with(':') ||
                         std::ranges::find(kTypes, name) != std::end(kTypes);
  if (isUnnamed) return {.type = std::string(text)};
  return {.name = std::string(name), .type = std::string(type)};
}

std::vector<Declaration> ReadParameters(std::string_view text) {
  std::vector<Declaration> parameters;
  while (!Trim(text).empty()) {
    const size_t end = FindOutside(text, ",");
    parameters.push_back(ReadVariable(text.substr(0, end)));
    text.remove_prefix(std::min(end + 1, text.size()));
  }
  return parameters;
}

}  // namespace

class HeaderReader {
 public:
  explicit HeaderReader(Declarations& to) : all_(to.all_) {}

  void ReadLine(std::string_view line) {
    const size_t slashes = line.find("//");
    const std::string_view code = Trim(line.substr(0, slashes));
    const size_t indent = std::min(line.find_first_not_of(' '), line.size());
    if (isInBody_) {
      // A body ends at the first line that starts with a brace at the indentation of the
      // statement's first line; deeper braces belong to inner blocks.
      isInBody_ = !(code.starts_with('}') && indent == bodyIndent_);
      return;
    }
    // A blank line cuts a comment off from the declaration below it; a bare "//" doesn't and
    // becomes an empty line in the comment.
    if (code.empty() && slashes == line.npos) return Forget();
    if (code.empty()) return ReadComment(line.substr(slashes + 2), slashes);
    if (code.starts_with('#')) return;
    if (code.starts_with('}') && statement_.empty()) return CloseScope();
    if (isInEnumeration_) {
      Add({.name = std::string(FirstWord(code))});
      return EndStatement(line, slashes);
    }
    if (statement_.empty()) bodyIndent_ = indent;
    statement_.append(" ").append(code);
    if (std::ranges::count(statement_, '(') > std::ranges::count(statement_, ')')) return;
    // Without this the label would stay in the statement and become the start of the next
    // declaration.
    if (code.ends_with(':') && code.starts_with('p')) return Forget();  // "public:"
    if (!code.ends_with('{') && !code.ends_with(';') && !code.ends_with('}')) return;
    Enter(code.ends_with('{'));
    EndStatement(line, slashes);
  }

 private:
  void EndStatement(std::string_view line, size_t slashes) {
    Forget();
    // Set before ReadComment, which compares the column with it. Without a comment it becomes
    // npos, so no later line counts as going on.
    besideColumn_ = slashes;
    if (slashes != line.npos) ReadComment(line.substr(slashes + 2), slashes);
  }

  // What begins right of a declaration is about that one, as are the lines that go on below it.
  void ReadComment(std::string_view text, size_t column) {
    if (text.starts_with(' ')) text.remove_prefix(1);
    std::string& comment = column == besideColumn_ && last_ != nullptr ? last_->comment : comment_;
    if (!comment.empty()) comment += '\n';
    comment += text;
  }

  void CloseScope() {
    if (!scopes_.empty()) scopes_.pop_back();
    isInEnumeration_ = false;
    Forget();
  }

  void Forget() {
    statement_.clear();
    comment_.clear();
  }

  // The statement, which may open a scope or a body.
  void Enter(bool opens) {
    std::string_view head = Trim(statement_);
    while (head.starts_with("template") || head.starts_with("[[")) {
      const size_t bracket = head.find_first_of("<[");
      // "template <class T>" has its bracket at 9 and 7 characters inside, so the head goes on at
      // 9 + 7 + 2 = 18. For "[[nodiscard]]" the inner pair counts as content: 0 + 11 + 2 = 13.
      head = Trim(head.substr(std::min(bracket + Inside(head, bracket).size() + 2, head.size())));
    }
    const std::string_view kind = FirstWord(head);
    const std::string_view rest = Trim(head.substr(kind.size()));
    // A parenthesis before "=" or "{" makes a function. That of "Event<void(int)> onFed" stands in
    // brackets and that of "x = Is(1)" comes too late, so both are variables.
    const size_t parenthesis = FindOutside(head, "(");
    if (kind == "namespace") {
      // An unnamed namespace is pushed as an empty name, so that its closing brace has something
      // to pop; Add skips it.
      scopes_.emplace_back(Trim(rest.substr(0, rest.find('{'))));
    } else if (kind == "class" || kind == "struct" || kind == "union" || kind == "enum") {
      // The spaces around the colon keep "House::Room" whole. "class alignas(64) House final :
      // public Place {" is cut to "class alignas(64) House", whose last word is the name.
      std::string_view name = head.substr(0, std::min(head.find(" : "), head.find_first_of("{;")));
      name = Trim(name);
      if (name.ends_with(" final")) name.remove_suffix(6);
      name = name.substr(name.rfind(' ') + 1);
      // A forward declaration has no brace and isn't recorded. Add runs before the scope is
      // pushed, else the class would be named inside of itself.
      if (head.find('{') != head.npos) Add({.name = std::string(name)});
      if (opens) scopes_.emplace_back(name);
      isInEnumeration_ = opens && kind == "enum";
    } else {
      isInBody_ = opens;
      if (kind == "using" && rest.find('=') != rest.npos) {
        Add({.name = std::string(FirstWord(rest)),
             .type = std::string(rest.substr(rest.find('=') + 1))});
      } else if (kind == "using" || kind == "friend" || head.find("operator") != head.npos ||
                 head.find("~") != head.npos || head.ends_with("= delete;")) {
        return;
      } else if (parenthesis < FindOutside(head, "={")) {
        Add({.name = std::string(LastWord(head.substr(0, parenthesis))),
             .isFunction = true,
             .parameters = ReadParameters(Inside(head, parenthesis))});
      } else {
        Add(ReadVariable(head.substr(0, FindOutside(head, ",;"))));
      }
    }
  }

  void Add(Declaration declaration) {
    if (!comment_.starts_with("---")) declaration.comment = std::move(comment_);  // else a heading
    std::string name;
    for (const std::string& scope : scopes_) name += scope.empty() ? "" : scope + "::";
    auto& named = all_[name + declaration.name];
    named.push_back(std::move(declaration));
    // The map keeps its vectors in place when it grows, and a vector grows here alone, where the
    // pointer is set anew.
    last_ = &named.back();
  }

  std::unordered_map<std::string, std::vector<Declaration>>& all_;
  std::vector<std::string> scopes_;
  std::string statement_;  // so far
  std::string comment_;    // that stands above it
  size_t bodyIndent_ = 0;
  bool isInBody_ = false;
  bool isInEnumeration_ = false;
  Declaration* last_ = nullptr;
  size_t besideColumn_ = std::string::npos;
};

void Declarations::ReadHeader(std::string_view text) {
  // A new reader for each header, so that a scope left open in one doesn't name what is in the
  // next.
  HeaderReader reader(*this);
  for (const std::string& line : Split(text, '\n')) reader.ReadLine(line);
}

void Declarations::ReadTree(const std::filesystem::path& root) {
  namespace fs = std::filesystem;
  for (auto entry = fs::recursive_directory_iterator(root); entry != end(entry); ++entry) {
    const std::string name = entry->path().filename();
    if (entry->is_directory() && (name.starts_with('.') || name.starts_with("build")))
      entry.disable_recursion_pending();
    else if (name.ends_with(".h"))
      ReadHeader(TryReadText(entry->path()).value_or(""));
  }
}

std::span<const Declaration> Declarations::Get(const std::string& fullName) const {
  const auto found = all_.find(fullName);
  if (found == all_.end()) return {};
  return found->second;
}

std::span<const Declaration> Declarations::Find(std::string_view scope,
                                                std::string_view name) const {
  // "Answer" in "Zoo::House" is looked for as "Zoo::House::Answer", "Zoo::Answer" and "Answer", in
  // this order.
  while (!scope.empty()) {
    const auto found = Get(fmt::format("{}::{}", scope, name));
    if (!found.empty()) return found;
    const size_t end = scope.rfind("::");
    scope = scope.substr(0, end == scope.npos ? 0 : end);
  }
  return Get(std::string(name));
}

std::span<const Declaration> Declarations::FindOnly(std::string_view name) const {
  std::span<const Declaration> only;
  for (const auto& [fullName, declarations] : all_) {
    const bool isNamed = fullName.ends_with(name) && declarations[0].name == name;
    // Overloads of one scope share an entry; a second entry makes the name ambiguous and gives
    // nothing.
    if (isNamed && !std::exchange(only, declarations).empty()) return {};
  }
  return only;
}

std::vector<Declaration> Declarations::FindParameters(std::string_view scope,
                                                      std::string_view type) const {
  const size_t parenthesis = type.find('(');
  if (parenthesis != type.npos) return ReadParameters(Inside(type, parenthesis));
  while (!type.empty() && !IsOfWord(type.back())) type.remove_suffix(1);
  // "const Answer&" is cut to "Answer". An alias is followed if it holds a parenthesis, so the
  // inner call reads the parameters at once and the recursion ends there.
  for (const Declaration& alias : Find(scope, LastWord(type))) {
    if (alias.type.find('(') != alias.type.npos) return FindParameters(scope, alias.type);
  }
  return {};
}

}  // namespace scenix::annotations
