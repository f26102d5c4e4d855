// The guild battle's start page: the step's remaining time, the sign-up, the rewards, and links.
#include "client/core/helper.hpp"
#include "client/guilds/battle/battle_parts.hpp"
#include "client/model/guilds/guild_battle_mgr.hpp"
#include "client/model/guilds/guild_manager.hpp"
#include "client/model/items/item.hpp"
#include "client/model/session/asked_once.hpp"
#include "client/pieces/item_cell.hpp"
#include "client/pieces/item_picture.hpp"
#include "client/protocol/messages/guild_battles.hpp"
#include "client/ui/ask_while_open.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/base/held.hpp"

using namespace Qm;

namespace {

constexpr int kSignedUp = 4283;
constexpr const char *kArena = "DanceGameArenaStageWindow", *kWinnersReward = "FAMILY_MATCH_SENIOR_GIFT",
                     *kUsualReward = "FAMILY_MATCH_ORDINARY_GIFT";

// Both the pictures and the tips look their item up here by config key, so a reward's picture and
// its tip stay in agreement.
std::shared_ptr<Item> Reward(const char* key) { return ItemCell::ThingOf(Helper::GetGlobalConfig(key)); }

void ShowRewardTip(const char* reward) {
  const auto item = Reward(reward);
  UIManager::OpenWindow("GuildBattleItemTip", {item->Name, item->Tip});
}

}  // namespace

// The battle plan supplies the countdown label and a tick that leads to the arena, while the
// server's sign-up answers supply the number of guilds and decide which of two buttons shows.
// OnOpen looks the nodes up before it asks for anything, because the answer handlers write
// straight into them.
class GuildBattleEnteredWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnClose() override;
  bool OnUpdate(float seconds) override;
  void SetTimerTick();
  void SetGuildNum(int cnt);  // hides the number below 1
  void onGuildBattleSignInfoRes(const Bytes& ms);
  void onGuildBattleSignRes(const Bytes& ms);

  void onBackClick();
  void onbisgzClick();
  void onjapmClick();
  void onReward1Click();
  void onReward2Click();
  void oncansaiClick();
  void onbmClick();
  void onbzClick();

  Ref<Label> _timelab, _rednum;
  // ShowSignedUp shows one of these and hides the other: `_baoming` sends the sign-up, `_cansai`
  // opens the selection of soldiers.
  Ref<Node> _baoming, _cansai;
  Held<GuildBattleMgr::BattlePlan> _GuildBattlePlan;
  // `_uplist` is the copy that OnUpdate walks through; SetTimerTick and OnClose change
  // `_guildbattleticks`.
  std::vector<std::shared_ptr<BattleParts::Tick>> _guildbattleticks, _uplist;

 private:
  void ShowSignedUp(bool isSigned);
};
CLASS(GuildBattleEnteredWindow, UIWindow);
FIELDS(GuildBattleEnteredWindow, _timelab, _baoming, _cansai, _rednum, _GuildBattlePlan, _guildbattleticks,
       _uplist);
// The plan is empty until SetTimerTick has run for the first time.
MAY_BE_NONE(GuildBattleEnteredWindow, _GuildBattlePlan);

void GuildBattleEnteredWindow::OnInit() {
  SCRIPTED(GuildBattleEnteredWindow, OnInit);
  Listen<CS_PacketBattleSignInfoRes>({this, &GuildBattleEnteredWindow::onGuildBattleSignInfoRes});
  Listen<CS_PacketBattleSignRes>({this, &GuildBattleEnteredWindow::onGuildBattleSignRes});
}

void GuildBattleEnteredWindow::OnOpen(Args pars) {
  SCRIPTED(GuildBattleEnteredWindow, OnOpen, pars);
  UIWindow::OnOpen(pars);
  StartUpdate();
  TopUI::Instance().HideAll();
  _timelab = GetChildComponent<Label>("mask/cc/tiplab");
  _rednum = GetChildComponent<Label>("mask/cc/rednum");
  _baoming = GetChild("mask/cc/Buttonbm");
  // `_cansai` holds Buttonbz, not Buttoncansai. The latter opens the list of gamers, and
  // ShowSignedUp does not touch it.
  _cansai = GetChild("mask/cc/Buttonbz");
  OnTap("mask/lt/ButtonBack", {this, &GuildBattleEnteredWindow::onBackClick});
  OnTap("mask/rt/btnbisgz", {this, &GuildBattleEnteredWindow::onbisgzClick});
  OnTap("mask/rt/btnjapm", {this, &GuildBattleEnteredWindow::onjapmClick});
  OnTap("mask/cc/reward1", {this, &GuildBattleEnteredWindow::onReward1Click});
  OnTap("mask/cc/reward2", {this, &GuildBattleEnteredWindow::onReward2Click});
  OnTap("mask/cc/Buttoncansai", {this, &GuildBattleEnteredWindow::oncansaiClick});
  OnTap("mask/cc/Buttonbm", {this, &GuildBattleEnteredWindow::onbmClick});
  OnTap("mask/cc/Buttonbz", {this, &GuildBattleEnteredWindow::onbzClick});
  ItemPicture::Show(GetChildComponent<Image>("mask/cc/reward1/Picture"), Reward(kWinnersReward));
  ItemPicture::Show(GetChildComponent<Image>("mask/cc/reward2/Picture"), Reward(kUsualReward));
  // Until the sign-up information arrives it is unknown whether the own guild takes part, so
  // neither button is offered and the number stays hidden.
  _baoming->SetActive(false);
  _cansai->SetActive(false);
  SetGuildNum(0);
  AskWhileOpen::Now(Root, [] { GuildBattleMgr::Instance().SendSignInfoReq(); });
  SetTimerTick();
}

void GuildBattleEnteredWindow::OnClose() {
  SCRIPTED(GuildBattleEnteredWindow, OnClose);
  _guildbattleticks.clear();  // a timer would pull the player back here
  UIWindow::OnClose();
  // These windows can be opened from this page and would otherwise stay behind without it.
  for (auto* window :
       {"GuildBattleRuleWindow", "GuildBattleGamersListWindow", "GuildBattleSelectSoldiersWindow"})
    UIManager::CloseWindow(window);
}

bool GuildBattleEnteredWindow::OnUpdate(float seconds) {
  SCRIPTED(GuildBattleEnteredWindow, OnUpdate, seconds);
  // A tick's action opens another window, and if that leads to OnClose, `_guildbattleticks` is
  // cleared in the middle of the loop. The copy keeps the iteration valid and its shared pointers
  // keep the running tick alive.
  _uplist = _guildbattleticks;
  for (auto& tick : _uplist) tick->update();
  return false;
}

void GuildBattleEnteredWindow::SetTimerTick() {
  SCRIPTED(GuildBattleEnteredWindow, SetTimerTick);
  auto& battle = GuildBattleMgr::Instance();
  _GuildBattlePlan = battle.GetNextBattlePlan();
  // The tick gets the remaining time once, as a number: a step that ends at 1000 with the clock at
  // 940 gives 60. The label is given the end itself and works out the rest anew whenever its text
  // is made.
  const auto left = static_cast<int>(_GuildBattlePlan->stependtime - battle.GetCurDateTime());
  // The step's number selects the text, so a step with the value 2 uses the key "battle_step_2".
  BattleParts::CountDown(
      _timelab, _GuildBattlePlan->stependtime,
      Helper::GetLanguage(Format("battle_step_{0}", static_cast<int>(_GuildBattlePlan->step))));
  // Assigning a new list drops the previous tick, so calling this again does not leave two timers
  // that both open the arena.
  _guildbattleticks = {std::make_shared<BattleParts::Tick>(
      static_cast<float>(left), [] { UIManager::OpenWindow(kArena); }, 1)};
}

void GuildBattleEnteredWindow::SetGuildNum(int cnt) {
  SCRIPTED(GuildBattleEnteredWindow, SetGuildNum, cnt);
  // The label's node is switched, not its text: a count of 0 leaves the old number in the hidden
  // label, and the next positive count overwrites it before it matters.
  _rednum->node->SetActive(cnt > 0);
  if (cnt > 0) _rednum->SetText(std::to_string(cnt));
}

// The sign-up

void GuildBattleEnteredWindow::ShowSignedUp(bool isSigned) {
  _baoming->SetActive(!isSigned);
  _cansai->SetActive(isSigned);
}

// The answer lists the guilds that have signed up. If it holds three and the own guild is among
// them, the number becomes 3 and `_cansai` replaces `_baoming`; without the own guild the number
// is the same but `_baoming` shows.
void GuildBattleEnteredWindow::onGuildBattleSignInfoRes(const Bytes& ms) {
  SCRIPTED(GuildBattleEnteredWindow, onGuildBattleSignInfoRes, ms);
  const auto guilds = Message::Read<CS_PacketBattleSignInfoRes>(ms)->guildinfo;
  ShowSignedUp(std::ranges::count(guilds, GuildManager::Instance().SelfGuildId,
                                  &GuildBattleSignedGuild::guildid) != 0);
  SetGuildNum(static_cast<int>(guilds.size()));
}

void GuildBattleEnteredWindow::onGuildBattleSignRes(const Bytes& ms) {
  SCRIPTED(GuildBattleEnteredWindow, onGuildBattleSignRes, ms);
  // A refused sign-up leaves the buttons as they are, so the player can try again.
  if (!Helper::CheckServerErrorCode(Message::Read<CS_PacketBattleSignRes>(ms)->res)) return;
  TopUI::Instance().ShowTip(kSignedUp);
  // The new request brings the number of guilds up to date. The buttons change at once, without
  // waiting for its answer.
  GuildBattleMgr::Instance().SendSignInfoReq();
  ShowSignedUp(true);
}

void GuildBattleEnteredWindow::onbmClick() {
  SCRIPTED(GuildBattleEnteredWindow, onbmClick);
  // Nothing on the page changes yet; onGuildBattleSignRes switches the buttons once the server has
  // agreed.
  AskedOnce::Ask<CS_PacketBattleSignReq>();
}

// Links

void GuildBattleEnteredWindow::onBackClick() {
  SCRIPTED(GuildBattleEnteredWindow, onBackClick);
  // This is the window that the step's tick opens as well.
  UIManager::OpenWindow(kArena);
}
void GuildBattleEnteredWindow::onbisgzClick() {
  SCRIPTED(GuildBattleEnteredWindow, onbisgzClick);
  BattleParts::OpenRules();
}
void GuildBattleEnteredWindow::onjapmClick() {
  SCRIPTED(GuildBattleEnteredWindow, onjapmClick);
  GuildBattleMgr::Instance().OpenSofaDlg();
}
void GuildBattleEnteredWindow::onReward1Click() {
  SCRIPTED(GuildBattleEnteredWindow, onReward1Click);
  ShowRewardTip(kWinnersReward);
}
void GuildBattleEnteredWindow::onReward2Click() {
  SCRIPTED(GuildBattleEnteredWindow, onReward2Click);
  ShowRewardTip(kUsualReward);
}
void GuildBattleEnteredWindow::oncansaiClick() {
  SCRIPTED(GuildBattleEnteredWindow, oncansaiClick);
  UIManager::OpenWindow("GuildBattleGamersListWindow");
}
void GuildBattleEnteredWindow::onbzClick() {
  SCRIPTED(GuildBattleEnteredWindow, onbzClick);
  UIManager::OpenWindow("GuildBattleSelectSoldiersWindow");
}
