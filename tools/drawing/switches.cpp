#include "tools/drawing/switches.h"

#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace global {

using namespace scenix;

void EnableDepthBuffer::Start() {
  if (!m_camera) m_camera = GetSceneObject()->GetComponent<Camera>();
  if (m_camera->extraTextures == 0) m_camera->extraTextures = Camera::kDepthTexture;
}

void TestTmpOutline::Start() {
  tmptext->SetOutlineColor({0, 0, 1, 1});
  tmptext->SetOutlineWidth(1);
}

namespace {
const auto kEnableDepthBuffer =
    Register<EnableDepthBuffer, Component>().Field<&EnableDepthBuffer::m_camera>();
const auto kTestTmpOutline =
    Register<TestTmpOutline, Component>().Field<&TestTmpOutline::tmptext>();
}  // namespace

}  // namespace global
