#include "tools/diagnostics/profiler_sample.h"

#include <fstream>

#include <malloc.h>
#include <unistd.h>

#include "engine/animation/animation_clip.h"
#include "engine/draw/drawing.h"
#include "engine/scene/scenes.h"
#include "luahost/lua_environment.h"

namespace tools {

using namespace scenix;

namespace {

constexpr size_t kObjectsInAStep = 500;

template <class... T>
int64_t BytesOf(const std::vector<T>&... lists) {
  return static_cast<int64_t>((... + (lists.size() * sizeof(T))));
}

int64_t BytesOf(const AnimationClip& clip) {
  int64_t bytes = BytesOf(clip.channels, clip.events);
  for (const AnimationChannel& channel : clip.channels) {
    for (const Curve& curve : channel.curves) bytes += BytesOf(curve.keys);
  }
  return bytes;
}

int64_t ResidentBytes() {
  int64_t mapped = 0, resident = 0;
  std::ifstream("/proc/self/statm") >> mapped >> resident;
  return resident * sysconf(_SC_PAGESIZE);
}

}  // namespace

const ProfilerSample& ProfilerSampler::Restart() {
  BeginCount();
  Count(SIZE_MAX);
  CountDraws();
  return sample_;
}

void ProfilerSampler::Step() {
  if (objectsLeft_.empty() && treesLeft_.empty()) BeginCount();
  Count(kObjectsInAStep);
  CountDraws();
}

void ProfilerSampler::BeginCount() {
  counted_ = {};
  const std::vector<Object*> living = ObjectTable::Living();
  objectsLeft_.assign(living.begin(), living.end());
  treesLeft_.clear();
  for (const auto& roots : {Scenes::GetRoots(), Scenes::GetKeptRoots()}) {
    for (const Ref<SceneObject>& root : roots) treesLeft_.push_back(root->GetTransform());
  }
}

void ProfilerSampler::Count(size_t most) {
  for (; most > 0 && !objectsLeft_.empty(); --most, objectsLeft_.pop_back()) {
    if (objectsLeft_.back()) CountObject(*objectsLeft_.back());
  }
  for (; most > 0 && !treesLeft_.empty(); --most) {
    const Ref<Transform> place = treesLeft_.back();
    treesLeft_.pop_back();
    if (place) CountInScene(*place);
  }
  if (!objectsLeft_.empty() || !treesLeft_.empty()) return;
  MeasureMemory();
  sample_ = counted_;
}

void ProfilerSampler::CountObject(const Object& object) {
  ++counted_.m_totalScenixObjectCountRecorder;
  const auto* asset = dynamic_cast<const Asset*>(&object);
  if (asset == nullptr) return;
  ++counted_.m_assetCountRecorder;
  if (const auto* texture = dynamic_cast<const Texture*>(asset)) {
    ++counted_.m_textureCountRecorder;
    counted_.m_textureMemoryRecorder +=
        int64_t{sizeof(Pixel)} * texture->GetWidth() * texture->GetHeight();
  } else if (const auto* mesh = dynamic_cast<const Mesh*>(asset)) {
    ++counted_.m_meshCountRecorder;
    counted_.m_meshMemoryRecorder += BytesOf(mesh->vertices, mesh->colors, mesh->uv, mesh->uv2,
                                             mesh->normals, mesh->tangents, mesh->triangles);
  } else if (dynamic_cast<const Material*>(asset) != nullptr) {
    ++counted_.m_materialCountRecorder;
    counted_.m_materialMemoryRecorder += int64_t{sizeof(Material)};
  } else if (const auto* clip = dynamic_cast<const AnimationClip*>(asset)) {
    ++counted_.m_animationClipCountRecorder;
    counted_.m_animationClipMemoryRecorder += BytesOf(*clip);
  }
}

void ProfilerSampler::CountInScene(const Transform& place) {
  ++counted_.m_gameObjectsInScenesRecorder;
  counted_.m_totalObjectsInScenesRecorder +=
      1 + std::ssize(place.GetSceneObject()->GetComponents(ClassOf<Component>()));
  for (size_t i = 0; i < place.GetChildCount(); ++i) treesLeft_.push_back(place.GetChild(i));
}

void ProfilerSampler::MeasureMemory() {
  ProfilerSample& to = counted_;
  to.m_gfxReservedMemoryRecorder = to.m_gfxUsedMemoryRecorder =
      to.m_textureMemoryRecorder + to.m_meshMemoryRecorder;
  if (LuaEnv* scripts = Druv::Script::LuaEnvironment::GetIfMade()) {
    to.m_gcReservedMemoryRecorder = to.m_gcUsedMemoryRecorder =
        int64_t{scripts->GetMemoryKilobytes()} * 1024;
  }
  const struct mallinfo2 heap = mallinfo2();
  to.nativeReserved = static_cast<int64_t>(heap.arena + heap.hblkhd);
  to.nativeAllocated = static_cast<int64_t>(heap.uordblks + heap.hblkhd);
  to.m_totalUsedMemoryRecorder = to.nativeAllocated + to.m_gcUsedMemoryRecorder;
  to.m_totalReservedMemoryRecorder = to.nativeReserved + to.m_gcReservedMemoryRecorder;
  to.m_systemUsedMemoryRecorder = ResidentBytes();
}

void ProfilerSampler::CountDraws() {
  sample_.m_drawCallsRecorder = sample_.m_setPassCallsRecorder = sample_.m_verticesRecorder = 0;
  for (const Pass& pass : Drawing::GetPasses()) {
    const Draw* last = nullptr;
    for (const Draw& draw : pass.draws) {
      ++sample_.m_drawCallsRecorder;
      if (last == nullptr || last->material != draw.material) ++sample_.m_setPassCallsRecorder;
      if (draw.mesh) sample_.m_verticesRecorder += std::ssize(draw.mesh->vertices) * draw.instances;
      last = &draw;
    }
  }
}

}  // namespace tools
