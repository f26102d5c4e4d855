/*
 * Runs the windows that lie over a match. A match window clears the overlay as it opens. The info
 * tip takes over from the song strip it is opened with: it parks that strip off screen, reads the
 * strip's running time on every update and puts it back on close. The guide window prepares a
 * hidden speech bubble, hides it once its end time has passed, and on closing reports the mode
 * that belongs to the current film type.
 */
#include "client/game/rhythm/match_windows.hpp"

#include "client/config/data_manager.hpp"
#include "client/core/helper.hpp"
#include "client/game/rhythm/song_info_item.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/songs/dance_song_data.hpp"
#include "client/model/songs/music_manager.hpp"
#include "client/model/tasks/task_manager.hpp"
#include "client/model/tutorial/dance_movie_mgr.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/quests.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/widgets/widgets.hpp"

CLASS(MatchWindow, UIWindow);
CLASS(DanceControllerWindow, MatchWindow);
CLASS(DanceGameInfoTip, UIWindow);
FIELDS(DanceGameInfoTip, _songname, _songtime, _dancemode, _dancediff, _scenename, _songitem, _totaltime);
CLASS(DanceGuideWindow, UIWindow);
FIELDS(DanceGuideWindow, _listen, _talkprab, _content, _labeleffect, _sp, _cfg, isShowing, endtime);

void MatchWindow::OnOpen(Args pars) {
  SCRIPTED(MatchWindow, OnOpen, pars);
  TopUI::Instance().HideAll();
}

// DanceGameInfoTip

void DanceGameInfoTip::OnOpen(Args pars) {
  SCRIPTED(DanceGameInfoTip, OnOpen, pars);
  UIWindow::OnOpen(pars);
  _songname = GetChildComponent<Label>("mask/Top/Clip/LabelSongName");
  _songtime = GetChildComponent<Label>("mask/Top/LabelBpm");
  _dancemode = GetChildComponent<Label>("mask/Top/LabelModeName");
  _dancediff = GetChildComponent<Label>("mask/Top/LabelDiff");
  _scenename = GetChildComponent<Label>("mask/Top/LabelSceneName");
  // Without a strip there is nothing to show: the window hides itself and does not start updating.
  // OnClose copes with an unset _songitem.
  if (pars.size() == 0 || !pars[0].Is<SongInfoItem*>()) return Root->SetActive(false);
  OnTap("mask/Top", {this, [this](Node*) { Qm::UIManager::CloseWindow(Name()); }});
  _songitem = pars.Get<SongInfoItem*>(0);
  StartUpdate();
  // Must be read before the strip is moved below, since OnClose puts the strip back to this place.
  // The same goes for its x position, which the board takes over.
  stripPlace = _songitem->node->LocalPosition();
  const Ref<Node> board = GetChild("mask");
  board->SetPosition({_songitem->node->Position().x, board->Position().y, board->Position().z});
  _songitem->node->SetLocalPosition({0, 2048, 0});  // moves the strip off screen, where it goes on counting
  // Comes before setTime, which needs the _totaltime found here.
  setInfo();
  setTime();
}

void DanceGameInfoTip::OnClose() {
  SCRIPTED(DanceGameInfoTip, OnClose);
  UIWindow::OnClose();
  if (_songitem) _songitem->node->SetLocalPosition(stripPlace);
}

bool DanceGameInfoTip::OnUpdate(float time) {
  SCRIPTED(DanceGameInfoTip, OnUpdate, time);
  setTime();
  return false;
}

void DanceGameInfoTip::setInfo() {
  SCRIPTED(DanceGameInfoTip, setInfo);
  constexpr int kBeforeModes = 380, kBeforeDifficulties = 123;  // text ids before the first mode, difficulty
  auto& room = Room::CurrentRoom();
  if (!room) return;
  const Qm::PacketRoomInfo& info = *room->RoomInfo;
  if (auto song = MusicManager::Instance().GetDanceSongData(info.musicid)) {
    _songname->SetText(song->Name());
    _totaltime = song->Time();
  }
  // The hundreds of gamemode hold the team mode, so only the rest picks the name: 203 gives 3 and
  // text 383.
  _dancemode->SetText(Helper::GetLanguage(kBeforeModes + static_cast<int>(info.gamemode) % 100));
  _dancediff->SetText(Helper::GetLanguage(kBeforeDifficulties + info.diff));
  if (auto& stages = DataManager::Instance()._sceneDatas; stages->ContainsKey(info.stageid))
    _scenename->SetText(stages->GetUnit(info.stageid)->name);
}

void DanceGameInfoTip::setTime() {
  SCRIPTED(DanceGameInfoTip, setTime);
  if (!_songitem) return;
  // Both times are cut to whole seconds: 200 in all with 45.9 counted leaves 155. The clamp below
  // covers a total that is unknown or already passed.
  const int left = static_cast<int>(_totaltime) - static_cast<int>(_songitem->mCurrentTime);
  _songtime->SetText(Helper::ConvertNumberToTime(std::max(left, 0), true));
}

// DanceGuideWindow

void DanceGuideWindow::OnOpen(Args pars) {
  SCRIPTED(DanceGuideWindow, OnOpen, pars);
  UIWindow::OnOpen(pars);
  _listen = ListenerOf("bg");
  _talkprab = GetChild("bg/talk");
  _talkprab->SetActive(false);
  _content = GetChildComponent<Label>("bg/talk/content");
  _labeleffect = GetChildComponent<Typewriter>("bg/talk/content");
  _sp = {GetChild("bg/talk/1"), GetChild("bg/talk/2"), GetChild("bg/talk/3"), GetChild("bg/talk/4")};
  _content->SetText("");
  _content->SetAlpha(0);
  Load();
  StartUpdate();
}

void DanceGuideWindow::Load() {
  SCRIPTED(DanceGuideWindow, Load);
  for (auto row : DataManager::Instance()._DanceGuide->GetUnits()) _cfg[row->ID] = row;
}

// Does nothing in C++ itself. For OnUpdate to hide the bubble later, isShowing must be true and
// endtime above 0.
void DanceGuideWindow::ShowGuide(int index) { SCRIPTED(DanceGuideWindow, ShowGuide, index); }

void DanceGuideWindow::HideGuide() {
  SCRIPTED(DanceGuideWindow, HideGuide);
  // Keeps OnUpdate from hiding the bubble again on each update, as endtime keeps its old value.
  isShowing = false;
  _talkprab->SetActive(false);
}

bool DanceGuideWindow::OnUpdate(float time) {
  SCRIPTED(DanceGuideWindow, OnUpdate, time);
  if (isShowing && endtime > 0 && Time::Game() >= endtime) HideGuide();
  return false;
}

void DanceGuideWindow::OnClose() {
  SCRIPTED(DanceGuideWindow, OnClose);
  using enum Qm::GAMEMODE;
  struct Lesson {
    Qm::GAMEMODE mode;
    int quest;
  };
  // Film types with the mode and quest of their lesson. Film 2 reports the taiko mode and adds
  // quest 10000; a film not listed, such as 3, reports the classic mode and adds no quest.
  const std::map<int, Lesson> byFilm{{1, {SINGLE_GAMEMODE_VOS, 10004}},
                                     {2, {SINGLE_GAMEMODE_TAIKO, 10000}},
                                     {4, {SINGLE_GAMEMODE_PAOPAO, 10002}}};
  auto mode = SINGLE_GAMEMODE_CLASSIC;
  if (auto lesson = byFilm.find(static_cast<int>(DanceMovieMgr::Instance().gamemovietype));
      lesson != byFilm.end()) {
    mode = lesson->second.mode;
    TaskManager::Instance().canGetTasks.push_back(lesson->second.quest);
  }
  Client::Send<Qm::CS_PacketIntroReplayReq>([&](auto& request) { request.gamemode = mode; });
}
