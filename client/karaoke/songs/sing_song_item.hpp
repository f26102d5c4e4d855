#pragma once
#include "client/resources/downloader.hpp"
#include "client/ui/child_window.hpp"
#include "engine/base/held.hpp"

class Image;
class Label;
class ProgressBar;
class SingSongData;

// One song in the song chooser. In a karaoke room it downloads its files; in an anchor's room it shows how
// often the anchor has sung it. Cells are reused for other songs, so downloads name theirs.
class SingSongItem : public ChildWindow {
 public:
  using OnSelectItem = Callback<void(SingSongItem*)>;
  static constexpr int kGuideSong = 10000;

  explicit SingSongItem(Node* root);
  static std::string SortName(const SingSongData& song);  // the cell's name, by which the grid orders them
  void SetData(std::shared_ptr<SingSongData> data, OnSelectItem selectItem);
  void Select(bool on);
  void UpdateStars();
  Held<SingSongData> Data() const { return _data; }
  bool HasDownload() const { return _needDownloadFiles.empty(); }
  int Song() const;

  void OnClickItem();
  void OnClickDownload();
  void OnClickStar();  // implemented in Lua
  void OnDownloadProgress(Args parameters);
  void OnDownloadFinish(Args parameters);

  Ref<Label> m_SongName, m_Bpm, m_SingTimes;
  Ref<Node> m_TagRoot, m_Select, m_StarRoot, m_DownloadBtn;
  std::vector<Ref<Node>> m_Stars;
  Ref<ProgressBar> m_DownloadBar;
  Ref<Image> m_Icon;
  Held<SingSongData> _data;
  Qm::Downloader::DownloadList _needDownloadFiles;

 private:
  void UpdateDownloadState();
  void ShowProgress(float fraction);
  OnSelectItem _selectItem;
};
