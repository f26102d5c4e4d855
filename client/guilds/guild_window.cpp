/*
 * Lets the player browse, search and apply to guilds, and switches to the page of their own guild.
 * Requests and answers are separate: the answers fill otherGuilds and otherAppliedGuilds, from
 * which the rows and their apply buttons are drawn, and choosing a row asks the server for the
 * details shown on the left. Tab changes, by tap or by code through CallBack111, end in
 * OnBtnTopSelectClicked, which activates the panels that the answer handlers later test to decide
 * what to draw. GuildManager's SelfGuildId decides which tabs make sense, so it has to be set
 * before checkPanel2Show runs.
 */
#include "client/guilds/guild_window.hpp"

#include "client/model/guilds/guild_manager.hpp"
#include "client/model/guilds/guild_texts.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/protocol/messages/friends.hpp"
#include "client/protocol/messages/guilds.hpp"
#include "client/ui/ask_while_open.hpp"
#include "client/ui/lists/short_list.hpp"
#include "client/ui/overlay/red_dot_manager.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/base/look.hpp"
#include "engine/base/sort.hpp"

CLASS(GuildWindow, UIWindow);
FIELDS(GuildWindow, settingopen, holdviewpos, otherGuilds, allGuildList, guildsDict, otherAppliedGuilds,
       members, currentMember, myguildtableslot, searchSentGuildId, forceRefresh, needCheckPanel,
       memberviewpos);
MAY_BE_NONE(GuildWindow, currentMember);

using namespace Qm;

namespace {

enum Language {
  kInOneAlready = 2379,
  kNothingTyped = 2383,
  kHasApplied = 2384,
};
// These are the node names under TopGuildButtons, and their positions are the tab numbers.
// OnBtnTopSelectClicked turns a name back into its number, so names and order must match the nodes
// and the tab constants.
constexpr const char* kTabNames[] = {"All_Guild", "My_Guild", "My_App"};
const std::string kAllList = "AllGuildActive/Right/guild_list",
                  kAppliedList = "AllGuildActive/Right/my_app_list", kLeft = "AllGuildActive/Left/",
                  kSearch = "AllGuildActive/Center";

}  // namespace

void GuildWindow::OnInit() {
  SCRIPTED(GuildWindow, OnInit);
  Listen<CS_PacketGuildListRes>({this, &GuildWindow::onGuildListRes});
  Listen<CS_PacketGuildSearchRes>({this, &GuildWindow::onGuildSearchRes});
  Listen<CS_PacketGuildInfoRes>({this, &GuildWindow::onGuildInfoRes});
  Listen<CS_PacketGuildAppRes>({this, &GuildWindow::onGuildAppRes});
  Listen<CS_PacketGuildCancelMyAppListRes>({this, &GuildWindow::onGuildCancelAppRes});
  Listen<CS_PacketGuildMyAppListRes>({this, &GuildWindow::onGuildMyAppListRes});
  Listen<CS_PacketGuildMyInfoRes>([this](const Bytes&) {
    if (IsOpen()) EnableDetailButtons();
  });
  Listen<CS_PacketGuildMyInfoRes>({this, &GuildWindow::onGuildMyInfoRes});
  Listen<CS_PacketGuildEnlargeRes>({this, &GuildWindow::onGuildEnlargeRes});
  Listen<CS_PacketGuildKickRes>({this, &GuildWindow::onGuildKickRes});
  Listen<CS_PacketGuildAppointMentRes>({this, &GuildWindow::onGuildAppointmentRes});
  Listen<CS_PacketGuildSignRes>({this, &GuildWindow::onGuildSignRes});
  Listen<CS_PacketGuildQuitRes>({this, &GuildWindow::onGuildQuitRes});
  Listen<CS_PacketGuildNotcieRes>({this, &GuildWindow::onGuildNotice});
  Listen<CS_PacketFriendAddRes>({this, &GuildWindow::onAddFriendRes});
  Listen(MH_Guild, MA_SetCurrent, {this, &GuildWindow::setAppliedGuildInfo});
  Listen(MH_Guild, MA_Refresh, {this, &GuildWindow::refreshWindow});
}

void GuildWindow::OnOpen(Args pars) {
  SCRIPTED(GuildWindow, OnOpen, pars);
  const std::pair<std::string, void (GuildWindow::*)()> buttons[] = {
      {"Mask/TopLeft/btn_close", &GuildWindow::onBtnCloseClicked},
      {FullPath("AllGuildActive/Bottom/btn_create_guild"), &GuildWindow::onBtnCreateGuildClicked},
      {FullPath("AllGuildActive/Bottom/btn_search_guild"), &GuildWindow::onBtnSearchGuildClicked},
      {FullPath(kSearch + "/Mask/btn_apply"), &GuildWindow::onBtnApplyClicked},
      {FullPath(kSearch + "/Mask/btn_search_cancel"), &GuildWindow::onBtnSearchCancelClicked}};
  for (auto& [path, handler] : buttons) OnTap(path, Callback<void()>(this, handler));
  // Submitting the field only searches, while the apply button may also send an application.
  const auto search = [this] { SearchTypedGuild(false); };
  GetChildComponent<InputField>(FullPath(kSearch + "/Mask/input_guild_id"))->onSubmit.Set({this, search});
  OnTap(FullPath("AllGuildActive/Bottom/btn_battle"),
        [] { UIManager::OpenWindow("DanceGameArenaStageWindow"); });
  for (auto* tab : kTabNames)
    OnTap(FullPath(std::string("TopGuildButtons/") + tab), {this, &GuildWindow::OnBtnTopSelectClicked});
  // The rows belong to nodes of the list that is created anew below, so the old ones are dropped
  // together with the map that finds them by node.
  allGuildList.clear();
  guildsDict.clear();
  guildscrollview = std::make_shared<TableView::ScrollList>(GetChild(FullPath(kAllList + "/Grid/GuildInfo")));
  // An entry is known by its guild's id, because its slot changes when the list is reordered or
  // search results are put in front.
  guildscrollview->KnowEntriesBy({this, [this](int slot) { return otherGuilds->at(slot)->guildid; }});
  BindOwnGuild();
  checkPanel2Show();
  const bool isMember = GuildManager::Instance().SelfGuildId != 0;
  // checkPanel2Show has already chosen the default tab, so only the other permitted one needs work
  // here: the full list for a member, the applications for anyone else. A remembered applications
  // tab is thus ignored once the player has joined a guild.
  if (const int other = isMember ? kAll : kApplied; pars.Get<int>(0, kTabs) == other)  // reopens that tab
    CallBack111({other});
  AskWhileOpen::Again(Root, {this, &GuildWindow::sendGuildListRequest});
  TopUI::Instance().HideAll();
  TopUI::Instance().Show({TopName::Riches});
  ClientMsgDispatcher::Instance().Dispatch(MH_MainCamera, MA_Hide, {true});
  // The exchange comes first so that the flag is used up whatever the comparison says. settingsOf
  // keeps the settings of one character from reopening for another who has logged in since.
  const bool comeBack =
      std::exchange(settingopen, false) && settingsOf == RoleManager::Instance().SelfData()->ID;
  if (comeBack && GuildManager::Instance().SelfGuildId) onBtnSettingClicked();
}

void GuildWindow::OnClose() {
  SCRIPTED(GuildWindow, OnClose);
  // Undoes the hiding of the main camera in OnOpen; the two messages have to stay paired.
  ClientMsgDispatcher::Instance().Dispatch(MH_MainCamera, MA_Hide, {false});
}

void GuildWindow::onBtnCloseClicked() {
  SCRIPTED(GuildWindow, onBtnCloseClicked);
  holdviewpos = false;
  UIManager::ReturnOpenWindow();
}

void GuildWindow::SetText(const std::string& path, const std::string& text) {
  GetChildComponent<Label>(FullPath(path))->SetText(text);
}

// Tabs

void GuildWindow::checkPanel2Show() {
  // Hides the applications tab from members and moves to the default tab, which also loads that
  // tab's data.
  SCRIPTED(GuildWindow, checkPanel2Show);
  const bool isMember = GuildManager::Instance().SelfGuildId != 0;
  GetChild(FullPath("TopGuildButtons/My_App"))->SetActive(!isMember);
  CallBack111({int(isMember ? kOwn : kAll)});
}

// Selects a tab as if it had been tapped. A closed window or a number outside 0 to 2 is ignored,
// so callers need not check.
void GuildWindow::CallBack111(Args pars) {
  SCRIPTED(GuildWindow, CallBack111, pars);
  const int tab = pars.Get<int>(0);
  if (IsOpen() && tab >= 0 && tab < std::ssize(kTabNames))
    OnBtnTopSelectClicked(GetChild(FullPath(std::string("TopGuildButtons/") + kTabNames[tab])));
}

// Activates the panels of a tab first and then loads or shows its contents. The order matters,
// because handlers such as onGuildMyAppListRes and showGuildList look at which list is active.
void GuildWindow::OnBtnTopSelectClicked(Node* tab) {
  SCRIPTED(GuildWindow, OnBtnTopSelectClicked, tab);
  const auto chosen = std::ranges::find(kTabNames, Ref(tab)->name) - std::begin(kTabNames);
  const bool isMember = GuildManager::Instance().SelfGuildId != 0;
  // Goes to the full list instead. The nested call cannot come back to this branch, as it passes a
  // different tab.
  if (chosen == kOwn && !isMember) {
    TopUI::Instance().ShowTip(Texts::kNoGuild);
    return CallBack111({int(kAll)});
  }
  param = {static_cast<int>(chosen)};  // reopens with this tab
  for (int i = 0; i < kTabs; ++i)
    GetChild(FullPath(Format("TopGuildButtons/{0}/Unactive", kTabNames[i])))->SetActive(i != chosen);
  // The own guild's page is on the left, the lists on the right.
  Node* page = GetChild(FullPath(chosen == kOwn ? "MyGuildActive/LeftPage" : "AllGuildActive/RightPage"));
  GetChildComponent<Widget>(FullPath("TopGuildButtons"))->SetAnchorTargets(page, nullptr, nullptr, nullptr);
  GetChild(FullPath("AllGuildActive"))->SetActive(chosen != kOwn);
  GetChild(FullPath("MyGuildActive"))->SetActive(chosen == kOwn);
  GetChild(FullPath(kAllList))->SetActive(chosen == kAll);
  GetChild(FullPath(kAppliedList))->SetActive(chosen == kApplied);
  // Hidden for every tab; showMyAppList shows it again if there are no applications.
  GetChild(FullPath("AllGuildActive/Right/Empty"))->SetActive(false);
  auto ask = [this](void (GuildWindow::*question)()) { AskWhileOpen::Once(Root, {this, question}); };
  // Nothing is drawn yet: the answer reaches onGuildMyAppListRes, which draws the rows because the
  // list is active by now.
  if (chosen == kApplied) return ask(&GuildWindow::sendGuildMyAppListRequest);
  if (chosen == kAll) {
    ShowArrows("", false);
    myguildtableslot = 0;
    if (!otherGuilds) return ask(&GuildWindow::sendGuildListRequest);
    // Applications may have been sent or withdrawn since the rows were filled.
    refreshGuildInfoBtns();
    if (!chosenGuild) SelectFirstGuild();  // the list arrived while another tab was open
    return;
  }
  // A refresh demanded through forceRefresh is used up here. Without members the details are
  // requested in any case, and the flag is left alone.
  const bool isOld = !members || std::exchange(forceRefresh, false);
  EnableDetailButtons();
  if (GuildManager::Instance().HasGuildDetails()) showMyGuild();  // shown until the update arrives
  if (isOld) ask(&GuildWindow::sendGuildMyInfoRequest);
  RedDotManager::Instance().HideRedDot(REDPOINT::REDPOINT_GUILD);
}

// Reacts to two words and ignores others. After "createGuild" the list and the details are
// requested directly; after "modifyGuild" forceRefresh makes the own guild's tab request them when
// checkPanel2Show selects it.
void GuildWindow::refreshWindow(Args pars) {
  SCRIPTED(GuildWindow, refreshWindow, pars);
  const auto what = pars.Get<std::string>(0, "");
  if (what == "createGuild") {
    sendGuildListRequest();
    sendGuildMyInfoRequest();
  } else if (what == "modifyGuild") {
    forceRefresh = true;
  } else {
    return;
  }
  checkPanel2Show();
}

// Requests

void GuildWindow::sendGuildListRequest() {
  SCRIPTED(GuildWindow, sendGuildListRequest);
  Client::Send<CS_PacketGuildListReq>();
  sendGuildMyAppListRequest();
}

void GuildWindow::sendGuildMyAppListRequest() {
  SCRIPTED(GuildWindow, sendGuildMyAppListRequest);
  Client::Send<CS_PacketGuildMyAppListReq>();
}

void GuildWindow::sendGuildInfoRequest(int guildId) {
  SCRIPTED(GuildWindow, sendGuildInfoRequest, guildId);
  Client::Send<CS_PacketGuildInfoReq>([&](auto& request) { request.guildid = guildId; });
}

void GuildWindow::sendGuildMyInfoRequest() {
  SCRIPTED(GuildWindow, sendGuildMyInfoRequest);
  GuildManager::Instance().MyInfoReq();
}

// Lists

void GuildWindow::onGuildListRes(const Bytes& ms) {
  SCRIPTED(GuildWindow, onGuildListRes, ms);
  auto guilds = Message::Read<CS_PacketGuildListRes>(ms)->guildinfo;
  // This order decides only among guilds that are new to the list. The stable sort below gives
  // them equal keys and so leaves it intact.
  Sort(guilds, [this](auto& one, auto& other) { return guildSort(one, other); });
  std::map<int, int> seenAt;  // keeps known guilds in place; new ones follow
  if (otherGuilds)
    for (auto& guild : *otherGuilds) seenAt.emplace(guild->guildid, static_cast<int>(seenAt.size()));
  // With 7 and 3 on display and an answer sorted as 9, 3, 7, 5, the keys are INT_MAX, 1, 0,
  // INT_MAX, and the result is 7, 3, 9, 5. Rows thus don't jump under the player's finger, and
  // guilds missing from the answer drop out.
  std::ranges::stable_sort(guilds, {}, [&](auto& guild) {
    const auto seen = seenAt.find(guild->guildid);
    return seen == seenAt.end() ? INT_MAX : seen->second;
  });
  otherGuilds = std::make_shared<std::vector<Guild>>(guilds);
  showGuildList();
}

// A negative result puts one first: higher levels lead, then more free places. Levels 5 and 3 give
// 3 - 5 = -2, so level 5 leads. At equal levels, 2 free places against 20 give 18, so other leads.
int GuildWindow::guildSort(Guild one, Guild other) {
  SCRIPTED(GuildWindow, guildSort, one, other);
  if (one->level != other->level) return other->level - one->level;
  auto freePlaces = [](const Guild& guild) { return guild->maxuser - guild->curuser; };
  return freePlaces(other) - freePlaces(one);
}

// Fills the scroll list from otherGuilds and then sees to the selection. If the chosen guild is
// still listed, its details are requested again, as they may have changed; otherwise the first row
// is chosen.
void GuildWindow::showGuildList() {
  SCRIPTED(GuildWindow, showGuildList);
  if (!otherGuilds) return;
  const auto show = [this](TableView::ElementBase* cell) {
    Node* root = cell->root.get();
    // The list reuses nodes for other slots, so there is one GuildInfo per node, made at its first
    // use. Everything that depends on the guild, including the highlight and the apply button, has
    // to be set again at each fill.
    auto& row = guildsDict[root];
    if (!row) allGuildList.push_back(row = std::make_shared<GuildInfo>(root));
    const int rank = cell->slot + 1;
    root->name = Format("guild_{0}", rank);
    row->SetData(otherGuilds->at(static_cast<std::size_t>(cell->slot)), rank);
    row->setActiveGO(row->Data->guildid == chosenGuild);
    row->showApplyBtn(!HasApplied(row->Data->guildid));
    root->Need<Button>()->onClick.Set({this, [this, root] { OnBtnGuildInfoClicked(root); }});
  };
  const TableView::ElementBase::Action fill{this, show};
  const bool goesOn = std::ranges::count(*otherGuilds, chosenGuild, &GuildLiteInfo::guildid);
  guildscrollview->Refill(static_cast<int>(otherGuilds->size()), {fill}, goesOn);
  // With another tab open nothing is selected, because OnBtnGuildInfoClicked would look among the
  // rows of the applications. OnBtnTopSelectClicked makes up for it when the full list is opened.
  if (!GetChild(FullPath(kAllList))->IsActive()) return;
  if (goesOn)
    sendGuildInfoRequest(chosenGuild);
  else
    SelectFirstGuild();
}

// Works on the elements that the scroll list has created, so it needs a filled list; an empty one
// leaves the choice as it is.
void GuildWindow::SelectFirstGuild() {
  const auto shown = guildscrollview->GetAllElement();
  if (!shown.empty()) OnBtnGuildInfoClicked(shown.front()->root.get());
}

// Must run while the applications list is active: choosing the first row at the end goes through
// OnBtnGuildInfoClicked, which picks the set of rows by the active list.
void GuildWindow::showMyAppList() {
  SCRIPTED(GuildWindow, showMyAppList);
  FillRows(GetChild(FullPath(kAppliedList + "/Grid/AppGuildInfo")), myAppliedGuildList, otherAppliedGuilds,
           [this](GuildInfo& row, auto& guild, int i) {
             Node* root = &*row.m_Root;
             root->name = Format("app_guild_{0}", i + 1);
             row.SetData(guild, i + 1);
             // Each guild in this list has been applied for already.
             row.showApplyBtn(false);
             root->Need<Button>()->onClick.Set({this, [this, root] { OnBtnGuildInfoClicked(root); }});
           });
  GetChildComponent<ScrollView>(FullPath(kAppliedList))->ResetPosition();
  GetChild(FullPath("AllGuildActive/Right/Empty"))->SetActive(otherAppliedGuilds.empty());
  if (!otherAppliedGuilds.empty()) OnBtnGuildInfoClicked(myAppliedGuildList[0]->m_Root.get());
}

void GuildWindow::onGuildMyAppListRes(const Bytes& ms) {
  SCRIPTED(GuildWindow, onGuildMyAppListRes, ms);
  otherAppliedGuilds = Message::Read<CS_PacketGuildMyAppListRes>(ms)->guildinfo;
  if (GetChild(FullPath(kAppliedList))->IsActive())
    showMyAppList();
  else
    refreshGuildInfoBtns();
}

bool GuildWindow::HasApplied(int guildId) const {
  return std::ranges::find(otherAppliedGuilds, guildId, &GuildLiteInfo::guildid) != otherAppliedGuilds.end();
}

void GuildWindow::refreshGuildInfoBtns() {
  SCRIPTED(GuildWindow, refreshGuildInfoBtns);
  // Data is set whenever a row is made in showGuildList, so it can be read here without a test.
  for (auto& row : allGuildList) row->showApplyBtn(!HasApplied(row->Data->guildid));
}

// Visits all rows of the active list, not just the tapped one, so that the previous highlight goes
// off. The match remembers the guild in chosenGuild, which lets showGuildList keep the selection
// after an update.
void GuildWindow::OnBtnGuildInfoClicked(Node* row) {
  SCRIPTED(GuildWindow, OnBtnGuildInfoClicked, row);
  auto choose = [&](GuildInfo& each) {
    const bool isIt = each.m_Root.get() == row;
    each.setActiveGO(isIt);
    if (isIt) sendGuildInfoRequest(chosenGuild = each.Data->guildid);
  };
  if (GetChild(FullPath(kAllList))->IsActive())
    for (auto& each : allGuildList) choose(*each);
  else
    for (auto& each : myAppliedGuildList) choose(*each);
}

void GuildWindow::onGuildInfoRes(const Bytes& ms) {
  SCRIPTED(GuildWindow, onGuildInfoRes, ms);
  auto guild = Message::Read<CS_PacketGuildInfoRes>(ms)->guildinfo;
  // An answer without a guild blanks these four labels.
  SetText(kLeft + "Information/lab_guild_name", guild ? guild->name : "");
  SetText(kLeft + "Information/GuildMasterName/lab_master_name", guild ? guild->shaikhnick : "");
  SetText(kLeft + "GuildAnnouncement/lab_guild_announcement", guild ? guild->notice : "");
  SetText(kLeft + "Information/lab_guild_id", guild ? std::to_string(guild->guildid) : "");
  if (!guild) return;
  SetText(kLeft + "Information/GuildMembers/lab_members_num",
          Format("{0}/{1}", guild->curuser, guild->maxuser));
  GuildEmblem::Show(GetChildComponent<Image>(FullPath(kLeft + "Information/Icon/tex_guild_icon")),
                    guild->icon);
}

// Applying

void GuildWindow::setAppliedGuildInfo(Args pars) {
  SCRIPTED(GuildWindow, setAppliedGuildInfo, pars);
  auto* row = pars.Get<GuildInfo*>(0, nullptr);
  // Keeps the guild and not the row, because the row may show another guild by the time the answer
  // comes. Without a row the memory is cleared.
  sentApplied = row ? row->Data : nullptr;
}

// Finishes an application from a row, from the search or from another window. sentApplied takes
// precedence; without it, searchSentGuildId names the guild, and 0 means that it was not sent from
// here. Both are cleared as they are read, so that a later answer is not matched to an old
// application.
void GuildWindow::onGuildAppRes(const Bytes& ms) {
  SCRIPTED(GuildWindow, onGuildAppRes, ms);
  auto answer = Message::Read<CS_PacketGuildAppRes>(ms);
  const auto row = std::exchange(sentApplied, nullptr);
  const int wanted = row ? row->guildid : std::exchange(searchSentGuildId, 0);
  // An application that is still under way counts like a success: the guild has to be marked as
  // applied for in both cases.
  if (answer->res != ret_error_code{} && answer->res != ret_error_code::ERROR_GUILD_APP_APPING) return;
  if (!row) HideSearch();
  // The answer carries a guild when the player has become a member at once. The id is stored
  // first, since checkPanel2Show reads it to choose the tab, and forceRefresh makes that tab
  // request the details.
  if (answer->guildinfo) {
    GuildManager::Instance().SelfGuildId = answer->guildinfo->guildid;
    forceRefresh = true;
    checkPanel2Show();
    return refreshGuildInfoBtns();
  }
  TopUI::Instance().ShowTip(kHasApplied);
  if (!wanted) return sendGuildMyAppListRequest();  // the player applied in another window
  if (HasApplied(wanted) || !otherGuilds) return;
  const auto found = std::ranges::find(*otherGuilds, wanted, &GuildLiteInfo::guildid);
  // Adding the guild here switches its button without another request. The entry is taken from
  // otherGuilds, so a guild found nowhere in that list is not added.
  if (found != otherGuilds->end()) otherAppliedGuilds.push_back(*found);
  refreshGuildInfoBtns();
}

void GuildWindow::onGuildCancelAppRes(const Bytes& ms) {
  SCRIPTED(GuildWindow, onGuildCancelAppRes, ms);
  auto answer = Message::Read<CS_PacketGuildCancelMyAppListRes>(ms);
  sentApplied = nullptr;
  // The known applications are out of date then, so the whole list is requested instead of
  // removing one entry.
  if (!Helper::CheckServerErrorCode(answer->res)) return sendGuildMyAppListRequest();  // guild has decided
  std::erase_if(otherAppliedGuilds, [&](auto& guild) { return guild->guildid == answer->guildid; });
  // With the entry removed, HasApplied returns false and the guild's row in the full list offers
  // the apply button again.
  refreshGuildInfoBtns();
  if (GetChild(FullPath(kAppliedList))->IsActive()) showMyAppList();
}

void GuildWindow::onBtnCreateGuildClicked() {
  SCRIPTED(GuildWindow, onBtnCreateGuildClicked);
  auto& manager = GuildManager::Instance();
  if (manager.SelfGuildId) return TopUI::Instance().ShowTip(kInOneAlready);
  if (manager.CanCreateGuild()) UIManager::OpenWindow("CreateGuildWindow");
}

void GuildWindow::onBtnSearchGuildClicked() {
  SCRIPTED(GuildWindow, onBtnSearchGuildClicked);
  GetChild(FullPath(kSearch))->SetActive(true);
  GetChildComponent<InputField>(FullPath(kSearch + "/Mask/input_guild_id"))->SetValue("");
  // HideSearch brings the riches back, so each way of closing the search has to go through it.
  TopUI::Instance().HideAll();
}

void GuildWindow::onBtnSearchCancelClicked() {
  SCRIPTED(GuildWindow, onBtnSearchCancelClicked);
  HideSearch();
}

void GuildWindow::HideSearch() {
  // onGuildAppRes also calls this for applications made elsewhere; without the test, the riches
  // would be shown although no search had hidden them.
  if (!GetChild(FullPath(kSearch))->IsActive()) return;
  GetChild(FullPath(kSearch))->SetActive(false);
  TopUI::Instance().Show({TopName::Riches});
}

void GuildWindow::onBtnApplyClicked() {
  SCRIPTED(GuildWindow, onBtnApplyClicked);
  // A number is taken as a guild id and applied for without a search: "1234" goes straight to
  // ApplyFor(1234), while "Red Fox" is searched for by name first.
  if (const auto number = ToNumber<int>(TypedGuild())) return ApplyFor(*number);
  SearchTypedGuild(true);
}

void GuildWindow::SearchTypedGuild(bool applies) {
  const std::string typed = TypedGuild();
  if (typed.empty()) return TopUI::Instance().ShowTip(kNothingTyped);
  // Remembered until the answer, where onGuildSearchRes decides between listing and applying.
  appliesWhenFound = applies;
  Client::Send<CS_PacketGuildSearchReq>([&](auto& request) {
    // The text is sent both ways: "1234" as id 1234 and as a name, "Red Fox" as id 0 and as a
    // name.
    request.guildid = ToNumber<int>(typed).value_or(0);
    request.name = typed;
  });
}

std::string GuildWindow::TypedGuild() {
  return std::string(
      Trim(GetChildComponent<InputField>(FullPath(kSearch + "/Mask/input_guild_id"))->Value()));
}

void GuildWindow::ApplyFor(int guildId) {
  // onGuildAppRes prefers sentApplied, so an older choice there would hide the guild applied for
  // now.
  sentApplied = nullptr;
  searchSentGuildId = guildId;
  Client::Send<CS_PacketGuildAppReq>([&](auto& request) { request.guildid = guildId; });
}

// Lists the found guilds first, or applies to the one whose full name was typed.
void GuildWindow::onGuildSearchRes(const Bytes& ms) {
  SCRIPTED(GuildWindow, onGuildSearchRes, ms);
  auto found = Message::Read<CS_PacketGuildSearchRes>(ms)->guildinfo;
  if (!GetChild(FullPath(kSearch))->IsActive()) return;  // search closed
  if (found.empty()) {
    // No error came from the server; the code is passed in so that the player gets the usual
    // message for it.
    Helper::CheckServerErrorCode(ret_error_code::ERROR_GUILD_APP_NO_GUILD);
    return;
  }
  // Compares only the first result, and with the field as it is now. If the text has been changed
  // since the search, the guilds are listed instead, and nothing is applied for.
  if (appliesWhenFound && SearchKey(found[0]->name) == SearchKey(TypedGuild()))
    return ApplyFor(found[0]->guildid);
  HideSearch();
  // Known guilds follow the results without duplicates: a search that finds 8 while 3, 8, 5 are
  // known gives 8, 3, 5. onGuildListRes later keeps this order for the guilds its answer still
  // contains.
  if (otherGuilds)
    for (auto& guild : *otherGuilds)
      if (!std::ranges::count(found, guild->guildid, &GuildLiteInfo::guildid)) found.push_back(guild);
  otherGuilds = std::make_shared<std::vector<Guild>>(found);
  chosenGuild = 0;
  CallBack111({int(kAll)});
  showGuildList();
}
