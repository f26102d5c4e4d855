// Members' contributions to their guild, and the benefits: more member places and better gifts.
#include "client/config/data_manager.hpp"
#include "client/core/texts.hpp"
#include "client/model/guilds/guild_manager.hpp"
#include "client/model/items/item.hpp"
#include "client/pieces/item_cell.hpp"
#include "client/pieces/picture.hpp"
#include "client/protocol/messages/guilds.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/lists/short_list.hpp"

using namespace Qm;

namespace {
enum Language { kHolds = 2341, kGift = 2342, kOfGuild = 3002 };
}  // namespace

// One way to contribute: a price in gold (0) or diamonds (1), and its value. Used by scripts.
class GuildContributionInfo : public ChildWindow {
 public:
  explicit GuildContributionInfo(Node* root) : ChildWindow(root) {}
  void setup(int playerValue, int guildValue, int tokenType, int tokenValue);
  bool OnClick();  // false if the player cannot pay, which is shown
  int getPlayerValue();
  int getGuildValue();
  int tokenType = 0, tokenValue = 0, playerValue = 0, guildValue = 0;
};
CLASS(GuildContributionInfo, ChildWindow);
CONSTRUCTOR(GuildContributionInfo, Node*);
FIELDS(GuildContributionInfo, tokenType, tokenValue, playerValue, guildValue);

void GuildContributionInfo::setup(int playerValue, int guildValue, int tokenType, int tokenValue) {
  SCRIPTED(GuildContributionInfo, setup, playerValue, guildValue, tokenType, tokenValue);
}

bool GuildContributionInfo::OnClick() {
  SCRIPTED(GuildContributionInfo, OnClick);
  const auto me = RoleManager::Instance().SelfData();
  // A text id of 0 stands for "can pay". The price itself is enough: 100 gold covers a price of
  // 100, and 99 does not. Token types other than 0 and 1 are not checked and count as payable.
  const int lack = tokenType == 0 && me->Gold < tokenValue      ? Texts::kTooLittleGold
                   : tokenType == 1 && me->Diamond < tokenValue ? Texts::kTooFewDiamonds
                                                                : 0;
  if (lack) Box::Tell(lack);
  // Nothing is bought here; the caller acts on the result.
  return !lack;
}

int GuildContributionInfo::getPlayerValue() {
  SCRIPTED(GuildContributionInfo, getPlayerValue);
  return playerValue;
}

int GuildContributionInfo::getGuildValue() {
  SCRIPTED(GuildContributionInfo, getGuildValue);
  return guildValue;
}

// Buys several steps of member places. The server sells one step per request, so they are sent in turn.
class GuildExpansionWindow : public UIWindow {
 public:
  void OnInit() override {
    SCRIPTED(GuildExpansionWindow, OnInit);
    Listen<CS_PacketGuildEnlargeRes>({this, &GuildExpansionWindow::onGuildEnlargeRes});
    Listen<CS_PacketGuildMyInfoRes>([this](const Bytes&) {  // purchases by others change the price
      // During a purchase expandCost holds what is left of the confirmed total. Offer would
      // overwrite it with a new price and so defeat the comparison in Buy.
      if (!awaited) Offer();
    });
    Listen(MH_Reconnect, MA_Refresh, [this](Args news) {
      // Without a purchase under way the window stays open. The flag at index 1 counts as false
      // when it is absent.
      if (awaited && news.Get<bool>(1, false)) onBtnCancelClicked();  // the page below shows what was bought
    });
  }
  void OnOpen(Args pars) override {
    SCRIPTED(GuildExpansionWindow, OnOpen, pars);
    OnTap("Mask/Bottom/btn_ensure", {this, &GuildExpansionWindow::onBtnEnsureClicked});
    OnTap("Mask/Bottom/btn_cancel", {this, &GuildExpansionWindow::onBtnCancelClicked});
    OnTap("Mask/Board/Number/btn_increase", {this, &GuildExpansionWindow::onBtnIncClicked});
    OnTap("Mask/Board/Number/btn_decrease", {this, &GuildExpansionWindow::onBtnDecClicked});
    // Offer ends in Step(0), which raises this 0 to minValue, so the window opens with one step
    // selected.
    number = 0;
    Offer();
  }
  void refreshCost() {
    SCRIPTED(GuildExpansionWindow, refreshCost);
    // This is the total for all selected steps, and also the amount that Buy later holds the
    // server's prices against.
    expandCost = GuildManager::Instance().EnlargePrice(Times());
    GetChildComponent<Label>("Mask/Board/Number/lab_number")->SetText(std::to_string(number));
    GetChildComponent<Label>("Mask/Board/Cost/lab_cost")->SetText(std::to_string(expandCost));
  }
  void onBtnIncClicked() {
    SCRIPTED(GuildExpansionWindow, onBtnIncClicked);
    Step(minValue);
  }
  void onBtnDecClicked() {
    SCRIPTED(GuildExpansionWindow, onBtnDecClicked);
    Step(-minValue);
  }
  void onBtnEnsureClicked() {
    SCRIPTED(GuildExpansionWindow, onBtnEnsureClicked);
    // The button is disabled during a purchase as well; this check keeps a second run from
    // starting should a click still get through.
    if (!awaited) Buy(Times());
  }
  void onBtnCancelClicked() {
    SCRIPTED(GuildExpansionWindow, onBtnCancelClicked);
    UIManager::CloseWindow(Name(), true);
  }
  void onGuildEnlargeRes(const Bytes& ms) {
    SCRIPTED(GuildExpansionWindow, onGuildEnlargeRes, ms);
    if (!awaited) return Offer();  // bought in another window
    if (Message::Read<CS_PacketGuildEnlargeRes>(ms)->res != ret_error_code{}) {
      // Ends the run and enables the button again. Steps answered successfully before this one
      // stay bought, so Offer works out what can still be chosen.
      SetAwaitedAnswers(0);  // GuildManager has shown why
      return Offer();
    }
    // The count includes the step just answered. Three steps run as Buy(3), Buy(2) and Buy(1),
    // each started by the answer to the one before, and the third answer closes the window.
    if (awaited > 1)
      Buy(awaited - 1);
    else
      onBtnCancelClicked();
  }
  // number counts member places, not steps; minValue is the size of one step in places.
  int minValue = 1, maxValue = 0, number = 0, expandCost = 0;

 private:
  // Turns places into steps: 10 places at 5 per step are 2 purchases. The lower bound of 1
  // prevents a division by zero if the configured step size is 0.
  int Times() const { return number / std::max(minValue, 1); }
  void Offer() {
    const auto& guild = GuildManager::Instance().MyGuild();
    minValue = Helper::GetGlobalConfig("FAMILY_EXPAND_NUM");
    // The places still open to the guild are its level's limit less what it has now, so 50 against
    // 40 leaves 10.
    maxValue = GuildManager::LevelRow(guild.level)->maxuser - guild.maxuser;
    // A step of 0 keeps the selection but fits it to the new limits and redraws number and cost.
    Step(0);
  }
  void Step(int more) {
    // The lower bound is applied last and wins over the upper one: with minValue 5 and maxValue 3
    // the result is 5, so the selection stays at one step or more.
    number = std::max(std::min(number + more, maxValue), minValue);
    refreshCost();
  }
  // Buys the next of `steps` steps, if their total price is still as shown.
  void Buy(int steps) {
    auto& guild = GuildManager::Instance();
    const int price = guild.EnlargePrice();
    // Compares the total for the remaining steps with what the player agreed to. If three steps
    // cost 10, 12 and 14, expandCost starts at 36 and drops to 26 after the first request, so the
    // next call expects 26 for two steps. A price changed in the meantime stops the run here.
    const bool isAsShown = guild.EnlargePrice(steps) == expandCost;
    if (!isAsShown) Helper::CheckServerErrorCode(ret_error_code::ERROR_SHOP_BUY_UNKNOWN);
    // Enlarge is not called once the price differs. If it returns false, no answer is awaited, and
    // Offer below shows the current price again.
    const bool isOnItsWay = isAsShown && guild.Enlarge(price);
    SetAwaitedAnswers(isOnItsWay ? steps : 0);
    if (isOnItsWay)
      expandCost -= price;
    else
      Offer();
  }
  // Changes the count and the button together, so that the button is disabled exactly while an
  // answer is awaited. Set awaited through this method, not directly.
  void SetAwaitedAnswers(int answers) {
    awaited = answers;
    GetChildComponent<Button>("Mask/Bottom/btn_ensure")->SetIsEnabled(!awaited);
  }
  // Steps not yet answered, including the one on its way; 0 means that no purchase is running.
  int awaited = 0;
};
CLASS(GuildExpansionWindow, UIWindow);
FIELDS(GuildExpansionWindow, minValue, maxValue, number, expandCost);

// A gift for the daily sign-in, and the levels that unlock it.
class GuildGiftReviewInfo : public ChildWindow {
 public:
  explicit GuildGiftReviewInfo(Node* root) : ChildWindow(root) {}
  void setup(std::shared_ptr<GuildGiftOpen> guildGiftOpenCfg) {
    SCRIPTED(GuildGiftReviewInfo, setup, guildGiftOpenCfg);
    // Kept because onGiftInfoClicked looks up the gift's contents by this level.
    GiftLevel = guildGiftOpenCfg->gift_level;
    GetChildComponent<Label>("lab_player_level")
        ->SetText(Format("Lv.{0}", guildGiftOpenCfg->player_contributellevel));
    GetChildComponent<Label>("lab_guild_level")
        ->SetText(Format("Lv.{0}{1}", guildGiftOpenCfg->guild_level, Helper::GetLanguage(kOfGuild)));
    // The unlocking levels come from the row passed in, but the icon is in the gift table, under
    // the gift level. With an empty icon name the picture is left as it is.
    const auto icon = DataManager::Instance()._guildGiftDatas->GetUnit(GiftLevel)->icon;
    if (!icon.empty()) ShowPicture(*GetChildComponent<Image>("Item/Bg/tex_item"), "GuildIconPreview", icon);
  }
  int GiftLevel = 0;
};
CLASS(GuildGiftReviewInfo, ChildWindow);
CONSTRUCTOR(GuildGiftReviewInfo, Node*);
FIELDS(GuildGiftReviewInfo, GiftLevel);

class GuildGiftReviewWindow : public UIWindow {
 public:
  void OnOpen(Args pars) override {
    SCRIPTED(GuildGiftReviewWindow, OnOpen, pars);
    OnTap("Mask/Board/Background/btn_close", {this, &GuildGiftReviewWindow::onBtnCloseClicked});
    FillRows(GetChild("Mask/Board/gift_list/Grid/GiftInfo"), gifts,
             DataManager::Instance()._guildGiftOpenDatas->GetUnits(),
             [this](GuildGiftReviewInfo& cell, const auto& entry) {
               cell.m_Root->name = Format("gift_{0}", entry.row->gift_level);
               cell.setup(entry.row);
               // The click handler keeps a pointer to the cell. The cells are held by unique_ptr
               // in gifts, so their addresses do not move when the vector grows; storing them by
               // value would break this.
               cell.m_Root->Need<Button>()->onClick.Set(
                   {this, [this, shown = &cell] { onGiftInfoClicked(shown); }});
             });
    GetChildComponent<ScrollView>("Mask/Board/gift_list")->ResetPosition();
  }
  void onGiftInfoClicked(GuildGiftReviewInfo* cell) {
    SCRIPTED(GuildGiftReviewWindow, onGiftInfoClicked, cell);
    const auto gift = DataManager::Instance()._guildGiftDatas->GetUnit(cell->GiftLevel);
    std::string body = Helper::GetLanguage(kHolds);
    // dataid and max_ run in parallel, one entry per item. The checked access throws if max_ is
    // the shorter of the two.
    for (std::size_t i = 0; i < gift->dataid.size(); ++i)
      body += Format("\n{0}  {1}", ItemCell::ThingOf(gift->dataid[i])->Name, gift->max_.at(i));
    UIManager::OpenWindow("ItemTipCenter",
                          {Format(Helper::GetLanguage(kGift), cell->GiftLevel), body, false, Value()});
  }
  void onBtnCloseClicked() {
    SCRIPTED(GuildGiftReviewWindow, onBtnCloseClicked);
    UIManager::CloseWindow(Name(), true);
  }

 private:
  std::vector<std::unique_ptr<GuildGiftReviewInfo>> gifts;
};
CLASS(GuildGiftReviewWindow, UIWindow);
