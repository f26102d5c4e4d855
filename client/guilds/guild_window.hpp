#pragma once
#include "client/guilds/guild_cells.hpp"
#include "client/ui/lists/table_view.hpp"
#include "client/ui/ui_window.hpp"
#include "engine/base/held.hpp"

// All guilds, the player's own, and pending applications.
class GuildWindow : public UIWindow {
 public:
  enum Tab { kAll, kOwn, kApplied, kTabs };
  using Guild = std::shared_ptr<Qm::GuildLiteInfo>;
  using Member = std::shared_ptr<Qm::GuildMemberInfo>;

  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnClose() override;
  void onBtnCloseClicked();
  void checkPanel2Show();       // opens the tab of the own guild, or of all
  void CallBack111(Args pars);  // opens the tab of that number
  void OnBtnTopSelectClicked(Node* tab);
  void refreshWindow(Args pars);
  void setAppliedGuildInfo(Args pars);

  // All guilds and applications
  void sendGuildListRequest();
  void sendGuildMyAppListRequest();
  void sendGuildInfoRequest(int guildId);
  void sendGuildMyInfoRequest();
  void onGuildListRes(const Bytes& ms);
  int guildSort(Guild one, Guild other);  // negative: `one` comes first
  void onGuildSearchRes(const Bytes& ms);
  void onGuildInfoRes(const Bytes& ms);
  void onGuildAppRes(const Bytes& ms);
  void onGuildCancelAppRes(const Bytes& ms);
  void onGuildMyAppListRes(const Bytes& ms);
  void showGuildList();
  void showMyAppList();
  void refreshGuildInfoBtns();
  void OnBtnGuildInfoClicked(Node* row);
  void onBtnCreateGuildClicked();
  void onBtnSearchGuildClicked();
  void onBtnSearchCancelClicked();
  void onBtnApplyClicked();

  // The own guild: my_guild.cpp
  void showMyGuild();
  void cbShowMyGuild(Args pars);  // does nothing if the window has closed
  void showMyGuildInfo();
  void refreshMemberList();
  void setMemberInfo(TableView::ElementBase* cell);
  void OnBtnGuildMemberInfoClicked(GuildMemberInfo* row);
  void onBtnSettingClicked();
  void onBtnExamineApplicationClicked();
  void onBtnInviteClicked();
  void onBtnCheckinClicked();
  void onBtnQuitClicked();
  void onBtnLogClicked();
  void onBtnContributionClicked();
  void onBtnGuildShopClicked();
  void onBtnIconClicked();
  void onNickTableBtnClick();
  void onDutyTableBtnClick();
  void onGxTableBtnClick();
  void onStateTableBtnClick();
  void onBtnMemberDetailClicked(Value);
  void onBtnPromotionClicked(Value);
  void onBtnDemotionClicked(Value);
  void onBtnKickOutClicked(Value);
  void onBtnChatClicked(Value);
  void onBtnAddFriendClicked(Value);
  void onGuildMyInfoRes(const Bytes& ms);
  void onGuildEnlargeRes(const Bytes& ms);
  void onGuildKickRes(const Bytes& ms);
  void onGuildAppointmentRes(const Bytes& ms);
  void onGuildSignRes(const Bytes& ms);
  void onGuildQuitRes(const Bytes& ms);
  void onGuildNotice(const Bytes& ms);
  void onAddFriendRes(const Bytes& ms);
  int memberSort(Member one, Member other);  // by `myguildtableslot`

  static inline bool settingopen = false;  // reopen the settings with this window
  static inline bool holdviewpos = false;  // the next refresh keeps the scroll position
  static inline TableView::Progress memberviewpos;

  Held<std::vector<Guild>> otherGuilds;                  // none until the first answer
  std::vector<std::shared_ptr<GuildInfo>> allGuildList;  // existing rows of the list
  std::unordered_map<Ref<Node>, std::shared_ptr<GuildInfo>> guildsDict;
  std::vector<Guild> otherAppliedGuilds;
  Held<std::vector<Member>> members;  // none until the first answer
  Held<Qm::GuildMemberInfo> currentMember;
  int myguildtableslot = 0;  // how members are sorted
  int searchSentGuildId = 0;
  bool forceRefresh = false, needCheckPanel = false;

 private:
  static inline int settingsOf = 0;  // owner of `settingopen`: the account may have changed
  static std::string FullPath(const std::string& path) { return "Mask/Bottom/" + path; }
  void SetText(const std::string& path, const std::string& text);
  void BindOwnGuild();
  bool HasApplied(int guildId) const;
  std::string TypedGuild();
  void SearchTypedGuild(bool applies);
  void ApplyFor(int guildId);
  void SelectFirstGuild();
  void HideSearch();
  void ShowApplicantMark();
  void EnableDetailButtons();
  void SortBy(int first, const char* column);
  void ShowArrows(const char* column, bool isSecond);
  void AskToAppoint(int question, Qm::GUILDDUTY duty);

  std::vector<std::unique_ptr<GuildInfo>> myAppliedGuildList;
  Held<TableView::ScrollList> guildscrollview;
  int chosenGuild = 0;
  bool appliesWhenFound = false;        // true after a tap on the button; Return only searches
  Held<Qm::GuildLiteInfo> sentApplied;  // guild of the pending request
  std::map<Node*, std::unique_ptr<GuildMemberInfo>> memberRows;
  Held<TableView::ScrollList> memberscrollview;
};
