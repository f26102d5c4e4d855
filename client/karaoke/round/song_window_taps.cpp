// Handlers for taps on the screen of a song.
#include "client/chat/boards/small_chat_board_room.hpp"
#include "client/core/texts.hpp"
#include "client/karaoke/round/song_window.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/rooms/room_texts.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/rooms/result/shown_round.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/scene/camera_control.hpp"
#include "client/world/sound/sound_controller.hpp"
#include "engine/animation/tween_components.hpp"
#include "engine/widgets/second_taps.hpp"

using Qm::UIManager;

constexpr int kStopYourSong = 368;

// Calls `yes` if the player agrees, and the round has not ended meanwhile.
void SongWindow::Confirm(int question, const char* deed, std::function<void(SongWindow&)> yes) {
  // The answer comes after this method has returned, so the handler keeps its own copy of `yes`
  // and tests the Ref before using it. Pass the window on as the argument, as here, rather than
  // capturing `this` in `yes`, or the test would not cover it.
  Box::Ask("lobby_karaoke", question,
           [self = Ref(this), yes] {
             if (self && self->IsOpen() && !self->_showResult) yes(*self);
           },
           {deed});
}

void SongWindow::OnClickUI() {
  SCRIPTED(SongWindow, OnClickUI);
  OnClickReturn();
}

void SongWindow::OnClickReturn() {
  SCRIPTED(SongWindow, OnClickReturn);
  // Shared by both ways out. The round stops first, so that the background music does not start
  // over the song.
  auto fallSilent = [](SongWindow& window) {
    window._controller->StopRound();
    SoundController::Instance->PlayBackground(1, true, 0);
  };
  // Leaving a replay asks nothing and sends no leave request. The former window returns only from
  // the callback of EndPlayback; EmptyWindow is opened until then.
  if (_isReplay) {
    fallSilent(*this);
    UIManager::OpenWindow("EmptyWindow");
    return ShownRound::EndPlayback([] { UIManager::ReturnOpenWindow(); });
  }
  // Captures by value, because fallSilent is a local that is gone by the time the player answers.
  Confirm(Texts::kWantToLeave, "leave", [=](SongWindow& window) {
    fallSilent(window);
    Room::LeaveRoomReq();
    GameNetHandler::Instance().GetSelfUserInfoReq();
  });
}

void SongWindow::OnStopSong() {
  SCRIPTED(SongWindow, OnStopSong);
  // OnOpen hides the button from everyone but a live singer; this keeps the rule for other callers
  // too.
  if (_isReplay || !_isSinger) return;
  Confirm(kStopYourSong, "sing_stop", [](SongWindow& window) {
    // Same order as in SingController::EndWithoutMicrophone: the local round ends before the
    // server is told.
    window._controller->StopRound();
    Room::GameEndReq(0);
  });
}

void SongWindow::OnSelectSong() { SCRIPTED(SongWindow, OnSelectSong); }

void SongWindow::OnClickMixer() {
  SCRIPTED(SongWindow, OnClickMixer);
  UIManager::OpenWindow("SingMixerWindow");
}

void SongWindow::OnClickItem() {
  SCRIPTED(SongWindow, OnClickItem);
  UIManager::OpenWindow("UsePropWindow");
}

void SongWindow::OnClickGift() {
  SCRIPTED(SongWindow, OnClickGift);
  UIManager::OpenWindow("PresentWindow");
}

void SongWindow::OnClickInvite() {
  SCRIPTED(SongWindow, OnClickInvite);
  // Only the room's host may invite; others get a tip instead of the window.
  if (_room->RoomInfo->mastersn != RoleManager::Instance().UID())
    return TopUI::Instance().ShowTip(Texts::kOnlyHostInvites);
  UIManager::OpenWindow("RoomInviteWindow");
}

void SongWindow::OnClickMore() {
  SCRIPTED(SongWindow, OnClickMore);
  SecondTaps::Ignore();
  // Item stands for the whole group, since ShowMoreButtons switches the buttons together. Mixer
  // would not do, as it stays hidden for listeners.
  ShowMoreButtons(!GetChild("Container/BottomRight/Normal/Item")->Active());
}

void SongWindow::OnClickTalk() {
  SecondTaps::Ignore();  // a second tap could open another chat
  SCRIPTED(SongWindow, OnClickTalk);
  const auto board = UIManager::GetWindow<SmallChatBoardRoom>();
  // The exchange comes first, so any tap clears the flag. If the chat opened by itself, the first
  // tap keeps it and starts writing, and the second hides it; otherwise an open board is hidden at
  // once.
  const bool hides = !std::exchange(chatCameUnasked, false) && board && board->IsOpen();
  ShowChat(!hides);
  // Looked up again because `board` dates from before ShowChat and may be null.
  if (!hides) UIManager::GetWindow<SmallChatBoardRoom>()->StartWriting();
}

// Moves the chat board above the lyrics and likes, which take its usual corner.
void SongWindow::ShowChat(bool shown) {
  shown ? TopUI::Instance().Show({TopName::Chat2}) : TopUI::Instance().HideAll();
  const auto board = UIManager::GetWindow("SmallChatBoardRoom");
  if (!shown || !board) return;
  auto corner = board->GetChildComponent<Widget>("small_chat_window/BottomLeft");
  // An anchored widget follows its targets, so they are released before the new position is set.
  corner->SetAnchorTargets(nullptr, nullptr, nullptr, nullptr);
  corner->node->SetPosition(GetChild("Container/ChatCorner")->Position());
}

void SongWindow::ShowMoreButtons(bool shown) {
  // This button is optional, hence FindChild and the test; the others must exist.
  if (Node* comment = FindChild("Container/BottomRight/Normal/Danmu")) comment->SetActive(shown);
  for (std::string name : {"Item", "Gift", "Invite"}) Show("BottomRight/Normal/" + name, shown);
  Show("BottomRight/Normal/Mixer", shown && _isSinger);
  // Lays the row out again after the changes above, so it must stay last.
  GetChildComponent<Grid>("Container/BottomRight/Normal")->Reposition();
}

void SongWindow::OnSwitchToggle() {
  SCRIPTED(SongWindow, OnSwitchToggle);
  // The toggle selects the accompaniment: on means that the song's own voice is muted.
  SetVocalsOn(!IsOn("Modes"));
}

void SongWindow::OnClickPlayerMenu() {
  SCRIPTED(SongWindow, OnClickPlayerMenu);
  lists->Toggle();
}

void SongWindow::OnSwithPlayerList() {
  SCRIPTED(SongWindow, OnSwithPlayerList);
  lists->Switch();
}

void SongWindow::OnMenuBtnClick() {
  SCRIPTED(SongWindow, OnMenuBtnClick);
  SecondTaps::Ignore();
  // The background's visibility serves as the state of the menu: while it shows, this tap folds
  // the menu.
  const bool folds = GetChild("Container/TopRight/spr_bg")->Active();
  Show("TopRight/spr_bg", !folds);
  for (auto& tween : _tweenPosArr) tween->Play(folds);
  // The button for the player list is there only while the menu is folded, and never in a replay.
  // Unfolding therefore closes the list as well, as its button goes away.
  Show("TopRight/ButtonMenu", folds && !_isReplay);
  if (!folds) Show("TopRight/PlayersContainer", false);
}

void SongWindow::OnSwitchHideScene() {
  SCRIPTED(SongWindow, OnSwitchHideScene);
  ShowScene(!IsOn("TopRight/ToggleHideScene"));
}

void SongWindow::OnSwitchFixCamera() {
  SCRIPTED(SongWindow, OnSwitchFixCamera);
  // That first report is not a tap, and would otherwise change the camera as the screen starts.
  if (++invokeNum == 1) return;  // a toggle reports once when it starts
  IsOn("TopRight/ToggleFixCamera") ? CameraControl::Instance->FixCamera()
                                   : CameraControl::Instance->CancelFixCamera();
}

void SongWindow::onHeadClick() {
  SCRIPTED(SongWindow, onHeadClick);
  const int singer = _controller->SingerId();
  // A tap on one's own head opens nothing.
  if (singer != RoleManager::Instance().UID()) UIManager::OpenWindow("PersonalBriefWindow", {singer});
}
