// Opens the lovers' tree, also from a room, and the windows around it.
#include "client/core/upstairs.hpp"
#include "client/core/work_lead_step.hpp"
#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/ui/ui_manager.hpp"

using namespace Qm;

namespace {

constexpr const char *kTree = "LoversTreeWindow", *kBoard = "CoupleBoardWindow", *kName = "CoupleNameWindow",
                     *kMenu = "LoversTreeLeftMenu";

// The lookup comes first so that closing is requested only for a window the manager knows.
void CloseWindowIfLoaded(const char* window) {
  if (UIManager::GetWindow(window)) UIManager::CloseWindow(window, true);
}
// Closes a loaded window before opening it, so it is opened with the new `pars` instead of going
// on showing the former couple or player.
void ReopenWindow(const char* window, Args pars) {
  CloseWindowIfLoaded(window);
  UIManager::OpenWindow(window, pars);
}

}  // namespace

// Leaves the room first; the player may have opened the tree meanwhile.
void LoversTreeMgr::LeaveRoomAndOpenTree(Args pars) {
  auto leave = MethodCallback1([] { Room::LeaveRoomReq(); });
  // `pars` is captured by value because this runs after the caller has returned.
  auto open = MethodCallback1([pars] {
    if (UIManager::GetWindow(kTree)) return;
    UIManager::CloseAllHoverWindow();
    UIManager::OpenWindow(kTree, pars);
  });
  // The order of the list counts: the request to leave, then the step Enter_World, and the tree
  // last.
  Upstairs::AddWorkLead(Args{leave, WorkLead::Step::Enter_World, open});
}

void LoversTreeMgr::FreeOpenLoversTree() {
  SCRIPTED(LoversTreeMgr, FreeOpenLoversTree);
  if (Room::CurrentRoom()) return LeaveRoomAndOpenTree({});
  // A loaded tree is opened again behind an intermediate window, and the hover windows are then
  // left alone.
  if (UIManager::GetWindow(kTree))
    UIManager::OpenWindow("EmptyWindowForReOpen");
  else
    UIManager::CloseAllHoverWindow();
  UIManager::OpenWindow(kTree);
}

void LoversTreeMgr::FreeLookLoversReq() {
  SCRIPTED(LoversTreeMgr, FreeLookLoversReq);
  if (Room::CurrentRoom()) return LeaveRoomAndOpenTree({UITag::Shou});
  // An open tree only needs the tag. One that is loaded but not open goes on to be opened with the
  // tag as its argument.
  if (UIManager::GetWindow(kTree) && UIManager::GetWindow(kTree)->IsOpen()) return Tell(UITag::Shou);
  UIManager::CloseAllHoverWindow();
  UIManager::OpenWindow(kTree, {UITag::Shou});
}

void LoversTreeMgr::OpenLoveTreeWithCoupleChange() {
  SCRIPTED(LoversTreeMgr, OpenLoveTreeWithCoupleChange);
  // The former couple is dropped before the tree opens, so the tree cannot start with it. Both
  // requests are also sent first; their answers arrive later.
  coupleInfo = nullptr;
  SendCoupleRankListReq(true);
  GameNetHandler::Instance().GetSelfUserInfoReq();
  FreeOpenLoversTree();
}

// A loaded board gets the couple by message, otherwise the board is opened with it. Without a
// couple nothing happens, and a board already shown stays.
void LoversTreeMgr::setAvatar(Couple info) {
  SCRIPTED(LoversTreeMgr, setAvatar, info);
  if (!info) return;
  if (UIManager::GetWindow(kBoard))
    ClientMsgDispatcher::Instance().Dispatch(MH_RoleCamera, MA_CoupleChange, {info});
  else
    UIManager::OpenWindow(kBoard, {info, false});
}
MAY_BE_NONE(LoversTreeMgr, setAvatar, info);

// Must close the board itself when there is no couple, as `setAvatar` ignores none and would leave
// another couple on show.
void LoversTreeMgr::setSelfAvatar() {
  SCRIPTED(LoversTreeMgr, setSelfAvatar);
  if (coupleInfo)
    setAvatar(coupleInfo);
  else
    closeAvatar();
}

void LoversTreeMgr::closeAvatar() {
  SCRIPTED(LoversTreeMgr, closeAvatar);
  CloseWindowIfLoaded(kBoard);
}

void LoversTreeMgr::OpenCoupleNameBoard(int coupleid, std::string name) {
  SCRIPTED(LoversTreeMgr, OpenCoupleNameBoard, coupleid, name);
  ReopenWindow(kName, {coupleid, name});
}

void LoversTreeMgr::OpenCoupleNameBoard() {
  SCRIPTED(LoversTreeMgr, OpenCoupleNameBoard);
  auto self = RoleManager::Instance().SelfData();
  // The number comes from the player's own record and the name from the couple's, which arrive
  // separately. Either may be missing: with neither, the board opens with 0 and an empty name.
  OpenCoupleNameBoard(self ? static_cast<int>(self->CoupleID) : 0, coupleInfo ? coupleInfo->name : "");
}

void LoversTreeMgr::CloseCoupleNameBoard() {
  SCRIPTED(LoversTreeMgr, CloseCoupleNameBoard);
  CloseWindowIfLoaded(kName);
}

void LoversTreeMgr::OpenCoupleLeftMenu(int coupleid, int usersn) {
  SCRIPTED(LoversTreeMgr, OpenCoupleLeftMenu, coupleid, usersn);
  ReopenWindow(kMenu, {coupleid, usersn});
}

void LoversTreeMgr::CloseCoupleLeftMenu() {
  SCRIPTED(LoversTreeMgr, CloseCoupleLeftMenu);
  CloseWindowIfLoaded(kMenu);
}

void LoversTreeMgr::EnterRoom(int usersn) {
  SCRIPTED(LoversTreeMgr, EnterRoom, usersn);
  GameNetHandler::Instance().GoToPlayerRoom(std::vector<int>{usersn});
}
