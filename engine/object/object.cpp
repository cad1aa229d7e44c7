#include "engine/object/object.h"

#include <cstdlib>
#include <exception>
#include <utility>
#include <vector>

#include <cxxabi.h>

#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/object/object_table.h"
#include "engine/object/ref.h"
#include "engine/object/register.h"

namespace scenix {

namespace {
std::vector<Object*> marked;  // for the next destruction point, in the order of their marking
// To be freed at the next destruction point if nobody keeps them. It owns them until then, also
// when the process ends before.
std::vector<Object*>& ended = *new std::vector<Object*>;
int32_t last_id = 0;
}  // namespace

ObjectTable::Page* ObjectTable::pages_[1u << (32 - kPageBits)];
size_t ObjectTable::living_ = 0;

Object::Object() : id_(ObjectTable::Enter(this)) {}

// An object whose constructor fails was never ended; its id must not stay behind.
Object::~Object() {
  if (alive_) ObjectTable::Leave(id_);
}

int32_t ObjectTable::Enter(Object* object) {
  if (last_id == (1 << kIdBits) - 1) throw Error("no instance ids left");
  const int32_t id = ++last_id;
  Page*& page = pages_[static_cast<uint32_t>(id) >> kPageBits];
  if (page == nullptr) {
    page = new Page;
    if (id == 1) page->ended = 1;  // id 0 is never given
  }
  page->objects[static_cast<uint32_t>(id) & kPageMask] = object;
  ++living_;
  return id;
}

void ObjectTable::Leave(int32_t id) noexcept {
  Page*& page = pages_[static_cast<uint32_t>(id) >> kPageBits];
  page->objects[static_cast<uint32_t>(id) & kPageMask] = nullptr;
  --living_;
  if (++page->ended == kPageMask + 1) {
    delete page;
    page = nullptr;
  }
}

std::vector<Object*> ObjectTable::Living() {
  std::vector<Object*> objects;
  objects.reserve(living_);
  for (uint32_t i = 0; i <= static_cast<uint32_t>(last_id) >> kPageBits; ++i) {
    if (pages_[i] == nullptr) continue;
    for (Object* object : pages_[i]->objects) {
      if (object != nullptr) objects.push_back(object);
    }
  }
  return objects;
}

void ObjectTable::End(Object* object) {
  if (!object->alive_ || object->ending_) return;
  object->ending_ = true;
  try {
    object->OnEnd();
  } catch (const std::exception& error) {
    Log::Exception(error, object);
  }
  object->alive_ = false;
  Leave(object->id_);
  if (object->keeps_ == 0) Free(object);
}

void ObjectTable::Free(Object* object) {
  if (!std::exchange(object->freeing_, true)) ended.push_back(object);
}

// In rounds, as the end of what an object held may mark others.
void ObjectTable::EndFrame() {
  while (!marked.empty() || !ended.empty()) {
    for (size_t i = 0; i < marked.size(); ++i) End(marked[i]);
    marked.clear();
    for (Object* object : std::exchange(ended, {})) {
      object->freeing_ = false;
      if (object->keeps_ == 0) delete object;
    }
  }
}

void Destroy(Object* object) {
  if (object == nullptr || object->IsMarkedDestroyed()) return;
  object->marked_ = true;
  marked.push_back(object);
}

void DestroyImmediate(Object* object) {
  if (object != nullptr) ObjectTable::End(object);
}

void ThrowNullReference(const char* type) {
  int status = 0;
  char* name = abi::__cxa_demangle(type, nullptr, nullptr, &status);
  const std::string text = Replace(status == 0 ? name : type, "::", ".");  // as scripts know it
  std::free(name);
  throw NullReference("call on an absent " + text);
}

const auto kObject = Register<Object>()
                         .Property<&Object::GetName, &Object::SetName>("name")
                         .Method<&Object::GetInstanceId>()
                         .Method<&Object::IsMarkedDestroyed>()
                         .MethodNamed<&Destroy<Object>>("Destroy")
                         .MethodNamed<&DestroyImmediate<Object>>("DestroyImmediate");

}  // namespace scenix
