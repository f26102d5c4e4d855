// A guild battle's dancers with their points: of both guilds during the battle, or of a guild on the podium.
#include "client/core/helper.hpp"
#include "client/guilds/battle/battle_parts.hpp"
#include "client/model/friends/friend_texts.hpp"
#include "client/model/friends/social_system_mgr.hpp"
#include "client/model/guilds/guild_battle_mgr.hpp"
#include "client/model/guilds/guild_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/protocol/messages/guild_battles.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "client/ui/boxes/message_boxes.hpp"
#include "client/ui/left_windows.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/ui/widgets/buttons.hpp"
#include "engine/base/held.hpp"

using namespace Qm;
using TableView::ElementBase;

// Works in two modes that OnOpen picks. For a battle, CalcData builds rows for both guilds from
// _songinfo; for a podium guild, it builds _userdatas1 alone from the lists handed over.
// setTableData then shows one of the two row lists, and setCell fills the visible cells from that
// same list.
class GuildBattleSingleScore : public UIWindow {
 public:
  // One dancer's row. An empty nick means that the profile has not arrived yet, and setCell then
  // asks the server for it.
  class UserData : public Object {
   public:
    std::string nick;
    int level = 0, usersn = 0, icon = 0;
    std::string head_url, head_md5;
    // In a battle, battime counts the player's runs and score sums the points for places; for a
    // podium guild both are copied from the lists.
    int viplv = 0, score = 0, battime = 0;
  };
  using Rows = std::vector<std::shared_ptr<UserData>>;

  void OnInit() override;
  void OnOpen(Args pars) override;
  void setUIState();
  void CalcData();
  void setTableData();
  void setCell(ElementBase* cell);
  void SendUserInfoReq(int sn);
  void onUserInfoRes(const Bytes& ms);

  void onmineScoreClick();
  void onotherScoreClick();
  void onBackClick();
  void onbsgzClick();
  void onjzpmClick();
  void OnAddFriendClick(Value usersn);
  void OnGoLookClick(Value usersn);

  Ref<Label> _titlelab;
  Ref<Node> _minescorebtn, _otherscorebtn;
  Held<TableView::ScrollList> _table;
  bool _ismine = true;       // shows the own guild, not its rival
  bool _curbatscroe = true;  // shows the running battle, not a podium guild
  Held<CS_PacketBattleSongInfoRes> _songinfo;
  // Parallel lists: index i means the same dancer in all three. _roledata does not follow that
  // order and is searched by ID.
  std::vector<int> _player, _score, _cnt;
  std::vector<std::shared_ptr<RoleData>> _roledata;
  Rows _userdatas1, _userdatas2;
  // Static, so the position outlasts the window while a profile or the podium is visited.
  static inline bool holdpos = false;
  static inline TableView::Progress curPos;

 private:
  void AddRuns();
  void AddPoints();
  void ShowMenu(Node* row, int usersn);
  void SaveScrollPosition();
};

using UserData = GuildBattleSingleScore::UserData;

CLASS(GuildBattleSingleScore, UIWindow);
FIELDS(GuildBattleSingleScore, _titlelab, _minescorebtn, _otherscorebtn, _table, _ismine, _curbatscroe,
       _songinfo, _player, _roledata, _score, _cnt, _userdatas1, _userdatas2, holdpos, curPos);
// A window opened for a podium guild gets no song info.
MAY_BE_NONE(GuildBattleSingleScore, _songinfo);
RECORD(GuildBattleSingleScore::UserData);
FIELDS(GuildBattleSingleScore::UserData, nick, level, usersn, icon, head_url, head_md5, viplv, score,
       battime);

namespace {

// The flag outlives the window, so it is dropped here to keep one account's scroll position from
// being used for the next.
const AccountChangeCleanup kPlace([] { GuildBattleSingleScore::holdpos = false; });
enum Language { kOwnDancers = 4303, kRivals = 4304, kDancers = 4312 };

// Returns the player's row or null. The pointer stays valid when rows are added, because the
// vector holds shared pointers and the rows themselves do not move.
Maybe<UserData> Find(const GuildBattleSingleScore::Rows& rows, int usersn) {
  const auto found = std::ranges::find(rows, usersn, &UserData::usersn);
  return found == rows.end() ? nullptr : found->get();
}

}  // namespace

void GuildBattleSingleScore::OnInit() {
  SCRIPTED(GuildBattleSingleScore, OnInit);
  // The podium window asks for the same kind of message, so onUserInfoRes has to filter what
  // arrives.
  Listen<CS_PacketUserinfoDetailRes>({this, &GuildBattleSingleScore::onUserInfoRes});
}

void GuildBattleSingleScore::OnOpen(Args pars) {
  SCRIPTED(GuildBattleSingleScore, OnOpen, pars);
  UIWindow::OnOpen(pars);
  TopUI::Instance().HideAll();
  // The type of the first argument decides the mode, so at least one argument is required.
  // Anything but song info must come as four lists: profiles, player numbers, scores and counts.
  _curbatscroe = pars[0].Is<std::shared_ptr<CS_PacketBattleSongInfoRes>>();
  if (_curbatscroe) {
    _songinfo = pars.Get<std::shared_ptr<CS_PacketBattleSongInfoRes>>(0);
  } else {
    _roledata = pars.Get<std::vector<std::shared_ptr<RoleData>>>(0);
    _player = pars.Get<std::vector<int>>(1);
    _score = pars.Get<std::vector<int>>(2);
    _cnt = pars.Get<std::vector<int>>(3);
    // Podium rows exist in _userdatas1 alone. Had the window last shown the rival, the table would
    // otherwise read _userdatas2.
    _ismine = true;
  }
  _titlelab = GetChildComponent<Label>("mask/center/title");
  _minescorebtn = GetChild("mask/br/Buttonmine");
  _otherscorebtn = GetChild("mask/br/Buttonother");
  OnTap("mask/br/Buttonmine", {this, &GuildBattleSingleScore::onmineScoreClick});
  OnTap("mask/br/Buttonother", {this, &GuildBattleSingleScore::onotherScoreClick});
  OnTap("mask/TopLeft/ButtonBack", {this, &GuildBattleSingleScore::onBackClick});
  OnTap("mask/rt/btnbisgz", {this, &GuildBattleSingleScore::onbsgzClick});
  OnTap("mask/rt/btnjapm", {this, &GuildBattleSingleScore::onjzpmClick});
  // Built on the first opening and kept for later ones.
  if (!_table) {
    _table = std::make_shared<TableView::ScrollList>(GetChild("mask/center/Scroll View/Container/Item"));
    _table->setProgressBar(GetChildComponent<ProgressBar>("mask/center/Scroll Bar"));
  }
  setUIState();
  // Rows must be calculated before setTableData, which passes their number to the list.
  CalcData();
  setTableData();
  // Comes last, so that the position is applied to a list that already has its rows.
  if (holdpos) _table->SetProgress(curPos);
}

void GuildBattleSingleScore::setUIState() {
  SCRIPTED(GuildBattleSingleScore, setUIState);
  // A podium guild has no rival to switch to, so both buttons go away.
  _minescorebtn->SetActive(_curbatscroe);
  _otherscorebtn->SetActive(_curbatscroe);
  _titlelab->SetText(Helper::GetLanguage(!_curbatscroe ? kDancers : _ismine ? kOwnDancers : kRivals));
  for (auto& [choice, isShown] : {std::pair(_minescorebtn, _ismine), std::pair(_otherscorebtn, !_ismine)})
    choice->Need<UIButton>()->SetLook(isShown ? "button_lagoon" : "button_plain");
}

// The rows

void GuildBattleSingleScore::CalcData() {
  SCRIPTED(GuildBattleSingleScore, CalcData);
  // Starts from nothing, because this runs again whenever a missing profile arrives; rows would
  // double otherwise.
  _userdatas1.clear();
  if (_curbatscroe) {
    _userdatas2.clear();
    // AddRuns has to come first: AddPoints adds to existing rows and creates none.
    AddRuns();
    return AddPoints();
  }
  // The shortest list sets the number of rows, so no index runs past an end: 12 players with 12
  // scores and 10 counts give 10 rows.
  for (std::size_t i = 0; i < std::min({_player.size(), _score.size(), _cnt.size()}); ++i) {
    auto& row = *_userdatas1.emplace_back(std::make_shared<UserData>());
    row.usersn = _player[i];
    row.score = _score[i];
    row.battime = _cnt[i];
    const auto known = std::ranges::find(_roledata, row.usersn, &RoleData::ID);
    // Without a profile the row keeps its number, score and count, but its nick stays empty, which
    // marks it for a request.
    if (known == _roledata.end()) continue;
    auto& player = **known;
    row.nick = player.Name;
    row.icon = player.HeadIcon;
    row.level = static_cast<int>(player.Level);
    row.viplv = static_cast<int>(player.VIPLevel);
    row.head_url = player.HeadIconUrl;
    row.head_md5 = player.HeadIconMd5;
  }
}

void GuildBattleSingleScore::AddRuns() {
  for (auto& run : _songinfo->usersonginfo) {
    // Any guild other than the player's own counts as the rival.
    auto& rows = run->guildid == GuildManager::Instance().SelfGuildId ? _userdatas1 : _userdatas2;
    // Several runs of one player share a row: three runs give one row with battime 3, and the
    // nick, level and icon come from the first.
    if (const auto row = Find(rows, run->usersn)) {
      ++row->battime;
      continue;
    }
    auto& row = *rows.emplace_back(std::make_shared<UserData>());
    row.usersn = run->usersn;
    row.nick = run->nick;
    row.level = run->level;
    row.icon = run->icon;
    row.head_url = run->head_url;
    row.head_md5 = run->head_md5;
    row.viplv = run->viplevel;
    row.battime = 1;
  }
}

void GuildBattleSingleScore::AddPoints() {
  auto& battle = GuildBattleMgr::Instance();
  // Places are counted anew for each song, starting at 1, in the order that GetSortUserSongInfo
  // returns.
  for (auto& song : _songinfo->songinfo)
    for (int place = 1; auto& run : battle.GetSortUserSongInfo(_songinfo->usersonginfo, song->id)) {
      // A run does not say which list its row is in, so the own guild is searched first, then the
      // rival.
      auto row = Find(_userdatas1, run->usersn);
      if (!row) row = Find(_userdatas2, run->usersn);
      // An incomplete run earns nothing but still takes up its place. If the second of three runs
      // is incomplete, the others get the points of places 1 and 3.
      if (row && run->iscomplete) row->score += battle.GetBattleRankScore(place);
      ++place;
    }
}

void GuildBattleSingleScore::setTableData() {
  SCRIPTED(GuildBattleSingleScore, setTableData);
  // Must be the same choice as in setCell, since the slots given to cells are indexes into this
  // list.
  const auto& rows = _ismine ? _userdatas1 : _userdatas2;
  _table->setData(static_cast<int>(rows.size()),
                  {ElementBase::Action(this, &GuildBattleSingleScore::setCell)});
  GetChild("mask/center/Empty")->SetActive(rows.empty());
}

void GuildBattleSingleScore::setCell(ElementBase* cell) {
  SCRIPTED(GuildBattleSingleScore, setCell, cell);
  const auto& player = *(_ismine ? _userdatas1 : _userdatas2).at(static_cast<std::size_t>(cell->slot));
  Node* row = cell->root.get();
  BattleParts::ShowRank(row, cell->slot);
  RoleData::GetHeadIcon(player.usersn, row->Need("SpriteGendergong/TextureIcon")->Need<Image>(), player.icon,
                        player.head_url, player.head_md5);
  const bool isKnown = !player.nick.empty();
  BattleParts::Write(row, "SpriteGendergong/LabelLevel", isKnown ? Format("Lv.{0}", player.level) : "");
  BattleParts::Write(row, "name", player.nick);
  BattleParts::Write(row, "num", std::to_string(player.score));
  BattleParts::Write(row, "time", std::to_string(player.battime));
  // Marks the player's own row.
  row->Need("bg1")->SetActive(player.usersn == RoleManager::Instance().UID());
  // The answer comes back through onUserInfoRes, which redraws the cell.
  if (!isKnown) SendUserInfoReq(player.usersn);
  // The number is captured by value, because CalcData replaces the rows and a reference to player
  // would then dangle.
  Listener::Get(row)->SetClick({this, [this, row, usersn = player.usersn](Node*) { ShowMenu(row, usersn); }});
}

void GuildBattleSingleScore::SendUserInfoReq(int sn) {
  SCRIPTED(GuildBattleSingleScore, SendUserInfoReq, sn);
  Client::Send<CS_PacketUserinfoDetailReq>([&](auto& request) { request.targetsn = sn; });
}

void GuildBattleSingleScore::onUserInfoRes(const Bytes& ms) {
  SCRIPTED(GuildBattleSingleScore, onUserInfoRes, ms);
  // Battle rows take their names from the runs, so profiles matter for a podium guild alone.
  if (_curbatscroe || !IsOpen()) return;
  auto player = std::make_shared<RoleData>();
  player->UpdateUserInfoDetail(Message::Read<CS_PacketUserinfoDetailRes>(ms));
  // Skips players who are not in this list, and profiles that are already stored, for example when
  // a cell was drawn twice and asked twice.
  if (!std::ranges::count(_player, player->ID) || std::ranges::count(_roledata, player->ID, &RoleData::ID))
    return;
  _roledata.push_back(player);
  // Rows are rebuilt in the order of _player, so slots keep their meaning. Redrawing the cells of
  // this one player is enough, and the list is not set up again.
  CalcData();
  for (auto& cell : _table->GetAllElement())
    if (_userdatas1.at(static_cast<std::size_t>(cell->slot))->usersn == player->ID) cell->update();
}

// Tap handlers

void GuildBattleSingleScore::ShowMenu(Node* row, int usersn) {
  Vector2 finger;
  // There is no menu on the player's own row. The second call also fills finger, so it must
  // succeed before the menu is placed.
  if (usersn == RoleManager::Instance().UID() || !Helper::TryGetClickButtonPosition(row, finger)) return;
  auto& people = SocialSystemMgr::Ins();
  std::vector<MenuButton> menu;
  // Following is not offered for friends or for blocked players.
  if (!people.IsFriend(usersn) && !people.IsBlack(usersn))
    menu.push_back({Helper::GetLanguage(Texts::kFollow), {this, &GuildBattleSingleScore::OnAddFriendClick}});
  menu.push_back({Helper::GetLanguage(Texts::kProfile), {this, &GuildBattleSingleScore::OnGoLookClick}});
  // The number goes along with the menu because both handlers take it as their argument.
  UIManager::OpenWindow("PopupMenuWindow", {finger, menu, usersn});
}

void GuildBattleSingleScore::OnAddFriendClick(Value usersn) {
  SCRIPTED(GuildBattleSingleScore, OnAddFriendClick, usersn);
  SocialSystemMgr::Ins().AddFriend(usersn.To<int>());
}

void GuildBattleSingleScore::OnGoLookClick(Value usersn) {
  SCRIPTED(GuildBattleSingleScore, OnGoLookClick, usersn);
  // Saved before leaving, while the table still shows the place to return to.
  SaveScrollPosition();
  SocialSystemMgr::Ins().GoLookPlayer(usersn.To<int>());
}

void GuildBattleSingleScore::SaveScrollPosition() {
  holdpos = true;
  curPos = _table->GetProgress();
}

void GuildBattleSingleScore::onmineScoreClick() {
  SCRIPTED(GuildBattleSingleScore, onmineScoreClick);
  // Rows of both guilds are already there, so switching sides changes the choice and redraws
  // without calculating again.
  _ismine = true;
  setUIState();
  setTableData();
}
void GuildBattleSingleScore::onotherScoreClick() {
  SCRIPTED(GuildBattleSingleScore, onotherScoreClick);
  _ismine = false;
  setUIState();
  setTableData();
}
void GuildBattleSingleScore::onBackClick() {
  SCRIPTED(GuildBattleSingleScore, onBackClick);
  // Going back ends the visit, so the next opening does not restore the old position.
  holdpos = false;
  UIManager::ReturnOpenWindow();
}
void GuildBattleSingleScore::onbsgzClick() {
  SCRIPTED(GuildBattleSingleScore, onbsgzClick);
  BattleParts::OpenRules();
}
void GuildBattleSingleScore::onjzpmClick() {
  SCRIPTED(GuildBattleSingleScore, onjzpmClick);
  SaveScrollPosition();
  GuildBattleMgr::Instance().OpenSofaDlg();
}
