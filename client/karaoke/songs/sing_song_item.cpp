/*
 * Shows one song in a cell and downloads its files. SetData stores the song and sets name, labels
 * and buttons from it; a tap passes through OnClickItem to the callback received there.
 * OnClickDownload starts the transfer, whose messages reach OnDownloadProgress and
 * OnDownloadFinish, and the latter has UpdateDownloadState look at the files again. What is
 * missing, kept in _needDownloadFiles, decides between the download button and the stars.
 */
#include "client/karaoke/songs/sing_song_item.hpp"

#include "client/core/helper.hpp"
#include "client/model/media/media_texts.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/songs/music_manager.hpp"
#include "client/resources/resource_manager.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "engine/widgets/widgets.hpp"

CLASS(SingSongItem, ChildWindow);
CONSTRUCTOR(SingSongItem, Node*);
FIELDS(SingSongItem, m_SongName, m_Bpm, m_SingTimes, m_TagRoot, m_Select, m_StarRoot, m_DownloadBtn, m_Stars,
       m_DownloadBar, m_Icon, _data, _needDownloadFiles);
METHODS(SingSongItem, Data, HasDownload);

namespace {
constexpr int kStars = 3, kLastInOrder = 30000, kTimesSung = 480;
}

SingSongItem::SingSongItem(Node* root) : ChildWindow(root) {
  m_SongName = GetChildComponent<Label>("Clip/Name");
  m_Bpm = GetChildComponent<Label>("NamePanel/Bpm");
  // May be null. Where the label exists, the cell counts performances and shows neither download
  // button nor stars.
  m_SingTimes = Helper::GetElement<Label>(root, "LabelSingTimes");
  m_TagRoot = GetChild("Tag");
  m_Select = GetChild("Select");
  m_StarRoot = GetChild("StarRoot");
  m_DownloadBtn = GetChild("Download");
  m_DownloadBar = GetChildComponent<ProgressBar>("DownloadBar");
  m_Icon = GetChildComponent<Image>("Icon");
  for (int i = 0; i < kStars; ++i) m_Stars.emplace_back() = GetChild(Format("StarRoot/Star_{0}", i));
  Listener::Get(root)->onClick.Set([self = Ref(this)](Node*) {
    if (self) self->OnClickItem();
  });
  OnTap("Download", {this, &SingSongItem::OnClickDownload});
  OnTap("StarRoot", {this, &SingSongItem::OnClickStar});
}

std::string SingSongItem::SortName(const SingSongData& song) {
  // Subtracting puts high sort values first: 5 becomes 00_29995 and 6 becomes 00_29994. Five
  // digits keep text order the same as number order, and the guide song's shorter 00_0 comes
  // before them.
  return song.ID() == kGuideSong ? "00_0" : Format("00_{0:00000}", kLastInOrder - song.Sort());
}

int SingSongItem::Song() const { return _data ? static_cast<int>(_data->ID()) : 0; }

void SingSongItem::SetData(std::shared_ptr<SingSongData> data, OnSelectItem selectItem) {
  SCRIPTED(SingSongItem, SetData, data, selectItem);
  _data = data;
  _selectItem = selectItem;
  m_SongName->SetText(data->Name());
  m_Bpm->SetText(data->Artist());
  m_Root->name = SortName(*data);
  m_TagRoot->SetActive(data->IsNew() > 0);
  Select(false);
  // Needs _data in place, because Song() reads the id from it.
  UpdateDownloadState();
  if (!m_SingTimes) return;
  auto room = Room::CurrentRoom();
  // No room or no entry counts as 0, and 0 hides the label.
  const int times = room && room->anchorSingTimes.contains(Song()) ? room->anchorSingTimes[Song()] : 0;
  m_SingTimes->SetText(Format(Helper::GetLanguage(kTimesSung), times));
  m_SingTimes->node->SetActive(times > 0);
}

void SingSongItem::UpdateDownloadState() {
  // Must come first, since HasDownload() below only tests whether this list is empty.
  _needDownloadFiles = Common::ResourceManager::NeedDownloadFiles(SingSongData::Files(Song()));
  m_DownloadBtn->SetActive(!m_SingTimes && !HasDownload());
  m_DownloadBar->node->SetActive(false);
  m_StarRoot->SetActive(!m_SingTimes && HasDownload());
  UpdateStars();
}

void SingSongItem::ShowProgress(float fraction) {
  m_DownloadBtn->SetActive(false);
  m_StarRoot->SetActive(false);
  m_DownloadBar->node->SetActive(true);
  m_DownloadBar->SetValue(fraction);
  // The cast drops the decimals, so 0.678 shows as 67%.
  GetChildComponent<Label>("DownloadBar/Percent")->SetText(Format("{0}%", static_cast<int>(fraction * 100)));
}

void SingSongItem::Select(bool on) {
  SCRIPTED(SingSongItem, Select, on);
  m_Select->SetActive(on);
}

void SingSongItem::UpdateStars() {
  SCRIPTED(SingSongItem, UpdateStars);
  auto room = Room::CurrentRoom();
  const int won =
      room ? MusicManager::Instance().GetSongStar(room->RoomInfo->gamemode, Song(), room->RoomInfo->diff) : 0;
  // With won at 2, stars 0 and 1 light up; without a room all stay dark.
  for (int i = 0; i < kStars; ++i) m_Stars.at(i)->SetActive(i < won);
}

void SingSongItem::OnClickItem() {
  SCRIPTED(SingSongItem, OnClickItem);
  if (_selectItem) _selectItem(this);
}

void SingSongItem::OnClickStar() { SCRIPTED(SingSongItem, OnClickStar); }

void SingSongItem::OnClickDownload() {
  SCRIPTED(SingSongItem, OnClickDownload);
  OnClickItem();  // a download also selects the song
  ShowProgress(0);
  const Ref<SingSongItem> self = this;  // the download outlives the window
  Qm::Downloader::DownloadFiles(
      _needDownloadFiles,
      [self](Value pars) {
        if (self && self->m_Root) self->OnDownloadFinish(pars.To<Args>());
      },
      [self](Value pars) {
        if (self && self->m_Root) self->OnDownloadProgress(pars.To<Args>());
      },
      nullptr, {Song()});
}

void SingSongItem::OnDownloadProgress(Args parameters) {
  SCRIPTED(SingSongItem, OnDownloadProgress, parameters);
  // The id sits inside argument 2 here, but is argument 0 in OnDownloadFinish.
  if (parameters.Get<Args>(2).Get<int>(0) == Song()) ShowProgress(parameters.Get<float>(0));
}

// Also called after a failure.
void SingSongItem::OnDownloadFinish(Args parameters) {
  SCRIPTED(SingSongItem, OnDownloadFinish, parameters);
  if (parameters.Get<int>(0) != Song()) return;
  // The files decide, not the message: if some are still missing, the download button returns and
  // a tip appears.
  UpdateDownloadState();
  if (!HasDownload()) TopUI::Instance().ShowTip(Texts::kDownloadFailed);
}
