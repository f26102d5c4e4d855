/*
 * Runs the shared part of a screen on which a song is sung, heard or replayed, while
 * SingController keeps the song's clock and voice. OnInit registers handlers for server messages
 * and for room and song events; OnOpen then binds the widgets, copies the player's role from the
 * controller and shows the parts that fit it. After that the handlers push scores, downloads,
 * presents and the singer's mix to the widgets and the sound. _isReplay and _isSinger choose
 * between replay, singer and listener throughout. _room may be null, so code that can run without
 * it tests it first. Closing stops the round, and destroying the window gives the shared sound
 * back unmuted.
 */
#include "client/karaoke/round/song_window.hpp"

#include "client/chat/voice/chat_record.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/model/records/game_record_manager.hpp"
#include "client/model/records/sing_game_recorder.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/songs/music_manager.hpp"
#include "client/model/songs/sing_song_data.hpp"
#include "client/protocol/messages/karaoke.hpp"
#include "client/protocol/messages/matches.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/rooms/result/shown_round.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/world/scene/camera_control.hpp"
#include "client/world/scene/scene_controller.hpp"
#include "client/world/scene/scene_manager.hpp"
#include "client/world/sound/sing_mix.hpp"
#include "client/world/sound/sound_controller.hpp"
#include "engine/animation/tween_components.hpp"

using Qm::UIManager;

CLASS(SongWindow, UIWindow);
FIELDS(SongWindow, _room, _controller, lists, _tweenPosArr, effWindow, _isSinger, _isReplay, _showResult,
       _isCD, _curScore, cdTime, invokeNum);

namespace {

constexpr float kFadedSign = 0.35f;  // alpha of icons under the countdown

// Runs both when the result appears and when the screen closes, as either can happen without the
// other. A side window that must not outlast the song belongs in this list.
void CloseSideWindows() {
  for (auto* name : {"SingMixerWindow", "SetVideoSoundQualityWindow", "WatchGameReviewWindow",
                     "WatchVideoReviewWindow", "DanceMovieWindow"})
    UIManager::CloseWindow(name, true);
}

}  // namespace

// Leaves exactly one of the two tracks audible. Neither is stopped or started here, so a switch in
// mid-song does not move the play position.
void SongWindow::SetVocalsOn(bool withVoice) {
  SoundController::Instance->MusicAudioOrigin()->mute = !withVoice;
  SoundController::Instance->MusicAudioAccompany()->mute = withVoice;
}

void SongWindow::ShowScene(bool shown) {
  if (const auto scene = SceneManager::Instance().CurrentController()) scene->SetSceneVisible(shown);
}

// The path must lead to an existing Label, as the result is used unchecked.
void SongWindow::Write(const std::string& path, const std::string& text) {
  GetChildComponent<Label>("Container/" + path)->SetText(text);
}

bool SongWindow::IsOn(const std::string& toggle) {
  return GetChildComponent<Toggle>("Container/" + toggle)->Value();
}

void SongWindow::OnInit() {
  SCRIPTED(SongWindow, OnInit);
  // Starts with the accompaniment; OnSwitchToggle changes this and OnDestroy unmutes both tracks.
  SetVocalsOn(false);
  Listen<Qm::CS_PacketItemSendPresentRes>({this, &SongWindow::onItemSendRes});
  Listen<Qm::CS_PacketGameInGameRes>({this, &SongWindow::GetGameScoreRes});
  // The message names run against their direction here: a listener sends CS_PacketSetSongRes from
  // SetUpMix and gets the singer's settings as CS_PacketSetSongReq.
  Listen<Qm::CS_PacketSetSongReq>({this, &SongWindow::OnGetSongSettings});
  Listen(MH_Room, MA_ShowResult, {this, &SongWindow::ShowResult});
  Listen(MH_Room, MA_Refresh, {this, &SongWindow::OnUpdateUI});
  Listen(MH_Sing, MA_Refresh, {this, &SongWindow::RefreshScore});
  Listen(MH_Sing, MA_DownloadFinish, {this, &SongWindow::OnSingDownloadFinish});
  Listen(MH_Sing, MA_DownloadProgress, {this, &SongWindow::OnSingDownladProgress});
}

// The tables hold pointers to members, and a pointer to a virtual method still reaches the
// override, so a subclass that replaces OnSelectSong or OnSwitchToggle needs no binding of its
// own.
void SongWindow::BindButtons() {
  using Step = void (SongWindow::*)();
  const std::pair<const char*, Step> taps[] = {{"TopLeft/Return", &SongWindow::OnClickReturn},
                                               {"TopLeft/Head/btn", &SongWindow::onHeadClick},
                                               {"TopRight/ToggleExit", &SongWindow::OnClickUI},
                                               {"TopRight/ButtonMenu", &SongWindow::OnClickPlayerMenu},
                                               {"TopRight/MenuButton", &SongWindow::OnMenuBtnClick},
                                               {"TopRight1/ButtonClose", &SongWindow::OnClickUI},
                                               {"BottomRight/Normal/StopSong", &SongWindow::OnStopSong},
                                               {"BottomRight/Normal/SelectSong", &SongWindow::OnSelectSong},
                                               {"BottomRight/Normal/Talk", &SongWindow::OnClickTalk},
                                               {"BottomRight/Normal/More", &SongWindow::OnClickMore},
                                               {"BottomRight/Normal/Mixer", &SongWindow::OnClickMixer},
                                               {"BottomRight/Normal/Item", &SongWindow::OnClickItem},
                                               {"BottomRight/Normal/Gift", &SongWindow::OnClickGift},
                                               {"BottomRight/Normal/Invite", &SongWindow::OnClickInvite},
                                               {"BottomRight/Replay/Mixer", &SongWindow::OnClickMixer}};
  for (auto [path, step] : taps) OnTap(std::string("Container/") + path, Callback<void()>(this, step));
  const std::pair<const char*, Step> toggles[] = {
      {"Modes", &SongWindow::OnSwitchToggle},
      {"TopRight/ToggleHideScene", &SongWindow::OnSwitchHideScene},
      {"TopRight/ToggleFixCamera", &SongWindow::OnSwitchFixCamera}};
  for (auto [path, step] : toggles)
    GetChildComponent<Toggle>(std::string("Container/") + path)->SetChange({this, step});
  // Without this, another opening would add the same tweens again, and OnMenuBtnClick plays each
  // entry.
  _tweenPosArr.clear();
  for (std::string name : {"ToggleExit", "ToggleHideScene", "ToggleFixCamera"})
    _tweenPosArr.emplace_back(GetChildComponent<TweenPosition>("Container/TopRight/" + name));
  _controller = GetChildComponent<SingController>("Container/LyricController");
  lists = std::make_shared<SingLists>(GetChild("Container/TopRight/PlayersContainer"), false);
}

void SongWindow::OnOpen(Args pars) {
  SCRIPTED(SongWindow, OnOpen, pars);
  // Must come first: it finds _controller, which the next lines read, and creates the lists that
  // UpdateUI refreshes.
  BindButtons();
  _room = ShownRound::GetRoom();
  _isReplay = _controller->_isReplay;
  _isSinger = _controller->_isSinger;
  effWindow = UIManager::GetWindow("EffectWindow");
  for (auto* part : {"TopRight", "TopLeft/BG", "TopLeft/LabelRoomName", "LifeBg", "BottomRight/Normal"})
    Show(part, !_isReplay);
  for (auto* part : {"TopRight1", "BottomRight/Replay"}) Show(part, _isReplay);
  for (auto* part : {"Modes", "BottomRight/Normal/StopSong"}) Show(part, _isSinger && !_isReplay);
  // Needs _isSinger, and follows the change to StopSong because it also lays out the grid that
  // holds that button.
  ShowMoreButtons(false);

  const int song = _controller->_curSongId;
  // UpdateMusicTime looks the song up again without a test, so it may start only in this branch.
  // For an unknown song the name and time keep their former text.
  if (auto known = MusicManager::Instance().GetSingSongData(song)) {
    Write("Top/Clip/LabelSongName", known->Name());
    GetChildComponent<Label>("Container/Top/LabelModeName")->Run(UpdateMusicTime());
  }
  // Song 0 means none is chosen; without that test, a room with no download could match it.
  Show("Top/DownloadInfo", _room && song != 0 && _room->downloadSong == song);
  _curScore = Helper::GetGlobalConfig("SING_SCORE");
  OnUpdateScores(_curScore);
  // The mix, the lists and the chat need a room, while the name and score above do not.
  if (!_room) return;
  SetUpMix();
  UpdateUI();
  UIManager::CloseWindow("ChatWindow", true);
  ChatRecord::Instance().ktvbegin();
  // The flag also makes the first tap on Talk start writing instead of hiding this chat.
  chatCameUnasked = !_isReplay && _room->anchorInfo;  // anchors need their audience's chat
  if (chatCameUnasked) ShowChat(true);
}

// Picks the mix by role: a replay uses the recorded one, a singer applies the stored one and sends
// it out, and a listener starts from a scaled copy of their own and asks for the singer's.
void SongWindow::SetUpMix() {
  TopUI::Instance().HideAll();
  if (_isReplay) {
    auto recorder = std::dynamic_pointer_cast<SingGameRecorder>(GameRecordManager::Instance().CurRecorder());
    // With a recorder of another kind the cast gives null and the current mix stays.
    if (recorder) SingMix::ApplyRecorded(*recorder->ktvGameRecord);
    return;
  }
  const SingMix mix = SingMix::Stored();
  if (_isSinger) {
    mix.Apply();
    mix.Store();
    mix.Send();
  } else {
    mix.ScaledForListener().Apply();  // until the singer's mix arrives
    Client::Send<Qm::CS_PacketSetSongRes>();
  }
}

void SongWindow::OnClose() {
  SCRIPTED(SongWindow, OnClose);
  if (_controller) _controller->StopRound();  // hiding it would not stop the microphone
  CloseSideWindows();
  TopUI::Instance().HideAll();
  ChatRecord::Instance().ktvend();
}

void SongWindow::OnDestroy() {
  SCRIPTED(SongWindow, OnDestroy);
  // Comes before the room is dropped, so that no message reaches a handler while the window is
  // being taken down.
  StopListening();
  _room = nullptr;
  if (auto& sound = SoundController::Instance) {
    sound->StopSong();
    // The two sources belong to the shared SoundController, so a mute left on would outlast this
    // window.
    sound->MusicAudioOrigin()->mute = sound->MusicAudioAccompany()->mute = false;
  }
  SingMix::Reset();
}

// Display

void SongWindow::OnUpdateScores(int score) { SCRIPTED(SongWindow, OnUpdateScores, score); }

void SongWindow::RefreshScore(Args pars) {
  SCRIPTED(SongWindow, RefreshScore, pars);
  // Passes the kept score through the virtual method again, so an override can redraw without a
  // new message.
  OnUpdateScores(_curScore);
}

void SongWindow::GetGameScoreRes(const Bytes& stream) {
  SCRIPTED(SongWindow, GetGameScoreRes, stream);
  auto echo = Message::Read<Qm::CS_PacketGameInGameRes>(stream)->echo;
  if (!echo) return;
  // The message carries the score itself, not a gain, so it replaces the old one. It is stored for
  // RefreshScore to repeat.
  OnUpdateScores(_curScore = echo->score);
  Write("ComboLabel/ComboLabel", std::to_string(echo->combo));
}

void SongWindow::OnGetSongSettings(const Bytes& stream) {
  SCRIPTED(SongWindow, OnGetSongSettings, stream);
  // Settings without song_info leave the mix alone. SingController reads the song position from
  // the same kind of message.
  if (auto mix = Message::Read<Qm::CS_PacketSetSongReq>(stream)->song_info)
    SingMix::FromSongInfo(*mix).ScaledForListener().Apply();
}

void SongWindow::onItemSendRes(const Bytes& stream) {
  SCRIPTED(SongWindow, onItemSendRes, stream);
  auto present = Message::Read<Qm::CS_PacketItemSendPresentRes>(stream);
  // Other result codes show nothing here; a subclass can handle them in its override.
  if (present->res == Qm::ret_error_code::ERROR_SEND_PRESENT_NOTICE)
    ShowPresent(present->itemcode, present->itemcnt);
}

void SongWindow::ShowPresent(int item, int count) {
  ItemDataManager::Instance().showNormalPresentEff(item, count, effWindow.get());
}

void SongWindow::OnSingDownloadFinish(Args pars) {
  SCRIPTED(SongWindow, OnSingDownloadFinish, pars);
  Show("Top/DownloadInfo", false);
}

void SongWindow::OnSingDownladProgress(Args pars) {
  SCRIPTED(SongWindow, OnSingDownladProgress, pars);
  const float share = pars.Get<float>(0);
  // Once the notes are loaded, late progress no longer brings the panel back after
  // OnSingDownloadFinish has hidden it.
  if (!_controller->_bmsData) Show("Top/DownloadInfo", true);
  GetChildComponent<ProgressBar>("Container/Top/DownloadInfo/DownloadBar")->SetValue(share);
  // The share runs from 0 to 1 and the cast cuts off the fraction: 0.425 shows 42%, and 100%
  // appears only at the full share.
  Write("Top/DownloadInfo/LabelProgress", Format("{0}%", static_cast<int>(share * 100)));
}

void SongWindow::OnUpdateUI(Args pars) {
  SCRIPTED(SongWindow, OnUpdateUI, pars);
  // Listening begins in OnInit, before OnOpen has set the room. A room that is set also means that
  // the lists exist, since BindButtons runs earlier.
  if (_room) UpdateUI();
}

void SongWindow::UpdateUI() {
  SCRIPTED(SongWindow, UpdateUI);
  lists->Refresh();
}

void SongWindow::ShowHead() {
  SCRIPTED(SongWindow, ShowHead);
  const int id = _controller->SingerId();
  Show("TopLeft/Head", id != 0);
  if (id == 0) return;
  auto singer = _room->GetRoleData(id);
  if (!singer) return LogError(Format("Can't find the player:{0} in the room", id));
  GetChildComponent<Sprite>("Container/TopLeft/Head/vip")
      ->SetSprite(singer->vip > 0 ? Format("VIP{0}", singer->vip) : "");
  RoleData::GetHeadIcon(id, GetChildComponent<Image>("Container/TopLeft/Head/Texture"), singer->icon,
                        singer->headurl, singer->headmd5);
}

Routine SongWindow::UpdateMusicTime() {
  SCRIPTED_ROUTINE(SongWindow, UpdateMusicTime);
  const auto length =
      static_cast<float>(MusicManager::Instance().GetSingSongData(_controller->_curSongId)->Time());
  for (int shown = -1; _controller;) {
    // The clamp covers a clock outside the song. With a length of 200, a time of -3 gives 200,
    // 75.4 gives 124, and 210 gives 0.
    const auto left = static_cast<int>(std::clamp(length - _controller->musicTime(), 0.0f, length));
    // Writes only when the whole second changes, not on each frame. The initial -1 can never equal
    // a clamped value, so the first pass writes.
    if (left != std::exchange(shown, left)) Write("Top/LabelModeName", Helper::TimeCountMMSS(left));
    co_await NextFrame();
  }
}

Routine SongWindow::CountDown() {
  SCRIPTED_ROUTINE(SongWindow, CountDown);
  // The caller sets cdTime beforehand. Each pass works it out from the fixed end, so late wake-ups
  // do not add up: from 3, waking after 1.02 seconds leaves 1.98, shown as 2, and after 2.6
  // seconds leaves 0.4, which ends the count.
  for (const double end = Time::Real() + cdTime;; cdTime = static_cast<int>(std::round(end - Time::Real()))) {
    for (auto* label : {"LifeBg/CountDown1", "LifeBg/CountDown2"})
      Write(label, cdTime >= 1 ? std::to_string(cdTime) : "");
    for (auto* sign : {"ButtonLike", "ButtonDislike"})
      GetChildComponent<Sprite>(Format("Container/LifeBg/{0}/Face/Icon", sign))
          ->SetAlpha(cdTime < 1 ? 1 : kFadedSign);
    // Tested after the drawing, so that the last pass clears the numbers and restores the icons to
    // full alpha.
    if (cdTime < 1) break;
    co_await Seconds(1);
  }
}

void SongWindow::FinishCD(Args pars) {
  SCRIPTED(SongWindow, FinishCD, pars);
  if (Root) _isCD = false;
}

void SongWindow::ShowResult(Args pars) {
  SCRIPTED(SongWindow, ShowResult, pars);
  CloseSideWindows();
  _controller->StopRound();
  if (CameraControl::Instance) CameraControl::Instance->FixCamera();
  // Brings the scene back if the player had hidden it with the toggle.
  ShowScene(true);
  // From here on Confirm drops the answer to a question that is still open.
  _showResult = true;
}
