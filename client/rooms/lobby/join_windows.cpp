/*
 * Turns a password, a room number or a chosen mode into a request, and closes each dialog at its
 * own moment. The password dialog sends its request and lets the reply listener registered in
 * OnInit close it on success. The number search dispatches a client message and leaves its window
 * as it is. The quick join keeps searching from a routine that runs on its label, using
 * mCurrentType, until its window is gone or mLeftTime runs out.
 */
#include "client/rooms/lobby/join_windows.hpp"

#include "client/core/helper.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"

CLASS(PasswordWindow, UIWindow);
FIELDS(PasswordWindow, _password, _roomno);
CLASS(SearchRoomWindow, UIWindow);
FIELDS(SearchRoomWindow, _roomNo);
CLASS(FastJoinWindow, UIWindow);
FIELDS(FastJoinWindow, mSelectRoot, mModlePfb, mWaiteRoot, mGrid, mToggleModles, mLabelLeftTime, popUpList,
       _spriteTeamMode, _teamMode, mCurrentType, mLeftTime, m_ModePics);

using Qm::UIManager;

constexpr int kTypeNumber = 294, kNoRoomWasFree = 376, kTypePassword = 1129;

void PasswordWindow::OnInit() {
  SCRIPTED(PasswordWindow, OnInit);
  Listen<Qm::CS_PacketRoomEnterRes>({this, &PasswordWindow::EnterRoomRes});
}

void PasswordWindow::OnOpen(Args pars) {
  SCRIPTED(PasswordWindow, OnOpen, pars);
  _roomno = pars.Get<int>(0);
  _password = GetChildComponent<InputField>("InputPassword");
  // Submitting the field takes the same path as the OK button, with the field's node passed in
  // place of a tapped one.
  _password->onSubmit.Set({this, [this] { OnClickOK(_password->node); }});
  OnTap("ButtonOK", {this, &PasswordWindow::OnClickOK});
  OnTap("ButtonCancel", {this, &PasswordWindow::OnClickCancel});
}

void PasswordWindow::OnClickOK(Node* go) {
  SCRIPTED(PasswordWindow, OnClickOK, go);
  if (_password->Value().empty())
    Box::Tell(kTypePassword);
  else
    GameNetHandler::EnterRoomReq(_roomno, _password->Value());
}

void PasswordWindow::EnterRoomRes(const Bytes& ms) {
  SCRIPTED(PasswordWindow, EnterRoomRes, ms);
  // The reply isn't compared with _roomno, so a successful entry to another room closes this
  // dialog too.
  if (Message::Read<Qm::CS_PacketRoomEnterRes>(ms)->res == Qm::ret_error_code::ERROR_NONE)
    UIManager::CloseWindow(Name());
}

void PasswordWindow::OnClickCancel(Node* go) {
  SCRIPTED(PasswordWindow, OnClickCancel, go);
  UIManager::CloseWindow(Name());
}

void SearchRoomWindow::OnOpen(Args pars) {
  SCRIPTED(SearchRoomWindow, OnOpen, pars);
  _roomNo = GetChildComponent<InputField>("RoomNumber");
  _roomNo->onSubmit.Set({this, [this] { OnClickOK(_roomNo->node); }});
  OnTap("Ensure", {this, &SearchRoomWindow::OnClickOK});
  OnTap("Cancel", {this, &SearchRoomWindow::OnClickCancel});
}

void SearchRoomWindow::OnClickOK(Node* go) {
  SCRIPTED(SearchRoomWindow, OnClickOK, go);
  if (_roomNo->Value().empty()) return TopUI::Instance().ShowTip(kTypeNumber);
  // Text that doesn't parse as an int dispatches nothing, and the window stays open.
  if (auto number = ToNumber<int>(_roomNo->Value()))
    ClientMsgDispatcher::Instance().Dispatch(MH_Room, MA_SearchRoom, {*number});
}

void SearchRoomWindow::OnClickCancel(Node* go) {
  SCRIPTED(SearchRoomWindow, OnClickCancel, go);
  UIManager::CloseWindow(Name());
}

void FastJoinWindow::OnOpen(Args pars) { SCRIPTED(FastJoinWindow, OnOpen, pars); }
void FastJoinWindow::SetModleToggle(Node* go, int index) {
  SCRIPTED(FastJoinWindow, SetModleToggle, go, index);
}
void FastJoinWindow::OnClickSelectOk(Node* go) { SCRIPTED(FastJoinWindow, OnClickSelectOk, go); }
void FastJoinWindow::OnSelectTeamMode() { SCRIPTED(FastJoinWindow, OnSelectTeamMode); }

void FastJoinWindow::OnSwitchModles() {
  SCRIPTED(FastJoinWindow, OnSwitchModles);
  constexpr int kModesInFamily = 100;
  // The toggle's index is the mode within its family, and the team mode gives the hundreds: toggle
  // 3 with _teamMode 2 yields 203. With no toggle on, mCurrentType keeps its earlier value.
  for (int i = 0; i < std::ssize(mToggleModles); ++i)
    if (mToggleModles[i]->Value()) mCurrentType = i + kModesInFamily * _teamMode;
}

void FastJoinWindow::StartCountDown() {
  SCRIPTED(FastJoinWindow, StartCountDown);
  // An earlier countdown must end first, or two routines would both lower mLeftTime and double the
  // searches.
  mLabelLeftTime->StopAllRoutines();
  mLabelLeftTime->Run(CountDown());
}

Routine FastJoinWindow::CountDown() {
  SCRIPTED_ROUTINE(FastJoinWindow, CountDown);
  const Ref<FastJoinWindow> self = this;  // entering a room closes the window
  auto searches = [&] {
    return self && std::ranges::count(UIManager::Instance().OpeningHoverWindow(), Name());
  };
  // Starting from 3, this shows 3, 2 and 1, and dispatches a search after each second. Starting
  // from 0, it goes straight to the tip.
  while (mLeftTime >= 1) {
    mLabelLeftTime->SetText(std::to_string(mLeftTime));
    co_await Seconds(1);
    // The player may have closed the window during the wait, so members are touched only after
    // this check.
    if (!searches()) co_return;
    --mLeftTime;
    ClientMsgDispatcher::Instance().Dispatch(MH_Room, MA_FastJoin, {mCurrentType});
    // The search just dispatched may itself have led to the window's closing.
    if (!searches()) co_return;
  }
  TopUI::Instance().ShowTip(kNoRoomWasFree);
  UIManager::CloseWindow(Name());
}

void FastJoinWindow::OnClickSelectCancel(Node* go) {
  SCRIPTED(FastJoinWindow, OnClickSelectCancel, go);
  UIManager::CloseWindow(Name());
}

void FastJoinWindow::OnClickWaiteCancel(Node* go) {
  SCRIPTED(FastJoinWindow, OnClickWaiteCancel, go);
  UIManager::CloseWindow(Name());
}
