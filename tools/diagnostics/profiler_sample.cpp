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

ProfilerSample ProfilerSample::Take() {
  ProfilerSample sample;
  sample.CountObjects();
  sample.CountScenes();
  sample.CountDraws();
  sample.MeasureMemory();
  return sample;
}

void ProfilerSample::CountObjects() {
  for (const Object* object : ObjectTable::Living()) {
    ++m_totalScenixObjectCountRecorder;
    const auto* asset = dynamic_cast<const Asset*>(object);
    if (asset == nullptr) continue;
    ++m_assetCountRecorder;
    if (const auto* texture = dynamic_cast<const Texture*>(asset)) {
      ++m_textureCountRecorder;
      m_textureMemoryRecorder +=
          int64_t{sizeof(Pixel)} * texture->GetWidth() * texture->GetHeight();
    } else if (const auto* mesh = dynamic_cast<const Mesh*>(asset)) {
      ++m_meshCountRecorder;
      m_meshMemoryRecorder += BytesOf(mesh->vertices, mesh->colors, mesh->uv, mesh->uv2,
                                      mesh->normals, mesh->tangents, mesh->triangles);
    } else if (dynamic_cast<const Material*>(asset) != nullptr) {
      ++m_materialCountRecorder;
      m_materialMemoryRecorder += int64_t{sizeof(Material)};
    } else if (const auto* clip = dynamic_cast<const AnimationClip*>(asset)) {
      ++m_animationClipCountRecorder;
      m_animationClipMemoryRecorder += BytesOf(*clip);
    }
  }
  m_gfxReservedMemoryRecorder = m_gfxUsedMemoryRecorder =
      m_textureMemoryRecorder + m_meshMemoryRecorder;
}

void ProfilerSample::CountScenes() {
  for (const auto& roots : {Scenes::GetRoots(), Scenes::GetKeptRoots()}) {
    for (const Ref<SceneObject>& root : roots) {
      const int64_t objects =
          std::ssize(root->GetComponentsInChildren<Transform>(Include::Inactive));
      m_gameObjectsInScenesRecorder += objects;
      m_totalObjectsInScenesRecorder +=
          objects + std::ssize(root->GetComponentsInChildren<Component>(Include::Inactive));
    }
  }
}

void ProfilerSample::CountDraws() {
  for (const Pass& pass : Drawing::GetPasses()) {
    const Draw* last = nullptr;
    for (const Draw& draw : pass.draws) {
      ++m_drawCallsRecorder;
      if (last == nullptr || last->material != draw.material) ++m_setPassCallsRecorder;
      if (draw.mesh) m_verticesRecorder += std::ssize(draw.mesh->vertices) * draw.instances;
      last = &draw;
    }
  }
}

void ProfilerSample::MeasureMemory() {
  if (LuaEnv* scripts = Druv::Script::LuaEnvironment::GetIfMade()) {
    m_gcReservedMemoryRecorder = m_gcUsedMemoryRecorder =
        int64_t{scripts->GetMemoryKilobytes()} * 1024;
  }
  const struct mallinfo2 heap = mallinfo2();
  nativeReserved = static_cast<int64_t>(heap.arena + heap.hblkhd);
  nativeAllocated = static_cast<int64_t>(heap.uordblks + heap.hblkhd);
  m_totalUsedMemoryRecorder = nativeAllocated + m_gcUsedMemoryRecorder;
  m_totalReservedMemoryRecorder = nativeReserved + m_gcReservedMemoryRecorder;
  m_systemUsedMemoryRecorder = ResidentBytes();
}

}  // namespace tools
