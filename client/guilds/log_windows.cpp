// The log of the player's guild, and each member's contributions.
#include "client/config/data_manager.hpp"
#include "client/core/spans.hpp"
#include "client/core/texts.hpp"
#include "client/model/guilds/guild_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/protocol/messages/guilds.hpp"
#include "client/ui/child_window.hpp"
#include "client/ui/lists/short_list.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/ui/ui_window.hpp"
#include "engine/widgets/widgets.hpp"

using namespace Qm;

namespace {

// Ids step by two because SetData also shows the text after each one: 2347 goes to lab_log and
// 2348 to lab_name.
constexpr int kJoined = 2347, kLeft = 2349, kRemoved = 2351, kGaveGold = 2353, kGaveDiamonds = 2355,
              kBadgeChosen = 2357, kBadgeUnlocked = 2359, kPromoted = 2361, kDemoted = 2363, kFounded = 2365;
constexpr const char* kList = "Mask/Board/log_list";

// Takes an age in seconds, not a point in time. Less than a minute counts as one minute, so a row
// does not show an age of zero.
std::pair<int, std::string> AgeOf(int seconds) {
  using namespace Spans;
  constexpr int kHours = 2271, kManyDays = 247;
  // From 30 days on, the unit has a text of its own: 29 days use Texts::kDays, 30 days use 247.
  const int days = seconds >= 30 * kDay ? kManyDays : Texts::kDays;
  const auto [age, unit] = CountInLargestUnit(std::max(seconds, kMinute),
                                              {{kDay, days}, {kHour, kHours}, {kMinute, Texts::kMinutes}});
  // Only Texts::kDays goes to DayOrDays, which is given the count; the other texts are used as
  // they are.
  return {age, unit == Texts::kDays ? DayOrDays(age) : Helper::GetLanguage(unit)};
}

// Returns the event's text id; the next id has its time.
int EventTextId(GUILD_OPER what) {
  using enum GUILD_OPER;
  switch (what) {
    case GUILD_OPER_CREATE:
      return kFounded;
    case GUILD_OPER_ENTER:
      return kJoined;
    case GUILD_OPER_LEAVE:
      return kLeft;
    case GUILD_OPER_KICK:
      return kRemoved;
    case GUILD_OPER_CHANGE_ICON:
      return kBadgeChosen;
    case GUILD_OPER_UPDATE_ICON:
      return kBadgeUnlocked;
    case GUILD_OPER_APPOINTMENT_UP:
      return kPromoted;
    case GUILD_OPER_APPOINTMENT_DOWN:
      return kDemoted;
    case GUILD_OPER_CONTRIBUTE_GCASH:
      return kGaveGold;
    case GUILD_OPER_CONTRIBUTE_MCASH:
      return kGaveDiamonds;
  }
  // Zero means that the event has no text, and SetData then leaves the row as it is.
  return {};
}

// Gives what the event is about besides the member: a badge's name, a duty's name or an amount. An
// empty result tells SetData to leave this argument out.
std::string EventDetail(const GuildOperLog& entry) {
  using enum GUILD_OPER;
  auto& badges = *DataManager::Instance()._guildBadgeDatas;
  if (entry.oper == GUILD_OPER_CHANGE_ICON || entry.oper == GUILD_OPER_UPDATE_ICON)
    return badges.ContainsKey(entry.icon) ? badges.GetUnit(entry.icon)->name : "";
  if (entry.oper == GUILD_OPER_APPOINTMENT_UP || entry.oper == GUILD_OPER_APPOINTMENT_DOWN)
    return GuildManager::RightsOf(entry.duty)->name;
  if (entry.oper == GUILD_OPER_CONTRIBUTE_GCASH || entry.oper == GUILD_OPER_CONTRIBUTE_MCASH)
    return std::to_string(entry.cash);
  return "";
}

}  // namespace

// Wraps the node of one row. ShowLines builds it for a single SetData call and drops it at once,
// so it must keep nothing that a later refresh needs.
class GuildLogInfo : public ChildWindow {
 public:
  explicit GuildLogInfo(Node* root) : ChildWindow(root) {}
  void SetData(std::shared_ptr<GuildOperLog> entry) {
    SCRIPTED(GuildLogInfo, SetData, entry);
    const int what = EventTextId(entry->oper);
    if (!what) return;
    const auto [age, unit] = AgeOf(entry->date);
    const std::string subject = EventDetail(*entry);
    for (auto [label, text] : {std::pair("lab_log", what), std::pair("lab_name", what + 1)}) {
      const std::string words = Helper::GetLanguage(text);
      // The places of the arguments depend on the subject: with one, the age is {2} and its unit
      // {3}; without, they are {1} and {2}.
      GetChildComponent<Label>(label)->SetText(subject.empty()
                                                   ? Format(words, entry->nick, age, unit)
                                                   : Format(words, entry->nick, subject, age, unit));
    }
    constexpr float kBelow = 6;
    auto line = GetChild("Line");
    Vector3 place = line->LocalPosition();
    // The height depends on the text, so this must stay below the loop. A label 40 high puts the
    // line at 6 - 40 = -34.
    place.y = kBelow - static_cast<float>(GetChildComponent<Label>("lab_log")->Height());
    line->SetLocalPosition(place);
  }
};
CLASS(GuildLogInfo, ChildWindow);
CONSTRUCTOR(GuildLogInfo, Node*);

class GuildContributionLogInfo : public ChildWindow {
 public:
  explicit GuildContributionLogInfo(Node* root) : ChildWindow(root) {}
  void SetData(std::shared_ptr<GuildContributeInfo> entry) {
    SCRIPTED(GuildContributionLogInfo, SetData, entry);
    GetChildComponent<Label>("lab_name")->SetText(entry->nick);
    GetChildComponent<Label>("lab_today")->SetText(std::to_string(entry->todaypoint));
    GetChildComponent<Label>("lab_total")->SetText(std::to_string(entry->totalpoint));
  }
};
CLASS(GuildContributionLogInfo, ChildWindow);
CONSTRUCTOR(GuildContributionLogInfo, Node*);

class GuildLogWindow : public UIWindow {
 public:
  void OnInit() override {
    SCRIPTED(GuildLogWindow, OnInit);
    Listen<CS_PacketGuildMyInfoRes>([this](const Bytes&) {  // GuildManager is updated by now
      if (!lines.empty()) showLogs();
    });
  }
  void OnOpen(Args pars) override {
    SCRIPTED(GuildLogWindow, OnOpen, pars);
    lines.clear();  // refilled on each opening
    for (auto* button : {"Mask/Board/Background/btn_close", "Mask/Board/btn_ok"})
      OnTap(button, {this, &GuildLogWindow::onBtnCloseClicked});
    showLogs();
    // Only an opening goes back to the top; the refill after a server answer does not call this.
    GetChildComponent<ScrollView>(kList)->ResetPosition();
  }
  // The one step that differs between the two log windows: a derived class picks another list and
  // row type.
  virtual void showLogs() {
    SCRIPTED(GuildLogWindow, showLogs);
    ShowLines<GuildLogInfo>(GuildManager::Instance().operLogs);
  }
  void onBtnCloseClicked() {
    SCRIPTED(GuildLogWindow, onBtnCloseClicked);
    UIManager::CloseWindow(Name(), true);
  }

 protected:
  // Row is built around each node and must offer SetData for an Entry. Nodes are named from one,
  // so index 0 becomes log_1.
  template <class Row, class Entry>
  void ShowLines(const std::vector<std::shared_ptr<Entry>>& entries) {
    FillRows(GetChild(std::string(kList) + "/Grid/log"), lines, entries, [](Node* line, auto& entry, int i) {
      line->name = Format("log_{0}", i + 1);
      Row(line).SetData(entry);
    });
  }

 private:
  std::vector<Ref<Node>> lines;
};
CLASS(GuildLogWindow, UIWindow);

// Opens, refreshes and closes through the base class, so its layout needs the same node paths.
class GuildContributionLogWindow : public GuildLogWindow {
 public:
  void showLogs() override {
    SCRIPTED(GuildContributionLogWindow, showLogs);
    ShowLines<GuildContributionLogInfo>(GuildManager::Instance().contributionLogs);
  }
};
CLASS(GuildContributionLogWindow, GuildLogWindow);
