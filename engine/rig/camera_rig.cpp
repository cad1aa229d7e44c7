/*
 * Places virtual cameras so that they fit a group, and lets a brain copy the live one onto its own
 * object with any shake on top. Enabled cameras stand in a shared list, from which the brain takes
 * the highest priority unless a timeline clip has set its shot. The cameras rank just before the
 * brain, so it copies places of the same frame. Impulses stand in a second shared list, which each
 * brain sums up and which loses them as they run out.
 */
#include "engine/rig/camera_rig.h"

#include <cmath>
#include <utility>
#include <vector>

#include "engine/draw/camera.h"
#include "engine/frame/frame_loop.h"
#include "engine/frame/time.h"
#include "engine/math/scalar.h"
#include "engine/object/register.h"
#include "engine/timeline/director.h"

namespace scenix {

namespace {

// After everything that moves the targets.
constexpr int kCameraRank = 900;
constexpr int kBrainRank = 901;

struct Impulse {
  Vector3 swing;
  float frequency;
  double begun;
  float duration;
};

std::vector<Ref<VirtualCamera>> cameras;  // the enabled ones, the latest last
std::vector<Impulse> impulses;

void DropSpentImpulses() {
  std::erase_if(impulses, [](const Impulse& impulse) {
    return Time::Now() >= impulse.begun + impulse.duration;
  });
}

Vector3 CurrentShake() {
  // Leaves only impulses younger than their duration, so the fade below stays above 0 and a
  // duration of 0 is never divided by.
  DropSpentImpulses();
  Vector3 shake{0};
  for (const Impulse& impulse : impulses) {
    const auto age = static_cast<float>(Time::Now() - impulse.begun);
    // At frequency 2 and age 0.25 this is the cosine of 180 degrees, -1. With a duration of 1 the
    // fade is 0.75, so the swing counts -0.75 times.
    const float wave = std::cos(age * impulse.frequency * 360 * kRadiansPerDegree);
    shake += impulse.swing * wave * (1 - age / impulse.duration);
  }
  return shake;
}

class Shot final : public PlayableBehaviour {
 public:
  explicit Shot(Ref<VirtualCamera> camera) : camera_(camera) {}

  void ProcessFrame(const Playable&, const FrameData&, Ref<Object> bound) override {
    brain_ = dynamic_cast<CameraBrain*>(bound.Get());
    if (brain_) brain_->shot = camera_;
  }
  void OnClipPause(const Playable&, const FrameData&) override {
    // Clears only its own camera: another clip may have taken the brain over already.
    if (brain_ && brain_->shot == camera_) brain_->shot = nullptr;
  }

 private:
  Ref<VirtualCamera> camera_;
  Ref<CameraBrain> brain_;
};

const bool kReset = (FrameLoop::AddStep(FrameLoop::Phase::Reset, [] { impulses.clear(); }), true);

const auto kCamera = Register<VirtualCamera, Component>()
                         .Rank(kCameraRank)
                         .Field<&VirtualCamera::priority>()
                         .Field<&VirtualCamera::group>()
                         .Field<&VirtualCamera::fieldOfView>()
                         .Field<&VirtualCamera::minDistance>()
                         .Field<&VirtualCamera::maxDistance>()
                         .Field<&VirtualCamera::damping>();
const auto kBrain = Register<CameraBrain, Component>()
                        .Rank(kBrainRank)
                        .Property<&CameraBrain::GetLiveCamera>("liveCamera");
const auto kImpulse = Register<ImpulseSource, Component>()
                          .Field<&ImpulseSource::direction>()
                          .Field<&ImpulseSource::amplitude>()
                          .Field<&ImpulseSource::frequency>()
                          .Field<&ImpulseSource::duration>()
                          .Method<&ImpulseSource::GenerateImpulse>(1.f);
const auto kTrack = Register<CameraShotTrack, Track>();
const auto kShot = Register<CameraShotAsset, ClipAsset>().Field<&CameraShotAsset::virtualCamera>();

}  // namespace

void VirtualCamera::OnEnable() {
  cameras.emplace_back(this);
  // Makes the next placing a jump, so that the camera doesn't glide in from where it was last
  // used.
  isPlaced_ = false;
}

void VirtualCamera::OnDisable() {
  std::erase(cameras, Ref<VirtualCamera>(this));
}

void VirtualCamera::LateUpdate() {
  const auto sphere = group ? group->GetSphere() : std::nullopt;
  if (!sphere) return;
  Transform& place = *GetTransform();
  // The distance at which the sphere just fills the view: a radius of 5 at 60 degrees gives 5 /
  // sin(30) = 10.
  const float fitting = sphere->radius / std::sin(fieldOfView / 2 * kRadiansPerDegree);
  const Vector3 wanted =
      sphere->center - place.GetForward() * Clamp(fitting, minDistance, maxDistance);
  // The exchange stands first so that the flag is set even without damping.
  const bool glides = std::exchange(isPlaced_, true) && damping > 0;
  // The exponential makes the glide independent of the frame rate. A damping of 0.5 and a frame of
  // 0.1 cover about 18% of the way.
  const float step = glides ? 1 - std::exp(-Time::Delta() / damping) : 1;
  place.SetPosition(Lerp(place.GetPosition(), wanted, step));
}

Ref<VirtualCamera> CameraBrain::GetLiveCamera() const {
  if (shot) return shot;
  Ref<VirtualCamera> live;
  for (const Ref<VirtualCamera>& camera : cameras) {
    // With equal priorities the camera enabled last wins.
    if (!live || camera->priority >= live->priority) live = camera;
  }
  return live;
}

void CameraBrain::OnDisable() {
  Transform& place = *GetTransform();
  // Takes the shake off again, or the object would stay displaced and a later update would
  // subtract it once more.
  place.SetPosition(place.GetPosition() - std::exchange(shake_, Vector3(0)));
}

void CameraBrain::LateUpdate() {
  Transform& place = *GetTransform();
  const Vector3 before = std::exchange(shake_, CurrentShake());
  if (const Ref<VirtualCamera> live = GetLiveCamera()) {
    place.SetPosition(live->GetTransform()->GetPosition() + shake_);
    place.SetRotation(live->GetTransform()->GetRotation());
    if (const auto camera = GetSceneObject()->GetComponent<Camera>())
      camera->fieldOfView = live->fieldOfView;
  } else if (before != shake_) {
    // No camera sets the place anew, so the old shake must come off before the new one goes on, or
    // they would add up.
    place.SetPosition(place.GetPosition() - before + shake_);
  }
}

void ImpulseSource::GenerateImpulse(float force) {
  // Keeps the list from growing while no brain is there to clear it.
  DropSpentImpulses();
  impulses.push_back({direction * amplitude * force, frequency, Time::Now(), duration});
}

Playable CameraShotAsset::CreatePlayable(Ref<Director> director, double duration) {
  const Ref<SceneObject> object = director->GetReference(virtualCamera);
  // A reference that finds no object gives an empty shot, and the brain then goes by priority.
  return {std::make_shared<Shot>(object ? object->GetComponent<VirtualCamera>() : nullptr),
          duration};
}

}  // namespace scenix
