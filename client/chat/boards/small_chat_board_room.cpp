/*
 * Runs the chat board of a room with two lists: the base board's list above, and a lower one for
 * what is said nearby. OnInit measures the upper list, and OnOpen builds the lower one before it
 * changes the layout, because MoveTo resizes both. The up and down buttons and the compact start
 * in a room end in MoveTo, which works out how far each part travels from the current layout to
 * the next. New messages go to the base first, then to the lower list.
 */
#include "client/chat/boards/small_chat_board_room.hpp"

#include "client/chat/list/chat_items.hpp"
#include "client/model/chat/chat_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/ui/overlay/top_ui.hpp"

CLASS(SmallChatBoardRoom, ChatBoard);
FIELDS(SmallChatBoardRoom, chatListUIRoom, chat_r, _chatuitype, moveupheight1, moveupheight2);

namespace {

constexpr int kOpensAfterTheSong = 9169;
constexpr float kLeastHeight = 2;  // minimum widget height
constexpr float kMiniDrop = 24;    // how far the buttons move down when the upper list is hidden

// Returns messages to everyone nearby, for the lower list.
ChatMessages NearbyMessages(int after) {
  return ChatManager::Instance().GetAllChatMessageList(after, 0, {ChatChannel::Room, ChatChannel::Area});
}

}  // namespace

void SmallChatBoardRoom::OnInit() {
  SCRIPTED(SmallChatBoardRoom, OnInit);
  // Room and Area are left out because the lower list shows them; a line would otherwise appear
  // twice.
  channels = {ChatChannel::Channel, ChatChannel::Private, ChatChannel::Guild, ChatChannel::Sys,
              ChatChannel::Other};
  ChatBoard::OnInit();
  BindInput();
  Listen(MH_KSong, MA_Start, {this, &SmallChatBoardRoom::onKSongStart});
  OnTap("Chat_S/ButtonUp/btn", {this, &SmallChatBoardRoom::OnUpClick});
  OnTap("Chat_S/ButtonDown/btn", {this, &SmallChatBoardRoom::OnDownClick});
  chat_r = &Child("Chat_R");
  // A list 100 high gives 98 here, so kLeastHeight remains when it is hidden.
  upperHeight = Child("Chat_S/ChatBorad").Need<Widget>()->LocalSize().y - kLeastHeight;
}

void SmallChatBoardRoom::OnOpen(Args pars) {
  SCRIPTED(SmallChatBoardRoom, OnOpen, pars);
  ChatBoard::OnOpen(pars);
  auto items = std::make_shared<ChatInfo::ChatItemManagerRoom>();
  items->SetTemplet(&Child(kLine), &Child(kLine), &Child(kSystemLine));
  chatListUIRoom = MakeList("Chat_R/ChatBorad", items);
  chatListUIRoom->SwitchChatChannel(NearbyMessages(0));
  // Must come last: MoveTo resizes chatListUIRoom, which has only just been made.
  HandleWithKTV();
}

void SmallChatBoardRoom::onEmptyClick() {
  SCRIPTED(SmallChatBoardRoom, onEmptyClick);
  ChatBoard::onBgClick();
}
void SmallChatBoardRoom::onEmpty1Click() {
  SCRIPTED(SmallChatBoardRoom, onEmpty1Click);
  ChatBoard::onBg1Click();
}

void SmallChatBoardRoom::OnClose() {
  SCRIPTED(SmallChatBoardRoom, OnClose);
  ReleaseVoiceButton();
  ChatBoard::OnClose();
}

void SmallChatBoardRoom::OnNewChatReach() {
  SCRIPTED(SmallChatBoardRoom, OnNewChatReach);
  ChatBoard::OnNewChatReach();
  // Messages can arrive before OnOpen has made the list, and OnNewChatReach2 uses it unchecked.
  if (chatListUIRoom) OnNewChatReach2();
}

void SmallChatBoardRoom::OnNewChatReach2() {
  SCRIPTED(SmallChatBoardRoom, OnNewChatReach2);
  auto lines = NearbyMessages(CalcCurChatMaxIdx2());
  if (!lines.empty()) chatListUIRoom->AddChatItem(std::move(lines));
}

void SmallChatBoardRoom::ShowNewName(int player) {
  ChatBoard::ShowNewName(player);
  if (chatListUIRoom) chatListUIRoom->ShowNewName(player);
}

int SmallChatBoardRoom::CalcCurChatMaxIdx2() {
  SCRIPTED(SmallChatBoardRoom, CalcCurChatMaxIdx2);
  return chatListUIRoom->NewestIdx();
}

void SmallChatBoardRoom::OnEnlargeClick() {
  SCRIPTED(SmallChatBoardRoom, OnEnlargeClick);
  if (ChatInfo::IsSongRunning()) return TopUI::Instance().ShowTip(kOpensAfterTheSong);
  ChatBoard::OnEnlargeClick();
}

void SmallChatBoardRoom::onKSongStart(Args pars) { SCRIPTED(SmallChatBoardRoom, onKSongStart, pars); }

// Layouts

void SmallChatBoardRoom::OnUpClick() {
  SCRIPTED(SmallChatBoardRoom, OnUpClick);
  beginMoveUp(true);
}

void SmallChatBoardRoom::OnDownClick() {
  SCRIPTED(SmallChatBoardRoom, OnDownClick);
  beginMoveDown(true);
}

void SmallChatBoardRoom::beginMoveUp(bool recalcanimtime) {
  SCRIPTED(SmallChatBoardRoom, beginMoveUp, recalcanimtime);
  MoveTo(kExpanded, !recalcanimtime);
}

void SmallChatBoardRoom::beginMoveDown(bool recalcanimtime) {
  SCRIPTED(SmallChatBoardRoom, beginMoveDown, recalcanimtime);
  MoveTo(Room::CurrentRoom() ? kMini : kNormal, !recalcanimtime);
}

void SmallChatBoardRoom::HandleWithKTV() {
  SCRIPTED(SmallChatBoardRoom, HandleWithKTV);
  if (Room::CurrentRoom()) ToMiniType({});
}

void SmallChatBoardRoom::ToMiniType(Value unused) {
  SCRIPTED(SmallChatBoardRoom, ToMiniType, unused);
  // Returns before the detach, so an attached update tries again after the slide.
  if (isanim) return;
  MoveTo(kMini, true);
  DettachUpdate({this, &SmallChatBoardRoom::ToMiniType});
}

void SmallChatBoardRoom::MoveTo(Layout layout, bool atOnce) {
  if (isanim || layout == _chatuitype) return;
  // Heights are relative to kNormal, which counts as 0 for both lists; the difference of two
  // layouts is the distance to move.
  auto upperOf = [&](int of) {
    return of == kMini ? -upperHeight : of == kExpanded ? static_cast<float>(moveupheight1) : 0;
  };
  auto lowerOf = [&](int of) { return of == kExpanded ? static_cast<float>(moveupheight2) : 0; };
  const float upper = upperOf(layout) - upperOf(_chatuitype), lower = lowerOf(layout) - lowerOf(_chatuitype);
  // With an upperHeight of 100, going from kExpanded to kMini gives upper = -100 - 32 = -132 and
  // lower = -107. The buttons drop 24 more, to -156, and the way back adds the same 24 again.
  const float buttons = upper + kMiniDrop * static_cast<float>((_chatuitype == kMini) - (layout == kMini));
  const float seconds = atOnce ? 0 : std::abs(upper + lower) / _movespeed;
  // Set only after the differences are taken, as they need the old layout, but before the slide,
  // whose last step reads the new one.
  _chatuitype = layout;
  ShowResizeButton(layout != kExpanded);
  // The upper list has to be visible while it slides, even towards kMini; the callback hides it at
  // the end.
  ShowUpperList(true);
  chatListUI->SetViewSize(upper, Pivot::Bottom, seconds);
  chatListUIRoom->SetViewSize(lower, Pivot::Bottom, seconds);
  Slide({{"Chat_R/Sprite", 0, lower},
         {"Chat_S", lower},
         {"Chat_S/Sprite", 0, upper},
         {"Chat_S/ButtonUp", buttons},
         {"Chat_S/ButtonDown", buttons},
         {"Chat_S/paopao", buttons},
         {"Enlarge", buttons + lower}},
        seconds, {this, [this] { ShowUpperList(_chatuitype != kMini); }});
}

void SmallChatBoardRoom::ShowUpperList(bool shown) {
  Child("Chat_S/Sprite").SetActive(shown);
  chatborad->SetActive(shown);
}
