// The personal page's tab with a player's couple. While open, it shows both avatars instead of one.
#include "client/config/data_manager.hpp"
#include "client/core/spans.hpp"
#include "client/couples/couple_edits.hpp"
#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/pieces/item_cell.hpp"
#include "client/pieces/item_picture.hpp"
#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/couples.hpp"
#include "client/ui/ask_while_open.hpp"
#include "client/ui/child_window.hpp"
#include "client/ui/widgets/follow.hpp"
#include "engine/base/held.hpp"

using namespace Qm;

// SetData stores the player and hides all panels. OnOpen starts listening and has RefreshUI ask
// for the couple; OnCoupleInfoRes keeps the answer in m_CoupleInfo, and SetUI draws from m_Data
// and m_CoupleInfo together. Later changes come by two ways: the player's own couple through
// OnCoupleChange, other couples through PollOtherCouple.
class PersonalCouple : public ChildWindow {
 public:
  explicit PersonalCouple(Node* root);
  void SetData(std::shared_ptr<RoleData> data);
  void OnOpen() override;
  void OnClose() override;
  void Destroy() override;
  void RefreshUI();
  void SetUI();
  void SendCoupleInfoReq();
  void OnCoupleInfoRes(const Bytes& stream);
  void onUserInfoRes(const Bytes& stream);
  void OnCoupleConfessionRes(const Bytes& stream);  // for scripts that listen to this answer

  void OnManifestoChange();
  void OnManifestoSubmit();
  void onRingClick();
  void onBlessListClick();
  void OnSelfClickGaoBai();
  void OnClickGaoBai();
  void OnClickBuy();
  void OnClickLookCoupleInfo();
  void ShowPlayer();  // shows only the player, not a couple; in Lua

  // sendCoupleInfoOnce is set once a request is out and holds back further ones while m_CoupleInfo
  // is there. SetData and the poll clear it.
  bool isMine = false, sendCoupleInfoOnce = false;
  Held<RoleData> m_Data;
  // Empty until the first matching answer, and again after a separation. The panel with the couple
  // is not filled without it.
  Held<CoupleInfo> m_CoupleInfo;
  // Whichever of the two is not m_Data; set by ShowPartner and used when their picture is tapped.
  int m_PartnerId = 0;
  Ref<InputField> m_InputCoupleManifesto;

 private:
  bool HasCouple() const { return m_Data && m_Data->CoupleID; }
  void OnCoupleChange(Args pars);
  void PollOtherCouple();
  void ShowPanel(const std::string& which);
  void Write(const std::string& label, const std::string& text);
  void ShowPartner(const std::string& place, const std::string& end, int usersn, const std::string& nick,
                   int level, int icon, const std::string& url, const std::string& md5);
  void ShowCloseness();
  void OpenCoupleBoard();
  // 0 means that no request is pending.
  int lookedFor = 0;       // player whose page was requested
  std::string shownWords;  // motto before the player's edits
};
CLASS(PersonalCouple, ChildWindow);
CONSTRUCTOR(PersonalCouple, Node*);
FIELDS(PersonalCouple, isMine, sendCoupleInfoOnce, m_Data, m_CoupleInfo, m_PartnerId, m_InputCoupleManifesto);
MAY_BE_NONE(PersonalCouple, SetData, data);
MAY_BE_NONE(PersonalCouple, m_CoupleInfo);

namespace {

enum Language { kWordsHint = 2498, kLetterSent = 2499, kDays = 4057, kNoPlace = 4058, kPlace = 4059 };
// Compares status, ring and both item codes. Differences in motto, level or rank do not count, so
// they do not reopen the board in OnCoupleInfoRes.
bool HaveSameLook(const CoupleInfo& one, const CoupleInfo& other) {
  auto look = [](const CoupleInfo& couple) {
    return std::tie(couple.couplestatus, couple.ringcode, couple.maleitemcode, couple.femaleitemcode);
  };
  return look(one) == look(other);
}

const std::string kFacts = "CoupleData/coupleInfo/", kOwn = "CoupleData/mine/", kSingle = "OtherNoCouple/";

}  // namespace

PersonalCouple::PersonalCouple(Node* root) : ChildWindow(root) {
  m_InputCoupleManifesto = GetChildComponent<InputField>(kOwn + "InputCoupleManifesto");
  m_InputCoupleManifesto->SetChange({this, &PersonalCouple::OnManifestoChange});
  m_InputCoupleManifesto->AddSubmit({this, &PersonalCouple::OnManifestoSubmit});
  OnTap(kFacts + "ring/RingIcon", {this, &PersonalCouple::onRingClick});
  OnTap(kOwn + "ButtonBless", {this, &PersonalCouple::onBlessListClick});
  OnTap("NoCouple/ButtonGaoBai", {this, &PersonalCouple::OnSelfClickGaoBai});
  OnTap(kSingle + "ButtonGaoBai", {this, &PersonalCouple::OnClickGaoBai});
  OnTap(kSingle + "ButtonBuy", {this, &PersonalCouple::OnClickBuy});
  // No panel has an empty name, so this hides all three until SetUI picks one.
  ShowPanel("");
}

void PersonalCouple::SetData(std::shared_ptr<RoleData> data) {
  SCRIPTED(PersonalCouple, SetData, data);
  m_Data = data;
  // Belongs to the previous player; kept, it would be drawn for the new one until an answer came.
  m_CoupleInfo = nullptr;
  // Without data the panels stay as they are, and RefreshUI, SetUI and the poll return early.
  if (!data) return;
  isMine = data->ID == RoleManager::Instance().UID();
  GetChild("CoupleData/mine")->SetActive(isMine);
  GetChild("CoupleData/stranger")->SetActive(!isMine);
  sendCoupleInfoOnce = false;
  ShowPanel("");
}

void PersonalCouple::OnOpen() {
  SCRIPTED(PersonalCouple, OnOpen);
  // Listeners come before RefreshUI, so the answer to its request finds one.
  Listen<CS_PacketUserinfoDetailRes>({this, &PersonalCouple::onUserInfoRes});
  Listen<CS_PacketCoupleInfoRes>({this, &PersonalCouple::OnCoupleInfoRes});
  Listen(MH_LoversTree, MA_CoupleChange, {this, &PersonalCouple::OnCoupleChange});
  AskWhileOpen::Now(m_Root, {this, &PersonalCouple::RefreshUI});
  AskWhileOpen::Often(m_Root, {this, &PersonalCouple::PollOtherCouple});
}

void PersonalCouple::OnClose() {
  SCRIPTED(PersonalCouple, OnClose);
  // Sends a motto that was typed but not submitted. After a submit, shownWords equals the field,
  // so closing does not send it again. Without m_CoupleInfo there is no couple to write for.
  if (isMine && m_CoupleInfo && m_InputCoupleManifesto->Value() != shownWords) OnManifestoSubmit();
  StopListening();
  ChildWindow::OnClose();
  ShowPlayer();
}

void PersonalCouple::ShowPlayer() { SCRIPTED(PersonalCouple, ShowPlayer); }

void PersonalCouple::Destroy() {
  SCRIPTED(PersonalCouple, Destroy);
  // The listeners point to this object, so they must be gone before it is.
  StopListening();
  ChildWindow::Destroy();
}

void PersonalCouple::RefreshUI() {
  SCRIPTED(PersonalCouple, RefreshUI);
  if (!m_Data) return;
  if (HasCouple()) SendCoupleInfoReq();
  SetUI();
  // Opens the board at once for a couple already known. Otherwise OnCoupleInfoRes does so with the
  // first answer.
  if (HasCouple() && m_CoupleInfo) OpenCoupleBoard();
}

// Polls, since changes of other couples are not notified.
void PersonalCouple::PollOtherCouple() {
  // The player's own couple is left out, as OnCoupleChange handles it.
  if (!m_Data || isMine) return;
  // The player's CoupleID has become 0 while the old info is still held, so the couple parted
  // since it was fetched.
  const bool haveParted = !HasCouple() && m_CoupleInfo;
  if (haveParted) m_CoupleInfo = nullptr;
  if (haveParted) ShowPlayer();
  // Without this reset, SendCoupleInfoReq would skip the request because the info is already
  // known.
  sendCoupleInfoOnce = false;
  if (HasCouple()) SendCoupleInfoReq();
  SetUI();
}

void PersonalCouple::OpenCoupleBoard() {
  UIManager::OpenWindow("CoupleBoardWindow", {std::shared_ptr<CoupleInfo>(m_CoupleInfo)});
}

void PersonalCouple::SendCoupleInfoReq() {
  SCRIPTED(PersonalCouple, SendCoupleInfoReq);
  // The first call sends and sets the flag. Later calls send again while m_CoupleInfo is empty,
  // but stop once it is filled.
  if (!std::exchange(sendCoupleInfoOnce, true) || !m_CoupleInfo)
    Client::Send<CS_PacketCoupleInfoReq>(
        [&](auto& request) { request.coupleid = static_cast<int>(m_Data->CoupleID); });
}

void PersonalCouple::OnCoupleInfoRes(const Bytes& stream) {
  SCRIPTED(PersonalCouple, OnCoupleInfoRes, stream);
  auto couple = Message::Read<CS_PacketCoupleInfoRes>(stream)->coupleinfo;
  // An answer can come after the tab was hidden, the player replaced or the couple parted, or can
  // concern another couple. The id must match the couple of the current player.
  if (!m_Root || !m_Root->IsActive() || !HasCouple() || !couple ||
      couple->coupleid != static_cast<int>(m_Data->CoupleID))
    return;
  const auto before = std::exchange(m_CoupleInfo, couple);
  SetUI();
  // The first answer opens the board, and so does a changed look. Polls that bring the same look
  // just redraw the tab.
  if (!before || !HaveSameLook(*before, *couple)) OpenCoupleBoard();
}

// Display

void PersonalCouple::ShowPanel(const std::string& which) {
  for (auto* panel : {"CoupleData", "NoCouple", "OtherNoCouple"}) GetChild(panel)->SetActive(panel == which);
}

void PersonalCouple::Write(const std::string& label, const std::string& text) {
  GetChildComponent<Label>(label)->SetText(text);
}

// Fills one half of the couple. place and end make up the node paths: "head1" and "gong" lead to
// CoupleData/coupleInfo/head1/TextureIcongong. Needs m_Data to tell the partner from the player
// shown.
void PersonalCouple::ShowPartner(const std::string& place, const std::string& end, int usersn,
                                 const std::string& nick, int level, int icon, const std::string& url,
                                 const std::string& md5) {
  const std::string head = kFacts + place;
  RoleData::GetHeadIcon(usersn, GetChildComponent<Image>(head + "/TextureIcon" + end), icon, url, md5);
  Write(head + "/LabelName" + end, nick);
  Write(head + "/LabelLevel" + end, Format("Lv.{0}", level));
  const bool isPartner = usersn != m_Data->ID;
  if (isPartner) m_PartnerId = usersn;
  // The shown player's own picture gets an empty handler, since their page is already open.
  OnTap(head + "/TextureIcon" + end,
        isPartner ? Callback<void()>(this, &PersonalCouple::OnClickLookCoupleInfo) : Callback<void()>([] {}));
}

void PersonalCouple::ShowCloseness() {
  const auto levels = DataManager::Instance()._coupleLevelExpDatas->GetUnits();
  const int last = static_cast<int>(levels.size()), level = m_CoupleInfo->closelevel;
  // Level 1 is at index 0. With a table of {100, 200, 300}, level 2 needs 200, and level 4 is
  // clamped to the last entry, 300. An empty table gives 0, and the check keeps clamp from getting
  // an upper bound below its lower one.
  const int needed = last ? levels[static_cast<std::size_t>(std::clamp(level, 1, last) - 1)] : 0;
  // Past the last level the bar is shown as full: level 4 in that table reads 300/300, whatever
  // closeexp holds.
  const int shown = level > last ? needed : m_CoupleInfo->closeexp;
  const std::string bar = kFacts + "couplelevel/ProgressBar";
  // A need of 0 shows a full bar instead of dividing by zero.
  GetChildComponent<ProgressBar>(bar)->SetValue(
      needed ? static_cast<float>(shown) / static_cast<float>(needed) : 1);
  Write(bar + "/LabelProgress", Format("{0}/{1}", shown, needed));
  Write(kFacts + "couplelevel/LabelCoupleLevel", Format("Lv.{0}", level));
}

void PersonalCouple::SetUI() {
  SCRIPTED(PersonalCouple, SetUI);
  if (!m_Data) return;
  if (!HasCouple()) {
    ShowPanel(isMine ? "NoCouple" : "OtherNoCouple");
    // This is about the person looking at the page, not the player shown.
    const bool isSingle = !RoleManager::Instance().SelfData()->CoupleID;
    Node *letter = GetChild(kSingle + "ButtonGaoBai"), *shop = GetChild(kSingle + "ButtonBuy");
    letter->SetActive(isSingle);  // only singles write love letters
    const Vector3 place = letter->LocalPosition();
    // The shop button mirrors the letter button: with the letter at x = -120 it goes to 120. With
    // the letter hidden it moves to the middle, x = 0. The letter's own place is not changed, so
    // repeated calls give the same result.
    return shop->SetLocalPosition({isSingle ? -place.x : 0, place.y, place.z});
  }
  // The couple is known by id but its details have not arrived; OnCoupleInfoRes calls again when
  // they do.
  if (!m_CoupleInfo) return;
  ShowPanel("CoupleData");
  const auto& couple = *m_CoupleInfo;
  ShowPartner("head1", "gong", couple.malesn, couple.malenick, couple.malelevel, couple.maleicon,
              couple.maleurl, couple.malemd5);
  ShowPartner("head2", "shou", couple.femalesn, couple.femalenick, couple.femalelevel, couple.femaleicon,
              couple.femaleurl, couple.femalemd5);
  // Without a ring, shows a pale one.
  constexpr float kPale = 0.35f;
  auto ring = GetChildComponent<Image>(kFacts + "ring/RingIcon");
  // ringcode 0 means no ring; the picture is then the first of the shop's ring list.
  ItemPicture::Show(
      ring, couple.ringcode ? ItemCell::ThingOf(couple.ringcode) : LoversTreeMgr::Ins().ringShopList().at(0));
  // Set in both cases, because the same image may still be pale from an earlier drawing.
  ring->SetAlpha(couple.ringcode ? 1 : kPale);
  ShowCloseness();
  // Days count from 1, so a couple formed just now is on day 1, not 0.
  Write(kFacts + "LabelCoupleDay", Format(Helper::GetLanguage(kDays), couple.couplesec / Spans::kDay + 1));
  Write(kFacts + "bless/LabelCoupleBless", std::to_string(couple.bless));
  Write(kFacts + "ranking/Labelranking",
        couple.rank ? Format(Helper::GetLanguage(kPlace), couple.rank) : Helper::GetLanguage(kNoPlace));
  if (isMine) {
    m_InputCoupleManifesto->SetPlaceholder(Helper::GetLanguage(kWordsHint));
    const auto own = LoversTreeMgr::Ins().coupleInfo;  // always up to date
    // Uses the fetched copy when the manager holds no couple. LatestMotto is given that motto so
    // that the player's edits can be taken into account.
    Follow(*m_InputCoupleManifesto, shownWords,
           CoupleEdits::Instance().LatestMotto((own ? *own : couple).notice));
    // Called directly, so the hint fits the text now in the field even if no change was signalled.
    OnManifestoChange();
    GetChild(kOwn + "ButtonBless")->SetActive(couple.couplestatus == COUPLE_STATUS::COUPLE_STATUS_MARRIAGE);
  } else {
    Write("CoupleData/stranger/LabelCoupleManifesto", couple.notice);
  }
}

// The own motto: sent with Return, or when the tab closes.

void PersonalCouple::OnManifestoChange() {
  SCRIPTED(PersonalCouple, OnManifestoChange);
  GetChild(kOwn + "LabelMineManifestoTip")->SetActive(m_InputCoupleManifesto->Value().empty());
}

void PersonalCouple::OnManifestoSubmit() {
  SCRIPTED(PersonalCouple, OnManifestoSubmit);
  CoupleEdits::Instance().SendMotto(*m_InputCoupleManifesto);
  // Marks the sent text as known, so OnClose finds no difference.
  shownWords = m_InputCoupleManifesto->Value();
}

// Shows changes of the couple: its motto, or a separation.
void PersonalCouple::OnCoupleChange(Args pars) {
  const auto tag = pars.Get<UITag>(0, UITag::ALL);
  // A notice without a tag counts as ALL. Others, such as the RedPacket one sent by
  // RecvRedPacketsTip, do not concern this tab. Before the first answer there is nothing to
  // update.
  if (!isMine || !m_CoupleInfo || (tag != UITag::Modify && tag != UITag::ALL)) return;
  // With the manager's couple gone, the two have parted, so the copy held here must go too.
  if (!LoversTreeMgr::Ins().coupleInfo) {
    m_CoupleInfo = nullptr;
    shownWords = m_InputCoupleManifesto->Value();  // so the next couple's motto replaces it
    ShowPlayer();
  }
  SetUI();
}

// Navigation

void PersonalCouple::onRingClick() {
  SCRIPTED(PersonalCouple, onRingClick);
  // The pale ring is not owned, so tapping it shows no tip.
  if (m_CoupleInfo && m_CoupleInfo->ringcode) ItemCell::ShowTip(m_CoupleInfo->ringcode);
}

void PersonalCouple::onBlessListClick() {
  SCRIPTED(PersonalCouple, onBlessListClick);
  UIManager::OpenWindow("BlessListViewWindow");
}

void PersonalCouple::OnSelfClickGaoBai() {
  SCRIPTED(PersonalCouple, OnSelfClickGaoBai);
  UIManager::OpenWindow("SocialSystemWindow");
}

void PersonalCouple::OnClickGaoBai() {
  SCRIPTED(PersonalCouple, OnClickGaoBai);
  LoversTreeMgr::Ins().SendConfession(m_Data->ID);
}

void PersonalCouple::OnClickBuy() {
  SCRIPTED(PersonalCouple, OnClickBuy);
  UIManager::OpenWindow("ShopWindow", {1});
}

void PersonalCouple::OnClickLookCoupleInfo() {
  SCRIPTED(PersonalCouple, OnClickLookCoupleInfo);
  // Remembered so that onUserInfoRes can pick out the answer. A tap on another partner replaces
  // it, and the earlier answer is then ignored.
  lookedFor = m_PartnerId;
  Client::Send<CS_PacketUserinfoDetailReq>([&](auto& request) { request.targetsn = m_PartnerId; });
}

// The answer may be to another window's request.
void PersonalCouple::onUserInfoRes(const Bytes& stream) {
  SCRIPTED(PersonalCouple, onUserInfoRes, stream);
  if (!lookedFor) return;
  auto partner = std::make_shared<RoleData>();
  // The id can be compared once the answer has been read into a RoleData, which then also serves
  // as the data for the new page.
  partner->UpdateUserInfoDetail(Message::Read<CS_PacketUserinfoDetailRes>(stream));
  if (partner->ID != lookedFor) return;
  // Cleared before the page opens, so a further answer about the same player does not open it
  // again.
  lookedFor = 0;
  UIManager::OpenWindow("EmptyWindowForReOpen");
  UIManager::OpenWindow("PersonalWindow", {partner});
}

// OnOpen does not register this handler. The tip appears just when the server's result passes the
// error check.
void PersonalCouple::OnCoupleConfessionRes(const Bytes& stream) {
  SCRIPTED(PersonalCouple, OnCoupleConfessionRes, stream);
  if (Helper::CheckServerErrorCode(Message::Read<CS_PacketCoupleConfessionRes>(stream)->res))
    TopUI::Instance().ShowTip(kLetterSent);
}
