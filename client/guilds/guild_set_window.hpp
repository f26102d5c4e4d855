#pragma once
#include "client/config/rows/guilds.hpp"
#include "client/guilds/people_rows.hpp"
#include "client/ui/lists/table_view.hpp"

class GuildSetMemberInfo;
class GuildInviteInfoNew;

// The settings of the player's guild, in four tabs: profile, members, applicants and invitations. Shown over
// GuildWindow. A changed notice or approval is sent when the player closes it.
class GuildSetWindow : public UIWindow {
 public:
  struct InviteUser {
    int sn = 0;
    std::string name;
    int level = 0;
    bool isFriend = false;
    int icon = 0;
    std::string url, urlmd5;
  };
  using Candidate = std::shared_ptr<InviteUser>;
  using Person = std::shared_ptr<Qm::GuildMemberInfo>;

  GuildSetWindow();
  ~GuildSetWindow() override;
  void OnInit() override;
  void OnOpen(Args pars) override;
  void onTogsChange();
  void onGuildNotice(const Bytes& ms);
  void onBtnCloseClicked();
  void saveModify();

  // Settings
  void showModify();
  void selectIcon(Args pars);
  void setGuildName(Args pars);
  void onInputChange();
  void onBtnMaskClicked();
  void onBtnModifyNameClicked();
  void onBtnIconClicked();
  void onBtnExpandGuildClicked();
  void onModifyAcpRes(const Bytes& ms);
  void onModifyNoticeRes(const Bytes& ms);
  void onGuildEnlargeRes(const Bytes& ms);

  // People: guild_set_people.cpp
  void showMembers();
  int memberSort(Person one, Person other);
  void OnBtnGuildMemberInfoClicked(GuildSetMemberInfo* row);
  void OnClickMenuBtnLook(Value number);
  void OnClickMenuBtnChat(Value number);
  void OnClickMenuBtnAddFriend(Value number);
  void onGuildAppointmentRes(const Bytes& ms);
  void onGuildMyInfoRes(const Bytes& ms);
  void showApplications();
  void setInvitationUserInfoCell(TableView::ElementBase* cell);
  void OnBtnGuildApplicationInfoClicked(Node* row, InvitationUserInfo* info);
  void onGuildAcpRes(const Bytes& ms);
  void onUserListRes(const Bytes& ms);
  void showCandidates();
  void OnInvite(Candidate user);
  void onGuildInviteRes(const Bytes& ms);

  // The tab to reopen, and its list's scroll position.
  static inline bool showmember = false, showapplication = false, showinvite = false;
  static inline float memberviewposy = 0, memberviewclipy = 0;
  static inline TableView::Progress applicationpos;

  Held<Qm::GuildRight> guildRightCfg;  // the player's rights; updated with the guild
  Ref<InputField> guildInfoInput;
  Ref<Toggle> joinExamineTog;
  std::vector<Person> members;
  std::vector<Candidate> inviteUsers;
  int enlargeCost = 0;
  int showtype = -1;  // the tab that is shown

 private:
  enum Tab { kSettings, kMembers, kApplications, kInvitations };
  enum Change { kApproval, kNotice, kChanges };
  static std::string Info(const std::string& path) { return "Mask/Board/Modify/Information/" + path; }
  void SetText(const std::string& path, const std::string& text);
  void ShowMemberCount();
  void ShowOthersChanges();
  void OnChangeAnswered(Change change, Qm::ret_error_code result);
  void Leave();
  void BindMemberLists();
  void ShowRedDot();
  void OpenMenu(Node* row, int usersn);
  void SaveScrollPositions();
  void RefreshApplications();  // keeps the scroll position
  void ListInvitableFriends();

  std::array<bool, kChanges> receiveOks{true, true};  // confirmed by the server, or unchanged
  std::string shownNotice;                            // before the player's changes, as isShownOpen
  bool isShownOpen = false;
  std::vector<Ref<Toggle>> togs;
  std::vector<Ref<Node>> panelGOs;
  std::vector<std::unique_ptr<GuildSetMemberInfo>> membersList;
  std::vector<std::unique_ptr<GuildInviteInfoNew>> inviteList;
  std::map<Node*, std::unique_ptr<InvitationUserInfo>> applicationRows;
  Held<TableView::ScrollList> tableview;
  std::vector<std::shared_ptr<Qm::FriendInfo>> friends;
  bool isKnown = false;  // the list of players has arrived
  GuildPeople::Invitations invitations;
};

// The row of a member, with the player's actions.
class GuildSetMemberInfo : public ChildWindow {
 public:
  explicit GuildSetMemberInfo(Node* root);
  void SetData(GuildSetWindow::Person data);
  void onBtn1Clicked();  // promotes the member
  void onBtn2Clicked();  // demotes or expels the member

  Held<Qm::GuildMemberInfo> Data;
};

// The row of an invitable player.
class GuildInviteInfoNew : public ChildWindow {
 public:
  using OnInvite = Callback<void(GuildSetWindow::Candidate)>;
  explicit GuildInviteInfoNew(Node* root);
  void SetData(GuildSetWindow::Candidate data, OnInvite invited);
  void onBtnAgreeClicked();

  Held<GuildSetWindow::InviteUser> Data;

 private:
  OnInvite onInvite;
};
