/*
 * Fills one row of the song chooser and decides whether the row can be seen. SetData stores the
 * song, the callback and the difficulty, then shows either that song or the random choice. A tap
 * marks the row and passes it to the stored callback, which leaves the rest of the selection to
 * the receiver. The row's node name also serves as its sort key.
 */
#include "client/game/songs/dance_song_item.hpp"

#include "client/core/helper.hpp"
#include "client/game/tester/notes_test.hpp"
#include "client/model/guide/guide_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/rooms/room_texts.hpp"
#include "client/model/songs/music_manager.hpp"
#include "client/pieces/song_cover.hpp"
#include "engine/widgets/image.hpp"
#include "engine/widgets/interface.hpp"
#include "engine/widgets/label.hpp"
#include "engine/widgets/sprite.hpp"

CLASS(DanceSongItem, ChildWindow);
CONSTRUCTOR(DanceSongItem, Node*);
FIELDS(DanceSongItem, gameObject, m_Data, m_Diff, mKey);
METHODS(DanceSongItem, Data);

namespace {

constexpr int kStars = 3;
constexpr int kHeaviestSort = 50000;  // the list is ordered by the names of its rows

bool IsForceGuiding() { return GuideManager::Instance().IsForceGuiding(); }

}  // namespace

DanceSongItem::DanceSongItem(Node* row) : ChildWindow(row), gameObject(row) {
  Listener::Get(row)->onClick.Set([self = Ref(this)](Node*) {
    if (self) self->OnClick();
  });
  OnTap("StarRoot", {this, &DanceSongItem::OnClickStar});
}

void DanceSongItem::SetData(std::shared_ptr<DanceSongData> data, MethodCallback2 onSelect, Qm::GAMEMODE mode,
                            int diff, bool isRandMode) {
  SCRIPTED(DanceSongItem, SetData, data, onSelect, mode, diff, isRandMode);
  // The song and the difficulty are stored first, because ShowSong and IsOffered read them from
  // the members.
  m_Data = data;
  m_OnSelect = onSelect;
  m_Diff = diff;
  GetChild("RandTag")->SetActive(!data);
  if (data)
    ShowSong(mode, isRandMode);
  else
    ShowRandomChoice();
}

void DanceSongItem::ShowRandomChoice() {
  GetChildComponent<Image>("Icon")->SetTexture(SongCover::Of(0));
  m_Root->name = "00_00000";
  Write("Clip/Name", Helper::GetLanguage(Texts::kAnySong));
  Write("Bpm", "BPM ??");
  Write("Level", "LV ??");
  GetChild("Tag")->SetActive(false);
  GetChild("StarRoot")->SetActive(false);
}

void DanceSongItem::ShowSong(Qm::GAMEMODE mode, bool isRandMode) {
  DanceSongData& song = *m_Data;
  const int id = static_cast<int>(song.ID());
  const bool leads = song.Type() == DanceSongData::kOnlyForTheGuide && IsForceGuiding();
  // A higher Sort gives a smaller number and so an earlier place: Sort 120 becomes "01_49880" and
  // comes before Sort 100 with "01_49900". The five padded digits keep text order equal to number
  // order while Sort stays between 0 and 50000.
  m_Root->name = Format("{0}_{1:00000}", leads ? "00" : "01", kHeaviestSort - song.Sort());
  mKey = Format("{0}_{1}_{2}", NameOf(mode), id, m_Diff);
  // Picture, name, BPM and level come from the song found here, while the key and the stars use
  // the ID of the row's own song.
  auto danced = MusicManager::Instance().WithoutTeacher(song.ID(), mode);
  if (!danced) danced = m_Data;  // a test song
  GetChildComponent<Image>("Icon")->SetTexture(SongCover::Of(static_cast<int>(danced->ID())));
  Write("Clip/Name", danced->Name());
  Write("Bpm", Format("BPM {0}", danced->BPM()));
  Write("Level", isRandMode ? "LV ??" : Format("LV {0}", danced->GetSongLevel(mode, m_Diff)));

  const bool isHot = song.Type() == DanceSongData::kHot;
  GetChild("Tag")->SetActive(song.Type() != 0);
  GetChildComponent<Sprite>("Tag")->SetSprite(isHot ? "pic_jiaobiao2" : "pic_jiaobiao3");
  Write("Tag/LabelTag", isHot ? "Hot" : "New");

  auto& room = Room::CurrentRoom();
  GetChild("StarRoot")->SetActive(!isRandMode && room && room->RoomInfo->teammode == 0);
  const int stars = MusicManager::Instance().GetSongStar(mode, id, m_Diff);
  for (int i = 0; i < kStars; ++i) GetChild(Format("StarRoot/Star_{0}", i))->SetActive(i < stars);
  m_Root->SetActive(IsOffered(mode, isRandMode));
}

// In random mode the song need not belong to the given mode, and its highest level over its modes
// counts: levels 3 and 8 make it an 8. The level only matters to players in the newcomers'
// channel.
bool DanceSongItem::IsOffered(Qm::GAMEMODE mode, bool isRandMode) const {
  DanceSongData& song = *m_Data;
  if (!isRandMode && !song.IsInModel(mode)) return false;
  int level = song.GetSongLevel(mode, m_Diff);
  if (isRandMode)
    for (auto& [any, levels] : song.m_Levels) level = std::max(level, song.GetSongLevel(any, m_Diff));
  const bool isAllowed =
      level <= MusicManager::kHardestForNewcomers || !RoleManager::Instance().InNewerChannel();
  if (IsForceGuiding()) {  // hides the song whose name the lesson shows
    const auto first = MusicManager::Instance().WithoutTeacher(DanceSongData::kLesson, mode);
    return isAllowed && !(first && first->ID() == song.ID());
  }
  const bool isLesson = song.ID() == DanceSongData::kLesson || song.Type() == DanceSongData::kOnlyForTheGuide;
  // A running tester shows lesson songs and too hard ones as well, but only past the checks above.
  return (isAllowed && !isLesson) || NotesTest::Instance;
}

void DanceSongItem::Write(const char* label, const std::string& text) {
  GetChildComponent<Label>(label)->SetText(text);
}

void DanceSongItem::SetSelect(bool select) {
  SCRIPTED(DanceSongItem, SetSelect, select);
  GetChildComponent<Widget>("Select")->SetAlpha(select ? 1 : 0);
}

void DanceSongItem::OnClick() {
  SCRIPTED(DanceSongItem, OnClick);
  // Marks this row only; no other row loses its mark here.
  SetSelect(true);
  if (m_OnSelect) m_OnSelect(this);
}

void DanceSongItem::OnClickStar() { SCRIPTED(DanceSongItem, OnClickStar); }
