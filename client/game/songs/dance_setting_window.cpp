/*
 * Lets a player choose mode, song, difficulty, speed and scene for the current room. OnOpen copies
 * the room's settings into fields and keeps the first mode and scene for comparison. The arrows,
 * toggles and song rows change only these fields and redraw from them, so no choice reaches the
 * room until OnClickOK has checked the scene and sends the requests; closing in another way drops
 * the changes. A random choice is a flag beside a concrete value, so _gameMode, _songId and
 * m_Scene stay filled even then.
 */
#include "client/game/songs/dance_setting_window.hpp"

#include "client/config/data_manager.hpp"
#include "client/core/helper.hpp"
#include "client/game/songs/star_gift.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/rooms/room_texts.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/pieces/picture.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "client/protocol/messages/matches.hpp"
#include "client/ui/ask_while_open.hpp"
#include "client/ui/lists/short_list.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/sound/sound_controller.hpp"
#include "engine/base/random.hpp"
#include "engine/widgets/widgets.hpp"

CLASS(DanceSettingWindow, UIWindow);
FIELDS(DanceSettingWindow, _gameMode, m_Scene, _songId, m_Diff, m_Speed, _randMode, _randScene, _randSong,
       _lastGameMode, m_LastScene, _lastRandMode, _lastRandScene, m_SongList, m_SelectSong, m_IsSearching);

namespace {

// Texts
constexpr int kBeforeModeNames = 380, kNeedsVipLevel = 417, kNeedsVip = 418, kLockedForNewcomers = 458;
// Special jurisdictions of scenes; 1 to 98 are VIP levels.
constexpr int kFree = 0, kVipTagOnly = 99, kForCouples = 100, kNotOffered = 200;
// Ids of scenes, not jurisdictions, though the numbers lie in the same range.
constexpr int kWeddingScene = 101, kGrandWeddingScene = 102;
// A room's gamemode is its team mode times kModesInFamily plus the mode itself: 203 is mode 3 for
// couples.
constexpr int kCouples = 2, kModesInFamily = 100, kToggles = 3;
constexpr const char *kList = "Bord/Scroll View", *kRow = "Bord/Scroll View/Grid/DanceSongItem",
                     *kPreview = "PlayDanceMusicSongShort";
constexpr const char* kLocks[] = {"Top/Diffs/XinShouMask_1", "Top/Diffs/XinShouMask_2"};

// Returns an empty row, without a picture, for an unknown scene.
Qm::SceneInfo FindSceneRow(int id) {
  auto& scenes = *DataManager::Instance()._sceneDatas;
  return scenes.ContainsKey(id) ? *scenes.GetUnit(id) : Qm::SceneInfo();
}

template <class F>
std::vector<int> ScenesWhere(F jurisdiction) {
  std::vector<int> ids;
  for (auto [id, scene] : DataManager::Instance()._sceneDatas->GetUnits())
    if (jurisdiction(scene->jurisdiction) && Room::IsForDancing(scene->id)) ids.push_back(scene->id);
  return ids;
}

}  // namespace

void DanceSettingWindow::OnInit() {
  SCRIPTED(DanceSettingWindow, OnInit);
  Listen<Qm::CS_PacketRoomStarGetRes>({this, &DanceSettingWindow::OnRoomStarGetRes});
  Listen<Qm::CS_PacketChannellistRes>([this](const Bytes&) { ShowLocks(); });  // may no longer be a beginner
}

// The preview plays in the SoundController and would otherwise outlive the window.
void DanceSettingWindow::OnDestroy() {
  SCRIPTED(DanceSettingWindow, OnDestroy);
  StopSongPreview();
}

void DanceSettingWindow::BindControls() {
  GetChild(kRow)->SetActive(false);
  for (int i = 0; i < kToggles; ++i) {
    GetChildComponent<Toggle>(Format("{0}{1}", kDiffToggles, i))
        ->SetChange({this, &DanceSettingWindow::OnSelectDiff});
    GetChildComponent<Toggle>(Format("{0}{1}", kSpeedToggles, i))
        ->SetChange({this, &DanceSettingWindow::OnSelectSpeed});
  }
  GetChildComponent<InputField>("Bottom/SerchInput")
      ->onSubmit.Set({this, &DanceSettingWindow::OnClickSearch});
  OnTap("Bottom/Search", {this, &DanceSettingWindow::OnClickSearch});
  OnTap("Bottom/CancelSearch", {this, &DanceSettingWindow::OnClickCancelSearch});
  OnTap("Bottom/OK", {this, &DanceSettingWindow::OnClickOK});
  OnTap("ButtonClose", {this, &DanceSettingWindow::OnClickClose});
  OnTap("Left/SelectModel/Left", {this, &DanceSettingWindow::OnModleLeft});
  OnTap("Left/SelectModel/Right", {this, &DanceSettingWindow::OnModleRight});
  m_IsSearching = false;
}

void DanceSettingWindow::OnOpen(Args pars) {
  SCRIPTED(DanceSettingWindow, OnOpen, pars);
  if (!Room::CurrentRoom()) return OnClickClose();
  // Kept from the first opening: if the window is opened again while it is open, the overlay is
  // already hidden, and Shown would no longer list it.
  if (overlay.empty()) overlay = TopUI::Instance().Shown();
  TopUI::Instance().Hide(overlay);
  BindControls();
  for (auto* lock : kLocks) OnTap(lock, {this, &DanceSettingWindow::OnClickHardLock});
  ShowLocks();
  OnTap("Left/SelectScene/Left", {this, &DanceSettingWindow::OnSceneLeft});
  OnTap("Left/SelectScene/Right", {this, &DanceSettingWindow::OnSceneRight});
  OnTap("Bottom/StarGift", {this, &DanceSettingWindow::OnClickStarReward});
  AskWhileOpen::Now(Root, [] { GameNetHandler::Instance().GetWeddingRooms(); });

  const Qm::PacketRoomInfo& room = *Room::CurrentRoom()->RoomInfo;
  teamMode = room.teammode;
  // The full number, which OnClickOK compares. The line below takes off the team part, so 203
  // becomes 3.
  _lastGameMode = room.gamemode;
  _gameMode = static_cast<Qm::GAMEMODE>(static_cast<int>(room.gamemode) % kModesInFamily);
  _lastRandMode = _randMode = room.randmode;
  m_LastScene = m_Scene = room.stageid;
  _lastRandScene = _randScene = room.randstage;
  _songId = room.musicid;
  _randSong = room.randmusic;
  m_Diff = room.diff;
  m_Speed = room.speed;
  // Set here because UpdateUI leaves the difficulty toggles alone. It does set the speed toggles,
  // as SwitchMode resets the speed.
  ShowSelectedToggle(kDiffToggles, m_Diff);
  UpdateUI();
  Preview();
  for (auto* arrow : {"Left/SelectModel/Left", "Left/SelectModel/Right"})
    GetChild(arrow)->SetActive(teamMode != kCouples);
}

void DanceSettingWindow::OnClose() {
  SCRIPTED(DanceSettingWindow, OnClose);
  // Empties the list while showing it, so a second close shows nothing and the next opening
  // records afresh.
  if (!overlay.empty()) TopUI::Instance().Show(std::exchange(overlay, {}));
}

// Display

void DanceSettingWindow::UpdateUI() {
  SCRIPTED(DanceSettingWindow, UpdateUI);
  ShowSelectedToggle(kSpeedToggles, m_Speed);
  ShowMode();
  ShowScene();
  UpdateStarGift();
  UpdateSongList();
}

void DanceSettingWindow::ShowLocks() {
  for (auto* lock : kLocks) GetChild(lock)->SetActive(RoleManager::Instance().InNewerChannel());
}

void DanceSettingWindow::ShowSelectedToggle(const char* toggles, int chosen) {
  // Toggles are numbered from 0, values from 1: value 2 turns on toggle 1. They are set silently,
  // since the change handlers would otherwise read half-updated toggles as a choice.
  for (int i = 0; i < kToggles; ++i)
    GetChildComponent<Toggle>(Format("{0}{1}", toggles, i))->SetSilently(i + 1 == chosen);
}

void DanceSettingWindow::ShowMode() {
  GetChild("Speeds")->SetActive(!_randMode && _gameMode == Qm::GAMEMODE::SINGLE_GAMEMODE_VOS);
  GetChild("Left/SelectModel/RandTag")->SetActive(_randMode);
  GetChildComponent<Image>("Left/SelectModel/Texture")
      ->SetTexture(LoadPicture(Format("MusicCover/pic_moshi_{0}", _randMode ? 0 : Mode())));
  GetChildComponent<Label>("Left/SelectModel/LabelModeName")
      ->SetText(_randMode ? Helper::GetLanguage(Texts::kAnyMode) : "");
  // The pictures have no words in them.
  GetChildComponent<Label>("Left/SelectModel/Caption")
      ->SetText(_randMode ? "" : Helper::GetLanguage(kBeforeModeNames + Mode()));
}

void DanceSettingWindow::ShowScene() {
  const Qm::SceneInfo scene = FindSceneRow(m_Scene);
  const std::string picture = _randScene ? "pic_changjing2" : scene.thumbnail;
  GetChildComponent<Image>("Left/SelectScene/Texture")
      ->SetTexture(picture.empty() ? nullptr : LoadPicture("ScenePreview/" + picture));
  GetChildComponent<Label>("Left/SelectScene/LabelSceneName")
      ->SetText(_randScene ? Helper::GetLanguage(Texts::kAnyStage) : scene.name);
  GetChild("Left/SelectScene/RandTag")->SetActive(_randScene);
  // Jurisdictions 1 to 99 get this tag and those from 100 the wedding tag; a free scene has
  // neither.
  GetChild("Left/SelectScene/VipTag")
      ->SetActive(scene.jurisdiction > kFree && scene.jurisdiction < kForCouples);
  GetChild("Left/SelectScene/WeddingTag")->SetActive(scene.jurisdiction >= kForCouples);
}

void DanceSettingWindow::UpdateStarGift() {
  GetChild("Bottom/StarGift")->SetActive(!_randMode && teamMode == 0);
  ShowStarGift(*GetChild("Bottom/StarGift"), _gameMode);
}

void DanceSettingWindow::OnRoomStarGetRes(const Bytes& stream) {
  SCRIPTED(DanceSettingWindow, OnRoomStarGetRes, stream);
  UpdateStarGift();
}

// The list

void DanceSettingWindow::UpdateSongList() {
  SCRIPTED(DanceSettingWindow, UpdateSongList);
  // The leading null stands for the random song: ShowSongs selects its row if _randSong is set,
  // and OnSelectSong reads a row without a song as a random choice.
  MusicManager::DanceSongs songs{nullptr};
  std::ranges::copy_if(MusicManager::Instance().AllDanceSongs(), std::back_inserter(songs),
                       &SongData::IsOpen);
  ShowSongs(songs);
}

void DanceSettingWindow::UpdateSongList(MusicManager::DanceSongs list) {
  SCRIPTED(DanceSettingWindow, UpdateSongList, list);
  // Cuts the results to the number of rows that already exist, so a search adds none.
  list.resize(std::min(list.size(), m_SongList.size()));
  ShowSongs(list);
  // ShowSongs may have marked the chosen song among the results. Clearing the mark lets a tap on
  // that row count, as OnSelectSong ignores the selected one.
  Select(nullptr);
}

void DanceSettingWindow::ShowSongs(const MusicManager::DanceSongs& songs) {
  // Rows are used again for other songs, so the old selection has to go before they are filled.
  Select(nullptr);
  bool isEmpty = true;
  FillRows(GetChild(kRow), m_SongList, songs, [&](DanceSongItem& row, auto& song) {
    row.SetSelect(false);
    row.SetData(song, {this, &DanceSettingWindow::OnSelectSong}, _gameMode, m_Diff, _randMode);
    if (song ? !_randSong && std::cmp_equal(song->ID(), _songId) : _randSong) Select(&row);
    if (row.m_Root->Active()) isEmpty = false;
  });
  GetChild("Bord/Empty")->SetActive(isEmpty);
}

void DanceSettingWindow::Select(DanceSongItem* row) {
  if (m_SelectSong) m_SelectSong->SetSelect(false);
  m_SelectSong = row;
  if (row) row->SetSelect(true);
}

void DanceSettingWindow::OnClickSearch() {
  SCRIPTED(DanceSettingWindow, OnClickSearch);
  const std::string text(Trim(GetChildComponent<InputField>("Bottom/SerchInput")->Value()));
  if (text.empty()) return;
  m_IsSearching = true;
  UpdateSongList(MusicManager::Instance().SearchDanceSongs(text));
  GetChildComponent<ScrollView>(kList)->ResetPosition();
}

void DanceSettingWindow::OnClickCancelSearch() {
  SCRIPTED(DanceSettingWindow, OnClickCancelSearch);
  GetChildComponent<InputField>("Bottom/SerchInput")->SetValue("");
  // The text is cleared in any case, but the list is rebuilt only if a search had replaced it.
  if (!std::exchange(m_IsSearching, false)) return;
  UpdateSongList();
  GetChildComponent<ScrollView>(kList)->ResetPosition();
}

// Choosing

void DanceSettingWindow::OnSelectSong(Value row) {
  SCRIPTED(DanceSettingWindow, OnSelectSong, row);
  auto* item = row.To<DanceSongItem*>();
  if (!item || item == m_SelectSong.get()) return;
  Select(item);
  auto& song = item->Data();
  _randSong = !song;
  // Even the random row gets a real song id, drawn for the mode and difficulty.
  _songId = song ? static_cast<int>(song->ID()) : MusicManager::Instance().RandDanceSong(_gameMode, m_Diff);
  if (song && _randMode) ChooseRandomModeFor(*song);
  Preview();
}

// Keeps a mode that the song fits, else draws another; if none fits, keeps the last one drawn.
void DanceSettingWindow::ChooseRandomModeFor(DanceSongData& song) {
  const bool isNewcomer = RoleManager::Instance().InNewerChannel();
  // Draws each mode once, in random order. The test comes before the change, so the mode in place
  // is tried first and the last one drawn stays untested.
  for (int other : DistinctRandomNumbers(kModes, kModes)) {
    const bool isTooHard =
        isNewcomer && song.GetSongLevel(_gameMode, m_Diff) > MusicManager::kHardestForNewcomers;
    if (song.IsInModel(_gameMode) && !isTooHard) return;
    _gameMode = static_cast<Qm::GAMEMODE>(other + 1);
  }
}

int DanceSettingWindow::SelectedToggle(const char* toggles, int otherwise) {
  // Goes down from the highest: with toggles 0 and 2 on, the result is 3. With none on, the value
  // so far stays.
  for (int i = kToggles; i > 0; --i)
    if (GetChildComponent<Toggle>(Format("{0}{1}", toggles, i - 1))->Value()) return i;
  return otherwise;
}

void DanceSettingWindow::OnSelectDiff() {
  SCRIPTED(DanceSettingWindow, OnSelectDiff);
  const int diff = SelectedToggle(kDiffToggles, m_Diff);
  if (std::exchange(m_Diff, diff) != diff) UpdateUI();
}

void DanceSettingWindow::OnSelectSpeed() {
  SCRIPTED(DanceSettingWindow, OnSelectSpeed);
  m_Speed = SelectedToggle(kSpeedToggles, m_Speed);
}

void DanceSettingWindow::OnModleLeft() {
  SCRIPTED(DanceSettingWindow, OnModleLeft);
  SwitchMode(-1);
}

void DanceSettingWindow::OnModleRight() {
  SCRIPTED(DanceSettingWindow, OnModleRight);
  SwitchMode(1);
}

// Random is between the last mode and the first.
void DanceSettingWindow::SwitchMode(int step) {
  // Places run from 0 for random to kModes. From 0 a step left gives kModes, and from kModes a
  // step right gives 0; adding kModes + 1 keeps the left operand of % from going negative.
  const int place = ((_randMode ? 0 : Mode()) + step + kModes + 1) % (kModes + 1);
  _randMode = place == 0;
  _gameMode = static_cast<Qm::GAMEMODE>(_randMode ? Random(1, kModes + 1) : place);
  // The song chosen before may not fit the new mode, so another is drawn and counts as random.
  _songId = MusicManager::Instance().RandDanceSong(_gameMode, m_Diff);
  _randSong = true;
  m_Speed = 1;
  UpdateUI();
}

void DanceSettingWindow::OnSceneLeft() {
  SCRIPTED(DanceSettingWindow, OnSceneLeft);
  SwitchScene(-1);
}

void DanceSettingWindow::OnSceneRight() {
  SCRIPTED(DanceSettingWindow, OnSceneRight);
  SwitchScene(1);
}

void DanceSettingWindow::SwitchScene(int step) {
  const auto offered = ScenesWhere([](int jurisdiction) { return jurisdiction != kNotOffered; });
  const auto now = std::ranges::find(offered, m_Scene);
  // Random lies beyond both ends. With five scenes, a step right from index 4 gives 5 and so
  // random, and the next step right gives 0; a step left from 0 gives -1, random again, and then
  // 4. A scene not on offer counts as index 0.
  const auto next = _randScene ? (step > 0 ? 0 : std::ssize(offered) - 1)
                               : (now == offered.end() ? 0 : now - offered.begin()) + step;
  _randScene = next < 0 || next >= std::ssize(offered);
  if (!_randScene) {
    m_Scene = offered[static_cast<std::size_t>(next)];
  } else if (auto open = ScenesWhere([](int jurisdiction) { return jurisdiction == kFree; }); !open.empty()) {
    // MayUseScene looks at m_Scene even when the scene is random, so a free one is drawn.
    m_Scene = open[static_cast<std::size_t>(Random(0, static_cast<int>(open.size()) - 1))];  // never the last
  }
  UpdateUI();
}

void DanceSettingWindow::OnClickStarReward() {
  SCRIPTED(DanceSettingWindow, OnClickStarReward);
  Qm::UIManager::OpenWindow("StarRewardWindow", {_gameMode});
}

void DanceSettingWindow::OnClickHardLock() {
  SCRIPTED(DanceSettingWindow, OnClickHardLock);
  TopUI::Instance().ShowTip(kLockedForNewcomers);
}

// The preview

void DanceSettingWindow::Preview() {
  if (_randSong) return StopSongPreview();
  SoundController::Instance->StopRoutine(kPreview);
  // An empty result falls back to the chosen song itself.
  const auto danced = MusicManager::Instance().WithoutTeacher(static_cast<std::uint32_t>(_songId), _gameMode);
  SoundController::Instance->StartRoutine(kPreview, danced ? static_cast<int>(danced->ID()) : _songId);
}

void DanceSettingWindow::StopSongPreview() {
  auto& sound = SoundController::Instance;
  // The controller may be null, for instance if it is destroyed before this window.
  if (!sound) return;
  // Stopped first, so that it cannot start a clip after the check below. The background music is
  // restarted only if a clip had taken its place.
  sound->StopRoutine(kPreview);
  if (!sound->IsPlayeringShortClip()) return;
  sound->SetIsPlayeringShortClip(false);
  sound->StopSong();
  sound->PlayBackground(0, true, 0);
}

// Leaving

bool DanceSettingWindow::MayUseScene() {
  const int jurisdiction = FindSceneRow(m_Scene).jurisdiction;
  auto me = RoleManager::Instance().SelfData();
  TopUI& top = TopUI::Instance();
  // From 100 up, wedding rights decide instead of VIP levels. Only scenes 101 and 102 have a tip;
  // others are refused silently.
  if (jurisdiction >= kForCouples) {
    if (me->CanUseWeddingScene(m_Scene)) return true;
    if (m_Scene == kWeddingScene) top.ShowTip(Texts::kNoWeddingStage);
    if (m_Scene == kGrandWeddingScene) top.ShowTip(Texts::kNoGrandWeddingStage);
    return false;
  }
  // Jurisdiction 5 lets in VIP levels from 5 up, 0 those from 0 up, and 99 everyone without a
  // comparison. For the refusal, 1 has its own text and higher ones name the level needed.
  if (jurisdiction == kVipTagOnly || std::cmp_greater_equal(me->VIPLevel, jurisdiction)) return true;
  top.ShowTip(Format(Helper::GetLanguage(jurisdiction == 1 ? kNeedsVip : kNeedsVipLevel), jurisdiction));
  return false;
}

void DanceSettingWindow::OnClickOK() {
  SCRIPTED(DanceSettingWindow, OnClickOK);
  if (!MayUseScene()) return;
  // Builds the number the room uses: mode 3 with team mode 1 is 103.
  const int mode = Mode() + kModesInFamily * teamMode;
  if (mode != static_cast<int>(_lastGameMode) || _randMode != _lastRandMode)
    Room::ChangeModeReq(mode, _randMode);
  if (m_Scene != m_LastScene || _randScene != _lastRandScene) Room::ChangeStageReq(m_Scene, _randScene);
  // Sent in any case, while mode and scene go out only if changed.
  Room::ChangeMusicReq(_songId, m_Diff, m_Speed, _randSong);
  Qm::UIManager::CloseWindow(Name(), true);
}

void DanceSettingWindow::OnClickClose() {
  SCRIPTED(DanceSettingWindow, OnClickClose);
  Qm::UIManager::CloseWindow(Name(), true);
}
