/*
 * Runs a window with a song list, from filling it to previewing a choice. Opening, tabs and search
 * all lead to RebuildList, which replaces a running UpdateUI with a new one; that takes the list
 * from Songs(), sorts it and hands one song per frame to a cell. A tap on a cell comes back
 * through OnSelectSongItem, which moves the highlight and starts or ends the preview. The choice
 * stays in _selectSong, for subclasses to use when OK is tapped.
 */
#include "client/karaoke/songs/song_shelf_window.hpp"

#include "client/core/prefab_manager.hpp"
#include "client/game/songs/star_gift.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/songs/music_manager.hpp"
#include "client/model/voice/record_permission.hpp"
#include "client/protocol/messages/matches.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/sound/sound_controller.hpp"
#include "engine/widgets/widgets.hpp"

CLASS(SongShelfWindow, UIWindow);
FIELDS(SongShelfWindow, _songItems, _selectSong, _isSearching, lastselect);

namespace {

// Positions in kTabs counted from 1, so that 0 can mean no tab.
enum { kHot = 1, kClassic, kMale, kFemale, kMine };
constexpr const char* kTabs[] = {"ToggleHot", "ToggleClassic", "ToggleMale", "ToggleFemale", "ToggleMy"};
constexpr const char *kGrid = "Scroll View/Grid", *kCell = "Scroll View/Grid/SongItem",
                     *kPreview = "PlaySingMusicSongShort";
constexpr int kHotType = 2, kClassicType = 3, kChooseOne = 2223;
constexpr auto kMode = Qm::GAMEMODE::SINGLE_GAMEMODE_KSONG;

void EndPreview() {
  auto& sound = SoundController::Instance;
  if (!sound) return;
  // Stopped before the check below, since the routine may be running without a clip playing yet.
  sound->StopRoutine(kPreview);
  // Without a clip the music is left alone; otherwise each call could start the background again.
  if (!sound->IsPlayeringShortClip()) return;
  sound->SetIsPlayeringShortClip(false);
  sound->StopSong();
  const auto& room = Room::CurrentRoom();  // an anchor's room has no music of its own
  if (!Room::IsGaming() && !(room && room->anchorInfo)) sound->PlayBackground(0, true, 0);
}

}  // namespace

void SongShelfWindow::OnInit() {
  SCRIPTED(SongShelfWindow, OnInit);
  // The cell in the layout is only a pattern for UpdateUI to copy.
  GetChild(kCell)->SetActive(false);
  for (const char* tab : kTabs)
    GetChildComponent<Toggle>(tab)->onChange.Set({this, &SongShelfWindow::OnSwitchToggle});
  OnTap("Search", {this, &SongShelfWindow::OnClickSearch});
  OnTap("CancelSearch", {this, &SongShelfWindow::OnClickCancelSearch});
  OnTap("StarGift", {this, &SongShelfWindow::OnClickStarReward});
  OnTap("ButtonClose", {this, &SongShelfWindow::OnClickClose});
  OnTap("OK", {this, &SongShelfWindow::OnClickSelectSong});
  GetChildComponent<InputField>("SerchInput")->onSubmit.Set({this, &SongShelfWindow::OnClickSearch});
  Listen<Qm::CS_PacketRoomStarGetRes>({this, &SongShelfWindow::OnRoomStarGetRes});
}

void SongShelfWindow::OnOpen(Args pars) {
  SCRIPTED(SongShelfWindow, OnOpen, pars);
  RebuildList();
}

// Ends the preview, even if a song has begun: it would replace the song's music.
void SongShelfWindow::OnDestroy() {
  SCRIPTED(SongShelfWindow, OnDestroy);
  EndPreview();
}

// The list of songs

int SongShelfWindow::Tab() {
  // Counts down from the last tab and ends at 0 if no toggle is on.
  int tab = kMine;
  while (tab && !GetChildComponent<Toggle>(kTabs[tab - 1])->Value()) --tab;
  return tab;
}

std::vector<std::shared_ptr<SingSongData>> SongShelfWindow::Songs() {
  auto& catalogue = MusicManager::Instance();
  if (_isSearching)
    return catalogue.SearchSingSongs(std::string(Trim(GetChildComponent<InputField>("SerchInput")->Value())));
  switch (Tab()) {
    case kHot:
      return catalogue.SearchSingSongs(kHotType);
    case kClassic:
      return catalogue.SearchSingSongs(kClassicType);
    case kMale:
      return catalogue.SearchSingSongs(Gender::Boy);
    case kFemale:
      return catalogue.SearchSingSongs(Gender::Girl);
    case kMine:
      return catalogue.GetHasSingSongs();
  }
  return {};
}

void SongShelfWindow::RebuildList() {
  auto grid = GetChildComponent<Grid>(kGrid);
  // Two fills at once would write to the same cells.
  grid->StopRoutine(building);
  building = grid->Run(UpdateUI());
}

Routine SongShelfWindow::UpdateUI() {
  SCRIPTED_ROUTINE(SongShelfWindow, UpdateUI);
  const Ref<SongShelfWindow> self = this;
  ShowStarGift(*GetChild("StarGift"), kMode);
  // Cells are kept for reuse. After 30 songs, a list of 10 opens the first ten again and leaves
  // the other twenty closed.
  for (auto& cell : _songItems) cell->Close();
  _selectSong = nullptr;
  auto songs = Songs();
  if (!ListsGuideSong())
    std::erase_if(songs, [](auto& song) { return song->ID() == SingSongItem::kGuideSong; });
  // In the grid's order, so that new cells do not move visible ones.
  std::ranges::reverse(songs);
  // Reversing first matters for equal names, whose order a stable sort keeps: A, B in the
  // catalogue become B, A.
  std::ranges::stable_sort(songs, {}, [](auto& song) { return SingSongItem::SortName(*song); });
  GetChild("Empty")->SetActive(songs.empty());
  // self is tested before each cell, as the window may be destroyed during NextFrame().
  for (std::size_t i = 0; self && i < songs.size(); ++i) {
    // At most one cell is short at a time, so the new one lands at index i.
    if (i == _songItems.size())
      _songItems.push_back(
          std::make_shared<SingSongItem>(PrefabManager::Instantiate(GetChild(kCell), GetChild(kGrid))));
    _songItems.at(i)->SetData(songs[i], {this, &SongShelfWindow::OnSelectSongItem});
    _songItems.at(i)->Open();
    GetChildComponent<Grid>(kGrid)->Reposition();
    if (i == 0) GetChildComponent<ScrollView>("Scroll View")->ResetPosition();
    co_await NextFrame();
  }
}

void SongShelfWindow::OnSwitchToggle() {
  SCRIPTED(SongShelfWindow, OnSwitchToggle);
  // Each toggle reports here, so one switch may call this more than once; lastselect lets only a
  // real change of tab rebuild the list. A moment with no toggle on leaves it untouched.
  if (const int tab = Tab(); tab && std::exchange(lastselect, tab) != tab) RebuildList();
}

void SongShelfWindow::OnClickSearch() {
  SCRIPTED(SongShelfWindow, OnClickSearch);
  if (Trim(GetChildComponent<InputField>("SerchInput")->Value()).empty()) return;
  _isSearching = true;
  RebuildList();
}

void SongShelfWindow::OnClickCancelSearch() {
  SCRIPTED(SongShelfWindow, OnClickCancelSearch);
  _isSearching = false;
  RebuildList();
}

// The selected song

void SongShelfWindow::OnSelectSongItem(SingSongItem* item) {
  SCRIPTED(SongShelfWindow, OnSelectSongItem, item);
  // A song chosen before its download has not been previewed yet.
  if (item == _selectSong.get() && SoundController::Instance->IsPlayeringShortClip()) return;
  if (_selectSong) _selectSong->Select(false);
  _selectSong = item;
  item->Select(true);
  if (Room::IsGaming()) return;
  // Also ends the preview of the song chosen before.
  if (!item->HasDownload()) return EndPreview();
  SoundController::Instance->StopRoutine(kPreview);
  SoundController::Instance->StartRoutine(kPreview, item->Song());
}

bool SongShelfWindow::CheckSongSelected() {
  if (!_selectSong) TopUI::Instance().ShowTip(kChooseOne);
  return static_cast<bool>(_selectSong);
}

void SongShelfWindow::RunWithMicrophone(std::function<void()> step) {
  // The answer may come when the window is gone or closed; then the step is dropped.
  RecordPermission::Instance().Auth([self = Ref<SongShelfWindow>(this), step] {
    if (!self || !self->IsOpen()) return;
    step();
    self->OnClickClose();
  });
}

void SongShelfWindow::OnClickClose() {
  SCRIPTED(SongShelfWindow, OnClickClose);
  Qm::UIManager::CloseWindow(Name(), true);
}

// The reward for stars

void SongShelfWindow::OnRoomStarGetRes(const Bytes& stream) {
  SCRIPTED(SongShelfWindow, OnRoomStarGetRes, stream);
  // The message only signals that the display needs drawing again; its content is not read here.
  ShowStarGift(*GetChild("StarGift"), kMode);
}

void SongShelfWindow::OnClickStarReward() {
  SCRIPTED(SongShelfWindow, OnClickStarReward);
  Qm::UIManager::OpenWindow("StarRewardWindow", {kMode});
}
