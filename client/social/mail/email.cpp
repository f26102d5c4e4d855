/*
 * Lists the letters of one mailbox tab and opens a letter when its row is tapped. Letters live in
 * EmailManager: the window requests them, has the answer parsed into the manager, and builds rows
 * from it. Each row's node is named after its letter's id, which is how a tap finds the letter
 * again. A refill destroys the rows and builds new ones, so the scroll position is saved before
 * and restored after. isKnown holds back filling until the first answer since opening.
 */
#include "client/social/mail/email.hpp"

#include "client/core/path_manager.hpp"
#include "client/core/prefab_manager.hpp"
#include "client/core/spans.hpp"
#include "client/ui/ask_while_open.hpp"
#include "client/ui/overlay/red_dot_manager.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/widgets/timed_text.hpp"

using namespace Qm;
using enum NOTE_TYPE;

CLASS(Email, UIWindow);
FIELDS(Email, tabIdx, m_InBoxGoList, curTabGo);

namespace {

constexpr int kNoLetters = 2063, kDaysLeft = 9056, kDaysAgo = 9057, kHoursAgo = 9058, kMinutesAgo = 9059;
constexpr int kReadLettersStay = 3 * Spans::kDay;
constexpr const char* kView = "Container/Mask/EmailAera/Box/Player/DragablePanel";
constexpr const char* kGrid = "Container/Mask/EmailAera/Box/Player/DragablePanel/Grid";
constexpr const char* kNoMail = "Container/Mask/EmailAera/LabNoEmail";

// For example, tab 2 with "/redDot" gives "Container/Mask/EmailAera/Box/Title/Toggle2/redDot";
// without a child it is the path of the tab itself.
std::string TabPath(int tab, const char* child = "") {
  return Format("Container/Mask/EmailAera/Box/Title/Toggle{0}{1}", tab, child);
}

Node* AddRow(const char* name, Node* grid) {
  return PrefabManager::Load(PathManager::Instance().GetUIPrefabPath(name), grid);
}

// A name that is not a number gives 0, as for a row that DistoryCloneGo has cleared.
int IdOf(const Node* row) { return ToNumber<int>(row->name).value_or(0); }

// A snapshot for comparing the list before and after an answer. It differs when a letter is added,
// removed, moved or newly read; changes to other fields of a letter go unnoticed.
std::vector<std::pair<int, bool>> Letters(const EmailManager& mail) {
  std::vector<std::pair<int, bool>> letters;
  for (auto& note : mail.PacketNoteList()) letters.emplace_back(note->id, note->readflag);
  return letters;
}

// Letters that come from a player show that player's face and level, and the others show a fixed
// icon. For a normal letter the icon depends on whether pid lists attachments. Types not named
// here leave the row's head as the prefab has it.
void ShowSender(Node* head, const PacketNoteInfoLite& note) {
  auto show = [&](const char* frame, const char* icon, bool isPlayer) {
    head->Need<Sprite>()->SetSprite(frame);
    head->Need("SprHead")->Need<Sprite>()->SetSprite(icon);
    head->Need("player")->SetActive(isPlayer);
  };
  switch (note.type) {
    case NOTE_TYPE_TAKE:
    case NOTE_TYPE_TAKEBACK:
    case NOTE_TYPE_SEND:
    case NOTE_TYPE_WISHSEND:
    case NOTE_TYPE_TAKE_REFUSE:
    case NOTE_TYPE_COUPLE_BREAK: {
      show("pic_bg_touxiangbg", "", true);
      auto* face = head->Need("player/textureIcon")->Need<Image>();
      RoleData::GetHeadIcon(note.sendersn, face, note.sendericon, note.senderurl, note.senderurlmd5);
      face->node->SetLocalScale({0.6f, 0.6f, 1});
      return head->Need("player/LabLv")->Need<Label>()->SetText(Format("Lv.{0}", note.senderlevel));
    }
    case NOTE_TYPE_GUILD:
    case NOTE_TYPE_COUPLE_REFUSE:
      return show("pic_item_bg", "mail_xitong", false);
    case NOTE_TYPE_NORMAL:
      return show("pic_item_bg", note.pid.empty() ? "mail_xitong" : "mail_fujian", false);
    default:
      return;
  }
}

}  // namespace

void Email::OnInit() {
  SCRIPTED(Email, OnInit);
  Listen<CS_PacketNoteListRes>({this, &Email::onEmailListRes});
  Listen<CS_PacketRedPointRes>([this](const Bytes& stream) {
    const auto news = Message::Read<CS_PacketRedPointRes>(stream);
    // A closed window needs no request, as its next opening makes one.
    if (news->point == REDPOINT::REDPOINT_NOTE && news->bNew && IsOpen())
      EmailManager::Ins().RequestEmailList();
  });
}

// The window is reused: each opening requests the letters anew.
void Email::OnOpen(Args pars) {
  SCRIPTED(Email, OnOpen, pars);
  opensNewLetters = !pars.size();
  tabIdx = pars.Get(0, kSystemTab);
  // Keeps FillEmailList from building rows out of letters left from before, until the new answer
  // is in.
  isKnown = false;
  InitUI();
  AskWhileOpen::EachDay(Root, [] { EmailManager::Ins().RequestEmailList(); });
  TopUI::Instance().HideAll();
  TopUI::Instance().Show({TopName::Riches, TopName::Tip});
  // OnClose sends the opposite message; the two must stay paired, or the camera stays hidden.
  ClientMsgDispatcher::Instance().Dispatch(MH_MainCamera, MA_Hide, {true});
}

void Email::OnClose() {
  SCRIPTED(Email, OnClose);
  DistoryCloneGo();
  ClientMsgDispatcher::Instance().Dispatch(MH_MainCamera, MA_Hide, {false});
}

void Email::InitUI() {
  SCRIPTED(Email, InitUI);
  GetChild(kNoMail)->SetActive(false);
  OnTap("Container/TopLeft/btnClose", {this, &Email::OnClickCloseEmail});
  // The handlers' names are swapped, but Lua uses them.
  OnTap(TabPath(kSystemTab), {this, &Email::OnShowPlayerEmail});
  OnTap(TabPath(kPlayerTab), {this, &Email::OnShowSysEmail});
  for (int tab : {kSystemTab, kPlayerTab})
    for (auto* dot : {"/redDot", "/select/redDot"}) GetChild(TabPath(tab, dot))->SetActive(false);
  SelectTab(tabIdx);
}

void Email::SelectTab(int tab) {
  // A saved position belongs to the list of the tab being left.
  readingPlace.reset();
  tabIdx = tab;
  curTabGo = GetChild(TabPath(tab));
  for (int each : {kSystemTab, kPlayerTab}) {
    GetChild(TabPath(each, "/select"))->SetActive(each == tab);
    GetChild(TabPath(each, "/normal"))->SetActive(each != tab);
  }
}

void Email::OnShowPlayerEmail(Node* go) {
  SCRIPTED(Email, OnShowPlayerEmail, go);
  // Once the player has picked a tab, a late answer must not move them to another.
  opensNewLetters = false;
  SelectTab(kSystemTab);
  FillEmailList(tabIdx);
}

void Email::OnShowSysEmail(Node* go) {
  SCRIPTED(Email, OnShowSysEmail, go);
  opensNewLetters = false;
  SelectTab(kPlayerTab);
  FillEmailList(tabIdx);
}

void Email::OnClickCloseEmail(Node* go) {
  SCRIPTED(Email, OnClickCloseEmail, go);
  UIManager::ReturnOpenWindow();
}

void Email::OnClickReadEmail(Node* go) {
  SCRIPTED(Email, OnClickReadEmail, go);
  auto note = EmailManager::Ins().GetPacketNoteById(IdOf(go));
  if (!note) return;
  // The letter's window gets a callback to OnClioseEmail, which refreshes the list once the letter
  // has been dealt with.
  UIManager::OpenWindow(note->pid.empty() ? "EmailTextWindow" : "EmailGiftWindow",
                        {note->id, OnBoolChange(this, &Email::OnClioseEmail)});
}

void Email::OnClioseEmail(bool b) {
  SCRIPTED(Email, OnClioseEmail, b);
  // The position has to be saved while the rows still exist. Destroying them also empties
  // m_InBoxGoList, so the next answer refills the list even if no letter has changed.
  if (!m_InBoxGoList.empty()) RememberScrollPosition();
  DistoryCloneGo();
  EmailManager::Ins().RequestEmailList();
}

void Email::RememberScrollPosition() { readingPlace.emplace(*GetChildComponent<ScrollView>(kView)); }

void Email::onEmailListRes(const Bytes& ms) {
  SCRIPTED(Email, onEmailListRes, ms);
  auto& mail = EmailManager::Ins();
  // Taken before parsing, which changes the manager's list.
  const auto before = Letters(mail);
  mail.ParsePacketNoteList(Message::Read<CS_PacketNoteListRes>(ms)->notelist);
  // The exchange comes first so that isKnown becomes true in every case. The first answer after
  // opening finds it false, so hasRows is false and the list is filled.
  const bool hasRows = std::exchange(isKnown, true) && !m_InBoxGoList.empty();
  // The letters are already stored in the manager; a closed window just gets no rows.
  if (!IsOpen()) return;
  // Unchanged rows are kept, so that a touch is not lost.
  if (hasRows && Letters(mail) == before) return;
  // Considered once per opening, since the exchange clears the flag. The players' tab is chosen
  // only if it has news and the system tab has none; with news in both, the system tab stays.
  if (std::exchange(opensNewLetters, false) && !mail.ChekcShowSysEmailRedDot() &&
      mail.ChekcShowPlayerEmailRedDot())
    SelectTab(kPlayerTab);
  if (hasRows) RememberScrollPosition();
  // Filling scrolls to the top, so the position is applied afterwards. It may come from the line
  // above or from OnClioseEmail, and taking it out of the field keeps it from being used twice.
  auto place = std::exchange(readingPlace, {});
  FillEmailList(tabIdx);
  if (place) place->Return(*GetChildComponent<ScrollView>(kView));
}

void Email::FillEmailList(int tab) {
  SCRIPTED(Email, FillEmailList, tab);
  if (!isKnown) return;  // filled when the letters arrive
  param = {tab};         // reopens with this tab
  auto& mail = EmailManager::Ins();
  const auto notes = tab == kSystemTab ? mail.SysNoteList() : mail.PlayerNoteList();
  GetChild(kNoMail)->SetActive(notes.empty());
  GetChildComponent<Label>(kNoMail)->SetText(Helper::GetLanguage(kNoLetters));

  const bool systemNews = mail.ChekcShowSysEmailRedDot(), playerNews = mail.ChekcShowPlayerEmailRedDot();
  for (auto* dot : {"/redDot", "/select/redDot"}) {
    GetChild(TabPath(kSystemTab, dot))->SetActive(systemNews);
    GetChild(TabPath(kPlayerTab, dot))->SetActive(playerNews);
  }
  // The dot outside this window covers both tabs, so it goes only when neither has news.
  if (!systemNews && !playerNews) RedDotManager::Instance().HideRedDot(REDPOINT::REDPOINT_NOTE);

  DistoryCloneGo();
  auto grid = GetChildComponent<Grid>(kGrid);
  bool isParted = false;
  for (auto& note : notes) {
    if (note->readflag && !std::exchange(isParted, true))
      AddRow("Element/hasReadLine", grid->node)->SetActive(false);
    Node* item = AddRow("Element/inboxItem", grid->node);
    // OnClickReadEmail turns this name back into the id.
    item->name = std::to_string(note->id);
    m_InBoxGoList.emplace_back(item);
    FillInBoxEmailItemInfo(item, note);
  }
  // The rows are arranged once, after the last is added, and the view is then reset to match.
  grid->Reposition();
  GetChildComponent<ScrollView>(kView)->ResetPosition();
}

void Email::FillInBoxEmailItemInfo(Node* item, EmailManager::Note note) {
  SCRIPTED(Email, FillInBoxEmailItemInfo, item, note);
  Listener::Get(item)->onClick.Set({this, &Email::OnClickReadEmail});
  Node* row = item->Need("background");
  row->Need("newFlag")->SetActive(false);
  // The text is worked out from the current server time whenever the function is called, so the
  // age does not freeze at the moment of filling. It keeps only the read flag and the sending
  // time, and the clamp fits an extreme age into the int parameter.
  TimedText::Show(row->Need("time")->Need<Label>(),
                  [self = Ref(this), isRead = note->readflag, sent = EmailManager::Ins().SentAt(*note)] {
                    const int age = ClampToInt(Client::Instance().ServerTime() - sent);
                    return isRead ? self->LeftDelTime(age) : self->EmailSendTime(age);
                  });
  row->Need("SprReadBg")
      ->Need<Sprite>()
      ->SetSprite(note->readflag ? "bt_pic_mailtonglan2" : "bt_pic_mailtonglan1");
  auto* title = row->Need("title")->Need<Label>();
  title->SetText(EmailManager::Ins().GetTileByNoteInfo(note));
  if (note->readflag) title->SetColor(row->Need("time")->Need<Label>()->GetColor());
  ShowSender(row->Need("head"), *note);
}

void Email::DistoryCloneGo() {
  SCRIPTED(Email, DistoryCloneGo);
  m_InBoxGoList.clear();
  // Loops over a copy, because destroying rows can change the grid's own list of children. It
  // takes the children rather than m_InBoxGoList, which lacks the dividing row.
  for (Node* row : std::vector(GetChild(kGrid)->Children())) {
    row->SetActive(false);  // the row's tap may still be running
    // A tap that still arrives reads id 0 instead of opening the removed letter.
    row->name.clear();
    ::Destroy(row);
  }
}

std::string Email::LeftDelTime(int sec) {
  SCRIPTED(Email, LeftDelTime, sec);
  // Counts the day under way as a full one: at an age of one and a half days, one and a half
  // remain, the division gives 1 and the text says 2. The 64-bit subtraction cannot overflow even
  // for a strongly negative age.
  return std::to_string((std::int64_t{kReadLettersStay} - sec) / Spans::kDay + 1) +
         Helper::GetLanguage(kDaysLeft);
}

std::string Email::EmailSendTime(int sec) {
  SCRIPTED(Email, EmailSendTime, sec);
  using namespace Spans;
  // The units go from largest to smallest, each with its own text: an age of two days gives 2 with
  // the days text. A count of 0 gives an empty string instead of "0".
  const auto [age, unit] =
      CountInLargestUnit(sec, {{kDay, kDaysAgo}, {kHour, kHoursAgo}, {kMinute, kMinutesAgo}});
  return age ? std::to_string(age) + Helper::GetLanguage(unit) : "";
}
