/*
 * Finds the parts of a template by name or by number and hands events to a callback. A name is
 * turned into its number in `names`, and that number picks the part from `behvs`, so the two lists
 * have to be in the same order. Both ScrollRectItem classes share this lookup and differ in how
 * they report a miss, which they do only in the editor.
 */
#include "ui/lists/scroll_rect_item.h"

#include <algorithm>

#include "core/logging/trace_log.h"
#include "engine/base/log.h"
#include "engine/device/device.h"
#include "engine/object/register.h"

namespace global::UI {

using namespace scenix;
using Druv::Base::TraceLog;

int NamedParts::GetLength() const {
  return static_cast<int>(behvs.size());
}

void NamedParts::Deliver(const std::string& eName) {
  if (InvokeFunc) InvokeFunc(eName, this);
}

void NamedParts::Start() {
  if (!rectTransform) rectTransform = UIRectangle::Of(this);
}

// Lets go of the script's value and the callback; a later Deliver does nothing.
void NamedParts::OnDestroy() {
  data = {};
  InvokeFunc = nullptr;
}

// Of equal names the first wins. The 0 for an unknown name fails Has, so callers need no separate
// test.
int NamedParts::NumberOf(const std::string& name) const {
  const auto found = std::ranges::find(names, name);
  return found == names.end() ? 0 : static_cast<int>(found - names.begin()) + 1;
}

bool NamedParts::Has(int number) const {
  return number >= 1 && number <= std::ssize(behvs);
}

// The object's name comes first with no space: for "Row" and "icon" it gives "RowScrollRectItem :
// not found the key [icon]".
std::string NamedParts::DescribeMiss(const std::string& key) const {
  return GetName() + "ScrollRectItem : not found the key [" + key + "]";
}

namespace {
const auto kNamedParts = Register<NamedParts, Component>()
                             .Field<&NamedParts::names>()
                             .Field<&NamedParts::behvs>()
                             .Field<&NamedParts::rectTransform>()
                             .Field<&NamedParts::refers>()
                             .Field<&NamedParts::InvokeFunc>()
                             .Field<&NamedParts::data>()
                             .Field<&NamedParts::fdata>()
                             .Property<&NamedParts::GetLength>("Length")
                             .Method<&NamedParts::Deliver>();
}  // namespace

namespace PanelkitExtend {

NamedParts::Part ScrollRectItem::Get(const std::string& name, bool skipLog) const {
  // A name beyond the end of `behvs` counts as a miss too. An entry that is in range but null is
  // returned without a warning.
  if (const int number = NumberOf(name); Has(number)) return behvs[number - 1];
  if (!skipLog && Device::Profile().isEditor) TraceLog::PrintWarning(DescribeMiss(name));
  return nullptr;
}

NamedParts::Part ScrollRectItem::Get(int index, bool skipLog) const {
  if (Has(index)) return behvs[index - 1];
  if (!skipLog && Device::Profile().isEditor) TraceLog::PrintWarning(DescribeMiss(ToText(index)));
  return nullptr;
}

namespace {
// The defaults in the header don't reach calls made through a method pointer, so `skipLog` gets
// its false here again.
const auto kScrollRectItem =
    Register<ScrollRectItem, NamedParts>()
        .Method<Overload<NamedParts::Part(const std::string&, bool) const>(&ScrollRectItem::Get)>(
            false)
        .Method<Overload<NamedParts::Part(int, bool) const>(&ScrollRectItem::Get)>(false);
}  // namespace

}  // namespace PanelkitExtend

namespace PanelkitExtendMini {

NamedParts::Part ScrollRectItem::Get(const std::string& name) const {
  // When the name is listed but `behvs` is too short, the message comes from the other overload
  // and shows a number, not the name.
  if (const int number = NumberOf(name); number > 0) return Get(number);
  if (Device::Profile().isEditor) Log::Error(DescribeMiss(name));
  return nullptr;
}

NamedParts::Part ScrollRectItem::Get(int index) const {
  if (Has(index)) return behvs[index - 1];
  // The message counts from 0: a miss on 3 shows [2]. The subtraction is done in 64 bits because
  // the lowest int has no predecessor.
  if (Device::Profile().isEditor) Log::Error(DescribeMiss(ToText(int64_t{index} - 1)));
  return nullptr;
}

namespace {
const auto kScrollRectItem =
    Register<ScrollRectItem, NamedParts>()
        .Method<Overload<NamedParts::Part(const std::string&) const>(&ScrollRectItem::Get)>()
        .Method<Overload<NamedParts::Part(int) const>(&ScrollRectItem::Get)>();
}  // namespace

}  // namespace PanelkitExtendMini

}  // namespace global::UI
