// Forwarders of what animation, physics and drawing tell an object.
#include <memory>

#include "engine/animation/animator.h"
#include "engine/effects/particle_receiver.h"
#include "engine/object/register.h"
#include "engine/physics/bodies.h"
#include "engine/scene/scene_object.h"
#include "minigames/casualgame/collections/obj_wrap.h"
#include "minigames/casualgame/scripting/lua_behv_event.h"
#include "minigames/lua/behaviours/lua_driven_component.h"

namespace CasualGame::lib_Pelvar::BehvFunc {

using namespace scenix;

namespace {

// Scripts get the same object at every call. It is made only for a function that is there.
template <class T>
SharedRef<T> HolderFor(const LuaFunction& function) {
  // Without the function the holder stays null, so its users must test the function before they
  // write to the holder.
  return function ? std::make_shared<T>() : nullptr;
}

}  // namespace

// Carries both pictures to OnRenderImage as one argument, which a script reads by the fields src
// and dest.
struct RenderTexture2 {
  Ref<RenderTarget> src;
  Ref<RenderTarget> dest;
};

// For the Animator that its object has at the binding.
class LuaBehvEvent_Animator : public LuaBehvEvent {
 public:
  // Takes the two calls off the Animator, which would otherwise keep bindings to a destroyed
  // component.
  SCENIX_REPLACEABLE void OnDestroy() override { Follow(nullptr); }

 private:
  void OnBound() override {
    move_ = Find("OnAnimatorMove");
    pose_ = Find("OnAnimatorIK");
    layer_ = HolderFor<ObjWrap<int32_t>>(pose_);
    Follow(GetSceneObject()->GetComponent<Animator>());
  }

  // Lets go of the old Animator before it joins the new one, so that binding again doesn't deliver
  // each message twice. Null only lets go. The bindings are built anew at each call and must equal
  // those added earlier for Remove to find them.
  void Follow(Ref<Animator> animator) {
    const Ref<LuaBehvEvent_Animator> self = this;
    const auto moved = scenix::Bind<&LuaBehvEvent_Animator::OnAnimatorMove>(self);
    const auto posed = scenix::Bind<&LuaBehvEvent_Animator::OnAnimatorIK>(self);
    if (animator_) {
      animator_->moved.Remove(moved);
      animator_->posed.Remove(posed);
    }
    animator_ = animator;
    if (animator_) {
      animator_->moved.Add(moved);
      animator_->posed.Add(posed);
    }
  }

  SCENIX_REPLACEABLE void OnAnimatorMove() {
    // The Animator calls through its own delegates, so the forwarder tests here whether it is
    // switched on.
    if (IsActiveAndEnabled()) Call(move_);
  }
  SCENIX_REPLACEABLE void OnAnimatorIK(int layerIndex) {
    // The function is tested first because layer_ is null without it.
    if (!pose_ || !IsActiveAndEnabled()) return;
    // Overwrites the one holder, so a script that keeps it sees the number change at the next
    // call.
    layer_->obj = layerIndex;
    Call(pose_, layer_);
  }

  static const bool kSteps;

  LuaFunction move_, pose_;
  SharedRef<ObjWrap<int32_t>> layer_;
  Ref<Animator> animator_;
};

// Only editing tools draw these.
class LuaBehvEvent_DrawGizmo : public LuaBehvEvent {
 public:
  SCENIX_REPLACEABLE void OnDrawGizmos() { Call(draw_); }
  SCENIX_REPLACEABLE void OnDrawGizmosSelected() { Call(drawSelected_); }

 private:
  void OnBound() override {
    draw_ = Find("OnDrawGizmos");
    drawSelected_ = Find("OnDrawGizmosSelected");
  }

  LuaFunction draw_, drawSelected_;
};

class LuaBehvEvent_Joint : public LuaBehvEvent, public JointReceiver {
 public:
  // For a flat joint the script gets the joint and no force; for any other it gets only the force,
  // in the holder. break_ is tested before force_ is touched, since there is no holder without
  // that function.
  SCENIX_REPLACEABLE void OnJointBreak(const Ref<AnyJoint>& joint, float force) override {
    if (joint->IsFlat()) return Call(break2D_, joint);
    if (!break_) return;
    force_->obj = force;
    Call(break_, force_);
  }

 private:
  void OnBound() override {
    break_ = Find("OnJointBreak");
    break2D_ = Find("OnJointBreak2D");
    force_ = HolderFor<ObjWrap<float>>(break_);
  }

  LuaFunction break_, break2D_;
  SharedRef<ObjWrap<float>> force_;
};

// Serves the four kinds of staying contact, told apart by Kind. GetCallbackName gives the name to
// look up, such as OnTriggerStay.
template <ContactKind Kind>
class StayForwarder : public LuaBehvEvent, public ContactReceiver {
 public:
  // Answers false until the function has been found, so a script without it asks for no contacts.
  bool Hears(ContactKind kind) const override { return kind == Kind && stay_; }
  void OnContact(const Contact& contact) override {
    global::CallForContact(stay_, luaComp, contact);
  }

 private:
  void OnBound() override { stay_ = Find(GetCallbackName(Kind)); }

  LuaFunction stay_;
};

class LuaBehvEvent_OnCollideStay : public StayForwarder<ContactKind::CollisionStay> {};
class LuaBehvEvent_OnCollideStay2D : public StayForwarder<ContactKind::CollisionStay2D> {};
class LuaBehvEvent_OnTriggerStay : public StayForwarder<ContactKind::TriggerStay> {};
class LuaBehvEvent_OnTriggerStay2D : public StayForwarder<ContactKind::TriggerStay2D> {};

class LuaBehvEvent_Particle : public LuaBehvEvent, public ParticleReceiver {
 public:
  // Both sides of a hit can be told: the particles' object gets the object they hit, and that one
  // gets the particles' object.
  SCENIX_REPLACEABLE void OnParticleCollision(const Ref<SceneObject>& other) override {
    Call(collision_, other);
  }
  SCENIX_REPLACEABLE void OnParticleTrigger() override { Call(trigger_); }

 private:
  void OnBound() override {
    collision_ = Find("OnParticleCollision");
    trigger_ = Find("OnParticleTrigger");
  }

  LuaFunction collision_, trigger_;
};

// Without the script's function it is no image effect, and the picture stays as it is.
template <RenderHooks::ImageStep Step>
class ImageForwarder : public LuaBehvEvent, public RenderHooks {
 public:
  ImageStep GetImageStep() const override { return image_ ? Step : ImageStep::None; }
  // May run only after image_ was found, because pair_ is null otherwise; GetImageStep answers
  // None in that case. The same pair is filled for each picture, so a script that keeps it sees
  // the newest targets.
  SCENIX_REPLACEABLE void OnRenderImage(Ref<RenderTarget> source,
                                        Ref<RenderTarget> destination) override {
    *pair_ = {source, destination};
    Call(image_, pair_);
  }

 protected:
  void OnBound() override {
    image_ = Find("OnRenderImage");
    pair_ = HolderFor<RenderTexture2>(image_);
  }

 private:
  LuaFunction image_;
  SharedRef<RenderTexture2> pair_;
};

class LuaBehvEvent_RenderImageOpaque : public ImageForwarder<RenderHooks::ImageStep::AfterOpaque> {
};

// Takes the last image step and also hands on four drawing messages. The camera that comes with
// two of them is not passed to the script.
class LuaBehvEvent_Render : public ImageForwarder<RenderHooks::ImageStep::Last> {
 public:
  SCENIX_REPLACEABLE void OnPreRender() override { Call(pre_); }
  SCENIX_REPLACEABLE void OnPostRender() override { Call(post_); }
  SCENIX_REPLACEABLE void OnWillRenderObject(Ref<Camera>) override { Call(will_); }
  SCENIX_REPLACEABLE void OnRenderObject(Ref<Camera>) override { Call(did_); }

 private:
  void OnBound() override {
    // This override replaces the base's lookup of OnRenderImage, so it has to call it; otherwise
    // image_ would stay empty.
    ImageForwarder::OnBound();
    pre_ = Find("OnPreRender");
    post_ = Find("OnPostRender");
    will_ = Find("OnWillRenderObject");
    did_ = Find("OnRenderObject");
  }

  LuaFunction pre_, post_, will_, did_;
};

class LuaBehvEvent_Visibility : public LuaBehvEvent, public RenderHooks {
 public:
  SCENIX_REPLACEABLE void OnBecameVisible() override { Call(visible_); }
  SCENIX_REPLACEABLE void OnBecameInvisible() override { Call(invisible_); }

 private:
  void OnBound() override {
    visible_ = Find("OnBecameVisible");
    invisible_ = Find("OnBecameInvisible");
  }

  LuaFunction visible_, invisible_;
};

namespace {

// Registers each class with LuaBehvEvent as its base, which lets a script find an object's
// forwarders by that one class. The result is there only so that a static can run the call at
// start-up.
template <class... Forwarders>
bool RegisterForwarders() {
  (Register<Forwarders, LuaBehvEvent>(), ...);
  return true;
}

const bool kForwarders =
    RegisterForwarders<LuaBehvEvent_Animator, LuaBehvEvent_DrawGizmo, LuaBehvEvent_Joint,
                       LuaBehvEvent_OnCollideStay, LuaBehvEvent_OnCollideStay2D,
                       LuaBehvEvent_OnTriggerStay, LuaBehvEvent_OnTriggerStay2D,
                       LuaBehvEvent_Particle, LuaBehvEvent_Render, LuaBehvEvent_RenderImageOpaque,
                       LuaBehvEvent_Visibility>();

const auto kPair =
    Register<RenderTexture2>().Field<&RenderTexture2::src>().Field<&RenderTexture2::dest>();
const bool kHolders[] = {ObjWrap<int32_t>::RegisterAs("CasualGame.lib_Pelvar.ObjWrap<int>"),
                         ObjWrap<float>::RegisterAs("CasualGame.lib_Pelvar.ObjWrap<float>")};

const auto kGizmos = Extend<LuaBehvEvent_DrawGizmo>()
                         .Step<&LuaBehvEvent_DrawGizmo::OnDrawGizmos>()
                         .Step<&LuaBehvEvent_DrawGizmo::OnDrawGizmosSelected>();

}  // namespace

// A static member's initialiser may name private methods, which is why this one is a member while
// kGizmos, whose methods are public, stands in the namespace.
const bool LuaBehvEvent_Animator::kSteps = Extend<LuaBehvEvent_Animator>()
                                               .Step<&LuaBehvEvent_Animator::OnAnimatorMove>()
                                               .Step<&LuaBehvEvent_Animator::OnAnimatorIK>();

}  // namespace CasualGame::lib_Pelvar::BehvFunc
