/*
 * Runs the window with the player's invitation code and invitation tasks, and the C++ side of the
 * poster window it opens. The task window asks for its tasks on opening and after a reward is
 * taken; the answer is joined with the config table and handed to the scroll list. On closing, the
 * same entries decide whether the red dot may go. The poster window picks a background picture and
 * starts the routine for the photo.
 */
#include "client/social/invitations/newcomer_windows.hpp"

#include "client/core/game.hpp"
#include "client/core/path_manager.hpp"
#include "client/model/friends/social_system_mgr.hpp"
#include "client/model/items/reward_tip.hpp"
#include "client/model/platform/device_services.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/protocol/messages/invitations.hpp"
#include "client/resources/resource_loader.hpp"
#include "client/ui/ask_while_open.hpp"
#include "client/ui/overlay/red_dot_manager.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "engine/base/random.hpp"

CLASS(ListNaiveBoyWindow, UIWindow);
FIELDS(ListNaiveBoyWindow, _myinviteCodelab, _inviteTaskInfos);
FIELDS(ListNaiveBoyWindow::DataDef, _info, _curvalue);
CLASS(InviteNaiveBoyWindow, UIWindow);
FIELDS(InviteNaiveBoyWindow, _mask, _bg, _bg2, _mycodelab, _randombg, _cnt);

using namespace Qm;

namespace {

constexpr int kCodeIsCopied = 4334;
constexpr int kInvitedPage = 7, kPosterPictures = 999;

// Searches the table from the start and returns null for an unknown id. The entry is still listed
// then, so users of _info must check it.
std::shared_ptr<InviteTaskInfo> FindInviteTask(int id) {
  for (auto task : DataManager::Instance()._inviteTaskInfo->GetUnits())
    if (task->id == id) return task;
  return nullptr;
}

// The list must not be empty, as there would be no index to draw. The result can be null when the
// picture does not load, which setRandomBg checks.
std::shared_ptr<Texture> LoadRandomPicture(const std::vector<std::string>& pictures) {
  const auto& name = pictures[static_cast<std::size_t>(Random(0, static_cast<int>(pictures.size())))];
  return Common::ResourceLoader::Load<Texture>(
      PathManager::Instance().GetUIPrefabPath("LoadingTexture/" + name));
}

}  // namespace

void ListNaiveBoyWindow::OnInit() {
  SCRIPTED(ListNaiveBoyWindow, OnInit);
  UIWindow::OnInit();
  Listen<CS_PacketInviteMaskTaskInfoRes>({this, &ListNaiveBoyWindow::onInfoRes});
  Listen<CS_PacketInviteMaskTaskGetRes>({this, &ListNaiveBoyWindow::onGetRes});
}

void ListNaiveBoyWindow::OnDestroy() {
  SCRIPTED(ListNaiveBoyWindow, OnDestroy);
  UIWindow::OnDestroy();
}

void ListNaiveBoyWindow::OnOpen(Args pars) {
  SCRIPTED(ListNaiveBoyWindow, OnOpen, pars);
  UIWindow::OnOpen(pars);
  _myinviteCodelab = GetChildComponent<Label>("mask/Invitecode");
  _myinviteCodelab->SetText(RoleManager::Instance().inviteMask);
  OnTap("mask/ButtonClose", {this, &ListNaiveBoyWindow::onCloseClick});
  OnTap("mask/ButtonDump", {this, &ListNaiveBoyWindow::onCopyClick});
  OnTap("mask/ButtonInvite", {this, &ListNaiveBoyWindow::onShareInviteClick});
  OnTap("mask/ButtonNaive", {this, &ListNaiveBoyWindow::onInviteResClick});
  _table = std::make_shared<TableView::ScrollList>(GetChild("mask/Board/Scroll View/Container/Item"));
  AskWhileOpen::Now(Root, {this, &ListNaiveBoyWindow::setMsg});
}

// Keeps the red dot while a reward waits.
void ListNaiveBoyWindow::OnClose() {
  SCRIPTED(ListNaiveBoyWindow, OnClose);
  UIWindow::OnClose();
  // A task whose value has reached val1 counts as a waiting reward: with val1 at 5, a value of 5
  // keeps the dot and 4 does not. The early return skips the message below as well. Tasks unknown
  // to the table have no val1 and are passed over.
  for (auto& task : _inviteTaskInfos)
    if (task->_info && task->_curvalue >= task->_info->val1) return;
  // Without an answer the task list is empty too, which would look like no reward waiting;
  // hasTasks tells the two cases apart.
  if (hasTasks) RedDotManager::Instance().HideRedDot(REDPOINT::REDPOINT_INVITE);
  ClientMsgDispatcher::Instance().Dispatch(MH_Invite, MA_RedDot);
}

void ListNaiveBoyWindow::setMsg() {
  SCRIPTED(ListNaiveBoyWindow, setMsg);
  Client::Send<CS_PacketInviteMaskTaskInfoReq>();
}

void ListNaiveBoyWindow::onInfoRes(const Bytes& stream) {
  SCRIPTED(ListNaiveBoyWindow, onInfoRes, stream);
  auto answer = Message::Read<CS_PacketInviteMaskTaskInfoRes>(stream);
  hasTasks = true;
  // Each answer replaces the whole list. Ids and values are paired by index, and the shorter list
  // sets the length: four ids with three values give three entries.
  _inviteTaskInfos.clear();
  for (std::size_t i = 0; i < std::min(answer->taskid.size(), answer->process.size()); ++i)
    _inviteTaskInfos.push_back(
        std::make_shared<DataDef>(DataDef{FindInviteTask(answer->taskid[i]), answer->process[i]}));
  // The answer also comes after a reward is taken, so the list keeps its place instead of jumping
  // to the top.
  setData(true);
}

void ListNaiveBoyWindow::setData(bool keepPosition) {
  SCRIPTED(ListNaiveBoyWindow, setData, keepPosition);
  // The table is made in OnOpen, while answers are listened for from OnInit on.
  if (!_table) return;
  _table->Refill(static_cast<int>(_inviteTaskInfos.size()),
                 {TableView::ElementBase::Action(this, &ListNaiveBoyWindow::setCell)}, keepPosition);
  GetChild("mask/Empty")->SetActive(_inviteTaskInfos.empty());
}

void ListNaiveBoyWindow::setCell(TableView::ElementBase* cell) {
  SCRIPTED(ListNaiveBoyWindow, setCell, cell);
}

void ListNaiveBoyWindow::onGetRes(const Bytes& stream) {
  SCRIPTED(ListNaiveBoyWindow, onGetRes, stream);
  if (!Helper::CheckServerErrorCode(Message::Read<CS_PacketInviteMaskTaskGetRes>(stream)->res)) return;
  // The list is not changed here; a new request brings the current tasks through onInfoRes. A
  // refused claim returns above, with neither a request nor a reward tip.
  setMsg();
  ShowRewardTip();
}

void ListNaiveBoyWindow::onCloseClick(Node* go) {
  SCRIPTED(ListNaiveBoyWindow, onCloseClick, go);
  UIManager::CloseWindow(Name());
}

void ListNaiveBoyWindow::onCopyClick(Node* go) {
  SCRIPTED(ListNaiveBoyWindow, onCopyClick, go);
  // Copies the same string that OnOpen puts in the label.
  ClipBoardOp::CopyTo(RoleManager::Instance().inviteMask);
  TopUI::Instance().ShowTip(kCodeIsCopied);
}

void ListNaiveBoyWindow::onShareInviteClick(Node* go) {
  SCRIPTED(ListNaiveBoyWindow, onShareInviteClick, go);
  UIManager::OpenWindow("InviteNaiveBoyWindow", {true});
}

// The friends' window may be open behind this one.
void ListNaiveBoyWindow::onInviteResClick(Node* go) {
  SCRIPTED(ListNaiveBoyWindow, onInviteResClick, go);
  UIManager::CloseWindow(Name());
  // The page is set first, because the refresh or the opening follows at once. A friends' window
  // that is already open is refreshed rather than opened a second time.
  SocialSystemMgr::Ins().SetPreOpenType(kInvitedPage);
  if (const auto friends = UIManager::GetWindow("SocialSystemWindow"); friends && friends->IsOpen())
    friends->OnRefresh();
  else
    UIManager::OpenWindow("SocialSystemWindow");
}

// The poster

void InviteNaiveBoyWindow::OnInit() {
  SCRIPTED(InviteNaiveBoyWindow, OnInit);
  UIWindow::OnInit();
}

void InviteNaiveBoyWindow::OnDestroy() {
  SCRIPTED(InviteNaiveBoyWindow, OnDestroy);
  UIWindow::OnDestroy();
}

void InviteNaiveBoyWindow::OnOpen(Args pars) {
  SCRIPTED(InviteNaiveBoyWindow, OnOpen, pars);
  UIWindow::OnOpen(pars);
}

void InviteNaiveBoyWindow::OnClose() {
  SCRIPTED(InviteNaiveBoyWindow, OnClose);
  UIWindow::OnClose();
}

void InviteNaiveBoyWindow::onCloseClick(Node* go) {
  SCRIPTED(InviteNaiveBoyWindow, onCloseClick, go);
  UIManager::CloseWindow(Name());
}

void InviteNaiveBoyWindow::setRandomBg() {
  SCRIPTED(InviteNaiveBoyWindow, setRandomBg);
  std::vector<std::string> pictures;
  // Only rows of the poster type are used; the two built-in names stand in when the table has
  // none.
  for (auto row : DataManager::Instance()._loadingBGDatas->GetUnits())
    if (row->type == kPosterPictures) pictures.push_back(row->icon);
  auto picture =
      pictures.empty() ? LoadRandomPicture({"loading_0.png", "loading_1.png"}) : LoadRandomPicture(pictures);
  // One more draw if the first picture failed to load. It picks from the whole list again, so it
  // can hit the same name, and with a single picture it must. The built-in pair gets no second
  // draw.
  if (!picture && !pictures.empty()) picture = LoadRandomPicture(pictures);
  _bg->SetTexture(picture);
}

void InviteNaiveBoyWindow::TakePhoto() {
  SCRIPTED(InviteNaiveBoyWindow, TakePhoto);
  // Reset before the routine starts, so each photo begins counting from zero.
  _cnt = 0;
  Game::Instance()->Run(work());
}

Routine InviteNaiveBoyWindow::work() {
  SCRIPTED_ROUTINE(InviteNaiveBoyWindow, work);
  // Resumes once the current frame has ended, and the C++ routine has no further step.
  co_await EndOfFrame();
}

void InviteNaiveBoyWindow::UpFinish(std::string url) { SCRIPTED(InviteNaiveBoyWindow, UpFinish, url); }
