// The player's own guild in GuildWindow: its members, and the player's actions.
#include "client/config/data_manager.hpp"
#include "client/guilds/duties.hpp"
#include "client/guilds/guild_window.hpp"
#include "client/model/chat/chat_texts.hpp"
#include "client/model/friends/friend_texts.hpp"
#include "client/model/friends/social_system_mgr.hpp"
#include "client/model/guilds/guild_manager.hpp"
#include "client/model/guilds/guild_texts.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/session/asked_once.hpp"
#include "client/protocol/messages/friends.hpp"
#include "client/protocol/messages/guilds.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/boxes/message_boxes.hpp"
#include "client/ui/overlay/red_dot_manager.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/base/sort.hpp"

using namespace Qm;
using namespace Duties;

namespace {

enum Language {
  kExpel = 1055,
  kAddFriend = 1151,
  kWasPromoted = 2361,
  kWasDemoted = 2363,
  kHeadStays = 2380,
  kLastLeaves = 2381,
  kSureToLeave = 2382,
  kFollows = 2385,
  kPromote = 3004,
  kDemote = 3005,
  kSureToPromote = 3009,
  kSureToDemote = 3010,
};
const std::string kPage = "MyGuildActive/", kButtons = kPage + "Right/buttons/", kTitle = kPage + "Title/",
                  kList = kPage + "My_Guild_Member_List";
// Stems of node names: "btn" is added for a column's button and "sp" for its arrow.
constexpr const char* kColumns[] = {"nicktable", "dutytable", "gxtable", "statetable"};
// Odd values are a column's first order, and the even one after each is its reverse, so 1 pairs
// with 2. SortBy counts on these gaps and memberSort on these numbers.
constexpr int kByLevel = 1, kByDuty = 3, kByGift = 5, kByState = 7;

}  // namespace

void GuildWindow::BindOwnGuild() {
  const std::pair<std::string, void (GuildWindow::*)()> buttons[] = {
      {kButtons + "btn_guild_contribution", &GuildWindow::onBtnContributionClicked},
      {kButtons + "btn_invite", &GuildWindow::onBtnInviteClicked},
      {kButtons + "btn_checkin", &GuildWindow::onBtnCheckinClicked},
      {kButtons + "btn_examine_application", &GuildWindow::onBtnExamineApplicationClicked},
      {kButtons + "btn_setting", &GuildWindow::onBtnSettingClicked},
      {kButtons + "btn_quit", &GuildWindow::onBtnQuitClicked},
      {kButtons + "btn_guild_shop", &GuildWindow::onBtnGuildShopClicked},
      {kPage + "Right/icon/btn_icon", &GuildWindow::onBtnIconClicked},
      {kPage + "Right/Info/btn_log", &GuildWindow::onBtnLogClicked},
      {kTitle + "nicktablebtn", &GuildWindow::onNickTableBtnClick},
      {kTitle + "dutytablebtn", &GuildWindow::onDutyTableBtnClick},
      {kTitle + "gxtablebtn", &GuildWindow::onGxTableBtnClick},
      {kTitle + "statetablebtn", &GuildWindow::onStateTableBtnClick}};
  for (auto& [path, handler] : buttons) OnTap(FullPath(path), Callback<void()>(this, handler));
  OnTap(FullPath(kPage + "Right/Info/guild_info/Row"), [] {  // the row shows only the notice's beginning
    const auto& manager = GuildManager::Instance();
    // The notice is read at the tap and only once the details have arrived; an empty one opens no
    // box. Players write this text, so its markup is escaped to appear as typed.
    if (manager.HasGuildDetails() && !manager.MyGuild().notice.empty())
      Box::Tell("guild_notice", EscapeMarkup(manager.MyGuild().notice));
  });
  memberscrollview =
      std::make_shared<TableView::ScrollList>(GetChild(FullPath(kList + "/Grid/GuildMemberInfo")));
  // A slot may hold another member after a sort, so entries are told apart by usersn. The callback
  // reads `members`, which must be set as long as the list has cells.
  memberscrollview->KnowEntriesBy({this, [this](int slot) { return members->at(slot)->usersn; }});
  // Stands only until showMyGuild, which then goes by the list of candidates.
  GetChild(FullPath(kButtons + "btn_examine_application/RedDot"))
      ->SetActive(RedDotManager::Instance().IsRedDot(REDPOINT::REDPOINT_GUILD));
}

// Disables the buttons that need the guild's details until these have arrived.
void GuildWindow::EnableDetailButtons() {
  for (auto& path : {kPage + "Right/icon/btn_icon", kButtons + "btn_setting", kButtons + "btn_invite",
                     kButtons + "btn_quit"})
    GetChildComponent<Button>(FullPath(path))->SetIsEnabled(GuildManager::Instance().HasGuildDetails());
}

// Members

void GuildWindow::showMyGuild() {
  SCRIPTED(GuildWindow, showMyGuild);
  // Copies the list, so sorting leaves GuildManager's order alone. The members themselves are
  // shared, so a duty changed here changes there too.
  members = std::make_shared<std::vector<Member>>(GuildManager::Instance().members);
  refreshMemberList();
  showMyGuildInfo();
  ShowApplicantMark();
}

// Marks the button while applicants wait, for members who may accept them.
void GuildWindow::ShowApplicantMark() {
  GetChild(FullPath(kButtons + "btn_examine_application/RedDot"))
      ->SetActive(!GuildManager::Instance().candidates.empty());
}

void GuildWindow::cbShowMyGuild(Args pars) {
  SCRIPTED(GuildWindow, cbShowMyGuild, pars);
  if (IsOpen()) showMyGuild();
}

void GuildWindow::showMyGuildInfo() { SCRIPTED(GuildWindow, showMyGuildInfo); }

// Gives each member a rank of up to four numbers and compares these from left to right. Numbers
// that should run from high to low are negated. usersn comes last, so two different members do not
// tie and keep their order between refreshes.
int GuildWindow::memberSort(Member one, Member other) {
  SCRIPTED(GuildWindow, memberSort, one, other);
  auto given = [](const Member& member) {  // total over all guilds
    // contribute_point counts within the current level, so the steps of the levels passed are
    // added. At level 2 with 30 points and steps of 100 and 200, the total is 330. The sum has 64
    // bits and is clamped at the end, so that large totals do not wrap.
    std::int64_t sum = member->contribute_point;
    auto& steps = *DataManager::Instance()._contributeLevelExpDatas;
    for (int level = 0; level < member->contribute_level; ++level) sum += steps.GetUnit(level);
    return ClampToInt(sum);
  };
  auto rank = [&](const Member& member) -> std::array<int, 4> {
    const int duty = static_cast<int>(member->duty), sn = member->usersn, away = member->isonline ? 0 : 1;
    switch (myguildtableslot) {
      case 1:
        return {-member->level, sn};
      case 2:
        return {member->level, sn};
      case 3:
        return {-duty, sn};
      case 4:
        return {duty, sn};
      case 5:
        return {-member->contribute_here, sn};
      case 6:
        return {member->contribute_here, sn};
      case 7:
        // Online members first, then the shortest absence: online gives {0, 0}, a minute away {1,
        // 60}, an hour {1, 3600}. An online member's offlinesec is ignored.
        return {away, away ? member->offlinesec : 0, sn};
      case 8:
        // The longest absence first: an hour away gives {-1, -3600}, a minute {-1, -60}, online
        // {0, 0}.
        return {-away, away ? -member->offlinesec : 0, sn};
      default:
        // The order for slot 0, its value at the start: highest duty, then online, then the
        // largest total given.
        return {-duty, away, -given(member), sn};
    }
  };
  const auto first = rank(one), second = rank(other);
  return first < second ? -1 : first > second;
}

void GuildWindow::refreshMemberList() {
  SCRIPTED(GuildWindow, refreshMemberList);
  if (!members) return;
  // Must come before Refill, because the cells read `members` by slot.
  Sort(*members, [this](auto& one, auto& other) { return memberSort(one, other); });
  const TableView::ElementBase::Action fill(this, &GuildWindow::setMemberInfo);
  const bool isNew = !memberscrollview->totalcellnum;  // else the scroll position is kept
  memberscrollview->Refill(static_cast<int>(members->size()), {fill});
  // The exchange stands first so that the flag is cleared even if the list is not new; otherwise a
  // later refresh could jump to an old position.
  if (std::exchange(holdviewpos, false) && isNew) memberscrollview->SetProgress(memberviewpos);
}

void GuildWindow::setMemberInfo(TableView::ElementBase* cell) {
  SCRIPTED(GuildWindow, setMemberInfo, cell);
  Node* root = &*cell->root;
  auto& row = memberRows[root];
  // A node may come back for another slot, so it keeps one row object, made on first use and then
  // given new data.
  if (!row) row = std::make_unique<::GuildMemberInfo>(root);
  root->name = Format("member_{0}", cell->slot);
  row->SetData(members->at(static_cast<std::size_t>(cell->slot)));
  // The click hands over the row and not the member, so it acts on the Data the row holds at that
  // moment.
  root->Need<Button>()->onClick.Set(
      {this, [this, shown = row.get()] { OnBtnGuildMemberInfoClicked(shown); }});
}

void GuildWindow::ShowArrows(const char* column, bool isSecond) {
  const Color chosen(0.76f, 0.23f, 0.11f, 1), others(0.45f, 0.26f, 0.35f, 0.5f);
  for (auto* each : kColumns) {
    // Compares the letters; two char pointers would compare addresses.
    const bool isIt = each == std::string(column);
    auto arrow = GetChildComponent<Sprite>(FullPath(kTitle + each + "sp"));
    arrow->SetColor(isIt ? chosen : others);
    // A height of -1 turns the arrow upside down for the reversed order. The others go back to 1,
    // so that an earlier flip does not stay.
    arrow->node->SetLocalScale({1, isIt && isSecond ? -1.f : 1.f, 1});
  }
}

// Reverses the order if clicked again.
void GuildWindow::SortBy(int first, const char* column) {
  // Tapping the level column gives 1, then 2, then 1 again, as 2 is not `first`. Coming from
  // another column starts with the first order.
  const bool isSecond = myguildtableslot == first;
  myguildtableslot = isSecond ? first + 1 : first;
  ShowArrows(column, isSecond);
  // With zero cells refreshMemberList takes the list for new, and would then go to the saved
  // position if the flag were still set. Both lines must therefore precede the refresh.
  memberscrollview->setData(0);  // a new order starts at the top
  holdviewpos = false;           // even after a tap on a member
  refreshMemberList();
}

void GuildWindow::onNickTableBtnClick() {
  SCRIPTED(GuildWindow, onNickTableBtnClick);
  // The column is named nicktable but sorts by level.
  SortBy(kByLevel, "nicktable");
}
void GuildWindow::onDutyTableBtnClick() {
  SCRIPTED(GuildWindow, onDutyTableBtnClick);
  SortBy(kByDuty, "dutytable");
}
void GuildWindow::onGxTableBtnClick() {
  SCRIPTED(GuildWindow, onGxTableBtnClick);
  SortBy(kByGift, "gxtable");
}
void GuildWindow::onStateTableBtnClick() {
  SCRIPTED(GuildWindow, onStateTableBtnClick);
  SortBy(kByState, "statetable");
}

// The menu of a member

void GuildWindow::OnBtnGuildMemberInfoClicked(::GuildMemberInfo* row) {
  SCRIPTED(GuildWindow, OnBtnGuildMemberInfoClicked, row);
  // The menu's actions take their target from here and not from their own argument.
  currentMember = row->Data;
  const auto rights = GuildManager::RightsOf(GuildManager::Instance().Duty);
  const auto duty = currentMember->duty, mine = GuildManager::Instance().Duty;
  const int usersn = currentMember->usersn;
  std::vector<MenuButton> menu;
  auto add = [&](bool may, int text, void (GuildWindow::*action)(Value)) {
    if (may) menu.push_back({Helper::GetLanguage(text), {this, action}});
  };
  Vector2 finger;
  if (!Helper::TryGetClickButtonPosition(row->m_Root.get(), finger)) return;
  // Set before the next check, so a tap on the player's own row also keeps the place.
  holdviewpos = true;
  memberviewpos = memberscrollview->GetProgress();
  if (usersn == RoleManager::Instance().UID()) return;
  add(true, Texts::kLook, &GuildWindow::onBtnMemberDetailClicked);
  // Larger duties are higher, so members of the player's own duty or above get neither promotion
  // nor demotion in the menu.
  add(rights->Promotion && duty < mine, kPromote, &GuildWindow::onBtnPromotionClicked);
  add(rights->Demotion && duty < mine && duty != kPlain, kDemote, &GuildWindow::onBtnDemotionClicked);
  add(rights->Expel, kExpel, &GuildWindow::onBtnKickOutClicked);
  add(rights->PrivateChat, Texts::kPrivate, &GuildWindow::onBtnChatClicked);
  add(rights->MakeFriends && !SocialSystemMgr::Ins().IsFriend(usersn) &&
          !SocialSystemMgr::Ins().IsBlack(usersn),
      kAddFriend, &GuildWindow::onBtnAddFriendClicked);
  UIManager::OpenWindow("PopupMenuWindow", {finger, menu, usersn});
}

void GuildWindow::onBtnMemberDetailClicked(Value who) {
  SCRIPTED(GuildWindow, onBtnMemberDetailClicked, who);
  SocialSystemMgr::Ins().GoLookPlayer(currentMember->usersn);
}

void GuildWindow::AskToAppoint(int question, GUILDDUTY duty) {
  // The box may be answered much later, so it works on copies: by then currentMember may be
  // someone else, or this member's duty may have changed.
  Box::Ask("guild_mine",
           Format(Helper::GetLanguage(question), currentMember->nick, GuildManager::RightsOf(duty)->name),
           [usersn = currentMember->usersn, before = currentMember->duty, duty] {
             // Another officer may have acted first: a promotion must not undo a higher duty.
             const auto& all = GuildManager::Instance().members;
             const auto now = std::ranges::find(all, usersn, &Qm::GuildMemberInfo::usersn);
             // Sends if the duty is still the one asked about, or if the member is no longer
             // listed.
             if (now == all.end() || (*now)->duty == before) return SendAppointment(usersn, duty);
             // Suppose the player agrees to promote a plain member whom another officer has
             // meanwhile raised by two duties. The present duty is above `before`, so the news of
             // the promotion is shown and nothing is sent.
             const int news = (*now)->duty > before ? kWasPromoted : kWasDemoted;
             TopUI::Instance().ShowTip(
                 Format(Helper::GetLanguage(news), (*now)->nick, GuildManager::RightsOf((*now)->duty)->name));
           });
}

void GuildWindow::onBtnPromotionClicked(Value who) {
  SCRIPTED(GuildWindow, onBtnPromotionClicked, who);
  // Asked again here, as the duty may have changed since the menu was built; the head has no next
  // duty.
  if (currentMember->duty != kHead) AskToAppoint(kSureToPromote, NextDuty(currentMember->duty));
}

void GuildWindow::onBtnDemotionClicked(Value who) {
  SCRIPTED(GuildWindow, onBtnDemotionClicked, who);
  if (currentMember->duty != kPlain) AskToAppoint(kSureToDemote, PreviousDuty(currentMember->duty));
}

void GuildWindow::onBtnKickOutClicked(Value who) {
  SCRIPTED(GuildWindow, onBtnKickOutClicked, who);
  AskToExpel(currentMember->usersn, currentMember->nick);
}

void GuildWindow::onBtnChatClicked(Value who) {
  SCRIPTED(GuildWindow, onBtnChatClicked, who);
  SocialSystemMgr::Ins().PrivateChatPlayer(currentMember->usersn);
}

void GuildWindow::onBtnAddFriendClicked(Value who) {
  SCRIPTED(GuildWindow, onBtnAddFriendClicked, who);
  SocialSystemMgr::Ins().SendAddFriendtReq(currentMember->usersn);
}

// The buttons of the guild's page

void GuildWindow::onBtnSettingClicked() {
  SCRIPTED(GuildWindow, onBtnSettingClicked);
  if (!CheckRight(&GuildRight::FamSetting)) return;
  settingopen = UIManager::OpenWindow("GuildSetWindow");
  settingsOf = RoleManager::Instance().SelfData()->ID;
}

void GuildWindow::onBtnExamineApplicationClicked() {
  SCRIPTED(GuildWindow, onBtnExamineApplicationClicked);
  if (!CheckRight(&GuildRight::JoinPermission)) return;
  sendGuildMyInfoRequest();
  UIManager::OpenWindow("GuildApplicationWindow");
}

void GuildWindow::onBtnInviteClicked() {
  SCRIPTED(GuildWindow, onBtnInviteClicked);
  if (CheckRight(&GuildRight::Invite)) UIManager::OpenWindow("GuildInviteWindow");
}

void GuildWindow::onBtnCheckinClicked() {
  SCRIPTED(GuildWindow, onBtnCheckinClicked);
  if (!GuildManager::Instance().SelfGuildId) return TopUI::Instance().ShowTip(Texts::kNoGuild);
  AskedOnce::Ask<CS_PacketGuildSignReq>();
}

void GuildWindow::onBtnQuitClicked() {
  SCRIPTED(GuildWindow, onBtnQuitClicked);
  const auto& manager = GuildManager::Instance();
  const bool isHead = manager.Duty == kHead;
  // curuser includes the head, so 1 means that nobody else is left and the head may go.
  if (isHead && manager.MyGuild().curuser > 1) return TopUI::Instance().ShowTip(kHeadStays);
  Box::Ask("guild_mine", isHead ? kLastLeaves : kSureToLeave, [] { Client::Send<CS_PacketGuildQuitReq>(); },
           {"leave"});
}

void GuildWindow::onBtnLogClicked() {
  SCRIPTED(GuildWindow, onBtnLogClicked);
  UIManager::OpenWindow("GuildLogWindow");
}
void GuildWindow::onBtnContributionClicked() {
  SCRIPTED(GuildWindow, onBtnContributionClicked);
  UIManager::OpenWindow("GuildContributionWindowNew");
}
void GuildWindow::onBtnGuildShopClicked() {
  SCRIPTED(GuildWindow, onBtnGuildShopClicked);
  UIManager::OpenWindow("GuildShopWindow");
}
void GuildWindow::onBtnIconClicked() {
  SCRIPTED(GuildWindow, onBtnIconClicked);
  UIManager::OpenWindow("GuildIconWindow");
}

// Answers

void GuildWindow::onGuildMyInfoRes(const Bytes& ms) {
  SCRIPTED(GuildWindow, onGuildMyInfoRes, ms);
  if (!IsOpen()) return;
  const bool isMember = GuildManager::Instance().SelfGuildId != 0;
  // Takes the wish for a new tab and clears it in one step, so later answers only refresh the
  // page. void() gives both branches the same type.
  if (!std::exchange(needCheckPanel, false)) return isMember ? showMyGuild() : void();
  checkPanel2Show();
  // The page is filled by a timer after the tab has opened. The window may close in between, so
  // cbShowMyGuild checks again.
  if (isMember) TimerManager::Instance().AddFarmeTimer(1, {this, &GuildWindow::cbShowMyGuild});
}

void GuildWindow::onGuildEnlargeRes(const Bytes& ms) {
  SCRIPTED(GuildWindow, onGuildEnlargeRes, ms);
  if (Message::Read<CS_PacketGuildEnlargeRes>(ms)->res == ret_error_code{}) showMyGuildInfo();
}

void GuildWindow::onGuildKickRes(const Bytes& ms) {
  SCRIPTED(GuildWindow, onGuildKickRes, ms);
  // The list is not edited here; the answer to this request rebuilds it through showMyGuild.
  if (Helper::CheckServerErrorCode(Message::Read<CS_PacketGuildKickRes>(ms)->res)) sendGuildMyInfoRequest();
}

void GuildWindow::onGuildAppointmentRes(const Bytes& ms) {
  SCRIPTED(GuildWindow, onGuildAppointmentRes, ms);
  auto answer = Message::Read<CS_PacketGuildAppointMentRes>(ms);
  const bool isTold = UIManager::GetWindow("GuildSetWindow") != nullptr;  // GuildSetWindow shows errors
  // With GuildSetWindow there, only the code is compared, so that an error is not shown twice.
  if (isTold ? answer->res != ret_error_code{} : !Helper::CheckServerErrorCode(answer->res)) return;
  if (!members) return;
  for (auto& member : *members) {
    // The answer carries both duties, so the player's own row is brought up to date along with the
    // target's.
    if (member->usersn == answer->targetsn) member->duty = answer->targetduty;
    if (member->usersn == RoleManager::Instance().UID()) member->duty = answer->myduty;
  }
  // The member menu takes the player's rights from this Duty, so it must follow.
  GuildManager::Instance().Duty = answer->myduty;
  refreshMemberList();
}

void GuildWindow::onGuildSignRes(const Bytes& ms) { SCRIPTED(GuildWindow, onGuildSignRes, ms); }

void GuildWindow::onGuildQuitRes(const Bytes& ms) {
  SCRIPTED(GuildWindow, onGuildQuitRes, ms);
  if (Message::Read<CS_PacketGuildQuitRes>(ms)->res != ret_error_code{}) return;
  // The list is emptied while `members` still exists, since its callbacks read through that
  // pointer.
  memberscrollview->setData(0);
  // From here refreshMemberList returns at once until showMyGuild sets a new list.
  members.reset();
  sendGuildListRequest();
  checkPanel2Show();
}

void GuildWindow::onGuildNotice(const Bytes& ms) {
  SCRIPTED(GuildWindow, onGuildNotice, ms);
  const auto news = Message::Read<CS_PacketGuildNotcieRes>(ms)->type;
  if (news == GUILD_UPDATE_TYPE::GUILD_UPDATE_ACP) needCheckPanel = true;  // checked once the guild is known
  // A removal is handled like leaving. Other news ends here, with at most needCheckPanel set.
  if (news != GUILD_UPDATE_TYPE::GUILD_UPDATE_KICK) return;
  memberscrollview->setData(0);
  members.reset();
  sendGuildListRequest();
  checkPanel2Show();
}

void GuildWindow::onAddFriendRes(const Bytes& ms) {
  SCRIPTED(GuildWindow, onAddFriendRes, ms);
  // currentMember is unset until a row has been tapped, and before that no friend was added from
  // this page.
  if (!IsOpen() || !currentMember || UIManager::GetWindow("GuildSetWindow")) return;
  const auto answer = Message::Read<CS_PacketFriendAddRes>(ms);
  // Success may come without info, and the tip needs the name in it.
  if (answer->res != ret_error_code{} || !answer->info) return;
  refreshMemberList();
  TopUI::Instance().ShowTip(Format(Helper::GetLanguage(kFollows), answer->info->name));
}
