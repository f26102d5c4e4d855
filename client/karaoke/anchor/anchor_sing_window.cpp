/*
 * Adapts the common song screen to an anchor's room. The base class sets the screen up first;
 * OnOpen then hides or rewrites parts of it from the request at the front of the room's
 * anchorSongList, and leaves the votes to BindVotes.
 */
#include "client/core/helper.hpp"
#include "client/karaoke/round/song_window.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/songs/music_manager.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/scene/scene_controller.hpp"

// The screen of a song in an anchor's room: shows who requested the song, and no score.
class AnchorSingWindow : public SongWindow {
 public:
  void OnOpen(Args pars) override;
  void OnUpdateScores(int score) override;  // implemented in Lua
  void OnSelectSong() override;
  void BindVotes();  // implemented in Lua
};

CLASS(AnchorSingWindow, SongWindow);

void AnchorSingWindow::OnOpen(Args pars) {
  SCRIPTED(AnchorSingWindow, OnOpen, pars);
  SongWindow::OnOpen(pars);
  // These parts are hidden after the base OnOpen, so that it cannot show them again.
  for (const char* part : {"ScoreLabel", "Top/Like", "Top/DisLike"}) Show(part, false);
  // Voting and choosing a song are for listeners, so the singer does not get these buttons.
  for (const char* part : {"LifeBg/ButtonLike", "LifeBg/ButtonDislike", "BottomRight/Normal/SelectSong"})
    Show(part, !_isSinger);
  // Without a request the rest is skipped, including the scene, the head and the votes.
  if (!_room || _room->anchorSongList.empty()) return;
  if (auto anchor = _room->GetRoleData(_controller->SingerId()))
    GetChildComponent<Label>("Anchor")->SetText(anchor->nick);
  const auto& request = *_room->anchorSongList.front();
  // When singer and requester are the same player, "For" is hidden and the name is left empty.
  const bool isOwn = request.usersn == _controller->SingerId();
  GetChild("For")->SetActive(!isOwn);
  Write("Top/LabelSceneName", isOwn ? "" : request.nick);
  // This label receives the song's length in minutes and seconds; for an unknown song it keeps its
  // text.
  if (auto song = MusicManager::Instance().GetSingSongData(request.musicid))
    Write("TopLeft/LabelRoomName", Helper::TimeCountMMSS(static_cast<int>(song->Time())));
  // The reverse of what AnchorWaittingWindow does with the same scene when it opens.
  if (_room->Scene) {
    _room->Scene->ShowAnchorSeet(false);
    _room->Scene->StartSceneAnim(true);
  }
  ShowHead();
  BindVotes();
}

void AnchorSingWindow::OnUpdateScores(int score) { SCRIPTED(AnchorSingWindow, OnUpdateScores, score); }

void AnchorSingWindow::OnSelectSong() {
  SCRIPTED(AnchorSingWindow, OnSelectSong);
  Qm::UIManager::OpenWindow("AnchorSelectSongWindow");
}

void AnchorSingWindow::BindVotes() { SCRIPTED(AnchorSingWindow, BindVotes); }
