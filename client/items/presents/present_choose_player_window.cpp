/*
 * Lists the players of the current room who can receive a present or an interaction, and reports
 * the one tapped. OnOpen stores the parameters and fills the rows from the filtered slots. A tap
 * on a row dispatches MA_Present with the row itself; the window answers by dispatching
 * MA_PresentSetTarget with the player's slot and the stored send parameters, then closes. The
 * window sends nothing to the server: that is left to the listeners of the second event.
 */
#include "client/items/presents/present_choose_player_window.hpp"

#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/pieces/player_row.hpp"
#include "client/ui/lists/short_list.hpp"

using namespace Qm;

CLASS(PresentChoosePlayerWindowPlayerInfo, ChildWindow);
CONSTRUCTOR(PresentChoosePlayerWindowPlayerInfo, Node*);
FIELDS(PresentChoosePlayerWindowPlayerInfo, Data);
CLASS(PresentChoosePlayerWindow, UIWindow);
FIELDS(PresentChoosePlayerWindow, sourceType, num, isSend);

namespace {

constexpr int kEverybody = 1;

// Works on a copy of the room's player list, so the filter doesn't touch the room. Without a room
// the result is empty.
std::vector<std::shared_ptr<PacketSlotUserInfo>> Candidates(int source) {
  auto room = Room::CurrentRoom();
  if (!room) return {};
  auto found = room->Players;
  // The visible avatars are looked up just for sources other than kEverybody. If 11, 12 and 13 are
  // in the room, 11 is the player and 12 is shown, source 1 gives 12 and 13, while source 2 gives
  // 12.
  const auto shown = source == kEverybody ? std::vector<int>() : room->GetShowingRoleIds();
  std::erase_if(found, [&](auto& slot) {
    // The test for baseinfo must come before the reads of usersn, since a slot may have none. It
    // also lets SetData and the receivers of the slot use baseinfo unchecked.
    return slot->slotstate != SLOT_STATE::STATE_EXIST || !slot->baseinfo ||
           slot->baseinfo->usersn == RoleManager::Instance().UID() ||
           (source != kEverybody && !std::ranges::count(shown, slot->baseinfo->usersn));
  });
  return found;
}

}  // namespace

PresentChoosePlayerWindowPlayerInfo::PresentChoosePlayerWindowPlayerInfo(Node* root) : ChildWindow(root) {
  root->Need<Button>()->SetClick({this, &PresentChoosePlayerWindowPlayerInfo::onClick});
}

void PresentChoosePlayerWindowPlayerInfo::SetData(std::shared_ptr<PacketSlotUserInfo> data) {
  SCRIPTED(PresentChoosePlayerWindowPlayerInfo, SetData, data);
  Data = Message::Copy(*data);  // a copy: the slot may change before the tap
  auto& player = *data->baseinfo;
  PlayerRow::Show(GetChild("Content"), player.usersn, player.nick, player.level, player.icon, player.headurl,
                  player.headmd5);
}

void PresentChoosePlayerWindowPlayerInfo::onClick() {
  SCRIPTED(PresentChoosePlayerWindowPlayerInfo, onClick);
  ClientMsgDispatcher::Instance().Dispatch(MH_Present, MA_Present, {this});
}

void PresentChoosePlayerWindow::OnInit() {
  SCRIPTED(PresentChoosePlayerWindow, OnInit);
  OnTap("Mask", {this, &PresentChoosePlayerWindow::onBtnCloseClicked});
  OnTap("Mask/Board/Background/btn_close", {this, &PresentChoosePlayerWindow::onBtnCloseClicked});
  Listen(MH_Present, MA_Present, {this, &PresentChoosePlayerWindow::setTargetPlayer});
}

// Omitted parameters are reset, so that a plain choice never sends a present.
void PresentChoosePlayerWindow::OnOpen(Args pars) {
  SCRIPTED(PresentChoosePlayerWindow, OnOpen, pars);
  sourceType = pars.Get<int>(0, kEverybody);
  isSend = pars.Get<bool>(1, false);
  num = pars.Get<int>(2, 1);
  GetChildComponent<Label>("Mask/Board/Background/Ribbon/Title")
      ->SetText(Helper::GetLanguage(sourceType == kEverybody ? "present_for_whom" : "interact_with_whom"));
  setPlayers();
}

void PresentChoosePlayerWindow::setPlayers() {
  SCRIPTED(PresentChoosePlayerWindow, setPlayers);
  const auto players = Candidates(sourceType);
  FillRows(GetChild("Mask/Board/player_list/Grid/PresentTargetPlayerInfo"), itemList, players,
           [](auto& row, auto& player, int i) {
             row.m_Root->name = Format("player_{0}", i);
             row.SetData(player);
           });
  GetChild("Mask/Board/Empty")->SetActive(players.empty());
  GetChildComponent<ScrollView>("Mask/Board/player_list")->ResetPosition();
}

void PresentChoosePlayerWindow::setTargetPlayer(Args pars) {
  SCRIPTED(PresentChoosePlayerWindow, setTargetPlayer, pars);
  // The name is copied before the dispatch, so that the closing below needs nothing from this
  // window, even if a listener has closed it by then.
  const std::string name = Name();
  ClientMsgDispatcher::Instance().Dispatch(
      MH_Present, MA_PresentSetTarget,
      {pars.Get<PresentChoosePlayerWindowPlayerInfo*>(0)->Data, isSend, num});
  UIManager::CloseWindow(name, true);
}

void PresentChoosePlayerWindow::onBtnCloseClicked() {
  SCRIPTED(PresentChoosePlayerWindow, onBtnCloseClicked);
  UIManager::CloseWindow(Name(), true);
}
