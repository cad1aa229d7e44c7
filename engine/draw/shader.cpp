/*
 * Keeps a list of the shaders that exist, finds them by path and holds the values they share. A
 * shader enters the list when it is constructed and leaves it in OnEnd; in between, OnLoaded
 * writes its stored properties into its defaults. The shared values live in one block that is
 * emptied in the frame loop's reset phase.
 */
#include "engine/draw/shader.h"

#include <ranges>

#include "engine/frame/frame_loop.h"
#include "engine/object/register.h"

namespace scenix {

namespace {

std::vector<Shader*> loaded;

SharedRef<PropertyBlock> SharedGlobals() {
  // Shares ownership with nothing, so letting go of the last pointer doesn't try to free the
  // static block.
  return {SharedRef<void>(), &Shader::Globals()};
}

const auto kStoredProperties = Register<StoredProperties>()
                                   .Field<&StoredProperties::floats>()
                                   .Field<&StoredProperties::vectors>()
                                   .Field<&StoredProperties::textures>();
const auto kShownValues = Register<ShownValues>()
                              .Field<&ShownValues::texture>()
                              .Field<&ShownValues::tint>()
                              .Field<&ShownValues::part>()
                              .Field<&ShownValues::size>()
                              .Field<&ShownValues::flipX>()
                              .Field<&ShownValues::flipY>();
const auto kShader = Register<Shader, DataAsset>()
                         .Field<&Shader::path>()
                         .Field<&Shader::properties>()
                         .Field<&Shader::shown>()
                         .Field<&Shader::tags>()
                         .Field<&Shader::renderQueue>()
                         .Field<&Shader::passCount>()
                         .Field<&Shader::isSupported>()
                         .Property<&SharedGlobals>("globals")
                         .Method<&Shader::Find>()
                         .Method<&Shader::PropertyToId>();
const auto kVariants = Register<ShaderVariants, DataAsset>()
                           .Field<&ShaderVariants::shaders>()
                           .Property<&ShaderVariants::IsPrepared>("isPrepared")
                           .Method<&ShaderVariants::Prepare>();

}  // namespace

void StoredProperties::WriteTo(PropertyBlock& block) const {
  for (const auto& [name, value] : floats) block.SetFloat(name, value);
  for (const auto& [name, value] : vectors) block.SetVector(name, value);
  for (const auto& [name, value] : textures) block.SetTexture(name, value);
}

Shader::Shader() : Shader("") {}

Shader::Shader(std::string_view path) : path(path) {
  loaded.push_back(this);
}

void Shader::OnEnd() {
  // The list holds plain pointers, and Find reads through them, so an ended shader must not stay
  // in it.
  std::erase(loaded, this);
}

Ref<Shader> Shader::Find(std::string_view path) {
  for (const Shader* shader : std::views::reverse(loaded)) {
    // Compares the name at the time of the search, so a path that is set after construction
    // counts, and a shader without a path is found by its asset name.
    if (shader->GetName() == path) return shader;
  }
  return nullptr;
}

PropertyBlock& Shader::Globals() {
  static PropertyBlock globals = [] {
    // Added once, on the first call. The step calls Globals itself and so must not run before this
    // initialisation has ended.
    FrameLoop::AddStep(FrameLoop::Phase::Reset, [] { Globals().Clear(); });
    return PropertyBlock();
  }();
  return globals;
}

const std::string& Shader::GetName() const noexcept {
  return path.empty() ? DataAsset::GetName() : path;
}

void Shader::OnLoaded() {
  properties.WriteTo(defaults);
}

}  // namespace scenix
