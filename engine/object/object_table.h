#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "engine/object/object.h"

namespace scenix {

// Finds living objects by instance id, and owns the memory of all objects. Ids are handed out in
// rising order and never again, so the table is made of pages that are let go once every object of
// theirs has ended: what it holds follows the number of living objects, not of ids.
class ObjectTable {
 public:
  // Null for 0, for an id never given, and for an object that has ended.
  static Object* Find(int32_t id) noexcept {
    const Page* page = pages_[static_cast<uint32_t>(id) >> kPageBits];
    return page == nullptr ? nullptr : page->objects[static_cast<uint32_t>(id) & kPageMask];
  }

  static size_t LivingCount() noexcept { return living_; }

  // The living objects in order of creation, for walks over all objects of a kind.
  static std::vector<Object*> Living();

  // The destruction point of a frame: ends the marked objects in the order in which they were
  // marked, also those that are marked meanwhile, then frees the memory of ended objects that
  // nobody keeps.
  static void EndFrame();

 private:
  friend class Object;
  template <class T>
  friend class Keep;
  friend void Destroy(Object*);
  friend void DestroyImmediate(Object*);
  template <class T, class... A>
  friend T* Create(A&&...);
  friend class Class;

  static constexpr int kIdBits = 29;
  static constexpr int kPageBits = 12;
  static constexpr uint32_t kPageMask = (1u << kPageBits) - 1;
  struct Page {
    Object* objects[1u << kPageBits] = {};
    uint32_t ended = 0;
  };

  static int32_t Enter(Object* object);
  static void Leave(int32_t id) noexcept;
  static void End(Object* object);
  static void Free(Object* object);
  static void SetClass(Object* object, const Class* type) noexcept { object->class_ = type; }

  // Indexed by the upper bits of an id; every int32 has a slot, so that no id needs a bound check.
  static Page* pages_[1u << (32 - kPageBits)];
  static size_t living_;
};

}  // namespace scenix
