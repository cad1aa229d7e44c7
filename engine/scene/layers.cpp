/*
 * Looks layers up by name or number in one small table and makes one-bit masks from names, with
 * all three functions registered.
 */
#include "engine/scene/layers.h"

#include "engine/object/register.h"

namespace scenix {

namespace {

struct NamedLayer {
  int layer;
  std::string_view name;
};

// Stored scenes hold the numbers, so a name keeps its number for good.
constexpr NamedLayer kNamed[] = {
    {0, "Default"}, {5, "UI"}, {8, "Terrain"}, {9, "Snapshot"}, {10, "TextVT"}};

}  // namespace

int Layers::Find(std::string_view name) noexcept {
  for (const NamedLayer& named : kNamed) {
    if (named.name == name) return named.layer;
  }
  return -1;
}

std::string Layers::GetName(int layer) {
  for (const NamedLayer& named : kNamed) {
    if (named.layer == layer) return std::string(named.name);
  }
  return {};
}

int32_t Layers::Mask(std::string_view name) noexcept {
  const int layer = Find(name);
  // Bit takes the layer modulo 32, so the -1 of an unknown name would come out as bit 31; "UI"
  // gives 1 << 5, or 32.
  return layer < 0 ? 0 : Bit(layer);
}

const auto kLayers =
    Register<Layers>().Method<&Layers::Find>().Method<&Layers::GetName>().Method<&Layers::Mask>();

}  // namespace scenix
