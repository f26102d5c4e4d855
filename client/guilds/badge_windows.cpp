// The guild's badges: one per kind, to unlock and improve, and one to display. The founder of a guild chooses
// its first badge here.
#include "client/config/data_manager.hpp"
#include "client/guilds/guild_cells.hpp"
#include "client/model/guilds/guild_manager.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/pieces/payment.hpp"
#include "client/protocol/messages/guilds.hpp"
#include "client/ui/lists/short_list.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/ui/ui_window.hpp"
#include "client/world/scene/effect_target.hpp"
#include "engine/base/held.hpp"

using namespace Qm;

namespace {

// Text ids for Helper::GetLanguage. kTooDear and kPayable are patterns that take four values in
// this order: the cost, the kSoFar text, the guild's points, and the cost again.
enum Language {
  kImprove = 2343,
  kUnlock = 2344,
  kBest = 2345,
  kTooDear = 2474,
  kPayable = 2475,
  kSoFar = 5003
};
constexpr int kGuildLevel = 1;  // kind of the badge that shows the guild's level
// Marked for a founder whose choice has no row in the badge table.
constexpr int kFirstBadge = 1001;
const Color kShown(1, 1, 1, 1), kLocked(0, 0, 0, 0.35f);

auto& Rows() { return *DataManager::Instance()._guildBadgeDatas; }
// Gives null for an id without a row. The detail window relies on this to find out that a badge
// has no next level.
std::shared_ptr<GuildBadge> RowOf(int badge) {
  return Rows().ContainsKey(badge) ? Rows().GetUnit(badge) : nullptr;
}
GuildInfoDetail& Guild() { return GuildManager::Instance().MyGuild(); }
// A player without a guild id counts as a founder, so both the grid and its cells change their
// behaviour on this one test.
bool IsCreatingGuild() { return !GuildManager::Instance().SelfGuildId; }
// Looks for the exact id, so a lower level of an owned badge does not count: onGuildIconOpenRes
// replaces the old level with the new one.
bool IsOwned(int badge) { return std::ranges::count(GuildManager::Instance().iconList, badge) > 0; }

}  // namespace

// One cell of the grid. It is filled when the window opens and again when its badge is unlocked or
// improved, so SetData sets each part for both the open and the locked case.
class GuildIconInfo : public ChildWindow {
 public:
  explicit GuildIconInfo(Node* root) : ChildWindow(root) {}
  void SetData(std::shared_ptr<GuildBadge> badge) {
    SCRIPTED(GuildIconInfo, SetData, badge);
    GuildBagInfo = badge;
    GuildEmblem::Show(GetChildComponent<Image>("tex_icon"), badge->id);
    const bool isOpen = IsCreatingGuild() || IsOwned(badge->id);
    GetChildComponent<Image>("tex_icon")->SetColor(isOpen ? kShown : kLocked);
    GetChildComponent<Label>("lab_name")->SetText(badge->name);
    GetChild("fg")->SetActive(isOpen);
    // A founder has no guild badge to compare with, so the mark stays off here and
    // GuildIconWindow::OnOpen sets it after filling the cells.
    setUse(!IsCreatingGuild() && badge->id == Guild().icon);
  }
  void setUse(bool isWorn) {
    SCRIPTED(GuildIconInfo, setUse, isWorn);
    GetChild("use")->SetActive(isWorn);
  }
  // The row on show. Clicks and marks read the id from here, so a new level given to SetData also
  // changes what a click opens.
  Held<GuildBadge> GuildBagInfo;
};
CLASS(GuildIconInfo, ChildWindow);
CONSTRUCTOR(GuildIconInfo, Node*);
FIELDS(GuildIconInfo, GuildBagInfo);
MAY_BE_NONE(GuildIconInfo, GuildBagInfo);

// The grid with one cell per kind. A founder picks a badge and leaves; a guild member goes on to
// GuildIconDetailWindow, and the answers to what is done there come back to the two handlers here.
class GuildIconWindow : public UIWindow {
 public:
  void OnInit() override {
    SCRIPTED(GuildIconWindow, OnInit);
    Listen<CS_PacketGuildModifyIconRes>({this, &GuildIconWindow::onGuildModifyIconRes});
    Listen<CS_PacketGuildIconRes>({this, &GuildIconWindow::onGuildIconOpenRes});
  }
  void OnOpen(Args pars) override {
    SCRIPTED(GuildIconWindow, OnOpen, pars);
    OnTap("Mask/Board/Background/btn_close", {this, &GuildIconWindow::onBtnCloseClicked});
    // Keyed by kind, which gives one cell per kind and sorts the cells by it. Owned badges go in
    // first.
    std::map<int, std::shared_ptr<GuildBadge>> kinds;
    if (!IsCreatingGuild())
      for (int badge : GuildManager::Instance().iconList)
        if (auto row = RowOf(badge)) kinds[GuildManager::getIconType(badge)] = row;
    // Kinds the guild has no badge of are shown by their first level. try_emplace keeps an entry
    // that is already there, so an owned level 3 is not replaced by level 1.
    for (auto [id, row] : Rows().GetUnits())
      if (GuildManager::getIconLevel(row->id) == 1)
        kinds.try_emplace(GuildManager::getIconType(row->id), row);
    auto original = GetChild("Mask/Board/icon_view/GuildIconInfo");
    FillRows(original, iconInfoList, kinds | std::views::values, [&](GuildIconInfo& cell, auto& row, int i) {
      constexpr int kInARow = 4, kAcross = 180, kDown = 236;
      cell.m_Root->name = Format("icon_{0}", i);
      cell.m_Root->SetLocalPosition(original->LocalPosition() + Vector3(float(kAcross * (i % kInARow)),
                                                                        float(-kDown * (i / kInARow)), 0));
      cell.SetData(row);
      cell.m_Root->Need<Button>()->onClick.Set({this, [this, shown = &cell] { onIconInfoClicked(shown); }});
    });
    if (!IsCreatingGuild()) return;
    // The second parameter is one less than the badge id: 1000 stands for badge 1001. If the
    // result has no row, the mark goes to kFirstBadge.
    const int chosen = pars.Get<int>(1, 0) + 1;
    for (auto& cell : iconInfoList)
      cell->setUse(cell->GuildBagInfo->id == (RowOf(chosen) ? chosen : kFirstBadge));
  }
  // A founder's choice is only dispatched inside the client, with no request to the server from
  // here, and the window closes.
  void onIconInfoClicked(GuildIconInfo* cell) {
    SCRIPTED(GuildIconWindow, onIconInfoClicked, cell);
    if (IsCreatingGuild()) {
      ClientMsgDispatcher::Instance().Dispatch(MH_Guild, MA_SetIcon, {cell->GuildBagInfo->id});
      return onBtnCloseClicked();
    }
    UIManager::OpenWindow("GuildIconDetailWindow", {cell->GuildBagInfo->id});
  }
  void refreshUse() {
    SCRIPTED(GuildIconWindow, refreshUse);
    for (auto& cell : iconInfoList) cell->setUse(cell->GuildBagInfo->id == Guild().icon);
  }
  void onBtnCloseClicked() {
    SCRIPTED(GuildIconWindow, onBtnCloseClicked);
    UIManager::CloseWindow(Name(), true);
  }
  // A refusal is dropped without a word because GuildIconDetailWindow listens to the same answer
  // and passes its code to CheckServerErrorCode.
  void onGuildModifyIconRes(const Bytes& ms) {
    SCRIPTED(GuildIconWindow, onGuildModifyIconRes, ms);
    auto answer = Message::Read<CS_PacketGuildModifyIconRes>(ms);
    if (answer->res != ret_error_code{}) return;
    // Must be stored before the next two calls, as both read the guild's badge from here.
    Guild().icon = answer->icon;
    ReportIconChange();
    refreshUse();
  }
  // Takes in a badge just unlocked or improved. It is also called directly by
  // GuildIconDetailWindow, with an answer encoded there.
  void onGuildIconOpenRes(const Bytes& ms) {
    SCRIPTED(GuildIconWindow, onGuildIconOpenRes, ms);
    auto answer = Message::Read<CS_PacketGuildIconRes>(ms);
    if (answer->res != ret_error_code{}) return;
    const int badge = answer->guildicon, kind = GuildManager::getIconType(badge);
    // If the guild wears this kind, it now wears the new level. This has to come before SetData
    // below, which compares the cell's badge with the guild's to set the mark.
    if (GuildManager::getIconType(Guild().icon) == kind) Guild().icon = badge;
    auto& owned = GuildManager::Instance().iconList;
    // Levels of a kind have consecutive ids, so 1003 takes the place of 1002. For a first level
    // there is no earlier one to remove.
    std::erase(owned, badge - 1);
    owned.push_back(badge);
    if (const auto row = RowOf(badge))
      for (auto& cell : iconInfoList)
        if (GuildManager::getIconType(cell->GuildBagInfo->id) == kind) cell->SetData(row);
    ReportIconChange();
  }

 private:
  // Expects Guild().icon to be up to date already. It also runs when a badge that isn't worn was
  // bought, because the guild's points have changed.
  void ReportIconChange() {
    ClientMsgDispatcher::Instance().Dispatch(MH_Guild, MA_SetIcon, {Guild().icon});
    GameNetHandler::Instance().GetSelfUserInfoReq();
    GuildManager::Instance().MyInfoReq();  // updates the guild's points, and the badge in GuildWindow
  }
  // Owns the cells. The click handlers keep plain pointers to them, which stay valid when the
  // vector grows because each cell is allocated on its own.
  std::vector<std::unique_ptr<GuildIconInfo>> iconInfoList;
};
CLASS(GuildIconWindow, UIWindow);

// One badge with its two buttons: wear it, or buy nextGuildBadgeCfg, which is the badge itself
// while locked and its next level once owned.
class GuildIconDetailWindow : public UIWindow {
 public:
  void OnInit() override {
    SCRIPTED(GuildIconDetailWindow, OnInit);
    Listen<CS_PacketGuildIconProcessRes>({this, &GuildIconDetailWindow::onGuildIconProcessRes});
    Listen<CS_PacketGuildModifyIconRes>({this, &GuildIconDetailWindow::onGuildModifyIconRes});
    payment.Watch<CS_PacketGuildIconRes>(*this, {this, &GuildIconDetailWindow::onGuildIconOpenRes});
  }
  // Needs exactly one parameter, the id of a badge that has a row; the grid takes it from the row
  // of the clicked cell.
  void OnOpen(Args pars) override {
    SCRIPTED(GuildIconDetailWindow, OnOpen, pars);
    if (pars.size() != 1) return LogError("Error params");
    iconId = pars.Get<int>(0);
    guildBadgeCfg = RowOf(iconId);
    const bool isOwned = IsOwned(iconId);
    // For an owned 1003 the target is 1004; for a locked 1001 it is 1001 itself.
    nextGuildBadgeCfg = isOwned ? RowOf(iconId + 1) : guildBadgeCfg;
    OnTap("Mask", {this, &GuildIconDetailWindow::onBtnCloseClicked});
    OnTap("Mask/Board/Buttons/btn_equip", {this, &GuildIconDetailWindow::onBtnEquipClicked});
    OnTap("Mask/Board/Buttons/btn_promote", {this, &GuildIconDetailWindow::onBtnPromoteClicked});
    GuildEmblem::Show(GetChildComponent<Image>("Mask/Board/Icon/tex_icon"), iconId);
    Write("Information/lab_name", guildBadgeCfg->name);
    Write("Buttons/btn_promote/Label", Helper::GetLanguage(isOwned ? kImprove : kUnlock));
    GetChildComponent<Button>("Mask/Board/Buttons/btn_equip")->SetIsEnabled(isOwned);
    // onBtnPromoteClicked reads the target without testing it, so the button must be disabled when
    // there is none.
    GetChildComponent<Button>("Mask/Board/Buttons/btn_promote")->SetIsEnabled(nextGuildBadgeCfg != nullptr);
    Write("Information/lab_condition", nextGuildBadgeCfg ? "" : Helper::GetLanguage(kBest));
    Write("Information/lab_cost", "");
    if (nextGuildBadgeCfg) {
      const int points = Guild().point_canuse;
      // Points only select the text. They do not disable the button.
      Write("Information/lab_cost",
            Format(Helper::GetLanguage(points < nextGuildBadgeCfg->cost ? kTooDear : kPayable),
                   nextGuildBadgeCfg->cost, Helper::GetLanguage(kSoFar), points, nextGuildBadgeCfg->cost));
      // Progress for this kind is the guild's level, known here already. For other kinds the
      // condition stays blank until onGuildIconProcessRes gets the server's figure.
      if (GuildManager::getIconType(iconId) == kGuildLevel)
        ShowCondition(Guild().level);
      else
        Client::Send<CS_PacketGuildIconProcessReq>(
            [&](auto& request) { request.guildicon = nextGuildBadgeCfg->id; });
    }
    // A value below 1 means the badge has no effect. Steps that don't concern the effect belong
    // above this return.
    if (guildBadgeCfg->uieffect < 1) return;
    auto effect = GetChildComponent<EffectTarget>("Mask/Board/Icon/eff");
    effect->setEffectId(guildBadgeCfg->uieffect);
    effect->ShowEffect(0);
    effect->node->SetLayerOfTree(Root->layer);
  }
  void onGuildIconProcessRes(const Bytes& ms) {
    SCRIPTED(GuildIconDetailWindow, onGuildIconProcessRes, ms);
    // ShowCondition reads the target, so an answer is ignored when there is none.
    if (nextGuildBadgeCfg) ShowCondition(Message::Read<CS_PacketGuildIconProcessRes>(ms)->process);
  }
  void onBtnEquipClicked() {
    SCRIPTED(GuildIconDetailWindow, onBtnEquipClicked);
    // The badge is worn already, so there is nothing to ask the server.
    if (iconId == Guild().icon) return onBtnCloseClicked();
    Client::Send<CS_PacketGuildModifyIconReq>([&](auto& request) { request.icon = iconId; });
  }
  void onBtnPromoteClicked() {
    SCRIPTED(GuildIconDetailWindow, onBtnPromoteClicked);
    payment.Ask<CS_PacketGuildIconReq>([&](auto& request) { request.guildicon = nextGuildBadgeCfg->id; });
  }
  void onGuildModifyIconRes(const Bytes& ms) {
    SCRIPTED(GuildIconDetailWindow, onGuildModifyIconRes, ms);
    if (Helper::CheckServerErrorCode(Message::Read<CS_PacketGuildModifyIconRes>(ms)->res))
      onBtnCloseClicked();
  }
  void onGuildIconOpenRes(const Bytes& ms) {
    SCRIPTED(GuildIconDetailWindow, onGuildIconOpenRes, ms);
    auto answer = Message::Read<CS_PacketGuildIconRes>(ms);
    // Comes before the check of the result, so that a refused purchase ends the payment too.
    payment.End();
    if (!Helper::CheckServerErrorCode(answer->res)) return;
    if (!answer->guildicon) {  // simulated answer: only this window got it
      // A simulated answer carries no id, so the requested one is filled in. This must happen
      // before the answer is encoded for the grid and before the id is handed to the next window.
      answer->guildicon = nextGuildBadgeCfg->id;
      if (const auto all = UIManager::GetWindow<GuildIconWindow>())
        all->onGuildIconOpenRes(Bytes(answer->Encode()));
    }
    UIManager::OpenWindow("GuildIconOpenWindow", {answer->guildicon});
    onBtnCloseClicked();
  }
  void onBtnCloseClicked() {
    SCRIPTED(GuildIconDetailWindow, onBtnCloseClicked);
    UIManager::CloseWindow(Name(), true);
  }
  int iconId = 0;
  Held<GuildBadge> guildBadgeCfg;
  Held<GuildBadge> nextGuildBadgeCfg;  // the second button's target; none at the top level

 private:
  void Write(const std::string& path, const std::string& text) {
    GetChildComponent<Label>("Mask/Board/" + path)->SetText(text);
  }
  // Needs nextGuildBadgeCfg. The text is grey below the condition and green once it is reached:
  // with a condition of 10, progress 9 is grey and 10 is green.
  void ShowCondition(int progress) {
    Write(
        "Information/lab_condition",
        Format(progress < nextGuildBadgeCfg->condition ? "[7f7f7f]{0}\n({1}{2}/{3})[-]"
                                                       : "[00ff00]{0}\n({1}{2}/{3})[-]",
               nextGuildBadgeCfg->info, Helper::GetLanguage(kSoFar), progress, nextGuildBadgeCfg->condition));
  }
  Payment payment;
};
CLASS(GuildIconDetailWindow, UIWindow);
FIELDS(GuildIconDetailWindow, iconId, guildBadgeCfg, nextGuildBadgeCfg);
