#include "tools/drawing/ui_hero_helper.h"

#include <utility>

#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace global {

using namespace scenix;

void UIHeroHelper::Start() {
  TakeCard();
}

void UIHeroHelper::TakeCard() {
  if ((obj && objCard) || !uiActorObj) return;
  obj = uiActorObj->GetSceneObject();
  objCard = uiActorObj;
}

void UIHeroHelper::PlayAnimator() {
  TakeCard();
  bodyEffect->GetTransform()->SetParent(node->GetTransform(), false);
  node->AttachActor(obj, true, false);
}

void UIHeroHelper::ChangeShadow() {
  if (!uiActorObj) return;
  TakeCard();
  if (!meshRender) meshRender = obj->GetComponentInChildren<SkinnedMeshRenderer>();
  for (const auto& shadow : ShadowsFor(ShadowAngle, tempValue_angle))
    shadow->SetFloat("_Shadow_Rotated", ShadowAngle);
  for (const auto& shadow : ShadowsFor(ShadowLength, tempValue_length))
    shadow->SetFloat("_Shadow_Length", ShadowLength);
  for (const auto& shadow : ShadowsFor(ShadowAlpha, tempValue_alpha))
    shadow->SetColor("_Shadow_Color", {0, 0, 0, ShadowAlpha});
}

std::vector<Ref<Material>> UIHeroHelper::ShadowsFor(float value, float& written) {
  if (value == written) return {};
  std::vector<Ref<Material>> materials = meshRender->GetMaterials();
  written = value;
  std::erase_if(materials, [](const Ref<Material>& material) {
    return !material || material->GetName().find("Shadow") == std::string::npos;
  });
  return materials;
}

void UIHeroHelper::SaveData() {
  const auto& groups = controller->lightGroup;
  const auto index = static_cast<size_t>(lightGroupIndex);
  if (index >= groups.size() || !groups[index])
    throw Error(Format("there is no light group {0}", lightGroupIndex));
  const Light& main = *groups[index]->mainLight;
  const Light& sub = *groups[index]->subLight;
  config->m_mainLightColor = main.color;
  config->m_mainLightRota = main.GetTransform()->GetRotation();
  config->m_subLightColor = sub.color;
  config->m_subLightRota = sub.GetTransform()->GetRotation();
  config->m_shadowAlpha = ShadowAlpha;
  config->m_shadowLength = ShadowLength;
  config->m_shadowAngle = ShadowAngle;
}

void UIHeroHelper::ChangeMat() {
  TakeCard();
  objCard->SetupTempMaterial(targetMat);
}

void UIHeroHelper::ResumeOriginMaterial() {
  TakeCard();
  objCard->RestoreOriginMaterial();
}

namespace {
const auto kUIHeroHelper = Register<UIHeroHelper, Component>()
                               .Field<&UIHeroHelper::controller>()
                               .Field<&UIHeroHelper::lightGroupIndex>()
                               .Field<&UIHeroHelper::uiActorObj>()
                               .Field<&UIHeroHelper::node>()
                               .Field<&UIHeroHelper::config>()
                               .Field<&UIHeroHelper::bodyEffect>()
                               .Field<&UIHeroHelper::ShadowAngle>()
                               .Field<&UIHeroHelper::ShadowLength>()
                               .Field<&UIHeroHelper::ShadowAlpha>()
                               .Field<&UIHeroHelper::targetMat>()
                               .Method<&UIHeroHelper::PlayAnimator>()
                               .Method<&UIHeroHelper::ChangeShadow>()
                               .Method<&UIHeroHelper::SaveData>()
                               .Method<&UIHeroHelper::ChangeMat>()
                               .Method<&UIHeroHelper::ResumeOriginMaterial>();
}  // namespace

}  // namespace global
