/*
 * Adds the controls of a spot to those of the base window. Each UpdateUI draws the base first,
 * then shows or hides the spot's group and its play button and picks the caption by where the
 * player is.
 */
#include "client/rooms/waiting/social_room_window.hpp"

#include "client/core/helper.hpp"
#include "client/model/rooms/room.hpp"
#include "engine/widgets/label.hpp"

CLASS(SocialRoomWindow, RoomWindow);

void SocialRoomWindow::OnInit() {
  SCRIPTED(SocialRoomWindow, OnInit);
  RoomWindow::OnInit();
  OnTap("Container/BottomRight/Spot/Play", {this, &SocialRoomWindow::OnPlay});
  OnTap("Container/BottomRight/Spot/GetUp", {this, &SocialRoomWindow::OnGetUp});
}

void SocialRoomWindow::UpdateUI() {
  SCRIPTED(SocialRoomWindow, UpdateUI);
  using enum Qm::SOCIAL_ROOM_POS;
  RoomWindow::UpdateUI();
  auto me = Here().GetMyPlayer();
  // No player data counts as no spot, which hides the group.
  const auto spot = me ? me->pos : POS_NONE;
  // Any spot but swing and swim gets room_enjoy; at POS_DOLL the caption stays unseen, as Play is
  // hidden.
  const char* game = spot == POS_SWING ? "room_push" : spot == POS_SWIM ? "room_splash" : "room_enjoy";
  GetChild("Container/BottomRight/Spot")->SetActive(spot != POS_NONE);
  GetChild("Container/BottomRight/Spot/Play")->SetActive(spot != POS_DOLL);
  GetChildComponent<Label>("Container/BottomRight/Spot/Play/Face/Label")->SetText(Helper::GetLanguage(game));
}

void SocialRoomWindow::OnPlay() { SCRIPTED(SocialRoomWindow, OnPlay); }
void SocialRoomWindow::OnGetUp() { SCRIPTED(SocialRoomWindow, OnGetUp); }
