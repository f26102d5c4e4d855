// The player lists of GuildSetWindow: members, applicants and invitable players.
#include "client/guilds/duties.hpp"
#include "client/guilds/guild_set_window.hpp"
#include "client/guilds/guild_window.hpp"
#include "client/model/friends/friend_texts.hpp"
#include "client/model/friends/social_system_mgr.hpp"
#include "client/model/guilds/guild_manager.hpp"
#include "client/model/guilds/guild_texts.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/protocol/messages/guilds.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/boxes/message_boxes.hpp"
#include "engine/base/sort.hpp"

RECORD(GuildSetWindow::InviteUser);
CONSTRUCTOR(GuildSetWindow::InviteUser, int, std::string, int, bool, int, std::string, std::string);
FIELDS(GuildSetWindow::InviteUser, sn, name, level, isFriend, icon, url, urlmd5);
CLASS(GuildSetMemberInfo, ChildWindow);
CONSTRUCTOR(GuildSetMemberInfo, Node*);
FIELDS(GuildSetMemberInfo, Data);
MAY_BE_NONE(GuildSetMemberInfo, Data);
CLASS(GuildInviteInfoNew, ChildWindow);
CONSTRUCTOR(GuildInviteInfoNew, Node*);
FIELDS(GuildInviteInfoNew, Data);
MAY_BE_NONE(GuildInviteInfoNew, Data);

using namespace Qm;
using namespace Duties;

namespace {

enum Language {
  kDown = 2371,
  kUp = 2372,
  kOut = 2373,
  kFriend = 2476,
  kSureToHandOver = 3045,
};
const std::string kMemberList = "Mask/Board/Member/member_list",
                  kApplicationList = "Mask/Board/Application/application_list",
                  kInviteList = "Mask/Board/Invite/candidate_list";

}  // namespace

void GuildSetWindow::BindMemberLists() {
  // Needed before the first showMembers, which sorts and shows this list. The table view created
  // below is likewise needed by showApplications and SaveScrollPositions.
  members = GuildManager::Instance().members;
  tableview =
      std::make_shared<TableView::ScrollList>(GetChild(kApplicationList + "/Grid/InvitationUserInfo"));
  // Entries are identified by user number because slots shift: when the applicant in slot 0 is
  // removed, the one from slot 1 moves up.
  tableview->KnowEntriesBy([](int slot) { return GuildManager::Instance().candidates.at(slot)->usersn; });
  ShowRedDot();
}

// The menu of a member or an applicant

void GuildSetWindow::OpenMenu(Node* row, int usersn) {
  Vector2 finger;
  // The player's own row has no menu. The call also fills finger, which places the menu; without a
  // position none is opened.
  if (usersn == RoleManager::Instance().UID() || !Helper::TryGetClickButtonPosition(row, finger)) return;
  std::vector<MenuButton> menu{
      {Helper::GetLanguage(Texts::kLook), {this, &GuildSetWindow::OnClickMenuBtnLook}},
      {Helper::GetLanguage(Texts::kWhisper), {this, &GuildSetWindow::OnClickMenuBtnChat}}};
  // Adding a friend is offered only for someone who is neither a friend nor blocked already.
  if (!SocialSystemMgr::Ins().IsFriend(usersn) && !SocialSystemMgr::Ins().IsBlack(usersn))
    menu.push_back(
        {Helper::GetLanguage(Texts::kAddFriend), {this, &GuildSetWindow::OnClickMenuBtnAddFriend}});
  UIManager::OpenWindow("PopupMenuWindow", {finger, menu, usersn});
}

void GuildSetWindow::SaveScrollPositions() {
  if (showmember) {
    // Both values are kept because the scroll position consists of the moved node and the panel's
    // clip offset; restoring one without the other would not match.
    auto list = GetChildComponent<ScrollView>(kMemberList);
    memberviewposy = list->node->LocalPosition().y;
    memberviewclipy = list->GetPanel()->ClipOffset().y;
  }
  if (showapplication) applicationpos = tableview->GetProgress();
}

// GuildWindow reopens the settings when it opens again.
void GuildSetWindow::OnClickMenuBtnLook(Value number) {
  SCRIPTED(GuildSetWindow, OnClickMenuBtnLook, number);
  SocialSystemMgr::Ins().GoLookPlayer(number.To<int>());
  // The positions are read from the live widgets, so this has to happen before the window is
  // closed.
  SaveScrollPositions();
  UIManager::CloseWindow(Name(), true);
}

void GuildSetWindow::OnClickMenuBtnChat(Value number) {
  SCRIPTED(GuildSetWindow, OnClickMenuBtnChat, number);
  SocialSystemMgr::Ins().PrivateChatPlayer(number.To<int>());
  SaveScrollPositions();
  UIManager::CloseWindow(Name(), true);
  // Unlike after a look at a player, the settings are not to come back when GuildWindow opens
  // again.
  GuildWindow::settingopen = false;
}

void GuildSetWindow::OnClickMenuBtnAddFriend(Value number) {
  SCRIPTED(GuildSetWindow, OnClickMenuBtnAddFriend, number);
  SocialSystemMgr::Ins().AddFriend(number.To<int>());
}

// Members

int GuildSetWindow::memberSort(Person one, Person other) {
  SCRIPTED(GuildSetWindow, memberSort, one, other);
  // Duty and contribution are negated so that the highest come first; the user number, in
  // ascending order, settles ties. With equal duty, 500 points stand before 300. As user numbers
  // differ between members, the order does not change from one sort to the next.
  auto rank = [](const Person& member) {
    return std::tuple(-static_cast<int>(member->duty), -member->contribute_point, member->usersn);
  };
  const auto first = rank(one), second = rank(other);
  // The comparison on the right yields 1 or 0, which completes the three results -1, 0 and 1.
  return first < second ? -1 : first > second;
}

void GuildSetWindow::showMembers() {
  SCRIPTED(GuildSetWindow, showMembers);
  Sort(members, [this](auto& one, auto& other) { return memberSort(one, other); });
  FillRows(GetChild(kMemberList + "/Grid/MemberInfo"), membersList, members,
           [this](GuildSetMemberInfo& row, auto& member, int i) {
             row.m_Root->name = Format("member_{0}", i);
             row.SetData(member);
             // The handler remembers the row, not the member. After a new sort the same row may
             // show someone else, and the click then opens the menu for whoever is in its Data at
             // that moment.
             row.m_Root->Need<Button>()->onClick.Set(
                 {this, [this, shown = &row] { OnBtnGuildMemberInfoClicked(shown); }});
           });
}

void GuildSetWindow::OnBtnGuildMemberInfoClicked(GuildSetMemberInfo* row) {
  SCRIPTED(GuildSetWindow, OnBtnGuildMemberInfoClicked, row);
  OpenMenu(row->m_Root.get(), row->Data->usersn);
}

void GuildSetWindow::onGuildAppointmentRes(const Bytes& ms) {
  SCRIPTED(GuildSetWindow, onGuildAppointmentRes, ms);
  auto answer = Message::Read<CS_PacketGuildAppointMentRes>(ms);
  if (!Helper::CheckServerErrorCode(answer->res)) return;
  // One appointment can change two people: when a deputy is made head, the player's own duty
  // changes too. The answer carries both duties, and both are written to the list.
  for (auto& member : members) {
    if (member->usersn == answer->targetsn) member->duty = answer->targetduty;
    if (member->usersn == RoleManager::Instance().UID()) member->duty = answer->myduty;
  }
  // Has to be set before showMembers, because each row compares its member's duty with this one to
  // decide whether its buttons are shown.
  GuildManager::Instance().Duty = answer->myduty;
  showMembers();
}

void GuildSetWindow::onGuildMyInfoRes(const Bytes& ms) {
  SCRIPTED(GuildSetWindow, onGuildMyInfoRes, ms);
  // The listener can be called while the window is closed, or after the player has left the guild;
  // there is nothing to show then.
  if (!IsOpen() || !GuildManager::Instance().SelfGuildId) return;
  members = GuildManager::Instance().members;
  ShowMemberCount();
  setGuildName({});
  // Only the page in view is rebuilt here, from the data taken over above.
  if (showtype == kMembers) showMembers();
  if (showtype == kApplications) RefreshApplications();  // another officer may have decided
  ShowRedDot();
  ShowOthersChanges();
}

GuildSetMemberInfo::GuildSetMemberInfo(Node* root) : ChildWindow(root) {
  OnTap("Buttons/btn_1", {this, &GuildSetMemberInfo::onBtn1Clicked});
  OnTap("Buttons/btn_2", {this, &GuildSetMemberInfo::onBtn2Clicked});
}

void GuildSetMemberInfo::SetData(GuildSetWindow::Person data) {
  SCRIPTED(GuildSetMemberInfo, SetData, data);
  Data = data;
  PlayerRow::Show(GetChild("Content"), data->usersn, data->nick, data->level, data->icon, data->url,
                  data->urlmd5);
  auto write = [&](const char* path, const std::string& text) {
    GetChildComponent<Label>(path)->SetText(text);
  };
  const std::string job = GuildManager::RightsOf(data->duty)->name;
  // Relies on the deputy and the head having the highest values of the enumeration. Each member's
  // duty goes to one of two labels and the other is emptied, since a reused row may still hold the
  // previous text.
  const bool isHigh = data->duty >= kDeputy;
  write("Content/lab_job", isHigh ? "" : job);
  write("Content/lab_job_color", isHigh ? job : "");
  // The button texts have to match what onBtn1Clicked and onBtn2Clicked do for the same duty: for
  // a deputy the first hands over the guild, and for a plain member the second expels.
  write("Buttons/btn_1/lab_1", Helper::GetLanguage(data->duty == kDeputy ? Texts::kHandOver : kUp));
  write("Buttons/btn_2/lab_2", Helper::GetLanguage(data->duty == kPlain ? kOut : kDown));
  // Strictly below, so the buttons are hidden for members of equal duty and in the player's own
  // row.
  const bool isBelow = data->duty < GuildManager::Instance().Duty;
  for (auto* button : {"Buttons/btn_1", "Buttons/btn_2"}) GetChild(button)->SetActive(isBelow);
}

void GuildSetMemberInfo::onBtn1Clicked() {
  SCRIPTED(GuildSetMemberInfo, onBtn1Clicked);
  // There is no duty above the head, so NextDuty must not be asked for one.
  if (Data->duty == kHead) return;
  // User number and duty are copied now because the question may be answered after the row has
  // been refilled with another member. The appointment then still goes to the person who was
  // clicked.
  const auto rise = [usersn = Data->usersn, duty = NextDuty(Data->duty)] { SendAppointment(usersn, duty); };
  // The step above deputy is the head, so this gives the guild away and is confirmed first. Other
  // promotions are sent at once.
  if (Data->duty == kDeputy)
    Box::Ask("guild_mine", kSureToHandOver, rise, {Texts::kHandOver});
  else
    rise();
}

void GuildSetMemberInfo::onBtn2Clicked() {
  SCRIPTED(GuildSetMemberInfo, onBtn2Clicked);
  // There is no duty below a plain member. Without this branch PreviousDuty would step to the
  // value beneath it.
  if (Data->duty == kPlain)
    AskToExpel(Data->usersn, Data->nick);
  else
    SendAppointment(Data->usersn, PreviousDuty(Data->duty));
}

// Applicants

void GuildSetWindow::ShowRedDot() {
  GetChild("Mask/Board/Left/Buttons/tog_application/RedDot")
      ->SetActive(!GuildManager::Instance().candidates.empty());
}

void GuildSetWindow::showApplications() {
  SCRIPTED(GuildSetWindow, showApplications);
  const auto& waiting = GuildManager::Instance().candidates;
  const TableView::ElementBase::Action fill(this, &GuildSetWindow::setInvitationUserInfoCell);
  // Passes just the number of entries; the content of each cell is fetched by slot in
  // setInvitationUserInfoCell. Call this whenever candidates changes, or the slots no longer match
  // the list.
  tableview->setData(static_cast<int>(waiting.size()), {fill});
  GetChild("Mask/Board/Application/Empty")->SetActive(waiting.empty());
}

void GuildSetWindow::RefreshApplications() {
  // Read before the list is filled again and put back afterwards, so that the player keeps their
  // place when an applicant disappears.
  const auto place = tableview->GetProgress();
  showApplications();
  tableview->SetProgress(place);
}

void GuildSetWindow::setInvitationUserInfoCell(TableView::ElementBase* cell) {
  SCRIPTED(GuildSetWindow, setInvitationUserInfoCell, cell);
  Node* root = cell->root.get();
  // The table view may hand over the same node for different slots, so the row objects are kept
  // per node. The lookup creates an empty entry for a new node, and the row is built on that first
  // use.
  auto& row = applicationRows[root];
  if (!row) row = std::make_unique<InvitationUserInfo>(root);
  root->name = Format("app_{0}", cell->slot);
  // Set anew on each fill. The captured info pointer stays valid because applicationRows owns the
  // row through a unique_ptr.
  root->Need<Button>()->onClick.Set(
      {this, [this, root, info = row.get()] { OnBtnGuildApplicationInfoClicked(root, info); }});
  // Throws if the slot lies beyond the list, so the table's count must not stay larger than
  // candidates.
  row->SetData(GuildManager::Instance().candidates.at(static_cast<std::size_t>(cell->slot)));
}

void GuildSetWindow::OnBtnGuildApplicationInfoClicked(Node* row, InvitationUserInfo* info) {
  SCRIPTED(GuildSetWindow, OnBtnGuildApplicationInfoClicked, row, info);
  OpenMenu(row, info->Data->usersn);
}

void GuildSetWindow::onGuildAcpRes(const Bytes& ms) {
  SCRIPTED(GuildSetWindow, onGuildAcpRes, ms);
  auto answer = Message::Read<CS_PacketGuildAcpRes>(ms);
  const bool isGone = answer->res == ret_error_code::ERROR_GUILD_ACP_NO_APP;  // applicant joined a guild
  // The error check runs first, so its message also appears for an applicant who is gone. That
  // case still goes on, because the entry has to leave the list; any other error keeps it.
  if (!Helper::CheckServerErrorCode(answer->res) && !isGone) return;
  // Comes before the refresh and the red dot, which both read candidates.
  GuildManager::Instance().removeCandidate(answer->targetsn);
  RefreshApplications();
  ShowRedDot();
  // The removal above is local. The answer to this request reaches onGuildMyInfoRes, which updates
  // the members and their count.
  GuildManager::Instance().MyInfoReq();
}

// Invitations

void GuildSetWindow::ListInvitableFriends() {
  // Kept besides inviteUsers so that onUserListRes can tell which players from the server are
  // already listed as friends.
  friends = GuildPeople::InvitableFriends();
  inviteUsers.clear();
  for (auto& each : friends)
    inviteUsers.push_back(std::make_shared<InviteUser>(each->usersn, each->name, each->level, true,
                                                       each->headicon, each->headiconurl, each->md5));
}

void GuildSetWindow::onUserListRes(const Bytes& ms) {
  SCRIPTED(GuildSetWindow, onUserListRes, ms);
  // From now on an empty list really means that there is nobody to invite; until then
  // showCandidates keeps the empty notice hidden.
  isKnown = true;
  ListInvitableFriends();
  // Friends stand first and are not repeated. With friends 7 and 9 and an answer of 9 and 12, the
  // list becomes 7, 9, 12.
  for (auto& player : GuildPeople::InvitablePlayers(ms))
    if (std::ranges::find(friends, player->usersn, &FriendInfo::usersn) == friends.end())
      inviteUsers.push_back(std::make_shared<InviteUser>(player->usersn, player->nick, player->level, false,
                                                         player->icon, player->head_url, player->head_md5));
  showCandidates();
}

void GuildSetWindow::showCandidates() {
  SCRIPTED(GuildSetWindow, showCandidates);
  // Determined before the rows are filled, since filling may activate the first one. The list
  // returns to the top when it appears, but keeps its position when an invited player is taken
  // out.
  const bool wasShown = !inviteList.empty() && inviteList.front()->m_Root->Active();
  FillRows(GetChild(kInviteList + "/Grid/InviteInfo"), inviteList, inviteUsers,
           [this](GuildInviteInfoNew& row, auto& user, int i) {
             row.m_Root->name = Format("player_{0}", i);
             row.SetData(user, {this, &GuildSetWindow::OnInvite});
           });
  if (!wasShown) GetChildComponent<ScrollView>(kInviteList)->ResetPosition();
  GetChild("Mask/Board/Invite/Empty")->SetActive(isKnown && inviteUsers.empty());
}

void GuildSetWindow::OnInvite(Candidate user) {
  SCRIPTED(GuildSetWindow, OnInvite, user);
  invitations.Send(user->sn);
}

void GuildSetWindow::onGuildInviteRes(const Bytes& ms) {
  SCRIPTED(GuildSetWindow, onGuildInviteRes, ms);
  const auto answer = invitations.Take(ms);
  // A user number of 0 means that the answer names nobody to take off the list.
  if (!answer.usersn) return;
  if (answer.isInvited) TopUI::Instance().ShowTip(Texts::kInvitationIsOnItsWay);
  // The player leaves the list whether or not the invitation went through; only the tip depends on
  // that. friends is trimmed as well, to keep the two lists in step.
  std::erase_if(inviteUsers, [&](auto& user) { return user->sn == answer.usersn; });
  std::erase_if(friends, [&](auto& each) { return each->usersn == answer.usersn; });
  showCandidates();
}

GuildInviteInfoNew::GuildInviteInfoNew(Node* root) : ChildWindow(root) {
  OnTap("Buttons/btn_invite", {this, &GuildInviteInfoNew::onBtnAgreeClicked});
}

void GuildInviteInfoNew::SetData(GuildSetWindow::Candidate data, OnInvite invited) {
  SCRIPTED(GuildInviteInfoNew, SetData, data, invited);
  // Replaces the previous user and callback together, so a reused row does not invite the person
  // it showed before.
  Data = data;
  onInvite = std::move(invited);
  const std::string name = data->isFriend ? Format(Helper::GetLanguage(kFriend), data->name) : data->name;
  PlayerRow::Show(GetChild("Content"), data->sn, name, data->level, data->icon, data->url, data->urlmd5);
}

void GuildInviteInfoNew::onBtnAgreeClicked() {
  SCRIPTED(GuildInviteInfoNew, onBtnAgreeClicked);
  // The button is bound in the constructor, but the callback arrives with SetData; until then a
  // click does nothing.
  if (onInvite) onInvite(Data);
}
