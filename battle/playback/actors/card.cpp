/*
 * Gathers the parts of a character model, gives it materials of its own, and governs its place and
 * scale from one battle to the next. Initialize fills the part lists and then takes a snapshot,
 * which Renew restores when the model is used again. SetupTransform puts the model under a node at
 * once, while the SetDrity methods only store a place that the next Update applies. Released
 * strips what a battle has added when the model leaves its node, and Clear gives up materials and
 * loaders at the end. The point getters work from offsets in the config.
 */
#include "battle/playback/actors/card.h"

#include <algorithm>

#include "battle/playback/actors/acting_config.h"
#include "battle/playback/actors/battle_actor_node.h"
#include "battle/playback/actors/card_config.h"
#include "battle/playback/actors/card_mesh_simplify.h"
#include "battle/playback/actors/card_snapshot.h"
#include "battle/playback/actors/card_utility.h"
#include "engine/animation/animator.h"
#include "engine/base/guard.h"
#include "engine/base/limits.h"
#include "engine/base/walk.h"
#include "engine/draw/sprite_renderer.h"
#include "engine/effects/particle_system.h"
#include "engine/math/chance.h"
#include "engine/math/rotation.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace Druv::Battle {

using namespace scenix;

namespace {

constexpr int32_t kLastBandedOrder = 12;

// The entry of `layerScale` for a node's order.
size_t BandOf(int32_t order) {
  // The lowest orders are nearest and take the last entry: 1 and 2 give index 3, 3 to 5 give 2, 6
  // to 8 give 1, and higher ones give 0.
  return order <= 2 ? 3 : order <= 5 ? 2 : order <= 8 ? 1 : 0;
}

}  // namespace

// Goes depth first, an object's own components before its children, which gives the lists the
// order of the hierarchy. Calls add to the lists and don't empty them, so a fresh collection needs
// a new context.
void Card::CollectContext::Collect(Ref<SceneObject> object) {
  Ref<MeshRenderer> lastMesh;
  for (const Ref<Component>& each : object->GetComponents(ClassOf<Component>())) {
    Component* component = each.Get();
    if (auto* sprite = dynamic_cast<SpriteRenderer*>(component)) {
      sprites.emplace_back(sprite);
    } else if (component->GetClass() == &ClassOf<ParticleSystem>()) {
      // Taken only if the class is exactly ParticleSystem, whereas the casts in the other branches
      // accept derived classes too.
      particleSystems.emplace_back(static_cast<ParticleSystem*>(component));
      // Pushed even when the object has no renderer, so that entry i here always belongs to
      // particle system i.
      particles.push_back(object->GetComponent<Renderer>());
    } else if (auto* skinned = dynamic_cast<SkinnedMeshRenderer*>(component)) {
      // Without `processed` a skinned mesh is passed over. As its branch is tested first, it can't
      // end up in `meshes` either.
      if (processed) skinnedMesh.emplace_back(skinned);
    } else if (auto* mesh = dynamic_cast<MeshRenderer*>(component)) {
      if (processed)
        meshes.emplace_back(mesh);
      else
        lastMesh = mesh;
    }
  }
  if (lastMesh) meshes.push_back(lastMesh);
  const auto place = object->GetTransform();
  for (size_t i = 0; i < place->GetChildCount(); ++i) Collect(place->GetChild(i)->GetSceneObject());
}

void Card::Awake() {
  Initialize();
}

// May run again after Awake, as the part lists are replaced as a whole and the material lists
// emptied before they are filled.
void Card::Initialize() {
  const auto object = GetSceneObject();
  config = object->GetComponent<CardConfig>();
  if (!config) Log::Warning("{0} has no CardConfig.", GetName());

  CollectContext parts;
  parts.processed = isOffline;
  parts.Collect(object);
  sprites = std::move(parts.sprites);
  particleSystems = std::move(parts.particleSystems);
  particles = std::move(parts.particles);
  meshes = std::move(parts.meshes);
  skinnedMeshes = std::move(parts.skinnedMesh);
  animator = object->GetComponent<Animator>();
  // An animator on the model's own object takes precedence over one further down.
  if (!animator) animator = object->GetComponentInChildren<Animator>();

  materials.Clear();
  shadowMaterials.clear();
  // Needs `skinnedMeshes` from the collection above. A card that isn't offline has none, so no
  // materials are made from it.
  CardUtility::InstantiateMaterial(PresentAs<Renderer>(skinnedMeshes), materials);
  CardUtility::InstantiateShadow(PresentAs<Renderer>(skinnedMeshes), shadowMaterials);
  // Taken last, so that it records the card with its parts and materials in place. Renew does
  // nothing until this has happened.
  asMade_ = std::make_shared<CardSnapshot>(*this);
}

void Card::Renew() {
  if (asMade_) asMade_->Restore();
}

void Card::Start() {
  if (!m_init_rand_rot) return;
  const auto yaw = static_cast<float>(Chance::Integer(0, 360));
  // Added to the yaw that the model already has; the other two angles stay.
  GetTransform()->SetEulerAngles(GetTransform()->GetEulerAngles() + Vector3(0, yaw, 0));
}

void Card::Update() {
  if (!isTransDirt) return;
  Transform& place = *GetTransform();
  if (setPos != Vector3(0)) {
    place.SetPosition(setPos);
    // After SetPosition, because the shadow's ground follows the height at which the card now
    // stands. The -1 values keep angle and length.
    SetupShadow(-1, -1, 0);
  }
  // Applied with every pending change, even one of position alone. Until a rotation is given,
  // `setRote` is no rotation, so the card is turned straight under its node.
  place.SetLocalRotation(setRote);
  if (setSize != Vector3(0)) place.SetLocalScale(setSize);
  // Runs after the whole place has been applied, so a handler reads the final transform.
  if (TransUpdating) Guard(TransUpdating, this);
  isTransDirt = false;
}

void Card::OnDestroy() {
  Clear();
}

void Card::Clear() {
  // These are the card's own instances, which is why it has to destroy them. Those swapped in from
  // elsewhere are not in this list.
  for (const auto& [layer, list] : materials) {
    for (const auto& material : list) Destroy(material);
  }
  // True stands for the stand effect's loader, false for that of the simple shadow.
  DisposeLoader(true, true);
  DisposeLoader(false, true);
}

void Card::Released() {
  RestoreOriginMaterial();
  UnloadStandEffect();
  UnloadSimpleShadow();
  // Only after the simple shadow is unloaded, as this records the materials that its renderers had
  // before.
  sourceMaterials.Clear();
  isSimpleShadow = false;
  enableShadow = false;
  // The next layout may supply fewer scales than there are bands, and the rest must not come from
  // the last battle.
  std::ranges::fill(layerScale, 1.0f);
  // A move that was cut short must not carry over into the model's next battle.
  setPos = setSize = Vector3(0);
  setRote = kNoRotation;
  isTransDirt = false;
}

// The bounds have no influence on the place. The model always lands at the origin of `space`,
// unrotated.
void Card::SetupTransform(const Bounds&, Space space, int32_t order) {
  if (!config) {
    config = GetSceneObject()->GetComponent<CardConfig>();
    Log::Error("Config is null name:{0}", GetName());
  }
  if (!space) Log::Error("space is null");
  // Orders above 12 keep the scale that the card had before. `at` throws if `layerScale` has been
  // given too few entries for the band.
  if (order <= kLastBandedOrder) thisOrderSize = layerScale.at(BandOf(order));

  Transform& place = *GetTransform();
  place.SetParent(space, false);
  place.SetLocalPosition(Vector3(0));
  // A size of 2 in a band of 1.3 gives 2.6. Without a config the size counts as 1 and the band
  // alone decides.
  const float scale = (config ? config->size : 1) * thisOrderSize;
  if (config) {
    config->ResetCurScale();
    // The config gets the same scale as the transform, so both have to change together.
    config->SetCurScale(scale);
  }
  place.SetLocalScale(Vector3(scale));
  place.SetLocalRotation(kNoRotation);
}

void Card::SetSimplifyMesh(bool useMeshSimplify) {
  if (!config) return;
  for (const auto& part : Walk(config->cardMeshSimplifys)) {
    if (part) part->SetMeshSimplify(useMeshSimplify);
  }
}

// Several calls before the next Update count as one, and the last value wins. The transform keeps
// its old position until then.
void Card::SetDrityPosition(const Vector3& position) {
  setPos = position;
  isTransDirt = true;
}

void Card::SetDrityRotation(const Quaternion& rotation) {
  setRote = rotation;
  isTransDirt = true;
}

void Card::SetDrityScale(const Vector3& scale) {
  setSize = scale;
  isTransDirt = true;
}

void Card::SetActorConfigScale() {
  // The same product as in SetupTransform, so this takes a card back to its normal size after a
  // change of scale.
  if (config) SetDrityScale(Vector3(config->size * thisOrderSize));
}

Vector3 Card::LocalToSpace(const Vector3& point, Space, Space overrideTrans) const {
  // Only moves the point and neither turns nor scales it, so the offset must already fit the
  // card's size. An offset of 2.6 at a height of -1.5 gives 1.1.
  return point + (overrideTrans ? overrideTrans : GetTransform())->GetPosition();
}

Vector3 Card::GetAnchorPoint(Space space) const {
  // Without a config the offset is zero and the result is the card's own position. The other point
  // getters do the same.
  return LocalToSpace(config ? config->oriAnchor : Vector3(0), space, {});
}

Vector3 Card::GetShifaPoint(Space space) const {
  return LocalToSpace(config ? config->oriShifaPoint : Vector3(0), space, {});
}

Vector3 Card::GetShoujiPoint(Space space) const {
  // Measured from the enclosing node, so that an attacker who has left its place is still hit
  // there. With no such node, LocalToSpace falls back on the card itself.
  const auto node = GetSceneObject()->GetComponentInParent<BattleActorNode>();
  return LocalToSpace(config ? config->oriShoujiPoint : Vector3(0), space,
                      node ? node->GetTransform() : nullptr);
}

Vector3 Card::GetBuffHeadPoint(Space space) const {
  return LocalToSpace(config ? config->oriBuffHeadPoint : Vector3(0), space, {});
}

Vector3 Card::GetBuffCenterPoint(Space space) const {
  return LocalToSpace(config ? config->oriBuffCenterPoint : Vector3(0), space, {});
}

Ref<Transform> Card::GetBonePointByName(const std::string& boneName) {
  // A cached bone counts only while it still exists. One that was destroyed is searched for again
  // and its entry replaced.
  if (const auto* known = boneCache.Find(boneName); known != nullptr && *known) return *known;
  for (const auto& bone : GetSceneObject()->GetComponentsInChildren<Transform>()) {
    // The first bone of that name wins. A failed search is not remembered, so a bone added later
    // can be found, at the cost of a full walk for each miss.
    if (bone->GetName() == boneName) return boneCache.Set(boneName, bone);
  }
  return nullptr;
}

Ref<Card> Card::GetAvatarCard() {
  Ref<Card> last(this);
  for (int links = 1; last->avatar && last->avatar.Get() != this; ++links) {
    // Limits a circle that this card isn't part of, such as A to B to C and back to B, which the
    // loop condition alone would follow forever.
    scenix::CheckedCount(links, "avatars of a card");  // they may form a circle
    last = last->avatar;
  }
  return last;
}

namespace {
// The constant exists for its initializer, which registers the type during static initialization.
const auto kParts = Register<Card::CollectContext>()
                        .Field<&Card::CollectContext::processed>()
                        .Field<&Card::CollectContext::sprites>()
                        .Field<&Card::CollectContext::particleSystems>()
                        .Field<&Card::CollectContext::particles>()
                        .Field<&Card::CollectContext::meshes>()
                        .Field<&Card::CollectContext::skinnedMesh>();
// A pointer to a member function carries no default arguments, so the Card::Space() values supply
// the optional `space` of the point getters again. State that matters only while the card is in
// use, such as `setPos` and `isTransDirt`, is marked NotStored.
const auto kCard = Register<Card, Component>()
                       .Method<&Card::Awake>()
                       .Method<&Card::Start>()
                       .Method<&Card::Update>()
                       .Method<&Card::OnDestroy>()
                       .Method<&Card::Initialize>()
                       .Method<&Card::Released>()
                       .Method<&Card::Clear>()
                       .Method<&Card::SetupTransform>()
                       .Method<&Card::SetSimplifyMesh>()
                       .Method<&Card::SetDrityPosition>()
                       .Method<&Card::SetDrityRotation>()
                       .Method<&Card::SetDrityScale>()
                       .Method<&Card::SetActorConfigScale>()
                       .Method<&Card::GetAnchorPoint>(Card::Space())
                       .Method<&Card::GetShifaPoint>(Card::Space())
                       .Method<&Card::GetShoujiPoint>(Card::Space())
                       .Method<&Card::GetBuffHeadPoint>(Card::Space())
                       .Method<&Card::GetBuffCenterPoint>(Card::Space())
                       .Method<&Card::LocalToSpace>(Card::Space())
                       .Method<&Card::GetBonePointByName>()
                       .Method<&Card::GetAvatarCard>()
                       .Field<&Card::isOffline>()
                       .Field<&Card::m_init_rand_rot>()
                       .Field<&Card::layerScale>()
                       .Field<&Card::lightRote>()
                       .Field<&Card::isBattleCard>()
                       .Field<&Card::sortingOffset>()
                       .Field<&Card::spriteMeshes>()
                       .Field<&Card::combiners>()
                       .Field<&Card::config>()
                       .Field<&Card::animator>()
                       .Field<&Card::particleSystems>()
                       .Field<&Card::particles>()
                       .Field<&Card::sprites>()
                       .Field<&Card::meshes>()
                       .Field<&Card::skinnedMeshes>()
                       .Field<&Card::materials>()
                       .NotStored()
                       .Field<&Card::shadowMaterials>()
                       .NotStored()
                       .Field<&Card::boneCache>()
                       .NotStored()
                       .Field<&Card::thisOrderSize>()
                       .Field<&Card::actConfig>()
                       .Field<&Card::avatar>()
                       .NotStored()
                       .Field<&Card::setPos>()
                       .NotStored()
                       .Field<&Card::setRote>()
                       .NotStored()
                       .Field<&Card::setSize>()
                       .NotStored()
                       .Field<&Card::isTransDirt>()
                       .NotStored()
                       .Field<&Card::TransUpdating>();
}  // namespace

}  // namespace Druv::Battle
