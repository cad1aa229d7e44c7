#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/base/delegate.h"
#include "engine/base/ordered_map.h"
#include "engine/math/math.h"
#include "engine/math/shapes.h"
#include "engine/scene/component.h"

namespace scenix {
class Animator;
class Material;
class MeshRenderer;
class ParticleSystem;
class Renderer;
class SkinnedMeshRenderer;
class SpriteRenderer;
}  // namespace scenix

namespace Druv::Base {
class BaseLoadGameObject_Loader;
}

namespace Druv::Battle {

class Card;
class CardConfig;
class CardSnapshot;
struct ActingConfig;

// What Card::Reset has to undo; bits.
enum class CardResetting {
  AnimationSpeed = 1,
  CardColor = 2,
  CardDisslove = 4,
  Grayness = 8,
  SortingLayer = 16,
  Shadow = 32,
  Selflight = 64,    // only recorded
  SpriteAlpha = 128  // only recorded
};

// The fields of a card that change while it is in use. A CardSnapshot puts them back as a whole, so
// a new one of that kind belongs here.
struct CardState {
  template <class Key, class T>
  using Map = scenix::OrderedMap<Key, T>;
  using RendererRef = scenix::Ref<scenix::Renderer>;
  using MaterialRef = scenix::Ref<scenix::Material>;

  float thisOrderSize = 0;  // the scale of its row band
  scenix::SharedRef<ActingConfig> actConfig;
  scenix::Ref<Card> avatar;
  int32_t resetFlag = 0;
  bool isSimpleShadow = false;
  bool enableShadow = true;
  std::optional<float> speedBeforeClips;  // the animator's, while clips hold it that give it back

  // What renderers had before the simple shadow took their shadow materials.
  Map<RendererRef, std::vector<MaterialRef>> sourceMaterials;
  // And before SetupTempMaterial: by their name, and by themselves, as parts may share a name.
  Map<std::string, MaterialRef> OriMatRecord;
  Map<RendererRef, MaterialRef> swappedMaterials;

  // For the next Update.
  scenix::Vector3 setPos{0};
  scenix::Quaternion setRote{1, 0, 0, 0};
  scenix::Vector3 setSize{0};
  bool isTransDirt = false;
};

// A character model as battles see it: its place on a node, its looks, and the points where things
// attach. It has its own instances of the model's materials. Models are pooled, so every change of
// look is marked, and Reset undoes what is marked. Masks have a bit for each layer. Main thread.
class Card : public scenix::Component, public CardState {
 public:
  template <class T>
  using Refs = std::vector<scenix::Ref<T>>;
  using Materials = Refs<scenix::Material>;
  using Space = scenix::Ref<scenix::Transform>;
  using Vector3 = scenix::Vector3;
  using TransUpdatingHandle = scenix::Delegate<void()>;

  // The parts of a model, in the order of its hierarchy.
  struct CollectContext {
    void Collect(scenix::Ref<scenix::SceneObject> object);

    bool processed = false;  // skinned meshes count too
    Refs<scenix::SpriteRenderer> sprites;
    Refs<scenix::ParticleSystem> particleSystems;
    Refs<scenix::Renderer> particles;
    Refs<scenix::MeshRenderer> meshes;
    Refs<scenix::SkinnedMeshRenderer> skinnedMesh;
  };

  void Awake() override;
  void Start() override;
  void Update() override;
  void OnDestroy() override;

  // ---- Life and place (card.cpp) ----

  void Initialize();
  void Renew();     // as Initialize found it; for whoever takes it out of a pool
  void Released();  // when it leaves its node
  void Clear();     // at its end
  // Puts the model under `space`, at the scale of the row band that `order` lies in.
  void SetupTransform(const scenix::Bounds& bounds, Space space, int32_t order);
  void SetSimplifyMesh(bool useMeshSimplify);

  // For the next Update. A position or scale of exactly zero is left out.
  void SetDrityPosition(const Vector3& position);  // in the world
  void SetDrityRotation(const scenix::Quaternion& rotation);
  void SetDrityScale(const Vector3& scale);
  void SetActorConfigScale();

  // In the world, whatever `space` is. The hit point stays at the node while the card is away.
  Vector3 GetAnchorPoint(Space space = {}) const;
  Vector3 GetShifaPoint(Space space = {}) const;
  Vector3 GetShoujiPoint(Space space = {}) const;
  Vector3 GetBuffHeadPoint(Space space = {}) const;
  Vector3 GetBuffCenterPoint(Space space = {}) const;
  Vector3 LocalToSpace(const Vector3& point, Space space, Space overrideTrans) const;
  scenix::Ref<scenix::Transform> GetBonePointByName(const std::string& boneName);
  scenix::Ref<Card> GetAvatarCard();  // the last of those that stand in for it; else itself

  // ---- Looks (card_looks.cpp) ----

  void SetGrayness(float grayness);
  void SetDissolve(float dissolve);  // the shadow fades with it
  void SetDissolveSeed(const scenix::Vector4& seed);
  void SetSpriteSelfLight(float lightness);
  void SetSpriteColor(const scenix::Color& color, int32_t mask);  // the caller marks CardColor
  void SetSpriteAlpha(float alpha, int32_t mask);
  // On the materials that have the property `uniform`, which follows the keyword.
  void EnableKeyword(const std::string& keyword, const std::string& uniform);
  void DisableKeyword(const std::string& keyword, const std::string& uniform);
  void ChangeRenderQueue(int32_t value);
  void SetupTempMaterial(scenix::Ref<scenix::Material> material);
  void RestoreOriginMaterial();

  void MarkResetting(CardResetting resetting);
  void Reset();
  void ResetSortingLayer();

  // Tracks and scripts call these, and scripts may patch them; they change nothing.
  void SetupSortingOrderOffset(int32_t offset);
  void RevertSortingOrderOffset();
  void SetupSortingLayerID(int32_t layerID);
  void SetupSortingLayerName(const std::string& layerName);
  void SetupLayer(int32_t mask);
  void SetLayerActive(bool enable, int32_t mask);
  void SetBackgroudActive(bool enable);
  void UpdateHUDPosition();
  void SetupStencil(int32_t stencilID, int32_t mask);
  int32_t GetSortingOrderRange() const;
  void GetSortingOrderRange(int32_t& min, int32_t& max) const;

  // ---- Shadows and the stand effect (card_attachments.cpp) ----

  // A loaded object in place of the shadow materials.
  void EnableSimpleShadow(bool enable);
  // An angle or length that isn't positive stays as it is.
  void SetupShadow(float angle, float length, float groundOffset);
  void EnableShadow(bool enable);
  void EnableRealTimeShadow(bool flag);
  // With `isOverried` the alpha itself, else that of a body dissolved so far.
  void SetShadowAlpha(float dissolve, bool isOverried);
  void LoadSimpleShadow();
  void UnloadSimpleShadow();
  void LoadStandEffect();  // under the enclosing node, which plays it
  void UnloadStandEffect();
  // The loader of the stand effect, or else that of the simple shadow.
  void CreateLoader(bool setStandEff);
  void DisposeLoader(bool setStandEff, bool setLoderNull);

  static inline std::string simpleShadowRes = "art/maps/battle/template/simpleshadow.prefab";

  bool isOffline = false;  // only then are skinned meshes collected
  bool m_init_rand_rot = false;
  std::vector<float> layerScale = {1, 1, 1, 1};  // by row band, the farthest first
  Vector3 lightRote{0.5f, 1, -1};                // these five are only kept for the scripts
  bool isBattleCard = true;
  int32_t sortingOffset = 0;
  Refs<scenix::Component> spriteMeshes;
  Refs<scenix::Component> combiners;

  scenix::Ref<CardConfig> config;
  scenix::Ref<scenix::Animator> animator;
  Refs<scenix::ParticleSystem> particleSystems;
  Refs<scenix::Renderer> particles;  // the renderer of each
  Refs<scenix::SpriteRenderer> sprites;
  Refs<scenix::MeshRenderer> meshes;
  Refs<scenix::SkinnedMeshRenderer> skinnedMeshes;
  scenix::OrderedMap<int32_t, Materials> materials;  // its own, by their object's layer
  Materials shadowMaterials;
  scenix::OrderedMap<std::string, scenix::Ref<scenix::Transform>> boneCache;

  scenix::Ref<scenix::SceneObject> standEffectObject;
  scenix::Ref<scenix::SceneObject> simpleShadowObject;
  scenix::SharedRef<Base::BaseLoadGameObject_Loader> standEffectObj_Loader;
  scenix::SharedRef<Base::BaseLoadGameObject_Loader> simpleShadowObj_Loader;

  TransUpdatingHandle TransUpdating;  // called when a pending place has been applied

 private:
  bool IsMarked(CardResetting resetting) const;
  void SwitchKeyword(const std::string& keyword, const std::string& uniform, bool on);
  void RestoreSourceMaterials();
  void TakeSimpleShadow(const scenix::Ref<scenix::Object>& object);
  void TakeStandEffect(const scenix::Ref<scenix::Object>& object);

  scenix::SharedRef<const CardSnapshot> asMade_;
};

}  // namespace Druv::Battle
