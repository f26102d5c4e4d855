// The battle's guilds, best first. Players without a guild can join one here.
#include "client/core/amounts.hpp"
#include "client/core/helper.hpp"
#include "client/guilds/battle/battle_parts.hpp"
#include "client/guilds/battle/sofa_window.hpp"
#include "client/guilds/guild_cells.hpp"
#include "client/model/guilds/guild_manager.hpp"
#include "client/model/guilds/guild_texts.hpp"
#include "client/protocol/messages/guild_battles.hpp"
#include "client/protocol/messages/guilds.hpp"
#include "client/ui/ask_while_open.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/base/held.hpp"

using namespace Qm;
using TableView::ElementBase;

// The ranking's answer draws the rows, and for players without a guild the guild list and their
// own applications decide which button a row offers. Those two answers are merely stored, so they
// have to be there before the rows are drawn. Later changes to the applications or the membership
// go through Redraw, which fills the rows again from the stored ranking.
class GuildBattleRankWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void sendGuildMyInfoRequest();
  int GetGuildAppState(int guildid);  // an AdmissionState
  bool IsGuildHasApp(int guildid);
  void setMineData();
  void setCell(ElementBase* cell);

  void onGuildBattleRankInfoRes(const Bytes& ms);
  void onGuildListRes(const Bytes& ms);
  void onGuildMyAppListRes(const Bytes& ms);
  void onGuildAppRes(const Bytes& ms);
  void OnGuildAppRes(const Bytes& ms);  // only tells the player
  void onGuildCancelAppRes(const Bytes& ms);
  void onGuildMyInfoRes(const Bytes& ms);

  // Tells how a guild takes new members: after approval, at once, or not known. For kUnknown a row
  // shows none of the application buttons.
  enum AdmissionState { kMustAsk, kIsOpen, kUnknown };

  Ref<Node> _hasguild, _noguild, _noboard;
  Ref<Label> _guildrank, _guildlv, _guildexp, _guildscore;
  Ref<ProgressBar> _guildpro;
  Held<TableView::ScrollList> _table;
  Held<CS_PacketGuildListRes> _guildlist;
  // Guilds that have an application of this player waiting for their decision. `_applists`
  // differs: it holds requests that the server has not answered yet.
  std::vector<int> _myapps;
  std::vector<int> _applists;  // pending applications, oldest first
  Held<CS_PacketBattleRankInfoRes> _rankinfo;

 private:
  void AskForRanking();
  void ApplyToGuild(int guildid);
  void ShowOnPodium(const GuildBattleSignedGuild& guild, int slot);
  // setData and Refill get the same filler, so first drawing and redrawing cannot diverge.
  Args CellFiller() { return {ElementBase::Action(this, &GuildBattleRankWindow::setCell)}; }
  void Redraw();
};
CLASS(GuildBattleRankWindow, UIWindow);
FIELDS(GuildBattleRankWindow, _hasguild, _noguild, _guildrank, _guildlv, _guildexp, _guildscore, _guildpro,
       _noboard, _table, _guildlist, _myapps, _applists, _rankinfo);
// Stays empty for guild members, who do not request the list, and for others until the answer
// comes. GetGuildAppState reports kUnknown meanwhile.
MAY_BE_NONE(GuildBattleRankWindow, _guildlist);
// Redraw and onGuildMyInfoRes test this first, because setCell and setMineData read the ranking
// without a test.
MAY_BE_NONE(GuildBattleRankWindow, _rankinfo);

namespace {
enum Language { kNoPlace = 4277 };
int OwnGuildId() { return GuildManager::Instance().SelfGuildId; }
}  // namespace

void GuildBattleRankWindow::OnInit() {
  SCRIPTED(GuildBattleRankWindow, OnInit);
  Listen<CS_PacketBattleRankInfoRes>({this, &GuildBattleRankWindow::onGuildBattleRankInfoRes});
  Listen<CS_PacketGuildListRes>({this, &GuildBattleRankWindow::onGuildListRes});
  // This is the handler with the small first letter. OnGuildAppRes differs in name by that letter
  // alone and changes no state.
  Listen<CS_PacketGuildAppRes>({this, &GuildBattleRankWindow::onGuildAppRes});
  Listen<CS_PacketGuildCancelMyAppListRes>({this, &GuildBattleRankWindow::onGuildCancelAppRes});
  Listen<CS_PacketGuildMyAppListRes>({this, &GuildBattleRankWindow::onGuildMyAppListRes});
  Listen<CS_PacketGuildMyInfoRes>({this, &GuildBattleRankWindow::onGuildMyInfoRes});
}

void GuildBattleRankWindow::OnOpen(Args pars) {
  SCRIPTED(GuildBattleRankWindow, OnOpen, pars);
  UIWindow::OnOpen(pars);
  TopUI::Instance().HideAll();
  for (auto* way : {"mask/TopLeft/ButtonBack", "mask/ButtonClose"})
    OnTap(way, {this, [this] { UIManager::CloseWindow(Name(), true); }});
  OnTap("mask/rt/btnbisgz", [] { BattleParts::OpenRules(); });
  _hasguild = GetChild("mask/hasguild");
  _noguild = GetChild("mask/noguild");
  _guildrank = GetChildComponent<Label>("mask/hasguild/rank");
  _guildlv = GetChildComponent<Label>("mask/hasguild/lv");
  _guildpro = GetChildComponent<ProgressBar>("mask/hasguild/ProgressBar");
  _guildexp = GetChildComponent<Label>("mask/hasguild/prg");
  _guildscore = GetChildComponent<Label>("mask/hasguild/score");
  _noboard = GetChild("mask/noboard");
  _table = std::make_shared<TableView::ScrollList>(GetChild("mask/Board/Scroll View/Container/Item"));
  AskWhileOpen::Now(Root, {this, &GuildBattleRankWindow::AskForRanking});
}

void GuildBattleRankWindow::AskForRanking() {
  _applists.clear();  // lost answers will never come
  // Members cannot apply, so they need neither list. For the others both lists are requested ahead
  // of the ranking, since their handlers draw nothing and rely on the ranking's answer to show the
  // buttons.
  if (OwnGuildId() < 1) {
    Client::Send<CS_PacketGuildMyAppListReq>();
    Client::Send<CS_PacketGuildListReq>();
  }
  Client::Send<CS_PacketBattleRankInfoReq>();
}

void GuildBattleRankWindow::sendGuildMyInfoRequest() {
  SCRIPTED(GuildBattleRankWindow, sendGuildMyInfoRequest);
  GuildManager::Instance().MyInfoReq();
}

// The ranking

void GuildBattleRankWindow::onGuildBattleRankInfoRes(const Bytes& ms) {
  SCRIPTED(GuildBattleRankWindow, onGuildBattleRankInfoRes, ms);
  // The ranking must be stored before setData and setMineData, as both the cells and the own
  // guild's panel read from it.
  _rankinfo = Message::Read<CS_PacketBattleRankInfoRes>(ms);
  _table->setData(static_cast<int>(_rankinfo->guildinfo.size()), CellFiller());
  _noboard->SetActive(_rankinfo->guildinfo.empty());
  setMineData();
}

void GuildBattleRankWindow::setMineData() {
  SCRIPTED(GuildBattleRankWindow, setMineData);
  auto& manager = GuildManager::Instance();
  // The id alone is not enough: onGuildAppRes sets it on acceptance, while the guild's details are
  // still being requested. Until they arrive, the player sees the panel for those without a guild.
  const bool isIn = OwnGuildId() > 0 && manager.SelfGuildInfoDetail;
  _hasguild->SetActive(isIn);
  _noguild->SetActive(!isIn);
  if (!isIn) return;
  const auto& guilds = _rankinfo->guildinfo;
  const auto own = std::ranges::find(guilds, OwnGuildId(), &GuildBattleSignedGuild::guildid);
  const bool isRanked = own != guilds.end();
  // The place is the position in the list, which comes best first: an own guild at index 2 shows
  // "3". A guild that is not listed gets a text instead of a place, and 0 points.
  _guildrank->SetText(isRanked ? std::to_string(own - guilds.begin() + 1) : Helper::GetLanguage(kNoPlace));
  _guildscore->SetText(std::to_string(isRanked ? (*own)->point : 0));
  const auto& guild = manager.MyGuild();
  const int needs = manager.getTargetExp();
  _guildlv->SetText(Format("Lv.{0}", guild.level));
  // The lower bound of 1 prevents a division by zero when no target is given. With 50 of 200 the
  // bar stands at 0.25.
  _guildpro->SetValue(static_cast<float>(guild.exp) / static_cast<float>(std::max(needs, 1)));
  _guildexp->SetText(Amounts::Short(guild.exp) + "/" + Amounts::Short(needs));
}

// Fills one row for its slot. Everything that depends on the guild is set on each call, including
// what is hidden, because a redraw goes over rows that already show something.
void GuildBattleRankWindow::setCell(ElementBase* cell) {
  SCRIPTED(GuildBattleRankWindow, setCell, cell);
  const int slot = cell->slot;
  const auto guild = _rankinfo->guildinfo.at(static_cast<std::size_t>(slot));
  Node* row = cell->root.get();
  BattleParts::ShowRank(row, slot);
  BattleParts::Write(row, "name", guild->name);
  BattleParts::Write(row, "lv", Format("Lv.{0}", guild->level));
  BattleParts::Write(row, "num", std::to_string(guild->point));
  BattleParts::Write(row, "renshu", Format("{0}/{1}", guild->curmember, guild->maxmember));
  // For a guild member the state is kUnknown for every row, which hides the buttons for applying,
  // cancelling and joining.
  const int state = OwnGuildId() > 0 ? static_cast<int>(kUnknown) : GetGuildAppState(guild->guildid);
  const bool hasApplied = IsGuildHasApp(guild->guildid);
  // At most one of these three shows. A guild that must be asked has "btn" before an application
  // and "btn2", which cancels it, afterwards; an open guild has "btn3".
  row->Need("btn")->SetActive(state == kMustAsk && !hasApplied);
  row->Need("btn2")->SetActive(state == kMustAsk && hasApplied);
  row->Need("btn3")->SetActive(state == kIsOpen);
  row->Need("bg2")->SetActive(guild->guildid == OwnGuildId());
  GuildEmblem::Show(row->Need("guild/icon")->Need<Image>(), guild->icon);
  // The steps capture `guild` and `slot` by value, since they run long after setCell has returned.
  auto onTap = [this, row](const char* part, auto step) {
    Listener::Get(row->Need(part))->SetClick({this, [step](Node*) { step(); }});
  };
  onTap("btn", [this, guild] { ApplyToGuild(guild->guildid); });
  onTap("btn3", [this, guild] { ApplyToGuild(guild->guildid); });
  onTap("btn2", [guild] {
    Client::Send<CS_PacketGuildCancelMyAppListReq>([&](auto& request) { request.guildid = guild->guildid; });
  });
  onTap("btn4", [this, guild, slot] { ShowOnPodium(*guild, slot); });
  Listener::Get(row)->SetClick({this, [this, guild, slot](Node*) { ShowOnPodium(*guild, slot); }});
}

void GuildBattleRankWindow::Redraw() {
  // Without a ranking there are no rows to fill, and setCell would read an empty `_rankinfo`. The
  // number of rows stays as it was, because only their content has changed.
  if (_rankinfo) _table->Refill(_table->totalcellnum, CellFiller());
}

void GuildBattleRankWindow::ShowOnPodium(const GuildBattleSignedGuild& guild, int slot) {
  // An existing podium is switched to the guild; otherwise a new one opens with the same three
  // values in the same order.
  if (const auto podium = UIManager::GetWindow<GuildBattleSofaWindow>())
    podium->ChangeShowGuild(guild.guildid, guild.name, slot);
  else
    UIManager::OpenWindow("GuildBattleSofaWindow", {guild.guildid, guild.name, slot});
  UIManager::CloseWindow(Name(), true);
}

// Applications

int GuildBattleRankWindow::GetGuildAppState(int guildid) {
  SCRIPTED(GuildBattleRankWindow, GetGuildAppState, guildid);
  // A guild missing from the list is treated like a list that has not arrived: no button, rather
  // than a wrong one.
  if (!_guildlist) return kUnknown;
  const auto guild = std::ranges::find(_guildlist->guildinfo, guildid, &GuildLiteInfo::guildid);
  return guild == _guildlist->guildinfo.end() ? kUnknown : (*guild)->needacp ? kMustAsk : kIsOpen;
}

bool GuildBattleRankWindow::IsGuildHasApp(int guildid) {
  SCRIPTED(GuildBattleRankWindow, IsGuildHasApp, guildid);
  return std::ranges::count(_myapps, guildid) != 0;
}

void GuildBattleRankWindow::ApplyToGuild(int guildid) {
  Client::Send<CS_PacketGuildAppReq>([&](auto& request) { request.guildid = guildid; });
  // onGuildAppRes takes the guild of a pending application from this queue, which relies on
  // answers coming in the order of the requests. After taps for guilds 12 and 15 the queue is 12,
  // 15, and the first answer belongs to 12.
  _applists.push_back(guildid);
}

void GuildBattleRankWindow::onGuildListRes(const Bytes& ms) {
  SCRIPTED(GuildBattleRankWindow, onGuildListRes, ms);
  _guildlist = Message::Read<CS_PacketGuildListRes>(ms);
}

void GuildBattleRankWindow::onGuildMyAppListRes(const Bytes& ms) {
  SCRIPTED(GuildBattleRankWindow, onGuildMyAppListRes, ms);
  const auto answer = Message::Read<CS_PacketGuildMyAppListRes>(ms);
  // The server's list replaces the local one, including entries that onGuildAppRes added.
  _myapps.clear();
  for (auto& guild : answer->guildinfo) _myapps.push_back(guild->guildid);
}

void GuildBattleRankWindow::onGuildAppRes(const Bytes& ms) {
  SCRIPTED(GuildBattleRankWindow, onGuildAppRes, ms);
  int guildid = 0;
  // The entry is removed before the result is looked at. If a refusal left it in the queue, the
  // next answer would be credited to the wrong guild.
  if (!_applists.empty()) {
    guildid = _applists.front();
    _applists.erase(_applists.begin());
  }
  const auto answer = Message::Read<CS_PacketGuildAppRes>(ms);
  // ERROR_GUILD_APP_APPING is handled like success: the guild is noted as applied to, and its row
  // changes to the button that cancels.
  if (answer->res != ret_error_code{} && answer->res != ret_error_code::ERROR_GUILD_APP_APPING) return;
  if (answer->guildinfo) {  // accepted at once
    // With the id set, the player already counts as a member for OwnGuildId. The rows and the
    // panel follow in onGuildMyInfoRes, once the details are here.
    GuildManager::Instance().SelfGuildId = answer->guildinfo->guildid;
    return sendGuildMyInfoRequest();
  }
  _myapps.push_back(guildid);
  Redraw();
}

void GuildBattleRankWindow::OnGuildAppRes(const Bytes& ms) {
  SCRIPTED(GuildBattleRankWindow, OnGuildAppRes, ms);
  const auto result = Message::Read<CS_PacketGuildAppRes>(ms)->res;
  // Accepts the same two results as onGuildAppRes; any other result passes without a tip.
  if (result == ret_error_code{} || result == ret_error_code::ERROR_GUILD_APP_APPING)
    TopUI::Instance().ShowTip(Texts::kHasApplied);
}

void GuildBattleRankWindow::onGuildCancelAppRes(const Bytes& ms) {
  SCRIPTED(GuildBattleRankWindow, onGuildCancelAppRes, ms);
  const auto answer = Message::Read<CS_PacketGuildCancelMyAppListRes>(ms);
  if (!Helper::CheckServerErrorCode(answer->res)) return;
  // This answer names its guild, so no queue is needed. After the redraw the row offers an
  // application again.
  std::erase(_myapps, answer->guildid);
  Redraw();
}

void GuildBattleRankWindow::onGuildMyInfoRes(const Bytes& ms) {
  SCRIPTED(GuildBattleRankWindow, onGuildMyInfoRes, ms);
  const auto guild = Message::Read<CS_PacketGuildMyInfoRes>(ms)->guildinfo;
  // An answer without a guild, or one that comes before the ranking, has nothing to update.
  // Otherwise the redraw removes the application buttons and marks the own guild's row.
  if (!guild || !guild->guildid || !_rankinfo) return;
  Redraw();
  setMineData();
}
