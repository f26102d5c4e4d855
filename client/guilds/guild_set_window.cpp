/*
 * Runs the settings tabs of the player's guild: it switches panels, shows the profile, and saves a
 * changed notice or approval setting when the player closes the window. OnOpen binds the controls
 * first, then showModify fills them from GuildManager and looks up the player's rights, which
 * saveModify relies on. saveModify sends what differs from the guild and marks it as pending in
 * receiveOks; the answers pass through OnChangeAnswered, and the window closes once nothing is
 * pending. The static flags written by onTogsChange outlast the window and tell the next OnOpen
 * which tab to select.
 */
#include "client/guilds/guild_set_window.hpp"

#include "client/config/data_manager.hpp"
#include "client/guilds/duties.hpp"
#include "client/guilds/guild_window.hpp"
#include "client/model/guilds/guild_manager.hpp"
#include "client/model/guilds/guild_texts.hpp"
#include "client/model/platform/ali_collection.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/protocol/messages/guilds.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/ui/widgets/follow.hpp"

CLASS(GuildSetWindow, UIWindow);
FIELDS(GuildSetWindow, showmember, showapplication, showinvite, memberviewposy, memberviewclipy,
       guildRightCfg, guildInfoInput, joinExamineTog, members, inviteUsers, enlargeCost, showtype,
       applicationpos);

using namespace Qm;

namespace {

constexpr int kSureToEnlarge = 2369;
// Both arrays follow the order of the Tab enum, and a position in them serves as the tab number.
// Position 1, for example, pairs tog_member with the Member panel and equals kMembers, so a
// reordering has to change all three.
constexpr const char *kTabNames[] = {"modify", "member", "application", "invite"},
                     *kPanels[] = {"Modify", "Member", "Application", "Invite"}, *kReport = "jiazukuojian";

GuildInfoDetail& Guild() { return GuildManager::Instance().MyGuild(); }

}  // namespace

GuildSetWindow::GuildSetWindow() = default;
GuildSetWindow::~GuildSetWindow() = default;

void GuildSetWindow::OnInit() {
  SCRIPTED(GuildSetWindow, OnInit);
  Listen<CS_PacketGuildModifyNeedAcpRes>({this, &GuildSetWindow::onModifyAcpRes});
  Listen<CS_PacketGuildSettingRes>({this, &GuildSetWindow::onModifyNoticeRes});
  Listen<CS_PacketGuildEnlargeRes>({this, &GuildSetWindow::onGuildEnlargeRes});
  Listen<CS_PacketGuildAppointMentRes>({this, &GuildSetWindow::onGuildAppointmentRes});
  Listen<CS_PacketGuildMyInfoRes>({this, &GuildSetWindow::onGuildMyInfoRes});
  Listen<CS_PacketUserlistRes>({this, &GuildSetWindow::onUserListRes});
  Listen<CS_PacketGuildInviteRes>({this, &GuildSetWindow::onGuildInviteRes});
  Listen<CS_PacketGuildAcpRes>({this, &GuildSetWindow::onGuildAcpRes});
  Listen<CS_PacketGuildNotcieRes>({this, &GuildSetWindow::onGuildNotice});
  Listen(MH_Guild, MA_SetName, {this, &GuildSetWindow::setGuildName});
  Listen(MH_Guild, MA_SetIcon, {this, &GuildSetWindow::selectIcon});
  // Both flags in receiveOks start as true, so a reconnect with nothing pending sends nothing.
  // Otherwise saveModify compares again and sends what still differs from the guild, or closes the
  // window if nothing does.
  Listen(MH_Reconnect, MA_Refresh, [this](Args news) {  // resend: an answer was lost
    if (news.Get<bool>(1, false) && !(receiveOks[kApproval] && receiveOks[kNotice])) saveModify();
  });
}

void GuildSetWindow::OnOpen(Args pars) {
  SCRIPTED(GuildSetWindow, OnOpen, pars);
  // Positions in togs and panelGOs must match the tab numbers, so entries from an earlier opening
  // have to go before the new ones are added.
  togs.clear();
  panelGOs.clear();
  for (int i = 0; i < std::ssize(kTabNames); ++i) {
    togs.emplace_back(GetChildComponent<Toggle>(std::string("Mask/Board/Left/Buttons/tog_") + kTabNames[i]));
    togs.back()->SetChange({this, &GuildSetWindow::onTogsChange});
    panelGOs.emplace_back(GetChild(std::string("Mask/Board/") + kPanels[i]));
  }
  const std::pair<std::string, void (GuildSetWindow::*)()> buttons[] = {
      {"Mask/Board/Left/Background/btn_close", &GuildSetWindow::onBtnCloseClicked},
      {Info("btn_expand_guild"), &GuildSetWindow::onBtnExpandGuildClicked},
      {Info("icon/btn_icon"), &GuildSetWindow::onBtnIconClicked},
      {Info("btn_modify_name"), &GuildSetWindow::onBtnModifyNameClicked},
      {Info("btn_mask_acp"), &GuildSetWindow::onBtnMaskClicked},
      {Info("btn_mask_notice"), &GuildSetWindow::onBtnMaskClicked}};
  for (auto& [path, handler] : buttons) OnTap(path, Callback<void()>(this, handler));
  guildInfoInput = GetChildComponent<InputField>(Info("input_guild_info"));
  guildInfoInput->SetChange({this, &GuildSetWindow::onInputChange});
  joinExamineTog = GetChildComponent<Toggle>(Info("tog_examine_join"));
  // Needs guildInfoInput and joinExamineTog to be bound, because it reads their current values
  // before it replaces them.
  showModify();
  BindMemberLists();
  if (showmember || showapplication || showinvite)
    togs[showmember ? kMembers : showapplication ? kApplications : kInvitations]->SetValue(true);
  onTogsChange();  // a new toggle only reports a frame later
}

void GuildSetWindow::onTogsChange() {
  SCRIPTED(GuildSetWindow, onTogsChange);
  // The distance is the tab number. It equals the number of toggles if none is on, and then the
  // shown panel stays. A repeated report for the shown tab also ends here, so its list is not
  // built again.
  const auto chosen = std::ranges::find_if(togs, [](auto& tab) { return tab->Value(); }) - togs.begin();
  if (chosen == showtype || chosen == std::ssize(togs)) return;
  showtype = static_cast<int>(chosen);
  for (int i = 0; i < std::ssize(panelGOs); ++i)
    panelGOs[static_cast<std::size_t>(i)]->SetActive(i == chosen);
  if (chosen == kMembers) {
    showMembers();
    auto list = GetChildComponent<ScrollView>("Mask/Board/Member/member_list");
    list->ResetPosition();
    if (showmember) {  // restores the scroll position
      // MoveBy takes an offset, not a target: with a saved position of 120 and the list now at 20,
      // it moves by 100.
      list->MoveBy({0, memberviewposy - list->node->LocalPosition().y});
      list->RestrictWithinBounds(true);
    }
  } else if (chosen == kApplications) {
    showApplications();
    if (showapplication) tableview->SetProgress(applicationpos);
  } else if (chosen == kInvitations) {
    ListInvitableFriends();  // shown until the full list arrives
    showCandidates();
    GetChildComponent<ScrollView>("Mask/Board/Invite/candidate_list")->ResetPosition();
    GameNetHandler::Instance().GetUserListReq();
  }
  // The flags are set after the branches above, which read the old values to tell a reopened tab,
  // whose scroll position is restored, from a newly chosen one.
  showmember = chosen == kMembers;
  showapplication = chosen == kApplications;
  showinvite = chosen == kInvitations;
}

// A kick goes straight to Leave instead of saveModify, so edits in the fields are dropped and no
// answer is awaited.
void GuildSetWindow::onGuildNotice(const Bytes& ms) {
  SCRIPTED(GuildSetWindow, onGuildNotice, ms);
  if (Message::Read<CS_PacketGuildNotcieRes>(ms)->type == GUILD_UPDATE_TYPE::GUILD_UPDATE_KICK) Leave();
}

// Saving

void GuildSetWindow::onBtnCloseClicked() {
  SCRIPTED(GuildSetWindow, onBtnCloseClicked);
  saveModify();
}

// Sends each setting that the player may change and that differs from the guild, one message per
// setting. With no guild or no difference the window closes at once; otherwise OnChangeAnswered
// closes it after the last answer.
void GuildSetWindow::saveModify() {
  SCRIPTED(GuildSetWindow, saveModify);
  receiveOks = {true, true};  // changes that were undone need no answer
  if (GuildManager::Instance().SelfGuildId) {
    const bool isOpen = joinExamineTog->Value();
    // The toggle means "open to all" and needacp the opposite, so equal values mean a change. If
    // needacp is true and the toggle is on, both are true, and needacp is sent as false.
    if (guildRightCfg->nochecked && isOpen == Guild().needacp) {
      receiveOks[kApproval] = false;
      Client::Send<CS_PacketGuildModifyNeedAcpReq>([&](auto& request) { request.needacp = !isOpen; });
    }
    // An emptied field stands for the welcome text with the guild's name, so an empty notice is
    // never sent. If the guild already has exactly that text, nothing is sent.
    const std::string words = guildInfoInput->Value(),
                      notice = words.empty() ? Format(Helper::GetLanguage(Texts::kWelcomeTo), Guild().name)
                                             : words;
    if (guildRightCfg->notice && notice != Guild().notice) {
      receiveOks[kNotice] = false;
      Client::Send<CS_PacketGuildSettingReq>([&](auto& request) { request.notice = notice; });
    }
  }
  if (receiveOks[kApproval] && receiveOks[kNotice]) Leave();
}

// Clears settingopen so that the next GuildWindow::OnOpen does not bring these settings back. It
// saves nothing itself.
void GuildSetWindow::Leave() {
  GuildWindow::settingopen = showmember = showapplication = false;
  UIManager::CloseWindow(Name(), true);
}

void GuildSetWindow::onModifyAcpRes(const Bytes& ms) {
  SCRIPTED(GuildSetWindow, onModifyAcpRes, ms);
  OnChangeAnswered(kApproval, Message::Read<CS_PacketGuildModifyNeedAcpRes>(ms)->res);
}

void GuildSetWindow::onModifyNoticeRes(const Bytes& ms) {
  SCRIPTED(GuildSetWindow, onModifyNoticeRes, ms);
  OnChangeAnswered(kNotice, Message::Read<CS_PacketGuildSettingRes>(ms)->res);
}

// Handles the answer to one pending change. A refused change stays pending and keeps the window
// open; closing it again makes saveModify compare and send anew. After a missing right, showModify
// puts the guild's values back, so there is no longer a difference to send for that setting.
void GuildSetWindow::OnChangeAnswered(Change change, ret_error_code result) {
  if (receiveOks[change]) return;  // another window's change
  if (!Helper::CheckServerErrorCode(result)) {
    // Otherwise, a player who has lost the right could never close the window.
    if (result == ret_error_code::ERROR_GUILD_MODIFY_NO_DUTY) showModify();
    return;
  }
  receiveOks[change] = true;
  // If both settings were sent and the approval is answered first, the flags are true and false,
  // and the window waits here for the notice.
  if (!receiveOks[kApproval] || !receiveOks[kNotice]) return;
  GuildManager::Instance().MyInfoReq();
  Leave();
}

// Settings

void GuildSetWindow::SetText(const std::string& path, const std::string& text) {
  GetChildComponent<Label>(Info(path))->SetText(text);
}

// Reads the numbers from GuildManager, not from a message, and also decides whether the button for
// more places is offered, since a larger guild may have reached its limit.
void GuildSetWindow::ShowMemberCount() {
  SetText("lab_my_guild_member_count", Format("{0}/{1}", Guild().curuser, Guild().maxuser));
  GetChild(Info("btn_expand_guild"))->SetActive(GuildManager::Instance().MayGrow());
}

void GuildSetWindow::showModify() {
  SCRIPTED(GuildSetWindow, showModify);
  const auto& guild = Guild();
  SetText("lab_guild_name", guild.name);
  SetText("LabelID/lab_guild_id", std::to_string(guild.guildid));
  ShowMemberCount();
  // Taking the current contents as the state before the player's changes means that nothing counts
  // as an edit, so ShowOthersChanges replaces both fields with the guild's values.
  shownNotice = guildInfoInput->Value();
  isShownOpen = joinExamineTog->Value();
  ShowOthersChanges();
  selectIcon({guild.icon});
}

// Shows others' changes, so that closing keeps them. The player's duty may change, too: settings without
// the right to save show the guild's state.
void GuildSetWindow::ShowOthersChanges() {
  // saveModify uses this same object, so what it sends matches the masks set below. A mask covers
  // its control and answers a tap with a tip.
  guildRightCfg = GuildManager::RightsOf(GuildManager::Instance().Duty);
  const bool mayWrite = guildRightCfg->notice, mayOpen = guildRightCfg->nochecked;
  GetChild(Info("btn_mask_notice"))->SetActive(!mayWrite);
  GetChild(Info("btn_mask_acp"))->SetActive(!mayOpen);
  if (!mayWrite) shownNotice = guildInfoInput->Value();
  if (!mayOpen) isShownOpen = joinExamineTog->Value();
  Follow(*guildInfoInput, shownNotice, Guild().notice);
  // Inverted because the toggle shows openness: needacp false turns it on.
  Follow(*joinExamineTog, isShownOpen, !Guild().needacp);
}

void GuildSetWindow::selectIcon(Args pars) {
  SCRIPTED(GuildSetWindow, selectIcon, pars);
  GuildEmblem::Show(GetChildComponent<Image>(Info("icon")), pars.Get<int>(0));
}

// Takes the name from the guild's data instead of the arguments, so the new name must be stored
// there before MA_SetName is dispatched.
void GuildSetWindow::setGuildName(Args pars) {
  SCRIPTED(GuildSetWindow, setGuildName, pars);
  SetText("lab_guild_name", Guild().name);
}

// Runs on each change of the field, so that saveModify finds text that has already passed
// ValidateText.
void GuildSetWindow::onInputChange() {
  SCRIPTED(GuildSetWindow, onInputChange);
  guildInfoInput->SetValue(Helper::ValidateText(guildInfoInput->Value(), false));
}

void GuildSetWindow::onBtnMaskClicked() {
  SCRIPTED(GuildSetWindow, onBtnMaskClicked);
  TopUI::Instance().ShowTip(Texts::kNotAllowed);
}

void GuildSetWindow::onBtnModifyNameClicked() {
  SCRIPTED(GuildSetWindow, onBtnModifyNameClicked);
  if (Duties::CheckRight(&GuildRight::rename)) UIManager::OpenWindow("GuildModifyNameWindow");
}

void GuildSetWindow::onBtnIconClicked() {
  SCRIPTED(GuildSetWindow, onBtnIconClicked);
  UIManager::OpenWindow("GuildIconWindow");
}

// Asks before spending and remembers the price that the question names. If the price is different
// by the time the player agrees, say 200 instead of 100, nothing is bought and the question comes
// again with the new price.
void GuildSetWindow::onBtnExpandGuildClicked() {
  SCRIPTED(GuildSetWindow, onBtnExpandGuildClicked);
  auto& manager = GuildManager::Instance();
  const int more = Helper::GetGlobalConfig("FAMILY_EXPAND_NUM");
  if (!manager.OffersRoom()) return;
  enlargeCost = manager.EnlargePrice();
  AliCollection::Instance().Push(
      kReport, [price = enlargeCost] { AliCollection::consumeCoins("家族组扩建", "家族贡献度", price); });
  // The window may be gone when the player agrees, hence the Ref, which is tested before use. The
  // purchase itself needs only GuildManager and goes on without the window.
  Box::Ask("guild_more_room", Format(Helper::GetLanguage(kSureToEnlarge), enlargeCost, more),
           [self = Ref(this), price = enlargeCost] {
             auto& manager = GuildManager::Instance();
             if (price == manager.EnlargePrice())
               manager.Enlarge(price);
             else if (self)  // the price has changed
               self->onBtnExpandGuildClicked();
           });
}

// A default ret_error_code means success. Only then can the count and the button have changed.
void GuildSetWindow::onGuildEnlargeRes(const Bytes& ms) {
  SCRIPTED(GuildSetWindow, onGuildEnlargeRes, ms);
  // GuildManager shows errors.
  if (Message::Read<CS_PacketGuildEnlargeRes>(ms)->res == ret_error_code{}) ShowMemberCount();
}
