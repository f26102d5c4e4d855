#pragma once
// Plays the claw machine with a finger on its stick.
#include "client/claw/wawaji_window.hpp"
#include "client/ui/ui_manager.hpp"
#include "tools/journey/player.hpp"

namespace ClawPlayer {

inline WaWaJiWindow& Machine() { return *Qm::UIManager::GetWindow<WaWaJiWindow>(); }

// Inserts a token, and moves the claw over toy number `toy`.
inline void AimAt(Player& player, std::size_t toy) {
  player.Until("the toys", [&] { return Machine().WaWaGosPool.size() > toy; });
  player.Tap("WaWaJiWindow/BottomRight/Start");
  player.Seconds(1.5);
  const Vector2 stick = Player::PointOf(player.WaitFor("WaWaJiWindow/BottomLeft/Stick"));
  auto gap = [&] { return Machine().ZhuaZi->LocalPosition() - Machine().WaWaGosPool[toy]->LocalPosition(); };
  constexpr float kNear = 0.012f, kPush = 200, kSecondsForAUnit = 2;  // kPush: pixels
  for (int push = 0; push < 30; ++push) {
    const bool sideways = std::abs(gap().x) > std::abs(gap().z);
    const float way = sideways ? gap().x : gap().z;
    if (std::abs(way) < kNear) return;
    const Vector2 towards = (sideways ? Vector2(1, 0) : Vector2(0, 1)) * std::copysign(kPush, way);
    player.Drag(stick, stick + towards, std::abs(way) * kSecondsForAUnit + 0.03);
  }
}

}  // namespace ClawPlayer
