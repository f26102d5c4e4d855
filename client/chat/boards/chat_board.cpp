/*
 * Shows recent lines of several channels and moves its widgets when the layout changes. A derived
 * class sets channels before OnOpen, which builds the list from the last lines; OnNewChatReach
 * then adds what came later and refreshes the empty hint and the unread marks. Slide records where
 * each widget starts, and dlgAnim moves them on each update until the time is up. The isanim flag
 * is set for that whole time, so that derived classes can refuse another change.
 */
#include "client/chat/boards/chat_board.hpp"

#include "client/model/chat/chat_manager.hpp"
#include "client/ui/ui_manager.hpp"

CLASS(ChatBoard, TalkWindow);
FIELDS(ChatBoard, chatListUI, chat_s, chatborad, chatelement, upButton, downButton, enlargeButton, paopaobtn,
       newMsgRedSprite, isanim, _movespeed);

using namespace Qm;

void ChatBoard::OnInit() {
  SCRIPTED(ChatBoard, OnInit);
  ChatManager::Instance().CheckChatLogMaxSize();
  TalkWindow::OnInit();
  Listen(MH_Chat, MA_SetName, [this](Args player) { ShowNewName(player.Get<int>(0)); });
  OnTap("Enlarge", {this, &ChatBoard::OnEnlargeClick});
  OnTap("Chat_S/paopao/paopao", {this, &ChatBoard::onBg1Click});
  chat_s = &Child("Chat_S");
  chatborad = &Child("Chat_S/ChatBorad");
  chatelement = &Child(kLine);
  enlargeButton = Child("Enlarge").Get<Button>();
  paopaobtn = Child("Chat_S/paopao/paopao").Get<Button>();
  newMsgRedSprite = Child("Enlarge/Sprite").Get<Sprite>();
  upButton = &Child("Chat_S/ButtonUp");
  downButton = &Child("Chat_S/ButtonDown");
}

void ChatBoard::OnOpen(Args pars) {
  SCRIPTED(ChatBoard, OnOpen, pars);
  TalkWindow::OnOpen(pars);
  constexpr int kLinesBack = 50;
  auto& chat = ChatManager::Instance();
  // These are the channels that count as being read while the board is open; OnClose clears them
  // again.
  chat.SetCurrentChannel({ChatChannel::World, ChatChannel::Area, ChatChannel::Guild, ChatChannel::Room,
                          ChatChannel::Private, ChatChannel::Channel});
  auto items = std::make_shared<ChatInfo::ChatItemManagerHall>();
  items->SetTemplet(chatelement.get(), &Child(kSystemLine));
  chatListUI = MakeList("Chat_S/ChatBorad", items);
  auto lines = chat.GetAllChatMessageList(0, 0, channels);
  // Keeps the newest 50 lines: of 120 the first 70 are erased, and of 30 none, since the minimum
  // keeps the start from going before the beginning.
  lines.erase(lines.begin(), lines.end() - std::min<std::ptrdiff_t>(kLinesBack, std::ssize(lines)));
  chatListUI->SwitchChatChannel(std::move(lines));
  chatListUI->SetShowNumLimit(kLinesBack);
  ShowResizeButton(true);
  // Called even though the list was just filled, because it also sets the hint and the unread
  // marks.
  OnNewChatReach();
}

std::shared_ptr<ChatInfo::ChatListUI> ChatBoard::MakeList(
    const std::string& board, std::shared_ptr<ChatInfo::ChatItemManagerBase> items) {
  auto list = std::make_shared<ChatInfo::ChatListUI>(std::move(items), this);
  list->Init(&Child(board));
  OnTap(board + "/Scroll View/Container/Drag", {this, &ChatBoard::onBgClick});
  return list;
}

void ChatBoard::OnClose() {
  SCRIPTED(ChatBoard, OnClose);
  TalkWindow::OnClose();
  ChatManager::Instance().SetCurrentChannel({});
}

void ChatBoard::OnDestroy() {
  SCRIPTED(ChatBoard, OnDestroy);
  ChatManager::Instance().SaveLog();
  UIWindow::OnDestroy();
}

void ChatBoard::OnNewChatReach() {
  SCRIPTED(ChatBoard, OnNewChatReach);
  // A message can arrive before the first OnOpen has made the list; OnOpen then loads it with the
  // rest.
  if (!chatListUI) return;
  // Starts from the newest line shown, where OnOpen starts from 0, so lines already in the list
  // are not added again.
  auto lines = ChatManager::Instance().GetAllChatMessageList(CalcCurChatMaxIdx(), 0, channels);
  if (!lines.empty()) chatListUI->AddChatItem(std::move(lines));
  chatborad->Need("Hint")->SetActive(chatListUI->chatItemList.empty());
  setRedIcon();
}

void ChatBoard::ShowNewName(int player) {
  if (chatListUI) chatListUI->ShowNewName(player);
}

// Needs the list to exist, so callers test chatListUI first.
int ChatBoard::CalcCurChatMaxIdx() {
  SCRIPTED(ChatBoard, CalcCurChatMaxIdx);
  return chatListUI->NewestIdx();
}

void ChatBoard::setRedIcon() {
  SCRIPTED(ChatBoard, setRedIcon);
  // Only private messages count here; the mark on the enlarge button and the bubble button appear
  // and vanish together.
  const bool waits = ChatManager::Instance().IsChatUnRead(ChatChannel::Private, 0);
  newMsgRedSprite->node->SetActive(waits);
  paopaobtn->node->SetActive(waits);
}

void ChatBoard::OnEnlargeClick() {
  SCRIPTED(ChatBoard, OnEnlargeClick);
  UIManager::OpenWindow("ChatWindow");
}

// Slides

void ChatBoard::ShowResizeButton(bool up) {
  upButton->SetActive(up);
  downButton->SetActive(!up);
}

// Takes the widgets' present places as the start. A call during a slide would therefore start from
// a half-moved layout, so callers should test isanim first.
void ChatBoard::Slide(const std::vector<Move>& moves, float seconds, MethodCallback1 then) {
  legs.clear();
  for (auto& move : moves) {
    auto* widget = Child(move.path).Need<Widget>();
    legs.push_back({widget, widget->node->LocalPosition().y, widget->LocalSize().y, move.up, move.higher});
  }
  isanim = true;
  _timedelay = 0;
  _animtime = seconds;
  afterSlide = std::move(then);
  AttachUpdate({this, &ChatBoard::dlgAnim});
  // Without a duration the move finishes inside this call, and isanim is false again on return.
  if (seconds <= 0) dlgAnim(0.0f);
}

void ChatBoard::dlgAnim(Value time) {
  SCRIPTED(ChatBoard, dlgAnim, time);
  _timedelay += time.To<float>();
  // Progress runs from 0 to 1, and a long frame cannot overshoot. A zero duration counts as done,
  // which also avoids dividing by zero.
  const float done = _animtime > 0 ? Clamp01(_timedelay / _animtime) : 1;
  for (auto& [widget, y, height, up, higher] : legs) {
    // Computed from the recorded start, not the last frame, so rounding does not add up. Halfway
    // through a move of 135, a widget from y 20 is at 87.5; a height of 200 growing by 135 is cut
    // from 267.5 to 267.
    widget->node->SetLocalPosition({widget->node->LocalPosition().x, y + up * done, 0});
    widget->SetHeight(static_cast<int>(height + higher * done));
  }
  if (done < 1) return;
  isanim = false;
  DettachUpdate({this, &ChatBoard::dlgAnim});
  // Comes last, with afterSlide already emptied, so the callback may start another slide: clearing
  // the state afterwards would cancel it.
  std::exchange(afterSlide, nullptr)();
}
