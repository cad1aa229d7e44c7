#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/base/ordered_map.h"
#include "engine/draw/property_block.h"

namespace scenix {

// Shader values as they are stored:
//   {"floats": {"_Alpha": 1}, "vectors": {"_Color": [1, 1, 1, 1]}, "textures": {"_MainTex": null}}
struct StoredProperties {
  OrderedMap<std::string, float> floats;
  OrderedMap<std::string, Vector4> vectors;
  OrderedMap<std::string, Ref<Texture>> textures;

  void WriteTo(PropertyBlock& block) const;
};

// Which of a shader's values its pictures go by. One without a name is left out.
struct ShownValues {
  std::string texture = "_MainTex";
  std::string tint = "_Color";  // a colour, also one that is packed into a number
  std::string part;             // of the texture: x, y, width and height, from 0 to 1
  std::string size;             // the pivot of a unit square, then the width and height it gets
  std::string flipX;            // these two mirror that square about its pivot
  std::string flipY;
};

// What a shader tells about itself; its program runs on no processor here. Main thread.
class Shader final : public DataAsset {
 public:
  static constexpr int kOpaqueQueue = 2000;
  static constexpr int kLastOpaqueQueue = 2500;
  static constexpr int kTransparentQueue = 3000;

  Shader();
  explicit Shader(std::string_view path);

  // The loaded one of this path that was made last; absent when there is none.
  static Ref<Shader> Find(std::string_view path);
  static int32_t PropertyToId(std::string_view name) { return ShaderProperty(name).id; }
  static PropertyBlock& Globals();  // values that all shaders see

  const std::string& GetName() const noexcept override;  // its path, when it has one
  void OnLoaded() override;

  std::string path;  // "Unlit/Gray"
  StoredProperties properties;
  ShownValues shown;
  PropertyBlock defaults;  // all that it declares; `properties` once it is loaded
  OrderedMap<std::string, std::string> tags;
  int renderQueue = kOpaqueQueue;
  int passCount = 1;
  bool isSupported = true;

 protected:
  void OnEnd() override;
};

// Forms of shaders that the graphics processor can be made ready for ahead of their first use.
class ShaderVariants final : public DataAsset {
 public:
  void Prepare() noexcept { prepared_ = true; }
  bool IsPrepared() const noexcept { return prepared_; }

  std::vector<Ref<Shader>> shaders;

 private:
  bool prepared_ = false;
};

}  // namespace scenix
