/*
 * Turns a zoom, which is distance times field of view, into a lens and keeps it within limits.
 * SetZoom clamps the wanted value, finds the neighbouring presets around it and stores the
 * distance and field of view between them. The camera itself doesn't move until it is placed, so
 * callers do that next and then TellZoom. Presets have to be listed by rising zoom, because the
 * search looks at neighbours.
 */
#include <algorithm>

#include "engine/base/log.h"
#include "world/camera/world_camera.h"
#include "world/lod/client_utils.h"

namespace Druv::Script {

namespace {

using Preset = WorldCamera::cameraInfoItem;

// Turns an absent preset into an exception instead of a null dereference.
const Preset& Needed(const scenix::SharedRef<Preset>& preset) {
  if (!preset) throw scenix::NullReference("a preset of the world camera is missing");
  return *preset;
}

Lens LensOf(const Preset& preset) {
  return {preset.dist, preset.fov};
}

}  // namespace

scenix::SharedRef<Preset> WorldCamera::FindPreset(const std::string& id) {
  for (const auto& preset : cameraInfoList) {
    if (preset && preset->Id == id) return preset;
  }
  scenix::Log::Error("error id on getCameraDxf!!!!!!");
  return nullptr;
}

float WorldCamera::getCameraDxf(const std::string& Id) {
  const auto preset = FindPreset(Id);
  // An unknown id gives 0 after the error is logged, so callers can't tell it from a preset whose
  // zoom is 0.
  return preset ? preset->dxf : 0;
}

float WorldCamera::getCurrentCameraDxf() {
  if (camera_) return viewDistance_ * camera_->fieldOfView;
  // Without a camera of its own, the height of the main camera stands in for the distance.
  const auto main = scenix::Camera::GetMain();
  return main->fieldOfView * main->GetTransform()->GetPosition().y;
}

float WorldCamera::getCurrentCameraFov() {
  return camera_ ? camera_->fieldOfView : 0;
}

float WorldCamera::getCurrentCameraDist() {
  return camera_ ? viewDistance_ : 0;
}

float WorldCamera::GetCameraShowMinDxf() {
  return customMinDxf * (1 + Needed(limitMin_).dxf / Needed(min_).dxf);
}

float WorldCamera::MinDxf() const {
  return Needed(min_).dxf + extraMinDxf_;
}

float WorldCamera::LimitMinDxf() const {
  // The extra is scaled so that both limits keep their ratio: 13500 on top of 4500 and 2250 gives
  // 18000 and 9000.
  return Needed(limitMin_).dxf + extraMinDxf_ * (Needed(limitMin_).dxf / Needed(min_).dxf);
}

WorldCamera::LowerLimits WorldCamera::GetLowerLimits() const {
  // A custom minimum counts only above the raised one.
  if (customMinDxf <= 0 || customMinDxf <= MinDxf()) return {MinDxf(), LimitMinDxf()};
  // The custom minimum becomes the bottom, and the rest lies above it in the presets' ratio: 6000
  // with 4500 and 2250 rests at 12000, unless the custom maximum is lower.
  const float rest = customMinDxf * (MinDxf() / LimitMinDxf());
  return {customMaxDxf > 0 ? std::min(rest, customMaxDxf) : rest, customMinDxf};
}

bool WorldCamera::GetDistFovByDxf(float dxf, float& dist, float& fov) {
  dist = fov = 0;
  const Preset& nearest = Needed(limitMin_);
  const Preset& farthest = Needed(limitMax_);
  const Range limits{.min = customMinDxf > 0 && customMinDxf > nearest.dxf
                                ? customMinDxf
                                : nearest.dxf + extraMinDxf_,
                     .max = customMaxDxf > 0 ? std::min(customMaxDxf, farthest.dxf) : farthest.dxf};
  dxf = limits.Clamp(dxf);
  // The ends take their preset's lens directly; only values strictly between them need the search.
  const std::optional<Lens> lens = dxf <= nearest.dxf    ? LensOf(nearest)
                                   : dxf >= farthest.dxf ? LensOf(farthest)
                                                         : LensAmongPresets(dxf);
  if (!lens) return false;
  dist = static_cast<float>(lens->dist);
  fov = static_cast<float>(lens->fov);
  return true;
}

std::optional<Lens> WorldCamera::LensAmongPresets(float dxf) {
  for (size_t i = 1; i < cameraInfoList.size(); ++i) {
    const Preset& near = Needed(cameraInfoList[i - 1]);
    const Preset& far = Needed(cameraInfoList[i]);
    // An exact hit uses the preset as it is, free of rounding from interpolation.
    if (dxf == far.dxf) return LensOf(far);
    if (!(near.dxf < dxf && dxf < far.dxf)) continue;
    Lens lens;
    // Goes through the public method, so that a replacement made by scripts also applies here.
    if (GetDistFovWithTwoCameraInfo(near.dist, near.fov, far.dist, far.fov, dxf, lens.dist,
                                    lens.fov))
      return lens;
  }
  return std::nullopt;
}

bool WorldCamera::GetDistFovWithTwoCameraInfo(double dist_min, double fov_min, double dist_max,
                                              double fov_max, double dxf, double& dist,
                                              double& fov) {
  const std::optional<Lens> lens = LensBetween({dist_min, fov_min}, {dist_max, fov_max}, dxf);
  // On failure both outputs are 0, not left as they were.
  dist = lens ? lens->dist : 0;
  fov = lens ? lens->fov : 0;
  return lens.has_value();
}

bool WorldCamera::SetZoom(float dxf) {
  float dist = 0;
  float fov = 0;
  // A failure leaves the camera and the distance untouched.
  if (!GetDistFovByDxf(dxf, dist, fov)) return false;
  camera_->fieldOfView = fov;
  viewDistance_ = dist;
  return true;
}

void WorldCamera::TellZoom() {
  ClientUtils::GetLodManager()->UpdateLodDistance(camera_, viewDistance_);
}

void WorldCamera::setAdditionHeightForMinDxf(float value) {
  // Lowering the extra, or setting the same value, cancels a raise still waiting to be applied.
  isExtraMinRaised_ = value > extraMinDxf_;
  extraMinDxf_ = value;
}

void WorldCamera::UpdateChangeMinCameraDxf(int) {
  const bool mustZoom =
      MinDxf() > getCurrentCameraDxf() && isExtraMinRaised_ && GroundUnder(zoomCenter_);
  // If no lens is found the raise stays pending and is tried again at the next call.
  if (mustZoom && !SetZoom(std::max(LimitMinDxf(), MinDxf()))) return;
  isExtraMinRaised_ = false;  // before the handlers, which may place the camera
  if (!mustZoom) return;
  PutCameraOver(viewCenter_, camera_->GetTransform()->GetForward());
  TellZoom();
}

void WorldCamera::SetZoomLevel(int level) {
  zoomLevel_ = level;
}

int WorldCamera::GetZoomLevel() {
  return zoomLevel_;
}

}  // namespace Druv::Script
