/*
 * Runs an anchor's room while no song is sung: it shows the anchor's head, opens the song and
 * price windows, and starts the request at the front of anchorSongList. The base class does the
 * general work, and the overrides supply the title, the rule for starting and the anchor's part of
 * the display. Since the anchor's record can be null, the code tests it before use, and UpdateUI
 * draws the head once it is there.
 */
#include "client/karaoke/room/sing_room_window.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/scene/scene_controller.hpp"
#include "engine/widgets/widgets.hpp"

// The window of an anchor's room between songs. The anchor's record may come after OnOpen.
class AnchorWaittingWindow : public SingRoomWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void UpdateUI() override;
  void OnClickStart() override;
  void OnClickSelectSong() override;
  void OnDoubleClick();
  void OnClickSetting();
  void OnClickIcon();
  void OnSelfKa(Args pars);
  void OnSingerKa(Args pars);

 private:
  std::string Title() override { return _room->RoomInfo->roomname; }
  // Only the anchor may start, and only while a request is waiting.
  bool MayStart() override { return IsAnchor() && !_room->anchorSongList.empty(); }
  // A missing record counts as "not the anchor", so even the anchor sees no settings button until
  // it has come.
  bool IsAnchor() { return _room->anchorInfo && _room->anchorInfo->usersn == RoleManager::Instance().UID(); }
};

CLASS(AnchorWaittingWindow, SingRoomWindow);

void AnchorWaittingWindow::OnInit() {
  SCRIPTED(AnchorWaittingWindow, OnInit);
  SingRoomWindow::OnInit();
  // The field is inherited and is set after the base OnInit, so this window's path is the one that
  // stays.
  doubleredDot = GetChild("Container/TopLeft/ButtonDouble/RedDot");
  OnTap("Container/TopLeft/ButtonDouble", {this, &AnchorWaittingWindow::OnDoubleClick});
  OnTap("Container/TopLeft/Head", {this, &AnchorWaittingWindow::OnClickIcon});
  OnTap("Container/BottomRight/Setting", {this, &AnchorWaittingWindow::OnClickSetting});
  Listen(MH_Sing, MA_SingSelfKa, {this, &AnchorWaittingWindow::OnSelfKa});
  Listen(MH_Sing, MA_SingSingerKa, {this, &AnchorWaittingWindow::OnSingerKa});
}

void AnchorWaittingWindow::OnOpen(Args pars) {
  SCRIPTED(AnchorWaittingWindow, OnOpen, pars);
  SingRoomWindow::OnOpen(pars);
  TopUI::Instance().Show({TopName::Riches, TopName::Chat2});
  ShowMoney(true);  // requests cost diamonds
  // The scene steps come last, so a room without a scene misses nothing else.
  if (!_room->Scene) return;
  _room->Scene->ShowAnchorSeet(true);
  _room->Scene->StartSceneAnim(false);
}

void AnchorWaittingWindow::UpdateUI() {
  SCRIPTED(AnchorWaittingWindow, UpdateUI);
  SingRoomWindow::UpdateUI();
  auto anchor = _room->anchorInfo;
  // Both parts are switched before the return below, so they are also hidden when there is no
  // record.
  GetChild("Container/BottomRight/Setting")->SetActive(IsAnchor());
  GetChild("Container/TopLeft/Head")->SetActive(anchor != nullptr);
  if (!anchor) return;
  RoleData::GetHeadIcon(anchor->usersn, GetChildComponent<Image>("Container/TopLeft/Head/Texture"),
                        anchor->icon, anchor->head_url, anchor->head_md5);
  auto vip = GetChildComponent<Sprite>("Container/TopLeft/Head/vip");
  // Level 0 hides the sign and leaves its sprite alone; level 3 shows the sprite "VIP3".
  vip->node->SetActive(anchor->viplevel > 0);
  if (anchor->viplevel > 0) vip->SetSprite(Format("VIP{0}", anchor->viplevel));
  GetChild("Container/TopLeft/Head/delayTip")->SetActive(anchor->ismaster);
}

void AnchorWaittingWindow::OnClickStart() {
  SCRIPTED(AnchorWaittingWindow, OnClickStart);
  // Calling front() on an empty list is undefined, so the list is tested here too and not only in
  // MayStart.
  if (_room->anchorSongList.empty()) return LogError("has no song!");
  // The request is not removed here: AnchorSingWindow reads the requester and the song from the
  // same front entry.
  StartSong(_room->anchorSongList.front()->musicid);
}

void AnchorWaittingWindow::OnClickSelectSong() {
  SCRIPTED(AnchorWaittingWindow, OnClickSelectSong);
  Qm::UIManager::OpenWindow("AnchorSelectSongWindow");
}

void AnchorWaittingWindow::OnDoubleClick() {
  SCRIPTED(AnchorWaittingWindow, OnDoubleClick);
  OnRoomItem();
}

void AnchorWaittingWindow::OnClickSetting() {
  SCRIPTED(AnchorWaittingWindow, OnClickSetting);
  Qm::UIManager::OpenWindow("AnchorSettingWindow");
}

void AnchorWaittingWindow::OnClickIcon() {
  SCRIPTED(AnchorWaittingWindow, OnClickIcon);
  // A tap on the head does nothing for the anchor, or while the record is missing.
  if (_room->anchorInfo && !IsAnchor())
    Qm::UIManager::OpenWindow("PersonalBriefWindow", {_room->anchorInfo->usersn});
}

void AnchorWaittingWindow::OnSelfKa(Args pars) {
  SCRIPTED(AnchorWaittingWindow, OnSelfKa, pars);
  // The first argument must be a bool and directly shows or hides the player's own sign.
  GetChild("Container/Wifi")->SetActive(pars.Get<bool>(0));
}

void AnchorWaittingWindow::OnSingerKa(Args pars) {
  SCRIPTED(AnchorWaittingWindow, OnSingerKa, pars);
  // The number becomes part of the sprite's name, so 2 selects "pic_wifi_s_2". The sprite lies
  // under delayTip, which UpdateUI shows only if ismaster is set.
  GetChildComponent<Sprite>("Container/TopLeft/Head/delayTip/Sprite")
      ->SetSprite(Format("pic_wifi_s_{0}", pars.Get<int>(0)));
}
