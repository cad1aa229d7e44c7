/*
 * Turns registered types, methods and fields into Lua annotation text, with names and comments
 * from the headers. Of for a type calls itself for items, keys and callbacks, and the direction of
 * a value decides the form: a script may give more than it gets. A method starts from the
 * signature of its function type and is then adjusted for defaults, variable arguments and
 * generics. Classes named through Of are remembered, and GetMentioned hands them to the caller.
 */
#include "annotations/notation.h"

#include <algorithm>
#include <cctype>
#include <map>
#include <utility>

#include <fmt/core.h>

#include "annotations/lookup.h"
#include "engine/base/text.h"
#include "engine/lua/lua_env.h"
#include "engine/math/math.h"
#include "engine/object/json.h"

namespace scenix::annotations {

namespace {

using Form = TypeInfo::Form;
using Side = Notation::Side;

// The first comment that isn't empty speaks for all declarations of the name.
std::string CommentIn(std::span<const Declaration> declarations) {
  const auto found = std::ranges::find_if(
      declarations, [](const Declaration& each) { return !each.comment.empty(); });
  return found == declarations.end() ? "" : found->comment;
}

std::string Capitalized(std::string_view name) {
  return ToUpper(name.substr(0, 1)) + std::string(name.substr(1));
}

// "role" for Role, "socket_error" for SOCKET_ERROR
std::string Uncapitalized(std::string_view name) {
  // With a second capital the name is lowered as a whole: "UIPanel" gives "uipanel".
  const size_t capitals = name.size() > 1 && std::isupper(name[1]) != 0 ? name.size() : 1;
  return ToLower(name.substr(0, capitals)) + std::string(name.substr(capitals));
}

// For a parameter that has no name in its header.
std::string NameFor(const TypeInfo& type) {
  // Comes before the test for numbers, so that a number type with a class is named by its class
  // and not "number".
  if (type.type != nullptr && !type.type->GetFullName().empty()) {
    return Uncapitalized(type.type->GetShortName());
  }
  if (type.IsNumber()) return "number";
  switch (type.form) {
    case Form::Bool:
      return "flag";
    case Form::Text:
    case Form::TextView:
      return "text";
    case Form::Bytes:
      return "bytes";
    case Form::Vector2:
    case Form::Vector3:
    case Form::Vector4:
      return "vector";
    case Form::Quaternion:
      return "rotation";
    case Form::Color:
      return "color";
    case Form::Type:
      return "class";
    case Form::List:
      return "list";
    case Form::Map:
      return "map";
    case Form::Optional:
      return NameFor(*type.item);
    case Form::Callback:
      return "callback";
    default:
      return "value";
  }
}

// A default value as a script writes it. Empty for lists and objects, and for what nil means
// anyway.
std::string Literal(const Value& value, const TypeInfo& type) {
  // Counts on the order of Value::Kind: what lies after None and up to Text is plain.
  const bool isPlain = value.GetKind() > Value::Kind::None && value.GetKind() <= Value::Kind::Text;
  if (!isPlain || value == Value(false) || value == Value("")) return "";
  if (type.IsNumber() && type.type != nullptr) {
    for (const Constant& constant : type.type->GetConstants()) {
      // A number with a class is shown by the constant of equal value, or as a number when none is
      // equal.
      if (constant.value.ToInt() == value.ToInt()) return std::string(constant.name);
    }
  }
  const std::string text = WriteJson(value);
  return text == "null" ? "without limit" : text;  // infinity
}

// In a list or before a "?".
std::string Bracketed(const std::string& type) {
  // "fun(): string[]" would be a function that returns a list, and "A|B[]" a list of B alone.
  const bool isWhole = !type.starts_with("fun(") && type.find_first_of("|?") == type.npos;
  return isWhole ? type : "(" + type + ")";
}

bool TakesNil(const TypeInfo& type) noexcept {
  // The comparison needs the vectors, the rotation and the color to stand together in Form, from
  // Vector2 to Color.
  return !type.IsNumber() && (type.form < Form::Vector2 || type.form > Form::Color) &&
         type.form != Form::Record && &type != &TypeOf<ClassReference>();
}

const TypeInfo& ItemOfOptional(const TypeInfo& type) noexcept {
  return type.form == Form::Optional ? *type.item : type;
}

const TypeInfo& ItemOf(const TypeInfo& type) noexcept {
  return type.form == Form::List || type.form == Form::Optional ? ItemOf(*type.item) : type;
}

// Whether it gives an object of a class that it is given.
bool IsGeneric(const FunctionType& type) noexcept {
  if (type.result == nullptr) return false;
  const TypeInfo& result = ItemOf(*type.result);
  const bool givesObject =
      result.form == Form::Object || (result.form == Form::Shared && result.container == nullptr);
  // Exactly one, since with two class parameters the result couldn't be tied to either.
  return givesObject && std::ranges::count_if(type.parameters, [](const Parameter& parameter) {
                          return parameter.type->form == Form::Type &&
                                 parameter.way == Parameter::Way::In;
                        }) == 1;
}

}  // namespace

const Class* ClassOfValue(const TypeInfo& type) noexcept {
  switch (type.form) {
    case Form::Vector2:
      return &ClassOf<Vector2>();
    case Form::Vector3:
      return &ClassOf<Vector3>();
    case Form::Vector4:
      return &ClassOf<Vector4>();
    case Form::Quaternion:
      return &ClassOf<Quaternion>();
    case Form::Color:
      return &ClassOf<Color>();
    case Form::Shared:
      // A shared list or map has no class here; Of writes it as its container.
      return type.container == nullptr ? type.type : nullptr;
    case Form::Object:
    case Form::Record:
      return type.type;
    default:
      return nullptr;
  }
}

std::string ToWord(std::string_view name) {
  // Of Lua's keywords, those missing here are keywords of C++ too, which no C++ name can be.
  // "self" is no keyword, but the name that a function with a colon gives its object.
  static constexpr std::string_view kTaken[] = {"and",    "end",   "elseif", "function", "goto",
                                                "in",     "local", "nil",    "not",      "or",
                                                "repeat", "self",  "then",   "until"};
  std::string word(name);
  std::ranges::replace_if(
      word, [](unsigned char c) { return std::isalnum(c) == 0 && c != '_'; }, '_');
  return std::ranges::find(kTaken, name) == std::end(kTaken) ? word : word + "_";
}

std::string Signature::AsType() const {
  std::string text;
  for (const Passed& each : parameters) {
    // The results of a function would go on with the next parameter.
    const bool isFunction = each.type.starts_with("fun(");
    text += fmt::format("{}{}{}: {}", text.empty() ? "" : ", ", each.name,
                        each.isOptional ? "?" : "", isFunction ? Bracketed(each.type) : each.type);
  }
  text = "fun(" + text + ")";
  for (size_t i = 0; i < results.size(); ++i) text += (i == 0 ? ": " : ", ") + results[i].type;
  return text;
}

std::string Notation::Of(const Class& type) {
  if (type.GetFullName().empty()) return "any";
  // NameOf alone leaves no trace here; use Of when the output refers to the class as a type.
  mentioned_.insert(&type);
  return NameOf(type);
}

std::string Notation::NameOf(const Class& type) {
  std::string name = "CS";
  for (const std::string& part : Split(type.GetFullName(), '.')) name += "." + ToWord(part);
  return name;
}

std::string Notation::Of(const TypeInfo& type, Side side, std::string_view scope,
                         std::string_view declared) {
  // The header's text is passed down whole: in "std::vector<Delegate<void(int id)>>" the callback
  // still finds its parenthesis.
  const auto of = [&](const TypeInfo& part) { return Of(part, side, scope, declared); };
  switch (type.form) {
    case Form::Bool:
      return "boolean";
    case Form::Float:
    case Form::Double:
      return "number";
    case Form::Text:
    case Form::TextView:
    case Form::Bytes:
      return "string";
    case Form::Shared:
      // A script that gets a shared container is told of client.List or client.Map too, as with a
      // field.
      if (type.container != nullptr)
        return Of(*type.container, side == Side::Gets ? Side::Holds : side, scope, declared);
      return Of(*type.type) + (side != Side::Gets && type.type->TakesTable() ? "|table" : "");
    case Form::Type:
      return "table";
    case Form::List:
      return (side == Side::Holds ? "client.List|" : "") + Bracketed(of(*type.item)) + "[]";
    case Form::Map:
      return fmt::format("{}table<{}, {}>", side == Side::Holds ? "client.Map|" : "", of(*type.key),
                         of(*type.item));
    case Form::Optional:
      return Bracketed(of(*type.item)) + "?";
    case Form::Callback:
      // The direction turns over in a callback: one that a script gives is called with values that
      // the script gets.
      return Of(*type.callback->type, side != Side::Gets, scope,
                headers_.FindParameters(scope, declared))
          .AsType();
    case Form::Event:
      return "client.Event|" + of(*type.item);
    case Form::Script:
      if (&type == &TypeOf<LuaTable>()) return "table";
      if (&type == &TypeOf<LuaFunction>()) return "function";
      return "any";
    case Form::Value:
      return "any";
    default:
      // Vectors, objects and records have a class of their own. What is left with a named class is
      // written as that class, and a script may give an integer for it.
      if (const Class* known = ClassOfValue(type)) return Of(*known);
      if (type.type == nullptr || type.type->GetFullName().empty()) return "integer";
      return Of(*type.type) + (side == Side::Gets ? "" : "|integer");
  }
}

// `isOfScript`: what it takes, a script gets.
Signature Notation::Of(const FunctionType& type, bool isOfScript, std::string_view scope,
                       const std::vector<Declaration>& declared) {
  const Side in = isOfScript ? Side::Gets : Side::Gives;
  const Side out = isOfScript ? Side::Gives : Side::Gets;
  Signature signature;
  std::map<std::string, int> taken;
  if (type.result != nullptr) signature.results.push_back({"", Of(*type.result, out)});
  for (size_t i = 0; i < type.parameters.size(); ++i) {
    const auto& [passed, way] = type.parameters[i];
    // FindFunction returns no parameters when nothing fits; then the names come from the types.
    const bool isDeclared = declared.size() == type.parameters.size();
    std::string name = isDeclared ? declared[i].name : "";
    if (name.empty()) name = NameFor(*passed);
    name = ToWord(name);
    // Two unnamed integers become "number" and "number2". Out parameters count too, as their names
    // stand among the results.
    if (const int count = ++taken[name]; count > 1) name += std::to_string(count);
    const std::string declaredType = isDeclared ? declared[i].type : "";
    if (way != Parameter::Way::Out) {
      const bool isOptional = !isOfScript && TakesNil(*passed);
      // The "?" goes to the name, so it is taken off the type: "id?: integer", not "id?:
      // integer?".
      const TypeInfo& shown = isOptional ? ItemOfOptional(*passed) : *passed;
      signature.parameters.push_back({name, Of(shown, in, scope, declaredType), "", isOptional});
    }
    if (way != Parameter::Way::In) {
      signature.results.push_back({name, Of(*passed, out, scope, declaredType)});
    }
  }
  return signature;
}

Signature Notation::Of(const MethodInfo& method, bool isMain) {
  const FunctionType& type = *method.type;
  const Declaration declared = FindFunction(headers_, *method.owner, method.name, type);
  Signature signature = Of(type, false, ScopeOf(method.owner->GetType()), declared.parameters);
  signature.comment = declared.comment;
  const size_t required = type.inputs - method.defaults.size();
  size_t input = 0;
  for (const auto& [given, way] : type.parameters) {
    if (way == Parameter::Way::Out) continue;
    // The signature holds no Out parameters among its inputs, so `input` counts apart from them.
    Passed& passed = signature.parameters[input++];
    if (method.refusesNil) passed.isOptional = false;
    // With 3 inputs and 1 default, `required` is 2: the third input reads defaults[3 - 2 - 1].
    // Runs after refusesNil, since a parameter with a default may be left out even so.
    if (input > required) {
      const std::string value = Literal(method.defaults[input - required - 1], *given);
      if (!value.empty()) passed.comment = "otherwise " + value;
      passed.isOptional = true;
    }
    if (input == type.inputs && &ItemOfOptional(*given) == &TypeOf<ValueList>()) {
      passed = {.name = "...", .type = "any"};
    }
    if (given->form == Form::Type && isMain && IsGeneric(type)) {
      const TypeInfo& result = ItemOf(*type.result);
      signature.made = Of(*result.type);
      passed.type = "T";
      // results[0] is the function's own result, as IsGeneric demands one and Of puts it before
      // the out parameters.
      signature.results[0].type = &result == type.result ? "T" : "T[]";
    }
  }
  return signature;
}

std::string Notation::OfField(const FieldInfo& field) {
  const auto declared = FindMember(headers_, *field.owner, field.name);
  // The type from the header serves to name the parameters of callbacks; without it they are named
  // by their types.
  return Of(*field.type, Side::Holds, ScopeOf(field.owner->GetType()),
            declared.empty() ? std::string_view() : declared[0].type);
}

std::string Notation::CommentOn(const Class& type) const {
  return CommentIn(headers_.Get(ScopeOf(type.GetType())));
}

std::string Notation::CommentOn(const FieldInfo& field) const {
  const std::string name = Capitalized(field.name);
  // The comment may stand at an accessor: "rooms" also tries Rooms, GetRooms, IsRooms and
  // SetRooms, and the first comment wins.
  for (const std::string& each :
       {std::string(field.name), name, "Get" + name, "Is" + name, "Set" + name}) {
    const std::string comment = CommentIn(FindMember(headers_, *field.owner, each));
    if (!comment.empty()) return comment;
  }
  return "";
}

std::string Notation::CommentOn(const Class& type, const Constant& constant) const {
  return CommentIn(FindMember(headers_, type, constant.name));
}

}  // namespace scenix::annotations
