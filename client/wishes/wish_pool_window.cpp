/*
 * Shows the pool of wishes in three tabs and lets the player make, renew, delete or look at
 * wishes. RequestWishInfo asks for the data, and OnWishInfoRes stores three lists, of which
 * WishLst returns the one for CurWishType. UpdateUI prunes that list and refills the table, which
 * calls back through setElementUI into FillWishItem. Deletions and the events of other windows
 * meet in OnWishDel, which removes the wish from the lists and redraws. CurWishType and manager
 * together decide which buttons show, so a change of either is followed by ShowManageButtons.
 */
#include "client/chat/voice/chat_sound_record.hpp"
#include "client/core/spans.hpp"
#include "client/core/texts.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/protocol/messages/mail.hpp"
#include "client/protocol/messages/matches.hpp"
#include "client/ui/ask_while_open.hpp"
#include "client/ui/lists/table_view.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/wishes/wish_cell.hpp"
#include "engine/base/held.hpp"
#include "engine/base/random.hpp"
#include "engine/widgets/list_rows.hpp"

using namespace Qm;
using WishCell::Wish;

ENUM(WISH_TYPE, ALL_WISH, GUY_WISH, MY_WISH);

// All wishes, those of friends, and the player's own.
class WishPoolWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void InitElement();
  void RequestWishInfo();
  void OnGetTumblerRes(const Bytes& ms);  // only a hook for Lua
  void OnWishInfoRes(const Bytes& ms);
  void UpateCDTime();
  std::string GetTimeText(unsigned seconds);  // in its largest whole unit; "" below a minute
  void OnWishTyeChange();
  void onWishManagerClick();
  void UpdateUI();
  void setElementUI(TableView::ElementBase* element);
  void FillWishItem(Node* cell, std::shared_ptr<WishInfo> wish);
  void OnClickLookWishInfo(std::shared_ptr<WishInfo> wish);
  void OnClickWishAgain(std::shared_ptr<WishInfo> wish);
  void OnWishExplain();
  void onDelClick(int id);
  void onWishDel(const Bytes& ms);
  void OnWishDel(Args pars);  // called when a wish was fulfilled, deleted or renewed
  void OnWishAgain(Args pars);
  void RemoveWishInfoById(int id);
  std::shared_ptr<WishInfo> GetWishInfoItemByUsn(int userSn);
  std::vector<Wish>& WishLst();  // wishes of the selected tab

  Ref<Toggle> TogAllWish, TogGuyWish, TogMyWish;
  Ref<Label> LabColdTime;
  Ref<Node> mywishmanager, mywishunmanager;
  WISH_TYPE CurWishType = WISH_TYPE::ALL_WISH, PreWishType = WISH_TYPE::ALL_WISH;
  std::vector<Wish> MyWishLst, GuyWishLst, AllWishLst;
  int CDTIME = 0;
  bool manager = false;  // delete mode: own wishes show a delete button

 private:
  bool HasOpenWish() const;
  std::string TimeText(std::int64_t seconds);
  void ShowManageButtons();
  Held<TableView::ScrollList> WishGoLst;
  // Until the first answer UpdateUI draws nothing, so the sign for an empty list does not show
  // while the lists are merely unfilled.
  bool isAnswered = false;
  std::optional<WISH_TYPE> listed;
};
CLASS(WishPoolWindow, UIWindow);
MAY_BE_NONE(WishPoolWindow, GetWishInfoItemByUsn, 0);
FIELDS(WishPoolWindow, TogAllWish, TogGuyWish, TogMyWish, LabColdTime, mywishmanager, mywishunmanager,
       CurWishType, PreWishType, MyWishLst, GuyWishLst, AllWishLst, CDTIME, manager);

namespace {
constexpr int kHours = 2175, kMinutes = 2176;
// kView is built from kBox, so kBox has to stay in front of it.
const std::string kBox = "Container/Mask/Wish/Box/", kView = kBox + "WishPool/DragablePanel";
// A wish without a title takes its text from its id: ids 6, 7 and 8 leave remainders 0, 1 and 2
// and show texts 2190, 2191 and 2192.
constexpr int kMayWish = 2186, kMayWishIn = 2187, kOneAtATime = 2196, kTimeLeft = 2170,
              kFirstStockWish = 2190, kStockWishes = 3;
}  // namespace

void WishPoolWindow::OnInit() {
  SCRIPTED(WishPoolWindow, OnInit);
  Listen<CS_PacketBudaowenReq>({this, &WishPoolWindow::OnGetTumblerRes});
  Listen<CS_PacketItemWishInfoRes>({this, &WishPoolWindow::OnWishInfoRes});
  Listen<CS_PacketItemWishDelRes>({this, &WishPoolWindow::onWishDel});
  // WishListWindow sends this after a successful payment, with the wish's id as argument.
  Listen(MH_Wish, MA_Wish, {this, &WishPoolWindow::OnWishDel});
  Listen(MH_WishAgain, MA_WishAgain, {this, &WishPoolWindow::OnWishAgain});
  UIWindow::OnInit();
}

void WishPoolWindow::OnGetTumblerRes(const Bytes& ms) { SCRIPTED(WishPoolWindow, OnGetTumblerRes, ms); }

void WishPoolWindow::OnOpen(Args pars) {
  SCRIPTED(WishPoolWindow, OnOpen, pars);
  // Must come before the request, as the answer's handler uses the toggles, labels and list found
  // here.
  InitElement();
  AskWhileOpen::EachDay(Root, {this, &WishPoolWindow::RequestWishInfo});
  TopUI::Instance().Show({TopName::Riches, TopName::Tip});
  TopUI::Instance().HideHorseLamp();
  UIWindow::OnOpen(pars);
}

void WishPoolWindow::InitElement() {
  SCRIPTED(WishPoolWindow, InitElement);
  TogAllWish = GetChildComponent<Toggle>(kBox + "Toggles/AllWish");
  TogGuyWish = GetChildComponent<Toggle>(kBox + "Toggles/FriendWish");
  TogMyWish = GetChildComponent<Toggle>(kBox + "Toggles/MyWish");
  LabColdTime = GetChildComponent<Label>(kBox + "LabTime");
  mywishmanager = GetChild(kBox + "ButtonMgr");
  mywishunmanager = GetChild(kBox + "ButtonunMgr");
  // The list is built at the first opening and kept for later ones.
  if (!WishGoLst) WishGoLst = std::make_shared<TableView::ScrollList>(GetChild(kView + "/Grid/WishItem"));
  // Entries are known by wish id, because a wish's slot shifts when one before it is removed.
  WishGoLst->KnowEntriesBy({this, [this](int slot) { return WishLst().at(slot)->id; }});
  OnTap("Container/TopLeft/btnClose", Callback<void()>([] { UIManager::ReturnOpenWindow(); }));
  OnTap(kBox + "BtnWish", {this, &WishPoolWindow::OnWishExplain});
  // One handler serves both buttons, since it flips the mode and ShowManageButtons swaps them.
  for (auto* button : {"ButtonMgr", "ButtonunMgr"})
    OnTap(kBox + button, {this, &WishPoolWindow::onWishManagerClick});
  for (auto& tab : {TogAllWish, TogGuyWish, TogMyWish})
    tab->SetChange({this, &WishPoolWindow::OnWishTyeChange});
  CDTIME = Helper::GetGlobalConfig("WISH_CD");
}

void WishPoolWindow::RequestWishInfo() {
  SCRIPTED(WishPoolWindow, RequestWishInfo);
  Client::Send<CS_PacketItemWishInfoReq>();
}

void WishPoolWindow::OnWishInfoRes(const Bytes& ms) {
  SCRIPTED(WishPoolWindow, OnWishInfoRes, ms);
  // Asked before the lists are replaced: if it returns true, the rows on screen still match the
  // old lists. This answer is then dropped, and RequestWishInfo is handed over to fetch a new one.
  if (ListRows::Delays(GetChild(kView), {this, &WishPoolWindow::RequestWishInfo})) return;
  auto answer = Message::Read<CS_PacketItemWishInfoRes>(ms);
  AllWishLst = answer->wishinfo;
  GuyWishLst = answer->wishfriendinfo;
  MyWishLst = answer->wishmyinfo;
  // Has to be set before the calls below, or UpdateUI would return without drawing.
  isAnswered = true;
  UpateCDTime();
  // OnWishTyeChange resets manager, so the mode is saved before the call and restored after it.
  const bool managed = manager;  // kept, as the answer also comes when other wishes change
  OnWishTyeChange();
  manager = managed && CurWishType == WISH_TYPE::MY_WISH;
  ShowManageButtons();
  // OnWishTyeChange draws only when the tab changed, and then with delete mode off. This call
  // shows the new lists with the restored mode.
  UpdateUI();
}

bool WishPoolWindow::HasOpenWish() const {
  // A remainsec of 0 still counts as open here, -1 does not.
  return std::ranges::any_of(MyWishLst, [](auto& wish) { return !wish->payersn && wish->remainsec >= 0; });
}

void WishPoolWindow::UpateCDTime() {
  SCRIPTED(WishPoolWindow, UpateCDTime);
  // The smallest lastsec gives the longest wait: with a CDTIME of 3600 and wishes at 600 and 3000,
  // the wait is 3000. HasOpenWish also guarantees that the list is not empty, which min requires.
  const int wait = HasOpenWish() ? CDTIME - std::ranges::min(MyWishLst, {}, &WishInfo::lastsec)->lastsec : 0;
  LabColdTime->SetText(wait < 1
                           ? Helper::GetLanguage(kMayWish)
                           : Format(Helper::GetLanguage(kMayWishIn), TimeText(Spans::RoundUpToUnit(wait))));
}

// Like GetTimeText, but with days that fit into a sentence.
std::string WishPoolWindow::TimeText(std::int64_t seconds) {
  // Less than a minute is raised to one, because GetTimeText would return an empty string: 20
  // seconds read as 1 minute.
  return seconds < Spans::kDay
             ? GetTimeText(static_cast<unsigned>(std::max<std::int64_t>(seconds, Spans::kMinute)))
             : TimeLeft::ToKeep(seconds);
}

std::string WishPoolWindow::GetTimeText(unsigned seconds) {
  SCRIPTED(WishPoolWindow, GetTimeText, seconds);
  using namespace Spans;
  // 5400 seconds count as 1 hour, and 59 give a count of 0 and so an empty string. The value is
  // widened before clamping, so an unsigned one above the range of int cannot turn negative.
  const auto [count, text] = CountInLargestUnit(
      ClampToInt(std::int64_t{seconds}), {{kDay, Texts::kForDays}, {kHour, kHours}, {kMinute, kMinutes}});
  return count ? Format(Helper::GetLanguage(text), count) : "";
}

void WishPoolWindow::OnWishTyeChange() {
  SCRIPTED(WishPoolWindow, OnWishTyeChange);
  // If no toggle is on, the tab stays as it was. If several are on for a moment, the last of these
  // lines wins.
  if (TogAllWish->Value()) CurWishType = WISH_TYPE::ALL_WISH;
  if (TogGuyWish->Value()) CurWishType = WISH_TYPE::GUY_WISH;
  if (TogMyWish->Value()) CurWishType = WISH_TYPE::MY_WISH;
  // Delete mode ends here even if the tab is the same, which is why OnWishInfoRes saves it.
  manager = false;
  ShowManageButtons();
  // All three toggles report here, so one switch may cause several calls. The exchange returns the
  // former tab, and only the call that finds a new one redraws.
  if (std::exchange(PreWishType, CurWishType) != CurWishType) UpdateUI();
}

void WishPoolWindow::ShowManageButtons() {
  // On the own tab exactly one of the two buttons shows. On the others neither does, provided that
  // manager is false there, as OnWishTyeChange and OnWishInfoRes ensure.
  mywishmanager->SetActive(CurWishType == WISH_TYPE::MY_WISH && !manager);
  mywishunmanager->SetActive(manager);
}

void WishPoolWindow::onWishManagerClick() {
  SCRIPTED(WishPoolWindow, onWishManagerClick);
  manager = !manager;
  ShowManageButtons();
  UpdateUI();
}

std::vector<Wish>& WishPoolWindow::WishLst() {
  // Returned by reference, so that the erasing in UpdateUI changes the stored list and not a copy.
  return CurWishType == WISH_TYPE::MY_WISH    ? MyWishLst
         : CurWishType == WISH_TYPE::GUY_WISH ? GuyWishLst
                                              : AllWishLst;
}

void WishPoolWindow::UpdateUI() {
  SCRIPTED(WishPoolWindow, UpdateUI);
  if (!isAnswered) return;
  // Own wishes that ran out stay listed, because BtnAgain can renew them. In the other tabs a wish
  // goes once remainsec is below 0.
  if (CurWishType != WISH_TYPE::MY_WISH)
    std::erase_if(WishLst(), [](auto& wish) { return wish->remainsec < 0; });
  GetChild(kBox + "Empty")->SetActive(WishLst().empty());
  // The last argument tells whether the tab is the one filled before: all wishes twice in a row
  // gives true, all and then own gives false. At the first filling listed is empty, which also
  // gives false.
  WishGoLst->Refill(static_cast<int>(WishLst().size()),
                    {TableView::ElementBase::Action(this, &WishPoolWindow::setElementUI)},
                    std::exchange(listed, CurWishType) == CurWishType);
}

void WishPoolWindow::setElementUI(TableView::ElementBase* element) {
  SCRIPTED(WishPoolWindow, setElementUI, element);
  // at() throws for a slot beyond the list, so a change in the list's length must be followed by a
  // Refill with the new count.
  FillWishItem(element->root.get(), WishLst().at(static_cast<std::size_t>(element->slot)));
}

void WishPoolWindow::FillWishItem(Node* cell, std::shared_ptr<WishInfo> wish) {
  SCRIPTED(WishPoolWindow, FillWishItem, cell, wish);
  auto show = [&](const char* part, bool on) { cell->Need(part)->SetActive(on); };
  auto write = [&](const char* part, const std::string& text) {
    cell->Need(part)->Need<Label>()->SetText(text);
  };
  cell->name = std::to_string(wish->id);
  ListRows::Name(cell, cell->name);
  WishCell::ShowOwner(*cell, *wish);
  WishCell::ShowWishedItems(*cell, *wish);
  write("LabName", wish->nick);
  // The title holds either a voice message or text, so exactly one of the two parts below shows.
  const bool isVoice = SingleSoundRecord::IsVoice(wish->title);
  show("singlesound", isVoice);
  show("LabWish", !isVoice);
  if (isVoice) cell->Need("singlesound")->Need<SingleSoundRecord>()->SetContent(wish->title, 0);
  // The default text depends only on the wish.
  write("LabWish", wish->title.empty() ? Helper::GetLanguage(kFirstStockWish + wish->id % kStockWishes)
                                       : Helper::ValidateText(wish->title, false));

  const bool isOwn = wish->usersn == static_cast<int>(RoleManager::Instance().SelfData()->ID);
  // An own wish that is neither open nor paid has run out, which is the case for BtnAgain below.
  const bool isOpen = !wish->payersn && wish->remainsec >= 1;
  // With a CDTIME of 3600, a lastsec of 600 leaves 3000, and 4000 leaves 0 instead of -400, which
  // hides cdTime.
  const int left = std::max(CDTIME - wish->lastsec, 0);
  show("cdTime", isOpen && left > 0);
  write("cdTime", Format(Helper::GetLanguage(kTimeLeft), TimeText(left)));
  show("wishDone", wish->payersn && !manager);
  show("SprIsInpool", isOwn && isOpen && !manager);
  show("OnLineSpr", CurWishType == WISH_TYPE::GUY_WISH && !isOwn && wish->online);
  show("OffLineSpr", CurWishType == WISH_TYPE::GUY_WISH && !isOwn && !wish->online);
  // The handlers hold the wish, not its slot, so they still act on the right one after the list
  // has shifted.
  WishCell::OnTap(*cell, "BtnLook", !isOwn, {this, [this, wish] { OnClickLookWishInfo(wish); }});
  WishCell::OnTap(*cell, "BtnAgain", isOwn && !isOpen && !wish->payersn && !manager,
                  {this, [this, wish] { OnClickWishAgain(wish); }});
  const auto remove = [this, wish, row = Ref(cell)] {
    ListRows::Rest(&*row);
    onDelClick(wish->id);
  };
  WishCell::OnTap(*cell, "ButtonDel", manager, {this, remove});
}

void WishPoolWindow::OnClickLookWishInfo(std::shared_ptr<WishInfo> wish) {
  SCRIPTED(WishPoolWindow, OnClickLookWishInfo, wish);
  UIManager::OpenWindow("WishListWindow", {wish});
}

void WishPoolWindow::OnClickWishAgain(std::shared_ptr<WishInfo> wish) {
  SCRIPTED(WishPoolWindow, OnClickWishAgain, wish);
  WishCell::WishAgain(wish);
}

void WishPoolWindow::OnWishExplain() {
  SCRIPTED(WishPoolWindow, OnWishExplain);
  // The same test that starts the waiting time in UpateCDTime also blocks a second wish while one
  // is open.
  if (HasOpenWish()) return TopUI::Instance().ShowTip(kOneAtATime);
  UIManager::OpenWindow("WishTip");
}

void WishPoolWindow::onDelClick(int id) {
  SCRIPTED(WishPoolWindow, onDelClick, id);
  // The lists stay as they are until onWishDel receives the server's answer.
  Client::Send<CS_PacketItemWishDelReq>([&](auto& request) { request.id = id; });
}

void WishPoolWindow::onWishDel(const Bytes& ms) {
  SCRIPTED(WishPoolWindow, onWishDel, ms);
  auto answer = Message::Read<CS_PacketItemWishDelRes>(ms);
  // The error check comes first, so Delays is asked only about a deletion that succeeded.
  if (!Helper::CheckServerErrorCode(answer->res) ||
      ListRows::Delays(GetChild(kView), {this, &WishPoolWindow::RequestWishInfo}))
    return;
  // Packs the id like the event does, so an answer from the server and an event from another
  // window remove a wish in the same way.
  OnWishDel({answer->id});
  // The deleted wish may have been the open one, and then the waiting time ends.
  UpateCDTime();
}

void WishPoolWindow::OnWishDel(Args pars) {
  SCRIPTED(WishPoolWindow, OnWishDel, pars);
  RemoveWishInfoById(pars.Get<int>(0));
  UpdateUI();
}

void WishPoolWindow::OnWishAgain(Args pars) {
  SCRIPTED(WishPoolWindow, OnWishAgain, pars);
  // The old wish disappears at once, while the renewed one comes with the answer to the request
  // below.
  OnWishDel(pars);
  RequestWishInfo();
}

void WishPoolWindow::RemoveWishInfoById(int id) {
  SCRIPTED(WishPoolWindow, RemoveWishInfoById, id);
  // One wish may stand in several lists, so all three are searched, whichever tab is selected.
  for (auto* list : {&AllWishLst, &MyWishLst, &GuyWishLst})
    std::erase_if(*list, [&](auto& wish) { return wish->id == id; });
}

std::shared_ptr<WishInfo> WishPoolWindow::GetWishInfoItemByUsn(int userSn) {
  SCRIPTED(WishPoolWindow, GetWishInfoItemByUsn, userSn);
  // Searches the selected tab only, so the result depends on CurWishType. Of several wishes by one
  // player the first is returned, and null if there is none.
  const auto found = std::ranges::find(WishLst(), userSn, &WishInfo::usersn);
  return found == WishLst().end() ? nullptr : *found;
}
