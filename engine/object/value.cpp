/*
 * Implements Value, a tagged union in which kind_ tells the one member that is alive, and the
 * conversions around it. Hold, Take, Clear and the copy constructor start and end members and keep
 * kind_ in step, while WithMember picks the member for a kind. Reading falls back to a default or
 * to an empty value instead of throwing. The functions further down turn Values into shared
 * objects, bytes, floats, keys and text; shared objects and float lists that don't fit end in
 * ThrowWrongValue, which names what was wanted and what came.
 */
#include "engine/object/value.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <memory>
#include <optional>
#include <utility>

#include <fmt/core.h>

#include "engine/object/class.h"
#include "engine/object/class_layout.h"
#include "engine/object/json.h"
#include "engine/object/script_value.h"
#include "engine/object/value_cast.h"

namespace scenix {

namespace {
// Given by reference when a lookup finds nothing, so that lookups can be chained without a test
// after each step.
const Value kNone;

// The fraction cut toward zero; what no int64 can hold becomes the nearest one, not-a-number 0.
int64_t Truncated(double value) noexcept {
  // Both range tests are false for not-a-number, and casting it would be undefined.
  if (std::isnan(value)) return 0;
  // The bounds differ because 2^63 is one more than INT64_MAX, while -2^63 is INT64_MIN and still
  // fits. Within them -2.7 becomes -2.
  if (value >= 9223372036854775808.0) return INT64_MAX;
  if (value < -9223372036854775808.0) return INT64_MIN;
  return static_cast<int64_t>(value);
}

// Texts are for logs, so that no value may keep one from being written.
std::string TextOfScript(const Value& value) try {
  // The table's own text comes first and JSON serves when there is none. An Error from either is
  // turned into text by the handler of the whole function.
  std::optional<std::string> own = value.AsScript()->GetText();
  return own ? std::move(*own) : WriteJson(value);
} catch (const Error& error) {
  return fmt::format("<{}>", error.what());
}

// Null when it is something else.
const Class* ClassIn(const Value& value) noexcept {
  const SharedObject* shared = value.As<SharedObject>();
  const bool isClass = shared != nullptr && shared->type == &ClassOf<Class>();
  return isClass ? static_cast<const Class*>(shared->object.get()) : nullptr;
}
}  // namespace

template <class F>
decltype(auto) Value::WithMember(Kind kind, const F& visit) {
  // Hands `visit` a pointer to the member, so one generic lambda can copy, move, end or compare
  // any kind. None lands in the default with uint64_, which has nothing to end; Clear relies on
  // that.
  switch (kind) {
    case Kind::Bool:
      return visit(&Value::bool_);
    case Kind::Int32:
      return visit(&Value::int32_);
    case Kind::UInt32:
      return visit(&Value::uint32_);
    case Kind::Int64:
      return visit(&Value::int64_);
    case Kind::Float:
      return visit(&Value::float_);
    case Kind::Double:
      return visit(&Value::double_);
    case Kind::Text:
      return visit(&Value::text_);
    case Kind::Bytes:
      return visit(&Value::bytes_);
    case Kind::List:
      return visit(&Value::list_);
    case Kind::Map:
      return visit(&Value::map_);
    case Kind::Object:
      return visit(&Value::object_);
    case Kind::Shared:
      return visit(&Value::shared_);
    case Kind::Callable:
      return visit(&Value::callable_);
    default:
      return visit(&Value::uint64_);
  }
}

template <class T>
void Value::Hold(T value) noexcept {
  // The value must be None before, since a live member would be overwritten without being ended.
  std::construct_at(&(this->*PlaceOf<T>().member), std::move(value));
  kind_ = PlaceOf<T>().kind;
}

Value::Value(uint64_t value) noexcept : Value() {
  // Only numbers beyond INT64_MAX stay unsigned. A 5 thus gets the same kind from int64_t and
  // uint64_t, which == needs, as it compares kinds first.
  value > INT64_MAX ? Hold(value) : Hold(static_cast<int64_t>(value));
}
Value::Value(std::string value) noexcept : text_(std::move(value)), kind_(Kind::Text) {}
Value::Value(std::string_view value) : text_(value), kind_(Kind::Text) {}
// Must not be null, as a std::string is made from it.
Value::Value(const char* value) : text_(value), kind_(Kind::Text) {}
Value::Value(Bytes value)
    : bytes_(std::make_shared<const Bytes>(std::move(value))), kind_(Kind::Bytes) {}
// The list is held by a shared pointer, so copies of the Value see each other's changes to it.
Value::Value(ValueList value) : Value(std::make_shared<ValueList>(std::move(value))) {}
Value::Value(ValueMap value) : Value(std::make_shared<ValueMap>(std::move(value))) {}

// A null pointer becomes None, here and in the constructors below. A Value of these kinds can
// therefore be dereferenced without a test, as == does.
Value::Value(std::shared_ptr<ValueList> value) noexcept : Value() {
  if (value != nullptr) Hold(std::move(value));
}
Value::Value(std::shared_ptr<ValueMap> value) noexcept : Value() {
  if (value != nullptr) Hold(std::move(value));
}
Value::Value(std::shared_ptr<const AnyDelegate> value) noexcept : Value() {
  if (value != nullptr) Hold(std::move(value));
}
Value::Value(SharedObject value) noexcept : Value() {
  if (value.object.get() != nullptr) Hold(std::move(value));
}

Value::Value(const Value& other) : Value() {
  if (other.IsNone()) return;
  // If copying the member throws, kind_ is still None, so the destructor does not end a member
  // that was never made.
  WithMember(other.kind_, [&](auto member) { std::construct_at(&(this->*member), other.*member); });
  kind_ = other.kind_;
}

Value::Value(Value&& other) noexcept : Value() {
  Take(other);
}

Value& Value::operator=(const Value& other) {
  // The copy is made first, so an error while copying leaves this value as it was.
  return *this = Value(other);
}

// The old content ends last: its end may come back to this value.
Value& Value::operator=(Value&& other) noexcept {
  // Taking the new content out first makes it work when `other` is this very value, or lies in a
  // list or map that ends with the old content.
  Value next(std::move(other));
  const Value old(std::move(*this));
  Take(next);
  return *this;
}

// This value must be None. The moved-from member is ended at once, so `other` is left as None with
// nothing alive in it.
void Value::Take(Value& other) noexcept {
  if (other.IsNone()) return;
  WithMember(other.kind_, [&](auto member) {
    std::construct_at(&(this->*member), std::move(other.*member));
    std::destroy_at(&(other.*member));
  });
  kind_ = std::exchange(other.kind_, Kind::None);
}

void Value::Clear() noexcept {
  // kind_ becomes None before the member ends, so whatever its end sets off finds an empty value
  // here.
  WithMember(std::exchange(kind_, Kind::None),
             [&](auto member) { std::destroy_at(&(this->*member)); });
}

// A reference whose object is gone counts as absent, although its kind is still Object.
bool Value::IsAbsent() const noexcept {
  const auto* object = As<Ref<Object>>();
  return IsNone() || (object != nullptr && !*object);
}

bool Value::IsInteger() const noexcept {
  // Depends on the order of the kinds: the four integers stand together and are followed by Float
  // and Double. Bool lies outside both ranges.
  return GetKind() >= Kind::Int32 && GetKind() <= Kind::UInt64;
}

bool Value::IsNumber() const noexcept {
  return GetKind() >= Kind::Int32 && GetKind() <= Kind::Double;
}

const Bytes* Value::AsBytes() const noexcept {
  const auto* held = As<std::shared_ptr<const Bytes>>();
  return held == nullptr ? nullptr : held->get();
}
ValueList* Value::AsList() const noexcept {
  const auto* held = As<std::shared_ptr<ValueList>>();
  return held == nullptr ? nullptr : held->get();
}
ValueMap* Value::AsMap() const noexcept {
  const auto* held = As<std::shared_ptr<ValueMap>>();
  return held == nullptr ? nullptr : held->get();
}

int64_t Value::ToInt(int64_t fallback) const noexcept {
  switch (GetKind()) {
    case Kind::Int32:
      return *As<int32_t>();
    case Kind::UInt32:
      return *As<uint32_t>();
    case Kind::Int64:
      return *As<int64_t>();
    case Kind::UInt64:
      // Keeps the bits, so what lies beyond INT64_MAX comes out negative: 2^64 - 1 gives -1.
      return static_cast<int64_t>(*As<uint64_t>());
    case Kind::Float:
      return Truncated(*As<float>());
    case Kind::Double:
      return Truncated(*As<double>());
    default:
      return fallback;
  }
}

double Value::ToDouble(double fallback) const noexcept {
  switch (GetKind()) {
    case Kind::Float:
      return *As<float>();
    case Kind::Double:
      return *As<double>();
    // Needs its own case, because ToInt would make large values negative.
    case Kind::UInt64:
      return static_cast<double>(*As<uint64_t>());
    default:
      return IsInteger() ? static_cast<double>(ToInt()) : fallback;
  }
}

bool Value::ToBool(bool fallback) const noexcept {
  // Only a Bool counts; a number 1 gives the fallback.
  const bool* value = As<bool>();
  return value == nullptr ? fallback : *value;
}

const Value& Value::operator[](std::string_view key) const noexcept {
  const ValueMap* map = AsMap();
  const Value* found = map == nullptr ? nullptr : map->Find(key);
  // The reference points into the map and is good only as long as the entry stays there.
  return found == nullptr ? kNone : *found;
}

const Value& Value::operator[](size_t index) const noexcept {
  const ValueList* list = AsList();
  return list == nullptr || index >= list->size() ? kNone : (*list)[index];
}

bool operator==(const Value& a, const Value& b) noexcept {
  // Int32 3 and Int64 3 are different here. The same kind on both sides is also what lets the
  // cases below read `b` without a test.
  if (a.GetKind() != b.GetKind()) return false;
  switch (a.GetKind()) {
    case Value::Kind::None:
      return true;
    case Value::Kind::Bytes:
      // Bytes, lists and maps are held by pointer, so they are dereferenced to compare contents
      // and not addresses.
      return *a.AsBytes() == *b.AsBytes();
    case Value::Kind::List:
      return *a.AsList() == *b.AsList();
    case Value::Kind::Map:
      return *a.AsMap() == *b.AsMap();
    case Value::Kind::Callable:
      return (*a.As<std::shared_ptr<const AnyDelegate>>())
          ->Equals(**b.As<std::shared_ptr<const AnyDelegate>>());
    default:
      return Value::WithMember(a.kind_, [&](auto member) { return a.*member == b.*member; });
  }
}

std::string ToText(const Value& value) {
  switch (value.GetKind()) {
    case Value::Kind::None:
      return {};
    case Value::Kind::Bool:
      return ToText(*value.As<bool>());
    // Not left to the default, where ToInt would write large values as negative ones.
    case Value::Kind::UInt64:
      return ToText(*value.As<uint64_t>());
    case Value::Kind::Float:
      return ToText(*value.As<float>());
    case Value::Kind::Double:
      return ToText(*value.As<double>());
    case Value::Kind::Text:
      return *value.AsText();
    case Value::Kind::Object: {
      const Object* object = value.As<Ref<Object>>()->Get();
      return object == nullptr ? std::string() : object->GetName();
    }
    case Value::Kind::Shared:
      // Script tables, classes and other objects all have the kind Shared, so the special ones are
      // asked for before the general answer, the name of the type.
      if (value.AsScript() != nullptr) return TextOfScript(value);
      if (const Class* type = ClassIn(value)) return type->GetFullName();
      return value.As<SharedObject>()->type->GetFullName();
    case Value::Kind::Callable:
      return "function";
    case Value::Kind::Bytes:
    case Value::Kind::List:
    case Value::Kind::Map:
      return WriteJson(value);
    default:
      return ToText(value.ToInt());
  }
}

Value SharedToValue(std::shared_ptr<void> whole, const Class& made) {
  // What is no engine object keeps its shared ownership in the Value. An engine object is cast up
  // to Object and held by a Ref instead.
  if (!made.IsObject()) return SharedObject{std::move(whole), &made};
  return Ref<Object>(static_cast<Object*>(made.Upcast(whole.get(), ClassOf<Object>())));
}

namespace {
[[noreturn]] void ThrowNotShared(const Value& value, const Class& type) {
  ThrowWrongValue(&type == &ClassOf<Class>() ? "class" : type.GetFullName().c_str(), value);
}

// Whether there are engine objects that have it as an interface.
bool IsInterfaceOfObjects(const Class& type) {
  // Goes through the registered classes, which is why ShareObject asks only when the object has
  // ended.
  return std::ranges::any_of(Class::All(), [&](const Class* each) {
    return each->IsObject() && FindBase(each->GetType(), type.GetType());
  });
}

// An engine object by its interface; null when it has ended. Its memory stays as long as it is
// shared.
std::shared_ptr<void> ShareObject(const Value& value, const Class& type) {
  const Keep<Object> keep(*value.As<Ref<Object>>());
  // With the object gone its type can't be looked at. Null is given only if some engine object
  // could have had this interface; otherwise the request is a type error.
  if (!keep) {
    if (!IsInterfaceOfObjects(type)) ThrowNotShared(value, type);
    return nullptr;
  }
  const WholeObject whole(keep.Get());
  const std::optional<ptrdiff_t> offset = FindBase(*whole.type, type.GetType());
  if (!offset) ThrowNotShared(value, type);
  // The pointer given owns a Keep but points to the interface inside the object, `offset` bytes
  // from its start.
  return {std::make_shared<Keep<Object>>(keep), whole.address + *offset};
}
}  // namespace

std::shared_ptr<void> SharedFrom(const Value& value, const Class& type) {
  if (value.GetKind() == Value::Kind::Object) return ShareObject(value, type);
  // `opened` has to be a variable, since `shared` may point into it until the end of the function.
  const Value opened =
      value.AsScript() == nullptr ? Value() : value.OpenTable();  // a record's view
  const SharedObject* shared = (opened.IsNone() ? value : opened).As<SharedObject>();
  if (shared == nullptr || !shared->type->IsA(type)) ThrowNotShared(value, type);
  // Shares ownership of the whole object while pointing to its part of class `type`.
  return {shared->object, shared->type->Upcast(shared->object.get(), type)};
}

std::shared_ptr<void> PresentFrom(const Value& value, const Class& type) {
  std::shared_ptr<void> object = SharedFrom(value, type);
  // SharedFrom gives null for an engine object that has ended; callers of this function get an
  // error instead.
  if (object == nullptr) ThrowNotShared(value, type);
  return object;
}

Bytes ValueCast<Bytes>::From(const Value& value) {
  if (const Bytes* bytes = value.AsBytes()) return *bytes;
  // Text is taken byte for byte, without reading it as numbers or as an encoding.
  if (const std::string* text = value.AsText()) return Bytes(text->begin(), text->end());
  if (value.IsNone()) return {};
  const auto numbers = ListFrom(value, "bytes");  // as JSON has them
  Bytes bytes;
  bytes.reserve(numbers->size());
  for (const Value& number : *numbers) bytes.push_back(FromValue<uint8_t>(number));
  return bytes;
}

Value detail::FloatsToValue(std::span<const float> numbers) {
  return ValueList(numbers.begin(), numbers.end());
}

void detail::FloatsFromValue(std::span<float> numbers, const Value& value) {
  const auto list = ListFrom(value, "list of numbers");
  // Length and kinds are checked before the first write, so a list that fails here leaves
  // `numbers` unchanged.
  if (list->size() != numbers.size() || !std::ranges::all_of(*list, &Value::IsNumber)) {
    ThrowWrongValue("list of numbers", value);
  }
  for (size_t i = 0; i < numbers.size(); ++i) numbers[i] = FromValue<float>((*list)[i]);
}

Value detail::RecordToValue(void* made, void (*end)(void*), const Class& type) {
  // `end` becomes the deleter, so it runs on `made` when the last owner is gone.
  return SharedObject{{made, end}, &type};
}

int64_t NumberFromKey(const std::string& key) {
  const auto reads = [&](auto& number) {
    const auto [end, error] = std::from_chars(key.data(), key.data() + key.size(), number);
    // The whole key must be used up, so "12a" and an empty key are refused.
    return error == std::errc() && end == key.data() + key.size();
  };
  if (int64_t number = 0; reads(number)) return number;
  // Keys beyond INT64_MAX are read as unsigned and keep their bits: "18446744073709551615" gives
  // -1, just as "-1" does.
  if (uint64_t bits = 0; reads(bits)) return static_cast<int64_t>(bits);
  throw Error("a key is no whole number: " + key);
}

void ThrowWrongValue(const char* wanted, const Value& got) {
  // Indexed by the kind, so the names have to stay in the order of Value::Kind.
  static constexpr const char* kKinds[] = {
      "none", "bool",  "int32", "uint32", "int64",         "uint64", "float",   "double",
      "text", "bytes", "list",  "map",    "engine object", "object", "function"};
  // Tables and classes would otherwise both be called "object".
  const char* kind = got.AsScript() != nullptr ? "table"
                     : ClassIn(got) != nullptr ? "class"
                                               : kKinds[static_cast<int>(got.GetKind())];
  const auto* object = got.As<Ref<Object>>();
  if (object != nullptr && *object) kind = (*object)->GetClass()->GetFullName().c_str();
  throw Error(fmt::format("expected {}, got {}", wanted, kind));
}

std::string FormatValues(std::string_view pattern, std::span<const Value> arguments) {
  std::vector<FormatArgument> typed;
  typed.reserve(arguments.size());
  std::vector<std::string> texts;  // an argument only looks at its text
  // The strings must not move once an argument looks at them: growing the vector would move them,
  // and a short string can keep its characters inside itself. Reserving one place for each
  // argument rules that out.
  texts.reserve(arguments.size());
  for (const Value& value : arguments) {
    if (value.GetKind() == Value::Kind::Int32) {
      typed.emplace_back(*value.As<int32_t>());
    } else if (const uint64_t* wide = value.As<uint64_t>()) {
      // Comes before the test for integers, because ToInt would turn large values negative.
      typed.emplace_back(*wide);
    } else if (value.IsInteger()) {
      typed.emplace_back(value.ToInt());
    } else if (const float* number = value.As<float>()) {
      // Stays a float, since 0.1f widened to a double is about 0.100000001.
      typed.emplace_back(*number);
    } else if (value.IsNumber()) {
      typed.emplace_back(value.ToDouble());
    } else {
      // What is no number is written out first and passed as text, so a bool, a list or an object
      // can be an argument too.
      typed.emplace_back(texts.emplace_back(ToText(value)));
    }
  }
  return FormatText(pattern, typed);
}

}  // namespace scenix
