// Applicants and invitable players: rows with buttons or check boxes.
#include "client/guilds/people_rows.hpp"
#include "client/model/friends/friend_texts.hpp"
#include "client/model/guilds/guild_manager.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/protocol/messages/guilds.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "client/ui/ask_while_open.hpp"
#include "engine/widgets/second_taps.hpp"

using namespace Qm;

namespace {
constexpr int kNoRoom = 2346;
}  // namespace

// Lists the players who applied to the guild. GuildManager's candidates are the only source: an
// answer removes the candidate there first, and the list is then refilled from it.
class GuildApplicationWindow : public UIWindow {
 public:
  void OnInit() override {
    SCRIPTED(GuildApplicationWindow, OnInit);
    Listen<CS_PacketGuildAcpRes>({this, &GuildApplicationWindow::onGuildAcpRes});
    // The ids are compared in order, so the rows are refilled only if applicants were added,
    // removed or reordered. Other guild updates leave the list alone.
    Listen<CS_PacketGuildMyInfoRes>([this](const Bytes&) {
      if (ApplicantIds() != shown) checkApplications();  // also sent when a member joins
    });
  }
  void OnOpen(Args pars) override {
    SCRIPTED(GuildApplicationWindow, OnOpen, pars);
    OnTap("Mask/Board/Background/btn_close", {this, &GuildApplicationWindow::onBtnCloseClicked});
    checkApplications();
  }
  void checkApplications() {
    SCRIPTED(GuildApplicationWindow, checkApplications);
    if (!IsOpen()) return;
    // This comes before `shown` is updated. Otherwise a postponed list would already count as
    // shown, and the comparison in OnInit would miss the change.
    if (ListRows::Delays(GetChild("Mask/Board/application_list"),
                         {this, &GuildApplicationWindow::checkApplications}))
      return;
    // exchange stores the new ids and returns the old ones. Going from no ids to {7, 9} gives
    // false, so the list scrolls to its start below; going from {7, 9} to {9} gives true and keeps
    // the scroll position.
    const bool wasShown = !std::exchange(shown, ApplicantIds()).empty();
    const auto& waiting = GuildManager::Instance().candidates;
    FillRows(GetChild("Mask/Board/application_list/Grid/InvitationUserInfo"), applicationList, waiting,
             [](InvitationUserInfo& row, auto& applicant, int i) {
               row.m_Root->name = Format("app_{0}", i);
               row.SetData(applicant);
             });
    if (!wasShown) GetChildComponent<ScrollView>("Mask/Board/application_list")->ResetPosition();
    GetChild("Mask/Board/Empty")->SetActive(waiting.empty());
  }
  void onGuildAcpRes(const Bytes& ms) {
    SCRIPTED(GuildApplicationWindow, onGuildAcpRes, ms);
    auto answer = Message::Read<CS_PacketGuildAcpRes>(ms);
    const bool isGone = answer->res == ret_error_code::ERROR_GUILD_ACP_NO_APP;  // applicant joined a guild
    // The check runs first, so it also sees the code for a missing application. That code then
    // counts as settled, because the applicant has to leave the list either way.
    if (!Helper::CheckServerErrorCode(answer->res) && !isGone) return;
    GuildManager::Instance().removeCandidate(answer->targetsn);
    checkApplications();
  }
  void onBtnCloseClicked() {
    SCRIPTED(GuildApplicationWindow, onBtnCloseClicked);
    GuildManager::Instance().MyInfoReq();
    UIManager::CloseWindow(Name(), true);
  }

 private:
  static std::vector<int> ApplicantIds() {
    std::vector<int> players;
    for (auto& applicant : GuildManager::Instance().candidates) players.push_back(applicant->usersn);
    return players;
  }
  std::vector<int> shown;
  std::vector<std::unique_ptr<InvitationUserInfo>> applicationList;
};
CLASS(GuildApplicationWindow, UIWindow);

// The row of an invitable player.
class GuildInviteInfo : public ChildWindow {
 public:
  using OnSelectPlayer = Callback<void(int, bool)>;
  explicit GuildInviteInfo(Node* root) : ChildWindow(root) {
    GetChildComponent<Toggle>("tog_select")->SetChange({this, &GuildInviteInfo::OnSwitchToggle});
  }
  enum Kind { kFriend, kPlayer };  // `data` is a FriendInfo or a UserListInfo
  // `type` decides how `data` is read: kFriend as a FriendInfo, any other value as a UserListInfo.
  // A mismatch between the two would read the wrong record type.
  void SetData(int type, Value data, bool isChosen, OnSelectPlayer chosen) {
    SCRIPTED(GuildInviteInfo, SetData, type, data, isChosen, chosen);
    _onSelect = nullptr;  // else the reused row would call it
    GetChildComponent<Toggle>("tog_select")->SetValue(isChosen);
    Node* content = GetChild("Content");
    if (type == kFriend) {
      const auto one = data.To<Held<FriendInfo>>();
      ID = one->usersn;
      PlayerRow::Show(content, ID, one->name, one->level, one->headicon, one->headiconurl, one->md5);
    } else {
      const auto one = data.To<Held<UserListInfo>>();
      ID = one->usersn;
      PlayerRow::Show(content, ID, one->nick, one->level, one->icon, one->head_url, one->head_md5);
    }
    // Set last, when ID and the toggle both belong to the new person, so that a reported change
    // carries the right number.
    _onSelect = std::move(chosen);
  }
  // A hidden row counts as unticked, whatever value its toggle still holds.
  bool getSelectStatus() {
    SCRIPTED(GuildInviteInfo, getSelectStatus);
    return m_Root->Active() && GetChildComponent<Toggle>("tog_select")->Value();
  }
  void OnSwitchToggle() {
    SCRIPTED(GuildInviteInfo, OnSwitchToggle);
    if (_onSelect) _onSelect(ID, GetChildComponent<Toggle>("tog_select")->Value());
  }
  int ID = 0;

 private:
  OnSelectPlayer _onSelect;
};
CLASS(GuildInviteInfo, ChildWindow);
CONSTRUCTOR(GuildInviteInfo, Node*);
FIELDS(GuildInviteInfo, ID);

// Invites friends or listed players to the guild. Both tabs share one set of rows. Ticks are
// remembered in selectedUsers across the tabs, but confirming reads the rows, so only people on
// the open tab are invited.
class GuildInviteWindow : public UIWindow {
 public:
  void OnInit() override {
    SCRIPTED(GuildInviteWindow, OnInit);
    Listen<CS_PacketUserlistRes>({this, &GuildInviteWindow::onUserListRes});
    Listen<CS_PacketGuildInviteRes>({this, &GuildInviteWindow::onGuildInviteRes});
  }
  void OnOpen(Args pars) override {
    SCRIPTED(GuildInviteWindow, OnOpen, pars);
    for (auto* button : {"Background/btn_close", "Bottom/btn_cancel"})
      OnTap(std::string("Mask/Board/") + button, {this, &GuildInviteWindow::onBtnCloseClicked});
    OnTap("Mask/Board/Bottom/btn_ensure", {this, &GuildInviteWindow::onBtnEnsureClicked});
    // Read once per opening. After that the list only shrinks, as invitation answers come in.
    friends = GuildPeople::InvitableFriends();
    for (auto* tab : {"Friend_Tog", "Player_Tog"})
      GetChildComponent<Toggle>(std::string("Mask/Board/TopButtons/") + tab)
          ->SetChange({this, &GuildInviteWindow::onTogChanged});
    // Before the first fill there are no rows, so no tick is found and the button starts disabled.
    UpdateInviteButton();
    AskWhileOpen::Now(Root, [] { GameNetHandler::Instance().GetUserListReq(); });
  }
  // Both tabs report here, so the method looks at which one is open. Friends are drawn at once
  // from memory; players are requested anew, and their rows appear when onUserListRes gets the
  // answer.
  void onTogChanged() {
    SCRIPTED(GuildInviteWindow, onTogChanged);
    if (IsFriendsTabOpen())
      showFriends();
    else
      GameNetHandler::Instance().GetUserListReq();
  }
  void showFriends() {
    SCRIPTED(GuildInviteWindow, showFriends);
    Fill("friend_", friends, GuildInviteInfo::kFriend);
  }
  void showCandidates() {
    SCRIPTED(GuildInviteWindow, showCandidates);
    Fill("player_", candidates, GuildInviteInfo::kPlayer);
  }
  void onUserListRes(const Bytes& ms) {
    SCRIPTED(GuildInviteWindow, onUserListRes, ms);
    candidates = GuildPeople::InvitablePlayers(ms);
    isKnown = true;
    // With the friends tab open the players are only stored, since drawing them would replace the
    // friends' rows.
    if (!IsFriendsTabOpen()) showCandidates();
  }
  void OnSelectPlayer(int id, bool select) {
    SCRIPTED(GuildInviteWindow, OnSelectPlayer, id, select);
    // Erasing first keeps each number at most once: selecting 4 in {4, 7} gives {7, 4}.
    // Deselecting an absent number changes nothing.
    std::erase(selectedUsers, id);
    if (select) selectedUsers.push_back(id);
    UpdateInviteButton();
  }
  void onBtnEnsureClicked() {
    SCRIPTED(GuildInviteWindow, onBtnEnsureClicked);
    const auto& guild = GuildManager::Instance().MyGuild();
    std::vector<int> chosen;
    for (auto& row : itemInfoList)
      if (row->getSelectStatus()) chosen.push_back(row->ID);
    // The choice is refused as a whole, before anything is sent. With 48 members and room for 50,
    // three ticks give 51 and show the tip, while two give exactly 50 and go out.
    if (guild.curuser + std::ssize(chosen) > guild.maxuser) return TopUI::Instance().ShowTip(kNoRoom);
    if (chosen.empty()) return;
    SecondTaps::Ignore();  // a repeat would only be refused
    for (int usersn : chosen) invitations.Send(usersn);
    TopUI::Instance().ShowTip(Texts::kInvitationsAreOnTheirWay);
  }
  void onGuildInviteRes(const Bytes& ms) {
    SCRIPTED(GuildInviteWindow, onGuildInviteRes, ms);
    // Take has to run for each answer, even one that removes nobody, because it also moves the
    // queue on.
    const int usersn = invitations.Take(ms).usersn;
    if (usersn) {
      OnSelectPlayer(usersn, false);
      // The same person can be both a friend and a listed player, so both lists are cleaned
      // whichever tab is open.
      std::erase_if(candidates, [&](auto& player) { return player->usersn == usersn; });
      std::erase_if(friends, [&](auto& player) { return player->usersn == usersn; });
    }
    // Redrawing waits until no invitation is pending, so three invitations cause one refill after
    // the last answer instead of rows shifting after each.
    if (invitations.AreAnswered()) IsFriendsTabOpen() ? showFriends() : showCandidates();
  }
  void onBtnCloseClicked() {
    SCRIPTED(GuildInviteWindow, onBtnCloseClicked);
    UIManager::CloseWindow(Name(), true);
  }

 private:
  bool IsFriendsTabOpen() { return GetChildComponent<Toggle>("Mask/Board/TopButtons/Friend_Tog")->Value(); }
  template <class Person>
  void Fill(const std::string& name, const std::vector<std::shared_ptr<Person>>& people,
            GuildInviteInfo::Kind kind) {
    FillRows(GetChild("Mask/Board/candidate_list/Grid/GuildInviteInfo"), itemInfoList, people,
             [&](GuildInviteInfo& row, auto& person, int i) {
               row.m_Root->name = name + std::to_string(i);
               // The tick comes from selectedUsers rather than from the reused row, so it survives
               // refills and tab changes.
               row.SetData(kind, person, std::ranges::count(selectedUsers, person->usersn) > 0,
                           {this, &GuildInviteWindow::OnSelectPlayer});
             });
    // `listed` is empty before the first fill and an empty optional differs from any kind, so that
    // fill also scrolls to the start. Refilling the same tab keeps the position.
    if (std::exchange(listed, kind) != kind)
      GetChildComponent<ScrollView>("Mask/Board/candidate_list")->ResetPosition();
    // isKnown keeps the notice hidden while the first player list is still on its way.
    GetChild("Mask/Board/Empty")->SetActive(people.empty() && !IsFriendsTabOpen() && isKnown);
    GetChild("Mask/Board/NoFriends")->SetActive(people.empty() && IsFriendsTabOpen());
    UpdateInviteButton();
  }
  void UpdateInviteButton() {  // enabled if the open list has a tick
    GetChildComponent<Button>("Mask/Board/Bottom/btn_ensure")
        ->SetIsEnabled(std::ranges::any_of(itemInfoList, &GuildInviteInfo::getSelectStatus,
                                           [](auto& row) -> GuildInviteInfo& { return *row; }));
  }
  std::vector<std::unique_ptr<GuildInviteInfo>> itemInfoList;
  std::vector<std::shared_ptr<FriendInfo>> friends;
  std::vector<std::shared_ptr<UserListInfo>> candidates;
  bool isKnown = false;  // the list has arrived
  std::optional<GuildInviteInfo::Kind> listed;
  std::vector<int> selectedUsers;
  GuildPeople::Invitations invitations;
};
CLASS(GuildInviteWindow, UIWindow);
