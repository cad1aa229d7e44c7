#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace scenix {

class Class;
template <class T>
class Keep;

// The base of everything that the engine owns: scene objects, components and assets.
//
// An object is made by Create<T>() (components: SceneObject::AddComponent) and ended by Destroy or
// DestroyImmediate; nobody deletes one. Everybody else refers to it through Ref<T>, which turns
// absent at the object's end; its memory stays until the end of the frame. Main thread only, but
// for copying and comparing a Ref.
class Object {
 public:
  Object(const Object&) = delete;
  Object& operator=(const Object&) = delete;

  // Unique for the life of the process, positive, below 2^29, never used again.
  int32_t GetInstanceId() const noexcept { return id_; }
  // The class that the object was created as. Null only inside the constructor.
  const Class* GetClass() const noexcept { return class_; }

  // A component has the name of its scene object.
  virtual const std::string& GetName() const noexcept { return name_; }
  virtual void SetName(std::string_view name) { name_ = name; }

  // False once the object's end has come; it may still be read through a Keep.
  bool IsAlive() const noexcept { return alive_; }
  // True from the call of Destroy on. Until the frame's end the object is still there for
  // everybody.
  bool IsMarkedDestroyed() const noexcept { return marked_ || !alive_; }

  // Runs after the object's stored fields were set: of a data asset, and of each component that a
  // scene load or Instantiate makes, there before Awake. It should touch nothing but the object.
  virtual void OnLoaded() {}

 protected:
  Object();
  virtual ~Object();

  // True from the beginning of the object's end on.
  bool IsEnding() const noexcept { return ending_; }

  // The object's end, before its Refs turn absent: give up what it owns in the scene. Runs once.
  virtual void OnEnd() {}

 private:
  friend class ObjectTable;
  template <class T>
  friend class Keep;
  friend void Destroy(Object* object);

  // The small ones last: a derived class then begins in what is left of the word.
  const Class* class_ = nullptr;
  std::string name_;
  int32_t id_;
  int32_t keeps_ = 0;
  bool alive_ = true;
  bool marked_ = false;
  bool ending_ = false;
  bool freeing_ = false;
};

// Ends `object` at the end of this frame; until then it is present and usable. Does nothing for one
// that is gone or marked already.
void Destroy(Object* object);

// Ends `object` inside the call: its callbacks have run and every Ref is absent on return.
void DestroyImmediate(Object* object);

}  // namespace scenix
