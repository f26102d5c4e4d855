/*
 * Lists the star rewards of one game mode and lets the player collect the one that is due. Opening
 * the window stores the mode, fills the rows and then requests the star information; both answers
 * it listens for fill the rows again. Each filling works out whether a row can be collected, and a
 * tap relies on that stored result. The stars and the taken rewards come from MusicManager, the
 * reward list from DataManager.
 */
#include "client/config/data_manager.hpp"
#include "client/core/helper.hpp"
#include "client/core/path_manager.hpp"
#include "client/model/items/item.hpp"
#include "client/model/platform/ali_collection.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/session/asked_once.hpp"
#include "client/model/songs/music_manager.hpp"
#include "client/net/client.hpp"
#include "client/pieces/item_cell.hpp"
#include "client/pieces/item_picture.hpp"
#include "client/protocol/messages/matches.hpp"
#include "client/resources/resource_loader.hpp"
#include "client/ui/ask_while_open.hpp"
#include "client/ui/child_window.hpp"
#include "client/ui/lists/short_list.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/base/held.hpp"
#include "engine/widgets/widgets.hpp"

// One reward; the rewards can only be collected in order.
class StarRewardItem : public ChildWindow {
 public:
  explicit StarRewardItem(Node* cell);
  void Init(Qm::GAMEMODE mode, std::shared_ptr<Qm::StarReward> reward);
  void OnClickItem();

  // Set by Init. ItemCode and a tap on a collectable row read it without a test, so Init has to
  // come first.
  Held<Qm::StarReward> m_Data;
  Qm::GAMEMODE m_Mode{};
  bool m_CanGet = false;

 private:
  int ItemCode() const;
};

// The rewards for the stars of a game mode. Opened with [mode].
class StarRewardWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void UpdateUI();
  void OnRoomStarGetRes(const Bytes& stream);
  void OnClickClose();

  Qm::GAMEMODE m_CurMode{};
  std::vector<std::shared_ptr<StarRewardItem>> m_RewardItems;
};

CLASS(StarRewardItem, ChildWindow);
CONSTRUCTOR(StarRewardItem, Node*);
FIELDS(StarRewardItem, m_Data, m_Mode, m_CanGet);
CLASS(StarRewardWindow, UIWindow);
FIELDS(StarRewardWindow, m_CurMode, m_RewardItems);

namespace {
constexpr int kNotNow = 414, kSourceOfGain = 9174;
}  // namespace

StarRewardItem::StarRewardItem(Node* cell) : ChildWindow(cell) {
  Listener::Get(cell)->onClick.Set([self = Ref(this)](Node*) {
    if (self) self->OnClickItem();
  });
}

int StarRewardItem::ItemCode() const {
  // Each reward has two item codes, and every gender other than Boy gets femaleid.
  return RoleManager::Instance().SelfData()->Gender == Gender::Boy ? m_Data->maleid : m_Data->femaleid;
}

void StarRewardItem::Init(Qm::GAMEMODE mode, std::shared_ptr<Qm::StarReward> reward) {
  SCRIPTED(StarRewardItem, Init, mode, reward);
  m_Mode = mode;
  m_Data = reward;
  auto item = ItemCell::ThingOf(ItemCode());
  GetChildComponent<Label>("LabelStarNum")->SetText(std::to_string(reward->starnum));
  GetChildComponent<Label>("LabelItemNum")->SetText(Helper::GetItemNumStr(item, reward->num));
  const bool isFragment = item->Type == static_cast<int>(Qm::BIGTYPE::BIGTYPE_FRAG);
  GetChild("spr_fragment")->SetActive(isFragment);
  // A fragment shows its own sprite, and the texture is then left as it was.
  if (!isFragment) ItemPicture::Show(GetChildComponent<Image>("Texture"), item);

  int nextId = 0;
  const int stars = MusicManager::Instance().GetModeSongStars(mode);
  const int needed = DataManager::Instance()._starRewardDatas->GetNextNeedStar(mode, stars, nextId);
  const bool isClaimed = MusicManager::Instance().IsStarRewardTaken(reward->id);
  // Only the row whose ID GetNextNeedStar returned can be collected. With 12 stars, 10 needed and
  // ID 3 returned, row 3 is open unless it was taken, while row 4 stays closed.
  m_CanGet = stars >= needed && !isClaimed && nextId == reward->id;
  GetChild("HasGet")->SetActive(isClaimed);
  GetChild("Canget")->SetActive(m_CanGet);
}

void StarRewardItem::OnClickItem() {
  SCRIPTED(StarRewardItem, OnClickItem);
  if (!m_CanGet) return TopUI::Instance().ShowTip(kNotNow);
  AskedOnce::Ask<Qm::CS_PacketRoomStarGetReq>([&](auto& request) { request.id = m_Data->id; });
  // Hides the mark at once instead of waiting for the answer; the next Init decides again whether
  // to show it.
  GetChild("Canget")->SetActive(false);
  // Code and count are copied into the callback, so a later refill of this row cannot change what
  // is reported.
  MethodCallback1 report([code = ItemCode(), count = m_Data->num] {
    AliCollection::gainItems(Helper::GetLanguage(kSourceOfGain), code, count);
  });
  AliCollection::Instance().Push("ROOM_STAR_GET", report);
}

void StarRewardWindow::OnInit() {
  SCRIPTED(StarRewardWindow, OnInit);
  Listen<Qm::CS_PacketRoomStarGetRes>({this, &StarRewardWindow::OnRoomStarGetRes});
  Listen<Qm::CS_PacketStarInfoRes>([this](const Bytes&) { UpdateUI(); });
  OnTap("Mask", {this, &StarRewardWindow::OnClickClose});
  OnTap("Board/Close", {this, &StarRewardWindow::OnClickClose});
}

void StarRewardWindow::OnOpen(Args pars) {
  SCRIPTED(StarRewardWindow, OnOpen, pars);
  // The first parameter has to be the game mode.
  m_CurMode = pars.Get<Qm::GAMEMODE>(0);
  // Shows what is already known before asking, so the list does not wait for an answer.
  UpdateUI();
  AskWhileOpen::Again(Root, [] { MusicManager::Instance().GetStarInfoReq(); });
}

void StarRewardWindow::UpdateUI() {
  SCRIPTED(StarRewardWindow, UpdateUI);
  const auto rewards = DataManager::Instance()._starRewardDatas->GetStarRewards(m_CurMode);
  // A mode without rewards is given a newly made, empty list, so the row filling needs no special
  // case.
  FillRows(GetChild("Scroll View/Grid/StarRewardItem"), m_RewardItems,
           rewards ? *rewards : DataStarRewardLoader::Rewards(),
           [this](StarRewardItem& cell, auto& reward, int i) {
             cell.m_Root->name = std::to_string(i);
             cell.Init(m_CurMode, reward.second);
           });
}

// The answer's bytes are not read here. The rows are filled from what MusicManager knows at this
// moment, so it must have recorded the claim by then for the row to appear as taken.
void StarRewardWindow::OnRoomStarGetRes(const Bytes& stream) {
  SCRIPTED(StarRewardWindow, OnRoomStarGetRes, stream);
  UpdateUI();
}

void StarRewardWindow::OnClickClose() {
  SCRIPTED(StarRewardWindow, OnClickClose);
  Qm::UIManager::CloseWindow(Name(), true);
}
