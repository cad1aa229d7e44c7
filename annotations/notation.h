#pragma once

#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "annotations/declarations.h"
#include "engine/object/class.h"

namespace scenix::annotations {

// A parameter or result as a script sees it.
struct Passed {
  std::string name;
  std::string type;
  std::string comment = {};
  bool isOptional = false;
};

struct Signature {
  std::vector<Passed> parameters;
  std::vector<Passed> results;
  std::string made = {};  // what the class T that is given must be, when the result is a T
  std::string comment = {};

  // "fun(id: integer): boolean"
  std::string AsType() const;
};

// Writes what the registrations tell in the notation of the Lua language server. Headers add names
// and comments.
class Notation {
 public:
  explicit Notation(const Declarations& headers) : headers_(headers) {}

  // Whether a script gets a value, gives it, or finds it in a field and may assign it there.
  enum class Side { Gets, Gives, Holds };

  std::string Of(const TypeInfo& type, Side side, std::string_view scope = {},
                 std::string_view declared = {});
  std::string Of(const Class& type);
  static std::string NameOf(const Class& type);
  std::string OfField(const FieldInfo& field);
  // A method has a type parameter only when it is `main`: overloads can't.
  Signature Of(const MethodInfo& method, bool isMain);

  std::string CommentOn(const Class& type) const;
  std::string CommentOn(const FieldInfo& field) const;
  std::string CommentOn(const Class& type, const Constant& constant) const;

  // The classes that were written as a type so far.
  const std::set<const Class*>& GetMentioned() const noexcept { return mentioned_; }

 private:
  Signature Of(const FunctionType& type, bool isOfScript, std::string_view scope,
               const std::vector<Declaration>& declared);

  const Declarations& headers_;
  std::set<const Class*> mentioned_;
};

// The class of an object, record or vector; null for other values.
const Class* ClassOfValue(const TypeInfo& type) noexcept;

// A name that a script can spell as one: "end_" for "end".
std::string ToWord(std::string_view name);

}  // namespace scenix::annotations
