#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "engine/base/bytes.h"
#include "engine/object/ref.h"

namespace scenix {

class ByteSource;

// Data that comes out of bundles and packaged resources. It lives until its bundle is unloaded with
// its objects, or until it is destroyed. Templates come out of them too and are SceneObjects in no
// scene.
class Asset : public Object {};

class TextAsset final : public Asset {
 public:
  TextAsset() = default;
  TextAsset(std::string_view name, Bytes bytes);

  const Bytes& GetBytes() const noexcept { return bytes_; }
  std::string GetText() const;  // without the mark that some editors put before UTF-8

 private:
  Bytes bytes_;
};

// A record of authored fields. A game class derives from it and is registered with its fields;
// OnLoaded runs after the stored values were set.
class DataAsset : public Asset {};

// Assets that ship with the application outside of bundles, by path without extension:
// "i18n/default". Main thread.
class Resources {
 public:
  // Absent when there is none; the same asset at every call.
  static Ref<Object> Load(std::string_view path);
  template <class T>
  static Ref<T> Load(std::string_view path) {
    return dynamic_cast<T*>(Load(path).Get());
  }

  // Where they come from: a bundle, which a packed package holds as its file "resources". Its
  // scenes become known in their order; the resources and scenes of an earlier one end. Throws
  // Error when it is damaged.
  static void Open(SharedRef<const ByteSource> container);
  static void Close();

  // Gives memory that nothing uses back to the system. No asset ends by this: a field, a script or
  // a map may still lead to it, and only its holders know. Unload its bundle, or destroy it.
  static void ReleaseUnused();
};

}  // namespace scenix
