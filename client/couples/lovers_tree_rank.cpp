// The ranking of the closest couples. The selected one is shown beside the list.
#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/model/friends/social_system_mgr.hpp"
#include "client/protocol/messages/couples.hpp"
#include "client/protocol/messages/quests.hpp"
#include "client/social/page/personal_detail.hpp"
#include "client/ui/ask_while_open.hpp"
#include "client/ui/left_windows.hpp"
#include "client/ui/lists/table_view.hpp"
#include "engine/base/release_later.hpp"

using namespace Qm;

// Rows refer to a couple by its index in Ranking(), so a new order must be followed by setData. A
// selection goes through onElementClick, which names the couple at once and shows its avatar from
// _dic or after OnCoupleInfoRes.
class LoversTreeRank : public UIWindow {
 public:
  using elementClick = OnIntChange;
  class Element : public TableView::ElementBase {  // list parameter: a tap callback
   public:
    // Static, so a row reused for another slot can tell in update() whether it shows the selected
    // one.
    static inline int selslot = 0;
    void setObject(Node* o) override;
    void reset() override;
    void update() override;
    void setSelect(bool sel);
    void OnBgClick();
  };

  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnClose() override;
  void SetUI();
  void onElementClick(int slot);
  void GetCoupleInfobyId(int id);
  void SendCoupleInfoReq(int id);
  void onCloseClick();
  void onLookClick();
  void onRankingRes(const Bytes& ms);
  void OnCoupleInfoRes(const Bytes& ms);

  // Row and scroll position to return to on the next opening.
  static inline bool holdpos = false;
  static inline TableView::Progress curPos;
  static inline int curselect = 0;
  // It is -1 while the ranking is empty, and 0 after leaving for the player's page.
  int _curcoupleid = 0;

 private:
  std::unique_ptr<TableView::TableScrollView<Element>> tableScrollView;
  // Records by couple id, so returning to a couple needs no second request.
  std::map<int, LoversTreeMgr::Couple> _dic;
  int _preid = -1;  // couple selected last
};
CLASS(LoversTreeRank, UIWindow);
FIELDS(LoversTreeRank, holdpos, curPos, curselect, _curcoupleid);
CLASS(LoversTreeRank::Element, TableView::ElementBase);
FIELDS(LoversTreeRank::Element, selslot);

namespace {

// Another account must not start at the place the last one left.
const AccountChangeCleanup kPlace([] { LoversTreeRank::holdpos = false; });
const std::string kView = "Container/BottomRight/Scroll View";

// Returns LoversTreeMgr's own list, not a copy; sorting it here changes the order for its other
// users too.
auto& Ranking() { return LoversTreeMgr::Ins().coupleRanking; }

void RaiseTreeEvent(UITag tag) {
  ClientMsgDispatcher::Instance().Dispatch(MH_LoversTree, MA_CoupleChange, {tag});
}

}  // namespace

// A row of the ranking

void LoversTreeRank::Element::setObject(Node* o) {
  SCRIPTED(LoversTreeRank::Element, setObject, o);
  ElementBase::setObject(o);
  Listener::Get(o)->SetClick([row = Ref(this)](Node*) { row->OnBgClick(); });
  reset();
}

void LoversTreeRank::Element::reset() {
  SCRIPTED(LoversTreeRank::Element, reset);
  for (auto* icon : {"SpriteGendergong/TextureIcon", "SpriteGendershou/TextureIcon"})
    root->Need(icon)->Need<Image>()->SetTexture(nullptr);
}

void LoversTreeRank::Element::update() {
  SCRIPTED(LoversTreeRank::Element, update);
  const PacketRankInfo& line = *Ranking().at(static_cast<std::size_t>(slot));
  auto write = [this](const std::string& label, const std::string& text) {
    root->Need(label)->Need<Label>()->SetText(text);
  };
  auto show = [&](const std::string& side, int usersn, int icon, const std::string& url,
                  const std::string& md5, int level, GENDER gender) {
    RoleData::GetHeadIcon(usersn, root->Need(side + "/TextureIcon")->Need<Image>(), icon, url, md5);
    write(side + "/LabelLevel", Format("Lv.{0}", level));
    root->Need(side)->Need<Sprite>()->SetSprite(gender == GENDER::GENDER_MALE ? "ring_boy" : "ring_girl");
  };
  show("SpriteGendergong", line.usersn, line.icon, line.url, line.urlmd5, line.level, line.gender);
  show("SpriteGendershou", line.couplesn, line.coupleicon, line.coupleurl, line.coupleurlmd5,
       line.couplelevel, line.couplegender);
  write("LabelPlace", std::to_string(line.rank));
  write("LabelName", line.couplename);
  write("LabelTime", std::to_string(line.coupleday));
  write("LabelLevel", Format("Lv.{0}", line.closelevel));
  const bool isMarried = line.couple_status == COUPLE_STATUS::COUPLE_STATUS_MARRIAGE;
  root->Need("marry")->SetActive(isMarried);
  root->Need("love")->SetActive(!isMarried);
  setSelect(slot == selslot);
}

void LoversTreeRank::Element::setSelect(bool sel) {
  SCRIPTED(LoversTreeRank::Element, setSelect, sel);
  root->Need("SpriteBg")->Need<Sprite>()->SetSprite(sel ? "row_own" : "row");
}

void LoversTreeRank::Element::OnBgClick() {
  SCRIPTED(LoversTreeRank::Element, OnBgClick);
  selslot = slot;
  extParam.Get<elementClick>(0)(slot);
}

// The ranking's window

void LoversTreeRank::OnInit() {
  SCRIPTED(LoversTreeRank, OnInit);
  UIWindow::OnInit();
  Listen<CS_PacketRankInfoRes>({this, &LoversTreeRank::onRankingRes});
  Listen<CS_PacketCoupleInfoRes>({this, &LoversTreeRank::OnCoupleInfoRes});
}

void LoversTreeRank::OnOpen(Args pars) {
  SCRIPTED(LoversTreeRank, OnOpen, pars);
  RaiseTreeEvent(UITag::RankOpen);
  // The player's own couple is already known, so selecting its row does not ask the server.
  if (auto own = LoversTreeMgr::Ins().coupleInfo) _dic[own->coupleid] = own;
  OnTap("Container/Left/ButtonGoLook", {this, &LoversTreeRank::onLookClick});
  OnTap("Container/Left/Rewards", [] { UIManager::OpenWindow("RankRewardsWindow", {"couple"}); });
  OnTap("Container/TopLeft/TitleArea/ButtonClose", {this, &LoversTreeRank::onCloseClick});
  OnTap("Container/BottomRight/ButtonClose", {this, &LoversTreeRank::onCloseClick});
  tableScrollView =
      std::make_unique<TableView::TableScrollView<Element>>(GetChild(kView + "/Container/Element"));
  tableScrollView->setProgressBar(GetChildComponent<ProgressBar>("Container/BottomRight/Scroll Bar"));
  AskWhileOpen::Now(Root,
                    {this, [this] {
                       // Makes SetUI's selection count as a new one, so the avatar is set again
                       // even for the couple shown last.
                       _preid = -1;
                       LoversTreeMgr::Ins().SendCoupleRankListReq(Ranking().empty());
                       SetUI();
                       // Has to follow SetUI, which turns this sign on for an empty ranking.
                       GetChild(kView + "/Container/no")->SetActive(false);  // the list has not arrived yet
                     }});
}

void LoversTreeRank::OnClose() {
  SCRIPTED(LoversTreeRank, OnClose);
  ReleaseLater(tableScrollView);
  // Only a PersonalWindow without the LoversTreeWindow keeps the avatar and the name board.
  const bool isOnAPage = !UIManager::GetWindow("LoversTreeWindow") && UIManager::GetWindow("PersonalWindow");
  if (!isOnAPage) {  // the page shows a couple of its own
    LoversTreeMgr::Ins().CloseCoupleNameBoard();
    LoversTreeMgr::Ins().closeAvatar();
  }
  RaiseTreeEvent(UITag::RankClose);
  UIWindow::OnClose();
}

void LoversTreeRank::SetUI() {
  SCRIPTED(LoversTreeRank, SetUI);
  // The listeners work from OnInit on, so a ranking can arrive before there is a list.
  if (!tableScrollView) return;
  auto closeness = [](auto& line) { return std::pair(line->closelevel, line->closelexp); };
  // Sorts downwards by closelevel, then by closelexp: (5, 20) comes before (5, 10), and both
  // before (4, 900). The stable sort keeps equal couples in the order they had, so they do not
  // swap places on a redraw.
  std::ranges::stable_sort(Ranking(), std::greater(), closeness);
  const auto place = curPos;  // selecting a row overwrites `curPos`
  const int row = holdpos ? curselect : 0;
  tableScrollView->setData(static_cast<int>(Ranking().size()),
                           {elementClick(this, &LoversTreeRank::onElementClick)});
  GetChild("Container/Left/ButtonGoLook")->SetActive(!Ranking().empty());
  GetChild(kView + "/Container/no")->SetActive(Ranking().empty());
  if (Ranking().empty()) {
    // With both cleared, a late couple record matches nothing here, and the next couple selected
    // counts as new.
    _curcoupleid = _preid = -1;
    LoversTreeMgr::Ins().closeAvatar();
    LoversTreeMgr::Ins().CloseCoupleNameBoard();
    return;
  }
  // Comes before the selection, because onElementClick stores the progress it finds in curPos.
  if (holdpos) tableScrollView->SetProgress(place);
  // The list may have become shorter: a remembered row 12 in a ranking of 10 falls back to row 0.
  onElementClick(row < std::ssize(Ranking()) ? row : 0);
}

void LoversTreeRank::onElementClick(int slot) {
  SCRIPTED(LoversTreeRank, onElementClick, slot);
  if (slot < 0 || slot >= std::ssize(Ranking())) return;
  auto line = Ranking()[static_cast<std::size_t>(slot)];
  // Set before the record is requested, as OnCoupleInfoRes compares its answer with it.
  _curcoupleid = line->coupleid;
  GetCoupleInfobyId(_curcoupleid);
  LoversTreeMgr::Ins().OpenCoupleNameBoard(_curcoupleid, line->couplename);
  Element::selslot = slot;
  // Repaints the rows that exist now; the others read selslot in update().
  for (auto* cell : tableScrollView->GetAllElement()) cell->setSelect(cell->slot == slot);
  // Selections made by SetUI count too, so the place is remembered even without a tap.
  holdpos = true;
  curPos = tableScrollView->GetProgress();
  curselect = slot;
}

void LoversTreeRank::GetCoupleInfobyId(int id) {
  SCRIPTED(LoversTreeRank, GetCoupleInfobyId, id);
  // Stores the new id and compares the old one in one step, so selecting the same couple twice
  // does nothing.
  if (std::exchange(_preid, id) == id) return;
  if (auto known = _dic.find(id); known != _dic.end())
    LoversTreeMgr::Ins().setAvatar(known->second);
  else
    SendCoupleInfoReq(id);
}

void LoversTreeRank::SendCoupleInfoReq(int id) {
  SCRIPTED(LoversTreeRank, SendCoupleInfoReq, id);
  Client::Send<CS_PacketCoupleInfoReq>([&](auto& request) { request.coupleid = id; });
}

void LoversTreeRank::onCloseClick() {
  SCRIPTED(LoversTreeRank, onCloseClick);
  // Closing by hand forgets the place, while onLookClick keeps it for the way back.
  holdpos = false;
  UIManager::CloseWindow(Name(), true);
}

void LoversTreeRank::onLookClick() {
  SCRIPTED(LoversTreeRank, onLookClick);
  // Goes by couple id, not by row; with no match, as in an empty ranking, the window stays open.
  for (auto line : Ranking()) {
    if (line->coupleid != _curcoupleid) continue;
    UIManager::CloseWindow(Name(), true);
    _curcoupleid = 0;  // the next answer is for the page
    // Set before the page is asked for, so that it starts on the couple's tab.
    PersonalDetail::curSelectType = PersonalDetail::kCoupleTab;
    return SocialSystemMgr::Ins().GoLookPlayer(line->usersn);
  }
}

// LoversTreeMgr already has the new list.
void LoversTreeRank::onRankingRes(const Bytes& ms) {
  SCRIPTED(LoversTreeRank, onRankingRes, ms);
  if (Message::Read<CS_PacketRankInfoRes>(ms)->type == RANK_TYPE::RANK_TYPE_COUPLE) SetUI();
}

void LoversTreeRank::OnCoupleInfoRes(const Bytes& ms) {
  SCRIPTED(LoversTreeRank, OnCoupleInfoRes, ms);
  auto couple = Message::Read<CS_PacketCoupleInfoRes>(ms)->coupleinfo;
  if (!couple) return;
  _dic[couple->coupleid] = couple;
  // The record is stored in any case, but only the selected couple's is shown. After quick taps on
  // couples 3 and 8, the late answer for 3 goes into _dic without replacing 8.
  if (tableScrollView && couple->coupleid == _curcoupleid) LoversTreeMgr::Ins().setAvatar(couple);
}
