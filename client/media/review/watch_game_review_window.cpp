/*
 * Joins two independent parts in one window: a board of flying comments and the room's chat list.
 * Server answers about comments, the player's own and those of others, go to the board and from
 * there to the running recording, while new chat lines are fetched by index and appended to the
 * list. Opening builds both parts anew; listeners are registered earlier, in OnInit, so several
 * handlers check that their part exists. The board also supplies the song time to the window in
 * which comments are written.
 */
#include "client/chat/boards/talk_window.hpp"
#include "client/chat/list/chat_item_managers.hpp"
#include "client/chat/list/chat_list_ui.hpp"
#include "client/media/review/watch_video_review_window.hpp"
#include "client/model/chat/chat_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/records/game_record_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/protocol/messages/media.hpp"
#include "client/ui/overlay/top_ui.hpp"

using namespace Qm;

constexpr int kWhisperWaits = 4316;

// Shown over live singing in a karaoke room: everyone's comments fly by and are added to the recording, and
// the room's chat continues.
class WatchGameReviewWindow : public TalkWindow {
 public:
  WatchGameReviewWindow() : TalkWindow("bg/bl/") {}
  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnClose() override;
  void commentBoardUpdate(Value time);
  void getGameTime(Args pars);
  void onreviewClick();
  void ontmButtonClick(bool on);
  void OnSendCommentRes(const Bytes& ms);

  void CopyData();
  int CalcCurChatMaxIdx();
  void OnNewChatReach() override;
  void setRedIcon() override;
  void onPaoPaoClick();
  void HornToggleChange();
  void onLeaveDalabaRes(const Bytes& ms);
  void setUIShow();  // implemented in Lua
  void onDaLaBaHengFuRes(const Bytes& ms);

  Ref<Button> _reviewButton, paopaobtn, sendmultiSendButton, sendmultiExpButton, sendmultiSoundButton,
      sendmultiTxtButton;
  Ref<Sprite> _reviewgray;
  Ref<Widget> _reviewboard, superhornroot;
  Ref<Node> _reviewprab, chat_s, chatborad, container, chatelement;
  Ref<Listener> sendmultiSoundRecord;
  Ref<ScrollView> scrollview;
  Ref<Toggle> horntoggle;
  // Null until the first opening, and replaced at each later one.
  Held<CommentBoard> _commentBoard;
  int _curpageno = 1;
  // The waiting time between own comments. It starts when the server accepts a comment, so a
  // rejected one costs nothing.
  Held<WatchVideoReviewWindow::skill> _reviewskill;
  Held<ChatInfo::ChatItemManagerHall> chatItemManager;
  Held<ChatInfo::ChatListUI> chatListUI;
  ChatMessages messages;  // the room's, the oldest first

 private:
  void ShowComments();
  void ShowChat();
  void ShowFlyingComment(const std::string& content, int usersn);
};

CLASS(WatchGameReviewWindow, TalkWindow);
FIELDS(WatchGameReviewWindow, _reviewButton, paopaobtn, sendmultiSendButton, sendmultiExpButton,
       sendmultiSoundButton, sendmultiTxtButton, _reviewgray, _reviewboard, superhornroot, _reviewprab,
       chat_s, chatborad, container, chatelement, sendmultiSoundRecord, scrollview, horntoggle, _commentBoard,
       _curpageno, _reviewskill, chatItemManager, chatListUI, messages);

void WatchGameReviewWindow::OnInit() {
  SCRIPTED(WatchGameReviewWindow, OnInit);
  Listen<CS_PacketEvaluateMediaRes>({this, &WatchGameReviewWindow::OnSendCommentRes});
  Listen(MH_PersonVideo, MA_GetInfo, {this, &WatchGameReviewWindow::getGameTime});
  TalkWindow::OnInit();
  BindInput();
}

// ShowComments and ShowChat find the widgets that the later steps use: setRedIcon needs the chat's
// button, the update needs the board, and the horn setting below needs its toggle.
void WatchGameReviewWindow::OnOpen(Args pars) {
  SCRIPTED(WatchGameReviewWindow, OnOpen, pars);
  TalkWindow::OnOpen(pars);
  ChatManager::Instance().SetCurrentChannel({ChatChannel::World, ChatChannel::Room});
  ShowComments();
  ShowChat();
  setRedIcon();
  AttachUpdate({this, &WatchGameReviewWindow::commentBoardUpdate});
  setUIShow();
  const auto& room = Room::CurrentRoom();
  // Only the first singer of the list counts. The room may be missing and the list empty, hence
  // the two checks before the access.
  const bool isSinger = room && !room->Singers.empty() && room->Singers[0] == RoleManager::Instance().UID();
  horntoggle->node->SetActive(GameRecordManager::Instance().IsReplay() || isSinger);
}

void WatchGameReviewWindow::OnClose() {
  SCRIPTED(WatchGameReviewWindow, OnClose);
  // Comes before the base class closes the window, while the button is still part of an open one.
  ReleaseVoiceButton();
  TalkWindow::OnClose();
}

// Comments

void WatchGameReviewWindow::ShowComments() {
  _reviewButton = GetChildComponent<Button>("bg/tl/ButtonReview");
  _reviewButton->SetClick({this, &WatchGameReviewWindow::onreviewClick});
  _reviewgray = GetChildComponent<Sprite>("bg/tl/ButtonReview/gray");
  _reviewboard = GetChildComponent<Widget>("bg/reviewboard");
  _reviewboard->AnchorNow();  // the board's size sets the lanes
  _reviewprab = GetChild("bg/reviewboard/Labelprab");
  // Serves as a template and stays hidden; the board's cells activate their own copies.
  _reviewprab->SetActive(false);
  // The song time starts at 0 here, so comments are timed from the opening of this window.
  _commentBoard = std::make_shared<CommentBoard>(_reviewboard.get(), _reviewprab.get());
  _curpageno = 1;
  _reviewskill = std::make_shared<WatchVideoReviewWindow::skill>(this, _reviewgray.get());
  _reviewskill->cd = WatchVideoReviewWindow::skill::kOfComments;
}

void WatchGameReviewWindow::commentBoardUpdate(Value time) {
  SCRIPTED(WatchGameReviewWindow, commentBoardUpdate, time);
  if (_commentBoard) _commentBoard->update(time.To<float>());
}

// Answers the question that the input window asks while sending. The time is written into the
// vector inside `pars`, so nothing is returned.
void WatchGameReviewWindow::getGameTime(Args pars) {
  SCRIPTED(WatchGameReviewWindow, getGameTime, pars);
  if (_commentBoard) _commentBoard->ReportSongTime(pars);
}

void WatchGameReviewWindow::onreviewClick() {
  SCRIPTED(WatchGameReviewWindow, onreviewClick);
  // False asks for no suggested text. No callback is passed, because the result arrives through
  // OnSendCommentRes.
  if (_reviewskill->IsCool()) UIManager::OpenWindow("InputVideoReviewWindow", {false});
}

// Changes the transparency alone. The board keeps running while hidden, so comments still fly, are
// still recorded, and reappear in mid-flight when it is switched on.
void WatchGameReviewWindow::ontmButtonClick(bool on) {
  SCRIPTED(WatchGameReviewWindow, ontmButtonClick, on);
  _reviewboard->SetAlpha(on ? 1 : 0);
}

// Handles two cases with one message: the notice code carries another person's comment, and no
// error confirms the player's own. An own comment therefore appears once the server has accepted
// it, not when it is sent. Other codes go to the error check and show no comment.
void WatchGameReviewWindow::OnSendCommentRes(const Bytes& ms) {
  SCRIPTED(WatchGameReviewWindow, OnSendCommentRes, ms);
  auto answer = Message::Read<CS_PacketEvaluateMediaRes>(ms);
  const bool isOthers = answer->res == ret_error_code::ERROR_EVALUATE_MEDIA_NOTICE;
  if (!isOthers && answer->res != ret_error_code::ERROR_NONE)
    return void(Helper::CheckServerErrorCode(answer->res));
  // Evaluations of other types arrive here as well, but have no text to fly.
  if (!_commentBoard || answer->type != EVALUATE_TYPE::EVALUATE_COMMENT) return;
  // The board just distinguishes 0 from other numbers, so 1 stands for anyone else and isn't a
  // real player id.
  ShowFlyingComment(answer->content, isOthers ? 1 : 0);
  if (!isOthers) _reviewskill->use();
}

void WatchGameReviewWindow::ShowFlyingComment(const std::string& content, int usersn) {
  // The recorder gets the very object that the board shows, so both use the same song time.
  auto comment = _commentBoard->ShowComment(content, usersn);
  // Without a recorder the comment still flies, but is missing from any replay.
  if (const auto& recorder = GameRecordManager::Instance().CurRecorder())
    recorder->AddMediaComment(comment);
  else
    LogError("WatchGameReviewWindow: no recording keeps the comment");
}

// The room's chat

void WatchGameReviewWindow::ShowChat() {
  constexpr int kLinesBack = 50;
  chat_s = &Child("Chat_S");
  chatborad = &Child("Chat_S/ChatBorad");
  scrollview = Child("Chat_S/ChatBorad/Scroll View").Get<ScrollView>();
  container = &Child("Chat_S/ChatBorad/Scroll View/Container");
  chatelement = &Child(kLine);
  // The line is a template for the item manager below and must not show up as a message itself.
  chatelement->SetActive(false);
  paopaobtn = Child("Chat_S/paopao").Get<Button>();
  superhornroot = Child("superhorn").Get<Widget>();
  horntoggle = Child("ToggleHorn").Get<Toggle>();
  horntoggle->SetChange({this, &WatchGameReviewWindow::HornToggleChange});
  sendmultiSendButton = Child("Chat_Input/txt/ButtonSend").Get<Button>();
  sendmultiExpButton = Child("Chat_Input/txt/ButtonExpression").Get<Button>();
  sendmultiSoundButton = Child("Chat_Input/txt/ButtonSound").Get<Button>();
  sendmultiTxtButton = Child("Chat_Input/sound/Buttontxt").Get<Button>();
  sendmultiSoundRecord = Child("Chat_Input/sound/SpriteTalk").Get<Listener>();
  OnTap("Chat_S/ChatBorad/Scroll View/Container/Drag", {this, &WatchGameReviewWindow::onBgClick});
  OnTap("Chat_S/paopao", {this, &WatchGameReviewWindow::onPaoPaoClick});

  // The manager gets its templates before the list is built on it, and the list is initialized
  // before it receives messages.
  chatItemManager = std::make_shared<ChatInfo::ChatItemManagerHall>();
  chatItemManager->SetTemplet(chatelement.get(), &Child(kSystemLine));
  chatListUI = std::make_shared<ChatInfo::ChatListUI>(chatItemManager, this);
  chatListUI->Init(chatborad.get());
  // Fills `messages` first, as the next line hands them to the list.
  CopyData();
  chatListUI->SwitchChatChannel(messages);
  chatListUI->SetShowNumLimit(kLinesBack);
}

// Starting at index 0 fetches the room's messages from the beginning and replaces the earlier
// copy, so reopening doesn't double them.
void WatchGameReviewWindow::CopyData() {
  SCRIPTED(WatchGameReviewWindow, CopyData);
  messages = ChatManager::Instance().GetAllChatMessageList(0, 0, {ChatChannel::Room});
}

// The last message has the highest index, as the list runs from old to new. An empty list gives 0,
// which makes the next fetch start from the beginning.
int WatchGameReviewWindow::CalcCurChatMaxIdx() {
  SCRIPTED(WatchGameReviewWindow, CalcCurChatMaxIdx);
  return messages.empty() ? 0 : messages.back()->idx;
}

// Asks for what follows the last known index. With 41 as the last one, lines from 42 on are
// expected; they are appended without a check for duplicates.
void WatchGameReviewWindow::OnNewChatReach() {
  SCRIPTED(WatchGameReviewWindow, OnNewChatReach);
  if (!chatListUI) return;
  auto lines = ChatManager::Instance().GetAllChatMessageList(CalcCurChatMaxIdx(), 0, {ChatChannel::Room});
  if (lines.empty()) return;
  // Has to copy the lines before they are moved into the list UI below.
  messages.insert(messages.end(), lines.begin(), lines.end());
  chatListUI->AddChatItem(std::move(lines));
}

void WatchGameReviewWindow::setRedIcon() {
  SCRIPTED(WatchGameReviewWindow, setRedIcon);
  // The button is unset until ShowChat has run. It is visible only while private messages are
  // unread.
  if (paopaobtn) paopaobtn->node->SetActive(ChatManager::Instance().IsChatUnRead(ChatChannel::Private, 0));
}

void WatchGameReviewWindow::onPaoPaoClick() {
  SCRIPTED(WatchGameReviewWindow, onPaoPaoClick);
  // Private chat doesn't open over the song; the tap just shows a tip.
  TopUI::Instance().ShowTip(kWhisperWaits);
}

// The area of the big horns is tappable, but invisible.
void WatchGameReviewWindow::HornToggleChange() {
  SCRIPTED(WatchGameReviewWindow, HornToggleChange);
  superhornroot->node->SetActive(!horntoggle->Value());
  // Needed only while the area is active: with the toggle on, the node is inactive and not drawn
  // anyway.
  if (!horntoggle->Value()) superhornroot->SetAlpha(0);
}

void WatchGameReviewWindow::onLeaveDalabaRes(const Bytes& ms) {
  SCRIPTED(WatchGameReviewWindow, onLeaveDalabaRes, ms);
  // Fetches the new lines first, so that scrolling to the bottom reaches them. The answer's
  // content isn't read here.
  OnNewChatReach();
  chatListUI->ScrollViewgoBottom();
}

void WatchGameReviewWindow::setUIShow() { SCRIPTED(WatchGameReviewWindow, setUIShow); }

void WatchGameReviewWindow::onDaLaBaHengFuRes(const Bytes& ms) {
  SCRIPTED(WatchGameReviewWindow, onDaLaBaHengFuRes, ms);
}
