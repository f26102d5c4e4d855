#pragma once
#include "client/core/lua_behaviour.hpp"
#include "client/model/songs/notes.hpp"

class Camera;
class EffectTarget;

// The panel of the falling notes is tilted, with its own camera; effects and the lesson's finger lie flat
// over it, in the match's window.
namespace OverPanel {
Camera* Camera2D();
Vector2 ScreenPointOf(const Node* onPanel);
Vector3 Place(const Node* onPanel);  // the node's place in the flat world
EffectTarget* AddEffect(int id);     // adds a hidden effect
}  // namespace OverPanel

// One of the keys that the notes fall onto: its pressed look and its effects. Its collider takes touches.
class DanceKey : public LuaBehaviour {
 public:
  // From the template
  std::vector<Ref<Node>> m_PressSprites;
  DanceKeyIndex m_KeyId = DanceKeyIndex::DKI_Left1;

  bool m_Pressed = false;
  std::vector<Ref<EffectTarget>> m_HitEffect, m_ShowHit;  // idle; shown, the oldest first
  Ref<EffectTarget> m_BoomHit, m_PressEffect;
  Vector3 m_EffectPos{0};

  int Index() const { return static_cast<int>(m_KeyId); }
  bool IsPressed() const { return m_Pressed; }
  void PressKey(bool isAuto);  // an automatic press ends by itself
  void ReleaseKey();
  void MoveInKey();
  void MoveOutKey();
  void OnHidePressSprites();

  void HitEffet();  // does nothing while all effects are in use
  void HitEnd();
  void BoomEffet();
  void PressEffectStart();
  void PressEffectEnd();

  void Wake() override;
  void Start() override;
  void OnDestroy() override;

 private:
  void Show(EffectTarget& effect, float seconds);
  void ShowPressed(bool pressed);
};
