/*
 * Changes materials and a spot of light in each frame, from fields that scenes set and values that
 * Start measures. The scrolling components share one Update and differ only in the speed they
 * return. RetainShader instead does its work once, in Wake, and fills a map shared by the whole
 * class.
 */
#include "client/world/scene/effect_animators.hpp"

#include <cmath>

#include "engine/objects/world.hpp"
#include "engine/physics/physics.hpp"

CLASS(VexaMaterial, Component);
FIELDS(VexaMaterial, life, _TintColor, alphaCurve, UVTile, UVSpeed, myRender, myTransform);
CLASS(LightProjector, Component);
FIELDS(LightProjector, m_Pfb, m_From, m_To, m_DefaultSize, m_DefaultLength);
CLASS(uv_donghua, Component);
FIELDS(uv_donghua, Offset);
CLASS(uv_donghua1, Component);
FIELDS(uv_donghua1, Offsetx, Offsety);
CLASS(RetainShader, LuaBehaviour);
FIELDS(RetainShader, shaders, flag, mShadersDic);

void VexaMaterial::Start() {
  // The call goes by name, so the string must match the method's name.
  if (life > 0) CallLater("VexaDelete", life);
  myRender = node->Get<Renderer>();
}

void VexaMaterial::Update() {
  if (!myRender) return;
  auto material = myRender->OwnMaterial();
  material->SetColor("_TintColor", _TintColor.Faded(alphaCurve.At(static_cast<float>(Time::Game()))));
  if (UVTile != Vector2(1)) material->textureScale = UVTile;
  // Scaled by the frame's length, so the speed does not depend on the frame rate.
  material->textureOffset += UVSpeed * Time::Frame();
}

void VexaMaterial::VexaDelete() {
  SCRIPTED(VexaMaterial, VexaDelete);
  Destroy(node);
}

void LightProjector::Start() {
  // The pose at the start is the reference: at this distance the spot has its original size.
  m_DefaultSize = m_Pfb->LocalScale();
  m_DefaultLength = glm::length(m_To->Position() - m_From->Position());
}

void LightProjector::Update() {
  constexpr float kReach = 100, kAboveSurface = 0.01f, kTiny = 1e-5f;
  constexpr int kDefaultLayer = 1;
  const Vector3 lamp = m_From->Position();
  auto hit = Physics::Cast({lamp, Normalized(m_To->Position() - lamp)}, kReach, kDefaultLayer);
  // Set in both directions, so the spot returns by itself when the ray hits again.
  m_Pfb->SetActive(hit.has_value());
  if (!hit || m_DefaultLength < kTiny) return;
  const Vector3 up = Normalized(hit->normal), place = hit->point + up * kAboveSurface, beam = place - lamp;
  // The part of the beam that lies in the surface; the spot stretches along it.
  const Vector3 along = beam - up * glm::dot(beam, up);
  const float length = glm::length(beam), height = std::max(std::abs(glm::dot(beam, up)), kTiny);
  const float grown = length / m_DefaultLength;
  m_Pfb->SetPosition(place);
  if (glm::length(along) < kTiny) {  // the beam hits head-on
    // Without a direction in the surface, LookRotation would have nothing to look along, so only
    // the up axis is turned.
    m_Pfb->SetRotation(Quaternion(Vector3(0, 1, 0), up));
    m_Pfb->SetLocalScale(m_DefaultSize * grown);
  } else {
    m_Pfb->SetRotation(LookRotation(along, up));
    // A slanting beam draws the spot out by length / height. With a default length of 5, a beam of
    // 10 and a height of 6, the width doubles and the length grows by 2 * 10 / 6, about 3.3.
    m_Pfb->SetLocalScale(m_DefaultSize * Vector3(grown, 1, grown * length / height));
  }
}

void ScrollingPicture::Update() {
  const auto renderer = node->Get<Renderer>();
  if (!renderer) return;
  // Taken from the total time, not added up, so a picture that was out of sight continues where it
  // would have been. Speed 0.5 after 5 seconds gives 2.5, wrapped to 0.5.
  const auto way = [](float speed) { return static_cast<float>(std::fmod(speed * Time::Game(), 1)); };
  renderer->OwnMaterial()->textureOffset = {way(Speed().x), way(Speed().y)};  // wrapped at 1, to stay exact
}

void RetainShader::Wake() {
  LuaBehaviour::Wake();
  World::KeepAcrossScenes(node);
  for (auto& name : shaders) mShadersDic[name] = std::make_shared<Material>(name);
}
