#include "tools/drawing/skinned_mesh_renderer_helper.h"

#include "engine/base/log.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace global {

using namespace scenix;
using OrderConfig = SkinnedMeshRendererHelper::OrderConfig;

namespace {

std::vector<Ref<Renderer>> RenderersUnder(const Component& helper) {
  return helper.GetSceneObject()->GetComponentsInChildren<Renderer>(Include::Inactive);
}

SharedRef<OrderConfig> ConfigOf(const Ref<Renderer>& renderer) {
  return std::make_shared<OrderConfig>(renderer, renderer->sortingOrder);
}

}  // namespace

void OrderConfig::ChangeOrder() {
  if (!mr || mr->sortingOrder == order) return;
  Log::Info("Change order in:{0} new:{1} ,old:{2}", mr->GetName(), order, mr->sortingOrder);
  mr->sortingOrder = order;
}

void SkinnedMeshRendererHelper::ChangeRenderer() {
  if (select) Edit = ConfigOf(select);
}

void SkinnedMeshRendererHelper::FindAllMeshRenderer() {
  list.clear();
  for (const Ref<Renderer>& renderer : RenderersUnder(*this)) list.push_back(ConfigOf(renderer));
}

void SkinnedMeshRendererHelper::SeqSorter() {
  for (const Ref<Renderer>& renderer : RenderersUnder(*this)) renderer->sortingOrder = SeqOrder;
}

namespace {
const auto kOrderConfig = Register<OrderConfig>()
                              .Field<&OrderConfig::mr>()
                              .Field<&OrderConfig::order>()
                              .Method<&OrderConfig::ChangeOrder>();
const auto kSkinnedMeshRendererHelper =
    Register<SkinnedMeshRendererHelper, Component>()
        .Field<&SkinnedMeshRendererHelper::list>()
        .Stored()
        .Field<&SkinnedMeshRendererHelper::select>()
        .Field<&SkinnedMeshRendererHelper::Edit>()
        .Stored()
        .Field<&SkinnedMeshRendererHelper::SeqOrder>()
        .Method<&SkinnedMeshRendererHelper::ChangeRenderer>()
        .Method<&SkinnedMeshRendererHelper::FindAllMeshRenderer>()
        .Method<&SkinnedMeshRendererHelper::SeqSorter>();
}  // namespace

}  // namespace global
