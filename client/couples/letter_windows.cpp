/*
 * Runs the windows through which love letters are written, delivered, listed and answered. A
 * letter goes out through Send and a reply through Answer, both only while there is a connection.
 * ShowLetter must come before any reply, because it stores the `sender` that Answer and
 * OnInfoClick use. The window of a delivered letter closes once its reply is sent, whereas the
 * list waits for the server's answer and then drops the letter. LoversTreeMgr supplies the letters
 * and the texts of replies.
 */
#include "client/couples/letter_windows.hpp"

#include "client/core/helper.hpp"
#include "client/core/spans.hpp"
#include "client/core/texts.hpp"
#include "client/core/timer_manager.hpp"
#include "client/model/friends/social_system_mgr.hpp"
#include "client/model/player/role_data.hpp"
#include "client/model/session/asked_once.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/model/session/notice_msg_mgr.hpp"
#include "client/protocol/messages/couples.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/ui/widgets/buttons.hpp"
#include "client/ui/widgets/colored_texts.hpp"
#include "client/ui/widgets/timed_text.hpp"
#include "engine/widgets/widgets.hpp"

CLASS(ConfessReCheckWindow, UIWindow);
FIELDS(ConfessReCheckWindow, _usersn);
CLASS(ConfessOKJumpWindow, UIWindow);
CLASS(LetterWindow, UIWindow);
CLASS(RecvConfessionWindow, LetterWindow);
CLASS(MyRecvLoveLetter, LetterWindow);
CLASS(MyRecvLoveLetter::ElementLoveLetter, TableView::ElementBase);

using namespace Qm;

namespace {

constexpr int kFrom = 9096, kYearsAgo = 9097;
constexpr int kPlain = 0, kFine = 1;
constexpr float kNewsStays = 3;  // seconds

// Returns the age in its largest full unit, rounded up.
std::string Age(int seconds) {
  using namespace Spans;
  // A year is taken as 365 days. At 400 days one full year has passed, and the 1 added below makes
  // the text say 2; at 130 minutes, 2 full hours become 3.
  const auto [age, text] = CountInLargestUnit(seconds, {{365 * kDay, kYearsAgo},
                                                        {kDay, Texts::kDaysAgo},
                                                        {kHour, Texts::kHoursAgo},
                                                        {kMinute, Texts::kMinutesAgo}});
  return Format(Helper::GetLanguage(text), age + 1);
}

}  // namespace

void ConfessReCheckWindow::OnInit() {
  SCRIPTED(ConfessReCheckWindow, OnInit);
  UIWindow::OnInit();
  Listen<CS_PacketCoupleConfessionRes>([this](const Bytes& stream) {  // LoversTreeMgr shows the result
    const auto result = Message::Read<CS_PacketCoupleConfessionRes>(stream)->res;
    // This result is not treated as an answer to the player's own letter, so it leaves the window
    // open. Other results, failures included, close it, but only once a letter was sent from here.
    const bool isToHer = result == ret_error_code::ERROR_COUPLE_CONFESSION_NOTICE;
    if (!isToHer && isSent) onCloseClick();
  });
}

void ConfessReCheckWindow::OnOpen(Args pars) {
  SCRIPTED(ConfessReCheckWindow, OnOpen, pars);
  _usersn = pars.Get<int>(0);
  GetChildComponent<InputField>("Mask/Background/Board/Input")
      ->SetValue(LoversTreeMgr::Ins().letterContent());
  auto price = [this](const char* label, const char* key) {
    GetChildComponent<Label>(label)->SetText(std::to_string(Helper::GetGlobalConfig(key)));
  };
  price("Mask/Background/OKOne/LabelTip1", "EXPRESSING_COST");
  price("Mask/Background/OKTwo/LabelTip2", "SENIOR_EXPRESSING_COST");
  OnTap("Mask/Background/ButtonClose", {this, &ConfessReCheckWindow::onCloseClick});
  OnTap("Mask/Background/OKOne", {this, &ConfessReCheckWindow::onOKClick});
  OnTap("Mask/Background/OKTwo", {this, &ConfessReCheckWindow::onOK2Click});
}

// Both OK buttons end here and differ only in `type`. Without a connection nothing is sent, and
// the text stays in the field for another try.
void ConfessReCheckWindow::Send(int type) {
  auto& manager = LoversTreeMgr::Ins();
  if (!GameNetHandler::Instance().CheckIsConnect()) return;
  const std::string text =
      Helper::ValidateText(GetChildComponent<InputField>("Mask/Background/Board/Input")->Value(), false);
  // Once true, isSent stays true: a second tap that Ask turns down returns false, and plain
  // assignment would then make the window ignore the answer to the first. The lambda borrows
  // `text` and `type`, so it has to run before Send returns.
  isSent |= manager.letter.Ask([&] { manager.SendConfessionReq(_usersn, type, text); });
}

void ConfessReCheckWindow::onCloseClick() {
  SCRIPTED(ConfessReCheckWindow, onCloseClick);
  UIManager::CloseWindow(Name(), true);
}
void ConfessReCheckWindow::onOKClick() {
  SCRIPTED(ConfessReCheckWindow, onOKClick);
  Send(kPlain);
}
void ConfessReCheckWindow::onOK2Click() {
  SCRIPTED(ConfessReCheckWindow, onOK2Click);
  Send(kFine);
}

void ConfessOKJumpWindow::OnOpen(Args pars) {
  SCRIPTED(ConfessOKJumpWindow, OnOpen, pars);
  const auto label = GetChildComponent<Label>("Mask/LabelContent");
  // The news may come as finished text or as a MultiColorLabelTool that writes the label itself.
  // With no parameter the empty value matches neither, and the label keeps its text.
  const Value news = pars.size() ? pars[0] : Value();
  if (news.Is<std::string>())
    label->SetText(news.To<std::string>());
  else if (news.Is<MultiColorLabelTool*>())
    news.To<MultiColorLabelTool*>()->SetLabel(label, false);
  TimerManager::Instance().AddTimer(kNewsStays, {this, &ConfessOKJumpWindow::cbClose});
}

void ConfessOKJumpWindow::cbClose(Args pars) {
  SCRIPTED(ConfessOKJumpWindow, cbClose, pars);
  UIManager::CloseWindow(Name(), true);
}

// One letter

void LetterWindow::ShowLetter(const std::string& sheet, int usersn, const std::string& nick,
                              const std::string& text, int type) {
  // `sheet` is a path prefix ending in a slash, so the same code fills "Mask/" in one window and
  // "LoveLetterPreview/Mask/" in the other.
  sender = usersn;
  GetChildComponent<Label>(sheet + "LabelTitle")->SetText(nick);
  GetChildComponent<Label>(sheet + "LabelContent")->SetText(text);
  tex1 = GetChildComponent<Image>(sheet + "other/Tex1");
  tex2 = GetChildComponent<Image>(sheet + "other/Tex2");
  tex1->node->SetActive(type == kPlain);
  tex2->node->SetActive(type != kPlain);
  GetChildComponent<UIButton>(sheet + "ButtonInfo")
      ->SetLook(type == kPlain ? "pic_gaobai_tadeziliao_jingbi" : "pic_gaobai_tadeziliao_zuanshi");
  OnTap(sheet + "ButtonInfo", {this, &LetterWindow::OnInfoClick});
  OnTap(sheet + "ButtonRefuse", {this, &LetterWindow::OnRefuseClick});
  OnTap(sheet + "ButtonAgree", {this, &LetterWindow::OnAgreeClick});
}

void LetterWindow::Answer(bool accept) {
  if (!GameNetHandler::Instance().CheckIsConnect()) return;
  auto& couples = LoversTreeMgr::Ins();
  const bool isSent = AskedOnce::Ask<CS_PacketCoupleReplyReq>([&](auto& request) {
    request.sourcesn = sender;
    request.accept = accept;
    // A new couple needs a name, while a refusal carries a mail's title and content; the fields of
    // the other branch are left as they were.
    if (accept) {
      request.couplename = couples.GetRandCoupleName();
    } else {
      request.title = couples.refusedMailTitle();
      request.content = couples.refusedMailContent();
    }
  });
  // Runs when the request has gone out, not when it is answered. RecvConfessionWindow closes here;
  // MyRecvLoveLetter does not override OnAnswered and waits for onReplyRes.
  if (isSent) OnAnswered();
}

void LetterWindow::OnRefuseClick() {
  SCRIPTED(LetterWindow, OnRefuseClick);
  Answer(false);
}

void LetterWindow::OnAgreeClick() {
  SCRIPTED(LetterWindow, OnAgreeClick);
  Answer(true);
}

// Visiting the sender sends no reply, but it does mark the notice as answered before leaving.
void LetterWindow::OnInfoClick() {
  SCRIPTED(LetterWindow, OnInfoClick);
  NoticeMsgMgr::Ins().Answered(NoticeClassName::CS_PacketCoupleConfessionRes);
  UIManager::CloseWindow(Name(), true);
  SocialSystemMgr::Ins().GoLookPlayer(sender);
}

void RecvConfessionWindow::OnOpen(Args pars) {
  SCRIPTED(RecvConfessionWindow, OnOpen, pars);
  ShowLetter("Mask/", pars.Get<int>(0), pars.Get<std::string>(1), pars.Get<std::string>(2), pars.Get<int>(3));
  OnTap("Mask/ButtonClose", {this, &RecvConfessionWindow::OnCloseClick1});
}

// Serves the close button and, through OnAnswered, a reply just sent, so the notice is settled in
// both cases.
void RecvConfessionWindow::OnCloseClick1() {
  SCRIPTED(RecvConfessionWindow, OnCloseClick1);
  NoticeMsgMgr::Ins().Answered(NoticeClassName::CS_PacketCoupleConfessionRes);
  UIManager::CloseWindow(Name(), true);
}

void RecvConfessionWindow::onReplyRes(const Bytes& ms) {
  SCRIPTED(RecvConfessionWindow, onReplyRes, ms);
  constexpr int kTogether = 9099;
  auto answer = Message::Read<CS_PacketCoupleReplynRes>(ms);
  if (answer->res == ret_error_code::ERROR_COUPLE_CONFESSION_REPLY_NOTICE ||
      !Helper::CheckServerErrorCode(answer->res))
    return;
  OnCloseClick1();
  if (!answer->accept) return;
  TopUI::Instance().ShowTip(kTogether);
  LoversTreeMgr::Ins().OpenLoveTreeWithCoupleChange();
}

// The list of letters

void MyRecvLoveLetter::ElementLoveLetter::setObject(Node* o) {
  SCRIPTED(MyRecvLoveLetter::ElementLoveLetter, setObject, o);
  ElementBase::setObject(o);
  // Set once per node: the handler asks the row for its current letter at the moment of the click,
  // so reusing the row for another letter needs no new handler.
  Listener::Get(o)->SetClick([row = Ref(this)](Node*) { row->OnBgClick(); });
}

void MyRecvLoveLetter::ElementLoveLetter::update() {
  SCRIPTED(MyRecvLoveLetter::ElementLoveLetter, update);
  const auto letters = extParam.Get<LoversTreeMgr::Letters>(0, {});
  if (static_cast<std::size_t>(slot) >= letters.size()) return;
  _curConfessInfo = letters[static_cast<std::size_t>(slot)];
  const auto& letter = *_curConfessInfo;
  auto write = [&](const char* label, const std::string& text) {
    root->Need(label)->Need<Label>()->SetText(text);
  };
  RoleData::GetHeadIcon(letter.usersn, root->Need("TextureIcon")->Need<Image>(), letter.icon, letter.url,
                        letter.md5);
  write("LabelLevel", Format("Lv.{0}", letter.level));
  write("LabelTitle", Format(Helper::GetLanguage(kFrom), letter.nick));
  write("LabelContent", letter.content);
  // The callback keeps the letter itself rather than the row, so its age does not depend on what
  // the row shows later. `sec` is read after the update, not before.
  TimedText::Show(root->Need("LabelTime")->Need<Label>(), [known = _curConfessInfo] {
    LoversTreeMgr::Ins().coufessInfo();  // updates the letters' ages
    return Age(known->sec);
  });
}

void MyRecvLoveLetter::ElementLoveLetter::reset() {
  SCRIPTED(MyRecvLoveLetter::ElementLoveLetter, reset);
  root->Need("TextureIcon")->Need<Image>()->SetTexture(nullptr);
}

void MyRecvLoveLetter::ElementLoveLetter::OnBgClick() {
  SCRIPTED(MyRecvLoveLetter::ElementLoveLetter, OnBgClick);
  extParam.Get<Click>(1)(_curConfessInfo);
}

void MyRecvLoveLetter::OnInit() {
  SCRIPTED(MyRecvLoveLetter, OnInit);
  Listen<CS_PacketCoupleConfessListRes>({this, &MyRecvLoveLetter::OnConfessListRes});
  Listen<CS_PacketCoupleReplynRes>({this, &MyRecvLoveLetter::onReplyRes});
}

void MyRecvLoveLetter::OnOpen(Args pars) {
  SCRIPTED(MyRecvLoveLetter, OnOpen, pars);
  letters = LoversTreeMgr::Ins().coufessInfo();
  OnTap("Mask/ButtonClose", {this, &MyRecvLoveLetter::OnCloseClick});
  OnTap("LoveLetterPreview/Mask/ButtonClose", {this, &MyRecvLoveLetter::OnCloseClick1});
  OnTap("LoveLetterPreview/Mask/ButtonDel", {this, &MyRecvLoveLetter::OnDelClick});
  list = std::make_shared<TableView::TableScrollView<ElementLoveLetter>>(
      GetChild("Mask/Scroll View/Container/Element"));
  list->setProgressBar(GetChildComponent<ProgressBar>("Mask/Scroll Bar"));
  // A sender's number identifies a row, because slots shift when an answered letter is removed.
  list->KnowEntriesBy({this, [this](int slot) { return letters.at(slot)->usersn; }});
  // Shows the list side and fills it. It has to come after `list` is made, since Fill does nothing
  // without one.
  OnCloseClick1();
}

void MyRecvLoveLetter::OnClose() {
  SCRIPTED(MyRecvLoveLetter, OnClose);
  // From here on Fill returns early, so a late answer does not touch the rows of the closed
  // window.
  list = nullptr;
}

void MyRecvLoveLetter::Fill() {
  if (!list) return;
  list->Refill(static_cast<int>(letters.size()),
               {letters, ElementLoveLetter::Click(this, &MyRecvLoveLetter::OnConfessClick)});
  GetChild("Mask/Empty")->SetActive(letters.empty());
}

void MyRecvLoveLetter::OnConfessClick(std::shared_ptr<ConfessInfo> letter) {
  SCRIPTED(MyRecvLoveLetter, OnConfessClick, letter);
  GetChild("LoveLetterPreview")->SetActive(true);
  GetChild("Mask")->SetActive(false);
  ShowLetter("LoveLetterPreview/Mask/", letter->usersn, letter->nick, letter->content, letter->type);
}

void MyRecvLoveLetter::OnCloseClick1() {
  SCRIPTED(MyRecvLoveLetter, OnCloseClick1);
  GetChild("LoveLetterPreview")->SetActive(false);
  GetChild("Mask")->SetActive(true);
  // With no letter open, an answer to the one read before only refills the list.
  sender = 0;
  Fill();
}

void MyRecvLoveLetter::OnCloseClick() {
  SCRIPTED(MyRecvLoveLetter, OnCloseClick);
  UIManager::CloseWindow(Name(), true);
}

void MyRecvLoveLetter::SendConfessInfoReq() {
  SCRIPTED(MyRecvLoveLetter, SendConfessInfoReq);
  LoversTreeMgr::Ins().SendCoupleConfessListReq();
}

void MyRecvLoveLetter::OnDelClick() {
  SCRIPTED(MyRecvLoveLetter, OnDelClick);
  // Deleting a letter is refusing it: the reply goes to the sender, and the row stays until
  // onReplyRes.
  OnRefuseClick();
}

void MyRecvLoveLetter::OnConfessListRes(const Bytes& ms) {
  SCRIPTED(MyRecvLoveLetter, OnConfessListRes, ms);
  letters = LoversTreeMgr::Ins().coufessInfo();
  Fill();
}

// The answer may be to another letter than the one shown here.
void MyRecvLoveLetter::onReplyRes(const Bytes& ms) {
  SCRIPTED(MyRecvLoveLetter, onReplyRes, ms);
  auto answer = Message::Read<CS_PacketCoupleReplynRes>(ms);
  if (answer->res != ret_error_code{} || !IsOpen()) return;
  if (answer->accept) return OnCloseClick();
  // Removes the row from this window's own list. With the letter from 42 open, an answer for 7
  // drops that row and leaves the letter in view, while an answer for 42 returns to the list.
  std::erase_if(letters, [&](auto& letter) { return letter->usersn == answer->targetsn; });
  if (answer->targetsn == sender)
    OnCloseClick1();
  else
    Fill();
}
