/*
 * Fills the rows that show guilds and guild members, and draws guild badges. SetData stores the
 * record in the row and writes its labels; the button handlers read that record again on a click,
 * so a row needs its data before its buttons are used. Applying and withdrawing first announce the
 * row as the current one and then send the request for its guild. Whether those two buttons appear
 * depends on the player having no guild, which is read from GuildManager.
 */
#include "client/guilds/guild_cells.hpp"

#include "client/config/data_manager.hpp"
#include "client/core/spans.hpp"
#include "client/core/texts.hpp"
#include "client/model/guilds/guild_manager.hpp"
#include "client/model/guilds/guild_texts.hpp"
#include "client/model/player/role_data.hpp"
#include "client/model/session/asked_once.hpp"
#include "client/pieces/picture.hpp"
#include "client/protocol/messages/guilds.hpp"

CLASS(GuildEmblem, Object);
CLASS(GuildInfo, ChildWindow);
CONSTRUCTOR(GuildInfo, Node*);
FIELDS(GuildInfo, Data);
MAY_BE_NONE(GuildInfo, Data);
CLASS(GuildMemberInfo, ChildWindow);
CONSTRUCTOR(GuildMemberInfo, Node*);
FIELDS(GuildMemberInfo, Data);
MAY_BE_NONE(GuildMemberInfo, Data);

namespace {
constexpr int kApply = 150, kNow = 1105;
}  // namespace

void GuildEmblem::Show(Image* image, int badge) {
  SCRIPTED_STATIC(GuildEmblem, Show, image, badge);
  auto& rows = *DataManager::Instance()._guildBadgeDatas;
  // The badge is looked up only after this check. An unknown one hides the node, and a later call
  // with a known badge shows it again.
  const bool isKnown = rows.ContainsKey(badge);
  Ref(image)->node->SetActive(isKnown);
  if (isKnown) ShowPicture(*image, "GuildIconPreview", rows.GetUnit(badge)->model);
}

GuildInfo::GuildInfo(Node* root) : ChildWindow(root) {
  // Bound once for the life of the row. The handlers read Data at the time of the click, so a row
  // refilled through SetData acts on its new guild.
  OnTap("Functions/btn_apply", {this, &GuildInfo::onApplyButtonClicked});
  OnTap("Functions/btn_unapply", {this, &GuildInfo::onUnapplyButtonClicked});
}

void GuildInfo::SetData(std::shared_ptr<Qm::GuildLiteInfo> data, int rank) {
  SCRIPTED(GuildInfo, SetData, data, rank);
  Data = data;
  auto write = [&](const char* path, const std::string& text) {
    GetChildComponent<Label>(path)->SetText(text);
  };
  write("Content/lab_name", data->name);
  write("Content/lab_level", Format("Lv.{0}", data->level));
  write("lab_member", Format("{0}/{1}", data->curuser, data->maxuser));
  // A guild that requires approval offers to apply; the others offer to join directly.
  write("Functions/btn_apply/Label", Helper::GetLanguage(data->needacp ? kApply : Texts::kJoin));
  GuildEmblem::Show(GetChildComponent<Image>("Content/Icon"), data->icon);
}

void GuildInfo::setActiveGO(bool isActive) {
  SCRIPTED(GuildInfo, setActiveGO, isActive);
  GetChild("Active")->SetActive(isActive);
}

void GuildInfo::showApplyBtn(bool showApply) {
  SCRIPTED(GuildInfo, showApplyBtn, showApply);
  const bool isFree = GuildManager::Instance().SelfGuildId == 0;
  // At most one of the two buttons is visible: apply or withdraw for a player without a guild, and
  // neither for a member of one. Call this again after SelfGuildId changes, since the state is not
  // followed automatically.
  GetChild("Functions/btn_apply")->SetActive(isFree && showApply);
  GetChild("Functions/btn_unapply")->SetActive(isFree && !showApply);
}

void GuildInfo::onApplyButtonClicked() {
  SCRIPTED(GuildInfo, onApplyButtonClicked);
  // Announced before the request is sent, so that listeners already know which row is concerned
  // when the answer arrives.
  ClientMsgDispatcher::Instance().Dispatch(MH_Guild, MA_SetCurrent, {this});
  AskedOnce::Ask<Qm::CS_PacketGuildAppReq>([&](auto& request) { request.guildid = Data->guildid; });
}

void GuildInfo::onUnapplyButtonClicked() {
  SCRIPTED(GuildInfo, onUnapplyButtonClicked);
  ClientMsgDispatcher::Instance().Dispatch(MH_Guild, MA_SetCurrent, {this});
  AskedOnce::Ask<Qm::CS_PacketGuildCancelMyAppListReq>(
      [&](auto& request) { request.guildid = Data->guildid; });
}

void GuildMemberInfo::SetData(std::shared_ptr<Qm::GuildMemberInfo> data) {
  SCRIPTED(GuildMemberInfo, SetData, data);
  Data = data;
  auto write = [&](const char* part, const std::string& text) {
    GetChildComponent<Label>(std::string("Content/") + part)->SetText(text);
  };
  write("lab_name", data->nick);
  write("lab_level", Format("Lv.{0}", data->level));
  write("lab_job", GuildManager::RightsOf(data->duty)->name);
  write("lab_contribution", std::to_string(data->contribute_here));
  using Spans::kDay, Spans::kHour;
  const int away = data->offlinesec;
  // Exactly one day away still counts in hours, because the comparison is strict; from there on
  // whole days are shown, rounded down. Half an hour gives 0 hours and is raised to 1, so the text
  // does not say zero hours ago.
  write("lab_online_state", data->isonline ? Helper::GetLanguage(kNow)
                            : away > kDay
                                ? Format(Helper::GetLanguage(Texts::kDaysAgo), away / kDay)
                                : Format(Helper::GetLanguage(Texts::kHoursAgo), std::max(away / kHour, 1)));
  RoleData::GetHeadIcon(data->usersn, GetChildComponent<Image>("Content/Board/tex_icon"), data->icon,
                        data->url, data->urlmd5);
  setActiveGO(data->isonline);
}

void GuildMemberInfo::setActiveGO(bool isActive) { SCRIPTED(GuildMemberInfo, setActiveGO, isActive); }
