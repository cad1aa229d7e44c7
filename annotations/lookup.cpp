/*
 * Matches registered classes and functions with what the headers declare. ScopeOf turns a run-time
 * type into the name that headers use, FindMember searches a class and its bases by it, and
 * FindFunction widens that search and merges the overloads whose parameters fit, as CanBe judges
 * them.
 */
#include "annotations/lookup.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <memory>

#include <cxxabi.h>
#include <fmt/core.h>

#include "engine/object/class_layout.h"

namespace scenix::annotations {

namespace {

using Form = TypeInfo::Form;

// Whether a type as a header writes it can be this one; it may be an alias.
bool CanBe(const Declaration& declared, const Parameter& parameter) {
  static const std::map<std::string_view, Form> kForms = {
      {"bool", Form::Bool},        {"int", Form::Int32},       {"int32_t", Form::Int32},
      {"int64_t", Form::Int64},    {"uint32_t", Form::UInt32}, {"float", Form::Float},
      {"double", Form::Double},    {"string", Form::Text},     {"string_view", Form::TextView},
      {"Class", Form::Type},       {"Ref", Form::Object},      {"SharedRef", Form::Shared},
      {"Delegate", Form::Callback}};
  // Cuts "const std::string&" down to "string". A name that the table lacks fits whatever the
  // parameter is.
  std::string_view name = declared.type;
  if (name.starts_with("const ")) name.remove_prefix(6);
  name = name.substr(0, name.find_first_of("<&* "));
  const auto found = kForms.find(name.substr(name.rfind(':') + 1));
  return found == kForms.end() || found->second == parameter.type->form;
}

}  // namespace

std::string ScopeOf(const std::type_info& type) {
  // __cxa_demangle gives memory from malloc, so std::free must release it.
  const std::unique_ptr<char, decltype(&std::free)> name(
      abi::__cxa_demangle(type.name(), nullptr, nullptr, nullptr), &std::free);
  std::string scope;
  int depth = 0;
  for (const char* c = name.get(); *c != '\0'; ++c) {
    // The depth rises before the character is judged and falls after it, so both brackets are left
    // out: "Box<int>::Item" gives "Box::Item".
    if (*c == '<') ++depth;
    if (depth == 0) scope += *c;
    if (*c == '>') --depth;
  }
  return scope;
}

std::span<const Declaration> FindMember(const Declarations& headers, const Class& type,
                                        std::string_view name) {
  for (const BaseClass& base : GetBases(type.GetType())) {
    const auto found = headers.Get(fmt::format("{}::{}", ScopeOf(*base.type), name));
    if (!found.empty()) return found;
  }
  return {};
}

Declaration FindFunction(const Declarations& headers, const Class& type, std::string_view name,
                         const FunctionType& function) {
  Declaration common;
  auto found = FindMember(headers, type, name);
  // It may be a function of no class, or of another one.
  if (found.empty()) found = headers.Find(ScopeOf(type.GetType()), name);
  if (found.empty()) found = headers.FindOnly(name);
  for (const Declaration& each : found) {
    if (!each.isFunction || !std::ranges::equal(each.parameters, function.parameters, &CanBe))
      continue;
    if (!common.isFunction) common = each;
    for (size_t i = 0; i < each.parameters.size(); ++i) {
      // With the names in doubt, the whole parameter is emptied, type included. The index fits
      // both lists, since each matched function.parameters in length.
      if (common.parameters[i].name != each.parameters[i].name) common.parameters[i] = {};
    }
    if (common.comment.empty()) common.comment = each.comment;
  }
  return common;
}

}  // namespace scenix::annotations
