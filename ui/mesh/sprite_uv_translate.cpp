/*
 * Writes the sprite's UV rectangle into the renderer's property block, at the start and whenever
 * SetData is called.
 */
#include "ui/mesh/sprite_uv_translate.h"

#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace global::Render {

void SpriteUVTranslate::SetData() {
  // A renderer that was assigned is kept; otherwise the one found on the object is stored and used
  // again by later calls.
  if (!m_SpriteRenderer)
    m_SpriteRenderer = GetSceneObject()->GetComponent<scenix::SpriteRenderer>();
  const scenix::Rect part = m_SpriteRenderer->sprite->GetOuterUv();
  m_SpriteRenderer->EditPropertyBlock().SetVector(m_PropertyName, {part.Min(), part.Size()});
}

void SpriteUVTranslate::Start() {
  SetData();
}

namespace {
const auto kTranslate = scenix::Register<SpriteUVTranslate, scenix::Component>()
                            .Field<&SpriteUVTranslate::m_SpriteRenderer>()
                            .Field<&SpriteUVTranslate::m_PropertyName>()
                            .Method<&SpriteUVTranslate::SetData>();
}

}  // namespace global::Render
