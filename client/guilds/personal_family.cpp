// The personal page's tab with a player's guild.
#include "client/config/data_manager.hpp"
#include "client/guilds/guild_cells.hpp"
#include "client/model/guilds/guild_manager.hpp"
#include "client/model/guilds/guild_texts.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/protocol/messages/guilds.hpp"
#include "client/ui/ask_while_open.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/base/held.hpp"
#include "engine/widgets/list_rows.hpp"
#include "engine/widgets/second_taps.hpp"

using namespace Qm;

// Shows the guild of the player given to SetData. Another player's guild is read from the role
// data, the own one from GuildManager after asking the server. SetData only stores the data;
// RefreshUI does the drawing.
class PersonalFamily : public ChildWindow {
 public:
  explicit PersonalFamily(Node* root) : ChildWindow(root) {
    OnTap("HasFamily/familyinfo/icon/ButtonAdd", {this, &PersonalFamily::ClickAddToFamily});
    OnTap("NoFamily/ButtonAdd", {this, &PersonalFamily::ClickAddAFamily});
  }
  void SetData(std::shared_ptr<RoleData> data);
  void OnOpen() override {
    SCRIPTED(PersonalFamily, OnOpen);
    Listen<CS_PacketGuildAppRes>({this, &PersonalFamily::OnGuildAppRes});
    Listen<CS_PacketGuildMyInfoRes>({this, &PersonalFamily::OnGuildInfoRes});
    AskWhileOpen::Now(m_Root, {this, &PersonalFamily::RefreshUI});
  }
  void OnClose() override {
    SCRIPTED(PersonalFamily, OnClose);
    // Undoes the Listen calls of OnOpen, which are made again at each opening.
    StopListening();
    ChildWindow::OnClose();
  }
  void RefreshUI() {
    SCRIPTED(PersonalFamily, RefreshUI);
    if (!mData) return;
    if (isMine) return setMineUI();
    const auto guild = mData->GuildInfo;
    if (!guild || !guild->guildid) return ShowPanel("OtherNoFamily");
    // The guild or the player may have changed by the time the button is released.
    ListRows::Name(GetChild("HasFamily/familyinfo/icon/ButtonAdd"), std::to_string(guild->guildid));
    // The button for applying is offered for any guild but the player's own. A player without a
    // guild has SelfGuildId 0, which differs from the nonzero id checked above.
    Fill({guild->icon, guild->guildname, guild->shaikhnick, guild->cur_cnt, guild->max_cnt, guild->guildduty,
          guild->guild_level, guild->guild_exp, guild->notice},
         guild->guildid != GuildManager::Instance().SelfGuildId);
  }
  void setMineUI() {
    SCRIPTED(PersonalFamily, setMineUI);
    auto& manager = GuildManager::Instance();
    // The first call after SetData always sends a request, even if an earlier answer is known, so
    // the own guild is shown with fresh data. exchange sets the flag at the same time. When the
    // answer arrives, OnGuildInfoRes sets isKnown and calls RefreshUI, and this test then lets the
    // drawing through instead of asking again.
    if (!std::exchange(sendGuildInfoOnce, true) || !isKnown) {
      ShowPanel("");
      return manager.MyInfoReq();
    }
    if (!manager.SelfGuildId) return ShowPanel("NoFamily");
    const auto& guild = manager.MyGuild();
    Fill({guild.icon, guild.name, guild.shaikhnick, guild.curuser, guild.maxuser, manager.Duty, guild.level,
          guild.exp, guild.notice},
         false);
  }
  void OnGuildInfoRes(const Bytes& ms) {
    SCRIPTED(PersonalFamily, OnGuildInfoRes, ms);
    isKnown = true;
    // Also needed on another player's page: a changed own guild can change whether the button for
    // applying is shown.
    RefreshUI();
  }
  void OnGuildAppRes(const Bytes& ms) {
    SCRIPTED(PersonalFamily, OnGuildAppRes, ms);
    const auto answer = Message::Read<CS_PacketGuildAppRes>(ms);
    if (answer->guildinfo) return;  // accepted at once; welcomed elsewhere
    // A fresh application and one that is already pending give the same tip. Other codes show
    // nothing here.
    if (answer->res == ret_error_code{} || answer->res == ret_error_code::ERROR_GUILD_APP_APPING)
      TopUI::Instance().ShowTip(Texts::kHasApplied);
  }
  void ClickAddAFamily() {
    SCRIPTED(PersonalFamily, ClickAddAFamily);
    UIManager::OpenWindow("GuildWindow");
  }
  void ClickCreateFamily();  // for scripts
  void ClickAddToFamily() {
    SCRIPTED(PersonalFamily, ClickAddToFamily);
    constexpr int kLowest = 15, kTooLow = 181;
    // Level 15 may apply; level 14 gets the tip and nothing is sent.
    if (RoleManager::Instance().SelfData()->Level < kLowest) return TopUI::Instance().ShowTip(kTooLow);
    SecondTaps::Ignore();  // a second request would be refused
    // Needs mData with its GuildInfo. RefreshUI checks both before it offers the button.
    Client::Send<CS_PacketGuildAppReq>([&](auto& request) { request.guildid = mData->GuildInfo->guildid; });
  }

  Held<RoleData> mData;
  // isMine selects the source of the guild in RefreshUI. sendGuildInfoOnce is true once the
  // request for the current data has been sent.
  bool isMine = false, sendGuildInfoOnce = false;

 private:
  bool isKnown = false;  // the own guild's record has arrived
  // Brings the two sources, whose field names differ, into one shape for Fill. Both callers list
  // the values by position, so a changed field order must be repeated in both.
  struct GuildSummary {
    int icon;
    std::string name, head;
    int members, room;
    GUILDDUTY duty;
    int level, exp;
    std::string notice;
  };
  // Shows the named panel and hides the other two. A name outside the list hides all three. The
  // comparison is by text, since `which` is a std::string.
  void ShowPanel(const std::string& which) {
    for (auto* panel : {"NoFamily", "OtherNoFamily", "HasFamily"}) GetChild(panel)->SetActive(panel == which);
  }
  void Fill(const GuildSummary& guild, bool canApply) {
    ShowPanel("HasFamily");
    GetChild("HasFamily/familyinfo/icon/ButtonAdd")->SetActive(canApply);
    auto write = [&](const std::string& path, const std::string& text) {
      GetChildComponent<Label>("HasFamily/" + path)->SetText(text);
    };
    GuildEmblem::Show(GetChildComponent<Image>("HasFamily/familyinfo/icon/FamilyIcon"), guild.icon);
    write("familyinfo/name/LabelFamilyName", guild.name);
    write("familyinfo/headman/LabelFamilyHeadman", guild.head);
    write("familyinfo/member/LabelFamilyMember", Format("{0}/{1}", guild.members, guild.room));
    write("familyinfo/duty/LabelFamilyDuty", GuildManager::RightsOf(guild.duty)->name);
    write("familyinfo/level/LabelFamilyLv", Format("Lv.{0}", guild.level));
    // Experience is capped at what the level needs: 1200 of 1000 shows "1000/1000" and a full bar.
    // If 0 is needed, `shown` is at most 0 and the divisor becomes 1, which avoids a division by
    // zero.
    const int needed = GuildManager::LevelRow(guild.level)->exp, shown = std::min(guild.exp, needed);
    GetChildComponent<ProgressBar>("HasFamily/familyinfo/level/ProgressBarFamily")
        ->SetValue(static_cast<float>(shown) / static_cast<float>(std::max(needed, 1)));
    write("familyinfo/level/ProgressBarFamily/Label", Format("{0}/{1}", shown, needed));
    write("stranger/LabelFamilyPub", guild.notice);
  }
};
CLASS(PersonalFamily, ChildWindow);
CONSTRUCTOR(PersonalFamily, Node*);
FIELDS(PersonalFamily, mData, isMine, sendGuildInfoOnce);
MAY_BE_NONE(PersonalFamily, SetData, data);

void PersonalFamily::ClickCreateFamily() {
  SCRIPTED(PersonalFamily, ClickCreateFamily);
  UIManager::OpenWindow("CreateGuildWindow");
}

// Without data the two flags keep their values, which does no harm to the display because
// RefreshUI returns early. With data, clearing sendGuildInfoOnce makes the next display of the own
// guild ask the server again.
void PersonalFamily::SetData(std::shared_ptr<RoleData> data) {
  SCRIPTED(PersonalFamily, SetData, data);
  mData = data;
  if (!data) return;
  isMine = data->ID == RoleManager::Instance().UID();
  sendGuildInfoOnce = false;
}
