#pragma once
#include "client/model/songs/dance_song_data.hpp"
#include "client/ui/child_window.hpp"
#include "engine/base/held.hpp"

// A row of the song chooser: one song, or without a song the random choice.
class DanceSongItem : public ChildWindow {
 public:
  explicit DanceSongItem(Node* row);

  // Fills the row, and decides whether it is shown.
  void SetData(std::shared_ptr<DanceSongData> data, MethodCallback2 onSelect, Qm::GAMEMODE mode, int diff,
               bool isRandMode);
  void SetSelect(bool select);
  const Held<DanceSongData>& Data() const { return m_Data; }
  void OnClick();
  void OnClickStar();

  Ref<Node> gameObject;
  Held<DanceSongData> m_Data;
  int m_Diff = 1;
  std::string mKey;

 private:
  void ShowRandomChoice();
  void ShowSong(Qm::GAMEMODE mode, bool isRandMode);
  bool IsOffered(Qm::GAMEMODE mode, bool isRandMode) const;
  void Write(const char* label, const std::string& text);

  MethodCallback2 m_OnSelect;
};
