/*
 * Adds to the song shelf the two ways to ask for a song in an anchor's room. ShowAnchor takes the
 * anchor's record from the current room and picks the button to show; the tap handlers read that
 * record without a null test, so they rely on the buttons staying hidden until it is there. Both
 * ways end in Room::AnchorSelectSongReq.
 */
#include "client/core/texts.hpp"
#include "client/karaoke/songs/song_shelf_window.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "engine/base/held.hpp"
#include "engine/widgets/label.hpp"

// Picks a song for the anchor to sing: free for the anchor, at the anchor's price for others.
class AnchorSelectSongWindow : public SongShelfWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnClickSelectSong() override;
  void OnClickOtherSelectSong();

 private:
  void ShowAnchor();
  void RequestSong();
  bool IsAnchor() { return anchor->usersn == RoleManager::Instance().UID(); }
  Held<Qm::AnchorInfo> anchor;
};

CLASS(AnchorSelectSongWindow, SongShelfWindow);

void AnchorSelectSongWindow::OnInit() {
  SCRIPTED(AnchorSelectSongWindow, OnInit);
  SongShelfWindow::OnInit();
  OnTap("OtherOK", {this, &AnchorSelectSongWindow::OnClickOtherSelectSong});
  Listen(MH_Room, MA_Refresh, [this](Args) { ShowAnchor(); });  // keeps the shown price up to date
}

void AnchorSelectSongWindow::OnOpen(Args pars) {
  SCRIPTED(AnchorSelectSongWindow, OnOpen, pars);
  anchor = nullptr;  // it may belong to another room
  ShowAnchor();
  SongShelfWindow::OnOpen(pars);
}

// Called again when the anchor's record comes.
void AnchorSelectSongWindow::ShowAnchor() {
  // A refresh that finds no record keeps the one already held; only OnOpen drops it.
  if (const auto& room = Room::CurrentRoom(); room && room->anchorInfo) anchor = room->anchorInfo;
  // The null test comes first because IsAnchor reads the record. Without a record all three
  // controls are hidden.
  GetChild("OK")->SetActive(anchor && IsAnchor());
  GetChild("ToggleMy")->SetActive(anchor && IsAnchor());
  GetChild("OtherOK")->SetActive(anchor && !IsAnchor());
  if (!anchor) return;
  GetChildComponent<Label>("OtherOK/LabelMoney")->SetText(std::to_string(anchor->mcash));
}

void AnchorSelectSongWindow::RequestSong() {
  Room::AnchorSelectSongReq(_selectSong->Song());
  // Closes at once, without waiting for the server's answer.
  OnClickClose();
}

void AnchorSelectSongWindow::OnClickSelectSong() {
  SCRIPTED(AnchorSelectSongWindow, OnClickSelectSong);
  if (!CheckSongSelected()) return;
  if (!IsAnchor()) return RequestSong();
  // The song is captured by value, so the request does not depend on what is selected when the
  // lambda runs.
  RunWithMicrophone([song = _selectSong->Song()] { Room::AnchorSelectSongReq(song); });
}

void AnchorSelectSongWindow::OnClickOtherSelectSong() {
  SCRIPTED(AnchorSelectSongWindow, OnClickOtherSelectSong);
  if (!CheckSongSelected()) return;
  // A balance equal to the price is enough: at a price of 50, 50 diamonds pass, while 49 show the
  // tip and leave the window open.
  if (RoleManager::Instance().SelfData()->Diamond < anchor->mcash)
    return TopUI::Instance().ShowTip(Texts::kTooFewDiamonds);
  RequestSong();
}
