#pragma once

#include <cstdint>
#include <memory>
#include <type_traits>
#include <utility>
#include <vector>

namespace scenix {

class PropertyBlock;

// The values of one type of component for the entities of a chunk. Any copyable type is one; if it
// has `WriteTo(PropertyBlock&)`, that gives it to the shader that draws the entity.
class Column {
 public:
  virtual ~Column() = default;

  virtual void AddDefault() = 0;
  virtual void AddCopy(const Column& from, size_t row) = 0;  // of the same type; may be itself
  virtual void RemoveAtSwapBack(size_t row) = 0;
  virtual void WriteTo(PropertyBlock& block, size_t row) const = 0;

  uint64_t changedAt = 0;  // by its store's clock
};

template <class T>
class ColumnOf final : public Column {
 public:
  static constexpr bool kIsForShaders = requires(const T& value, PropertyBlock& block) {
    value.WriteTo(block);
  };

  void AddDefault() override { values.emplace_back(); }
  void AddCopy(const Column& from, size_t row) override {
    values.push_back(static_cast<const ColumnOf&>(from).values[row]);
  }
  void RemoveAtSwapBack(size_t row) override {
    std::swap(values[row], values.back());
    values.pop_back();
  }
  void WriteTo([[maybe_unused]] PropertyBlock& block, [[maybe_unused]] size_t row) const override {
    if constexpr (kIsForShaders) values[row].WriteTo(block);
  }

  std::vector<T> values;
};

// A set of types of components, a bit for each.
using Archetype = uint64_t;

// Numbers the types of components as they turn up. There is room for 64. Main thread.
class ComponentTypes {
 public:
  template <class T>
  static int IdOf() {
    static const int id =
        Add([]() -> std::unique_ptr<Column> { return std::make_unique<ColumnOf<T>>(); },
            ColumnOf<T>::kIsForShaders, requires { T::kOutlivesEntity; });
    return id;
  }

  static std::unique_ptr<Column> MakeColumn(int id);
  static Archetype ForShaders() noexcept;
  static Archetype OutlivingEntities() noexcept;

 private:
  static int Add(std::unique_ptr<Column> (*make)(), bool isForShaders, bool outlivesEntity);
};

template <class... T>
Archetype ArchetypeOf() {
  return (Archetype{0} | ... | (Archetype{1} << ComponentTypes::IdOf<T>()));
}

}  // namespace scenix
