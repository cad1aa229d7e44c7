/*
 * Writes Lua files that describe the registered classes, one for each group of namespaces.
 * WriteReference reads the headers, runs WriteClasses twice with one Notation, and replaces its
 * earlier output. WriteClasses hands each outermost class to ClassWriter, which writes it with the
 * classes inside of it and gives up its text to the file of the namespace. The first run fills the
 * set of mentioned classes, by which the second decides what to leave out.
 */
#include "annotations/reference.h"

#include <algorithm>
#include <exception>
#include <iterator>
#include <map>
#include <set>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include <fmt/core.h>

#include "annotations/notation.h"
#include "engine/base/file.h"
#include "engine/base/text.h"
#include "engine/math/math.h"
#include "engine/object/json.h"
#include "engine/scene/component.h"

namespace scenix::annotations {

namespace {

namespace fs = std::filesystem;

// WriteReference knows its own files by this text: change it, and files that begin with the
// earlier one stay in the output folder.
constexpr std::string_view kHead =
    "---@meta _\n"
    "-- Written by ./reference from what the client registers for scripts.\n";

using Classes = std::map<std::string_view, const Class*>;

std::string_view OuterOf(std::string_view fullName) noexcept {
  // "Game.UI.Panel" gives "Game.UI", and a name without a dot gives an empty one, which ends the
  // loop over namespaces.
  const size_t end = fullName.rfind('.');
  return fullName.substr(0, end == fullName.npos ? 0 : end);
}

// A comment behind something on the same line.
std::string Beside(std::string_view mark, const std::string& comment) {
  return comment.empty() ? "" : fmt::format(" {} {}", mark, Replace(comment, "\n", " "));
}

// Whether a script that calls the class gets an object. The registration tells only by making one.
bool CanBeMade(const Class& type) {
  try {
    // Runs the real constructor, with whatever it does, and throws the object away at once.
    if (type.IsObject())
      DestroyImmediate(type.CreateObject());
    else
      type.CreateShared();
    return true;
  } catch (const std::exception&) {
    return false;
  }
}

// Vectors are values of the script runtime, with fields that no registration has.
std::string_view PartsOfVector(const Class& type) noexcept {
  if (&type == &ClassOf<Color>()) return "rgba";
  if (&type == &ClassOf<Vector2>()) return "xy";
  if (&type == &ClassOf<Vector3>()) return "xyz";
  return &type == &ClassOf<Vector4>() || &type == &ClassOf<Quaternion>() ? "xyzw" : "";
}

// Writes one class after another into text_. It needs all classes up front, since those inside of
// a class and the extensions called on it are found by going through the others.
class ClassWriter {
 public:
  ClassWriter(Notation& notation, const Classes& classes) : notation_(notation) {
    for (const auto& [name, type] : classes) {
      inner_.emplace(OuterOf(name), type);
      for (const MethodInfo& method : type->GetMethods()) {
        if (method.role != MethodInfo::Role::Extension) continue;
        // An extension of a value without a class, such as a number, is listed nowhere but in the
        // class that registers it.
        if (const Class* on = ClassOfValue(*method.type->parameters[0].type)) {
          extensions_[on].push_back({&method, true});
        }
      }
    }
  }

  // The class and those inside of it; `outer` is what scripts write before its name.
  void Write(const Class& type, const std::string& outer) {
    if (IsOfNoUse(type)) return;
    const std::string name(type.GetShortName());
    const std::string word = ToWord(name);
    // A class named "end" becomes CS.Game["end"], held by a local end_.
    const std::string path =
        word == name ? outer + "." + name : fmt::format("{}[\"{}\"]", outer, name);
    Line("");
    if (type.IsEnumeration()) return WriteEnumeration(type, path);
    // The block ends the life of the local: Lua allows 200 at a time in a function, and a file may
    // have more classes.
    Line("do");
    ++depth_;
    // The annotations must stand right above the local that they describe.
    WriteHead(type);
    Line("local {} = {{}}", word);
    Line("{} = {}", path, word);
    for (const Constant& constant : type.GetConstants()) {
      // WriteHead has declared objects as fields; they get no value here.
      if (constant.value.As<SharedObject>() != nullptr) continue;
      Line("{}.{} = {}{}", word, constant.name, WriteJson(constant.value),
           Beside("--", notation_.CommentOn(type, constant)));
    }
    WriteMethods(type, word);
    const auto [first, last] = inner_.equal_range(type.GetFullName());
    // Inside of the block, since the path of an inner class starts with the local of this one.
    for (auto each = first; each != last; ++each) Write(*each->second, word);
    --depth_;
    Line("end");
  }

  std::string TakeText() { return std::exchange(text_, ""); }

 private:
  struct Callable {
    const MethodInfo* method;
    bool isExtension = false;  // a static method that is called on its first argument

    bool IsStatic() const noexcept { return method->isStatic && !isExtension; }
  };
  using Callables = std::vector<Callable>;

  template <class... A>
  void Line(fmt::format_string<A...> format, A&&... arguments) {
    const std::string line = fmt::format(format, std::forward<A>(arguments)...);
    if (!line.empty()) text_.append(2 * depth_, ' ').append(line);
    text_ += '\n';
  }

  // Nothing can be done with it, and nothing takes or gives one.
  bool IsOfNoUse(const Class& type) const {
    // In the first run the set is still filling, so a class that is mentioned later may be left
    // out; that text is discarded.
    return type.GetFields().size() + type.GetMethods().size() + type.GetConstants().size() +
                   type.GetConstructors().size() ==
               0 &&
           type.GetBase() == nullptr && !inner_.contains(type.GetFullName()) &&
           !notation_.GetMentioned().contains(&type);
  }

  void WriteComment(const std::string& comment) {
    if (comment.empty()) return;
    for (const std::string& line : Split(comment, '\n')) {
      Line("---{}{}", line.empty() ? "" : " ", line);
    }
  }

  void WriteEnumeration(const Class& type, const std::string& path) {
    WriteComment(notation_.CommentOn(type));
    Line("---@enum {}", Notation::NameOf(type));
    Line("{} = {{", path);
    for (const Constant& constant : type.GetConstants()) {
      Line("  {} = {},{}", constant.name, WriteJson(constant.value),
           Beside("--", notation_.CommentOn(type, constant)));
    }
    Line("}}");
  }

  void WriteHead(const Class& type) {
    WriteComment(notation_.CommentOn(type));
    const std::string name = Notation::NameOf(type);
    std::string bases;
    if (type.GetBase() != nullptr) bases = ": " + notation_.Of(*type.GetBase());
    if (const TypeInfo* container = type.GetContainer()) {
      // Asks for what a script gets, as the "client.List|" of a field would double the base that
      // is already named.
      bases =
          fmt::format(": client.{}, {}", container->form == TypeInfo::Form::Map ? "Map" : "List",
                      notation_.Of(*container, Notation::Side::Gets));
    }
    Line("---@class {}{}", name, bases);
    for (const Constant& constant : type.GetConstants()) {
      if (const auto* object = constant.value.As<SharedObject>())
        Line("---@field {} {} # static, read-only", constant.name, notation_.Of(*object->type));
    }
    for (const FieldInfo& field : type.GetFields()) {
      if (type.FindMethod(field.name) == nullptr) WriteField(field);  // methods come first
    }
    if (const MethodInfo* getter = type.FindIndexer(MethodInfo::Role::GetsItem)) {
      Line("---@field [string] {}", notation_.Of(*getter, false).results[0].type);
    }
    WriteConstructors(type, name);
  }

  // What calling the class gives.
  void WriteConstructors(const Class& type, const std::string& name) {
    if (const std::string_view parts = PartsOfVector(type); !parts.empty()) {
      std::string parameters;
      for (const char part : parts) {
        Line("---@field {} number", part);
        parameters += fmt::format("{}{}?: number", parameters.empty() ? "" : ", ", part);
      }
      return Line("---@overload fun({}): {}", parameters, name);
    }
    if (type.IsA(ClassOf<Component>())) return;  // a scene object makes it
    const auto& constructors = type.GetConstructors();
    bool takesNothing = false;
    for (const MethodInfo& constructor : constructors) {
      const Signature signature = notation_.Of(constructor, false);
      takesNothing |= signature.parameters.empty();
      Line("---@overload {}", signature.AsType());
    }
    // CanBeMade stands last because it creates an object. A single constructor with parameters is
    // taken as the way to make one, so the empty overload is tried with none or several.
    if (!takesNothing && constructors.size() != 1 && CanBeMade(type)) {
      Line("---@overload fun(): {}", name);
    }
  }

  void WriteField(const FieldInfo& field) {
    // Builds a text such as "static, read-only; of stone".
    std::string comment = field.isStatic ? "static" : "";
    if (field.isReadOnly) comment += comment.empty() ? "read-only" : ", read-only";
    const std::string text = notation_.CommentOn(field);
    if (!comment.empty() && !text.empty()) comment += "; ";
    Line("---@field {} {}{}", field.name, notation_.OfField(field), Beside("#", comment + text));
  }

  void WriteMethods(const Class& type, const std::string& word) {
    Callables all;
    for (const MethodInfo& method : type.GetMethods()) all.push_back({&method});
    if (const auto found = extensions_.find(&type); found != extensions_.end()) {
      std::ranges::copy_if(found->second, std::back_inserter(all), [&](const Callable& each) {
        const std::string_view name = each.method->name;
        // What the class itself has hides an extension of that name.
        return type.FindMethod(name) == nullptr && type.FindField(name) == nullptr;
      });
    }
    while (!all.empty()) {
      const std::string_view name = all.front().method->name;
      // Moves all of one name to the front in their present order. At least the front one matches,
      // so `all` shrinks and the loop ends.
      const auto others = std::stable_partition(
          all.begin(), all.end(), [&](const Callable& each) { return each.method->name == name; });
      WriteMethod(type, word, {all.begin(), others});
      all.erase(all.begin(), others);
    }
  }

  Signature SignatureOf(const Callable& callable, bool isMain) {
    Signature signature = notation_.Of(*callable.method, isMain);
    // A script writes this argument before the colon, so it is no parameter there.
    if (callable.isExtension) signature.parameters.erase(signature.parameters.begin());
    return signature;
  }

  // All methods of one name.
  void WriteMethod(const Class& type, const std::string& word, Callables overloads) {
    std::ranges::stable_partition(overloads, [&](const Callable& each) {
      return !SignatureOf(each, true).made.empty();  // which only the first can say
    });
    const Callable& main = overloads.front();
    const Signature signature = SignatureOf(main, true);
    Line("");
    WriteComment(signature.comment);
    if (!signature.made.empty()) Line("---@generic T: {}", signature.made);
    std::string names;
    for (const Passed& each : signature.parameters) {
      Line("---@param {}{} {}{}", each.name, each.isOptional ? "?" : "", each.type,
           Beside("#", each.comment));
      names += (names.empty() ? "" : ", ") + each.name;
    }
    for (const Passed& each : signature.results) {
      Line("---@return {}{}", each.type, each.name.empty() ? "" : " " + each.name);
    }
    for (size_t i = 1; i < overloads.size(); ++i) {
      // Asked without isMain, so a class parameter stays "table" here.
      Signature other = SignatureOf(overloads[i], false);
      if (!overloads[i].IsStatic()) {
        // The type of an overload has no colon to imply the object, so self is spelled out.
        other.parameters.insert(other.parameters.begin(), {"self", Notation::NameOf(type)});
      }
      Line("---@overload {}", other.AsType());
    }
    Line("function {}{}{}({}) end", word, main.IsStatic() ? "." : ":", main.method->name, names);
  }

  Notation& notation_;
  std::multimap<std::string_view, const Class*> inner_;  // by the name that they are in
  std::map<const Class*, Callables> extensions_;         // by the class that they are called on
  std::string text_;
  size_t depth_ = 0;
};

// The file that a namespace is in: the first two parts of its name.
std::string FileOf(std::string_view space) {
  if (space.empty()) return "CS.lua";
  // "Game.UI.Widgets" is cut at its second dot and gives "Game.UI.lua". With "Game" the inner find
  // gives npos, npos + 1 is 0, the second search fails too, and the whole name stays.
  return std::string(space.substr(0, space.find('.', space.find('.') + 1))) + ".lua";
}

std::map<std::string, std::string> WriteClasses(Notation& notation) {
  Classes classes;
  for (const Class* type : Class::All()) classes.emplace(type->GetFullName(), type);
  ClassWriter writer(notation, classes);
  std::map<std::string, std::string> files;
  // Sorted, so that "Game" comes before "Game.UI": Lua needs the outer table first.
  std::set<std::string_view> spaces;
  for (const auto& [name, type] : classes) {
    const std::string_view outer = OuterOf(name);
    for (std::string_view space = outer; !space.empty(); space = OuterOf(space)) {
      if (!classes.contains(space)) spaces.insert(space);
    }
    // Write reaches it from the class around it.
    if (classes.contains(outer)) continue;
    writer.Write(*type, outer.empty() ? "CS" : fmt::format("CS.{}", outer));
    files[FileOf(outer)] += writer.TakeText();
  }
  std::string tables = "\nCS = {}\n";
  for (const std::string_view space : spaces) tables += fmt::format("CS.{} = {{}}\n", space);
  // Put in front, since CS.lua may hold classes already and the tables must exist before them.
  files["CS.lua"].insert(0, tables);
  return files;
}

}  // namespace

void WriteReference(const fs::path& sources, const fs::path& output) {
  Declarations headers;
  headers.ReadTree(sources);
  Notation notation(headers);
  WriteClasses(notation);  // tells which classes are mentioned
  const auto files = WriteClasses(notation);
  // All text is made before the folder is touched, so an exception up to here leaves the old
  // output.
  fs::create_directories(output);
  for (const fs::directory_entry& entry : fs::directory_iterator(output)) {
    // Lua files without the head, such as ones written by hand, are kept.
    const bool isOurs = entry.path().extension() == ".lua" &&
                        TryReadText(entry.path()).value_or("").starts_with(kHead);
    if (isOurs) fs::remove(entry.path());
  }
  for (const auto& [name, text] : files) {
    WriteFileAtomic(output / name, std::string(kHead) + text);
  }
  // Copied without adding kHead, and written over a file of that name.
  WriteFileAtomic(output / "globals.lua", ReadFile(sources / "annotations/globals.lua"));
}

}  // namespace scenix::annotations
