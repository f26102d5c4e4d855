/*
 * Keeps the client's picture of the player's guild in step with the server and answers questions
 * about levels, member limits and prices from it. Most changes end in MyInfoReq, whose answer in
 * onGuildMyInfoRes replaces the details, members and logs together. SelfGuildId is the mark of
 * membership: it changes at once on joining, leaving or being expelled, while SelfGuildInfoDetail
 * keeps the last details received. The file's accepted number and the flags isTold and
 * needNoticeAcp carry an acceptance or a welcome across lost answers and reconnects.
 */
#include "client/model/guilds/guild_manager.hpp"

#include "client/config/data_manager.hpp"
#include "client/core/texts.hpp"
#include "client/model/guilds/guild_texts.hpp"
#include "client/model/platform/ali_collection.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/session/asked_once.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/model/session/notice_msg_mgr.hpp"
#include "client/protocol/messages/guilds.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"

CLASS(GuildManager, LuaObjectBase);
FIELDS(GuildManager, SelfGuildId, SelfGuildInfoDetail, Duty, IsSignedToday, ContributeLevel, ContributePoint,
       contributeCnt, selfPoint, JoinDate, candidates, members, contributionLogs, operLogs, iconList,
       CHANGE_NAME_CARD_ID, CHANGE_NAME_SHOP_ID, CHANGE_NAME_CARD_PRICE, CREATE_LEVEL, GUILD_EXPAND_COST,
       CONTRIBUTE_MAX_COUNT);
MAY_BE_NONE(GuildManager, SelfGuildInfoDetail);
METHODS(GuildManager, getIconType, getIconLevel, MemberMaxNormalLevel);

using namespace Qm;

namespace {
constexpr int kLevelTooLow = 1103, kInvitation = 3040, kRoomNeedsLevel = 5001, kExpelled = 5005,
              kWelcome = 9042;
// Duties above this number are not counted by getMaxNormalLevel.
constexpr int kHighestNormal = 253;

auto LevelRows() { return DataManager::Instance()._guildLevelDatas->GetUnits(); }
int MemberLimitAt(int level) { return GuildManager::LevelRow(level)->maxuser; }
// A whole expansion must fit under the level's limit. If one adds 5 places, a guild with 20 can
// buy at a limit of 25 but not at 24.
bool CanBuyMemberSlots(const GuildInfoDetail& guild) {
  return guild.maxuser + Helper::GetGlobalConfig("FAMILY_EXPAND_NUM") <= MemberLimitAt(guild.level);
}

// Called after leaving a guild. GuildWindow stays open and lists all guilds.
void CloseMemberWindows() {
  // The current window is looked up anew for each page, as going back from one page may bring up
  // the next one in this list.
  for (auto* page : {"GuildShopWindow", "GuildBattleEnteredWindow", "GuildBattleBatDetailWindow"}) {
    UIManager::RemoveOpenHistroy(page);  // not reachable by "back"
    if (UIManager::Instance().CurOpenWindow() == page) UIManager::ReturnOpenWindow();
  }
  for (auto* window : {"GuildApplicationWindow", "GuildContributionLogWindow", "GuildContributionWindowNew",
                       "GuildExpansionWindow", "GuildGiftReviewWindow", "GuildIconDetailWindow",
                       "GuildIconOpenWindow", "GuildIconWindow", "GuildInviteWindow", "GuildLogWindow",
                       "GuildBattleSelectSoldiersWindow", "GuildBattleSongDetailWindow", "ModifyGuildWindow"})
    UIManager::CloseWindow(window, true);
}

// The guild whose invitation was accepted, until the server answers.
int accepted = 0;

// Notes the guild before sending, so that the reconnect handler can repeat the request.
// onGuildAppRes clears the note at any answer.
void Accept(int guild) {
  accepted = guild;
  Client::Send<CS_PacketGuildAppReq>([&](auto& request) {
    request.guildid = guild;
    request.invited = true;
  });
}
}  // namespace

GuildManager::GuildManager()
    : enlargement([this](bool isGranted) {  // if the answer is lost, tells the guild's new size
        if (!isGranted || !SelfGuildInfoDetail) return AwaitedAnswer::Say(isGranted);
        TopUI::Instance().ShowTip(
            Format(Helper::GetLanguage("guild_room_now"), SelfGuildInfoDetail->maxuser));
      }) {
  Listen(MH_RESET, MA_RESET, {this, &GuildManager::reset});
  Listen<CS_PacketGuildMyInfoRes>({this, &GuildManager::onGuildMyInfoRes});
  Listen<CS_PacketGuildInviteRes>({this, &GuildManager::onGuildInviteRes});
  Listen<CS_PacketGuildNotcieRes>({this, &GuildManager::onGuildNotice});
  Listen<CS_PacketGuildAppRes>({this, &GuildManager::onGuildAppRes});
  Listen<CS_PacketGuildEnlargeRes>({this, &GuildManager::onGuildEnlargeRes});
  Listen<CS_PacketGuildQuitRes>({this, &GuildManager::onGuildQuitRes});
  // On a new line a pending acceptance is sent again even though the first may have arrived;
  // onGuildAppRes copes with the resulting ERROR_GUILD_APP_ALREADY.
  Listen(MH_Reconnect, MA_Refresh, [this](Args news) {
    const bool isNewLine = news.Get<bool>(1, false);
    if (SelfGuildId && !isNewLine) MyInfoReq();   // another day may have begun
    if (accepted && isNewLine) Accept(accepted);  // the request or its answer was lost
  });
}

void GuildManager::Initialize() { SCRIPTED(GuildManager, Initialize); }

void GuildManager::reset(Args pars) {
  SCRIPTED(GuildManager, reset, pars);
  candidates.clear();
  members.clear();
  contributionLogs.clear();
  operLogs.clear();
  iconList.clear();
  accepted = 0;
  // Makes the next guild answer count as the first one, so a player who already is in a guild is
  // not welcomed as a new member.
  isTold = false;
}

// Requests

void GuildManager::MyInfoReq() {
  SCRIPTED(GuildManager, MyInfoReq);
  Client::Send<CS_PacketGuildMyInfoReq>();
}

void GuildManager::inviteUserReq(int usersn) {
  SCRIPTED(GuildManager, inviteUserReq, usersn);
  Client::Send<CS_PacketGuildInviteReq>([&](auto& request) { request.targetsn = usersn; });
}

// Changes the local list alone and sends nothing; a number that is not listed is ignored.
void GuildManager::removeCandidate(int usersn) {
  SCRIPTED(GuildManager, removeCandidate, usersn);
  auto found = std::ranges::find(candidates, usersn, &GuildMemberInfo::usersn);
  if (found != candidates.end()) candidates.erase(found);
}

void GuildManager::RenameReq(std::string name, int price) {
  SCRIPTED(GuildManager, RenameReq, name, price);
  AskedOnce::AskOneAtATime<CS_PacketGuildModifyNameReq>([&](auto& request) {
    request.name = name;
    request.price = price;
  });
}

// Applies a successful rename locally first, so listeners of MA_SetName already find the new name,
// then requests fresh data. Returns false if the server refused, leaving the old name.
bool GuildManager::TakeNewName(const Bytes& answer, std::string sentName) {
  SCRIPTED(GuildManager, TakeNewName, answer, sentName);
  auto renamed = Message::Read<CS_PacketGuildModifyNameRes>(answer);
  if (!Helper::CheckServerErrorCode(renamed->res)) return false;
  // The server's version of the name has priority; the sent one fills in when the answer carries
  // none.
  const std::string name = renamed->name.empty() ? sentName : renamed->name;
  if (SelfGuildInfoDetail && !name.empty()) SelfGuildInfoDetail->name = name;
  ClientMsgDispatcher::Instance().Dispatch(MH_Guild, MA_SetName);
  MyInfoReq();                                      // updates the guild window
  GameNetHandler::Instance().GetSelfUserInfoReq();  // updates profile and name tag
  AliCollection::Instance().Pop("jiazu");
  return true;
}

void GuildManager::showNotice() {
  SCRIPTED(GuildManager, showNotice);
  // Stays silent in a room, and also without details, as the text needs the guild's name.
  if (!Room::CurrentRoom() && SelfGuildInfoDetail)
    TopUI::Instance().ShowTip(Format(Helper::GetLanguage(kWelcome), SelfGuildInfoDetail->name));
}

// Queries

GuildInfoDetail& GuildManager::MyGuild() const {
  if (!SelfGuildInfoDetail) throw std::runtime_error("the player has no guild");
  return *SelfGuildInfoDetail;
}

bool GuildManager::HasGuildDetails() const {
  // The numbers are compared because they can differ for a while: onGuildAppRes sets the new
  // guild's number before its details arrive, and until then the details may be those of a former
  // guild.
  return SelfGuildId && SelfGuildInfoDetail && SelfGuildInfoDetail->guildid == SelfGuildId;
}

// Also tells the player the reason when the level is too low, so a caller needs no message of its
// own.
bool GuildManager::CanCreateGuild() {
  SCRIPTED(GuildManager, CanCreateGuild);
  if (RoleManager::Instance().SelfData()->Level >= CREATE_LEVEL) return true;
  TopUI::Instance().ShowTip(kLevelTooLow);
  return false;
}

Held<GuildLevellist> GuildManager::LevelRow(int level) {
  auto& levels = *DataManager::Instance()._guildLevelDatas;
  const int highest = static_cast<int>(levels.ListTable::GetUnits()->size());
  // Levels count from 1 and rows from 0. In a table of 10 levels, level 3 reads row 2, level 12
  // reads row 9 and level 0 reads row 0. The inner max keeps the upper bound of clamp from falling
  // below the lower one when the table is empty.
  return levels.GetUnit(std::clamp(level, 1, std::max(highest, 1)) - 1);
}

int GuildManager::getTargetExp() {
  SCRIPTED(GuildManager, getTargetExp);
  return LevelRow(MyGuild().level)->exp;
}

int GuildManager::getContributionTargetExp() {
  SCRIPTED(GuildManager, getContributionTargetExp);
  // ContributeLevel counts from 1 here, so level 3 reads row 2.
  return DataManager::Instance()._contributeLevelExpDatas->GetUnit(ContributeLevel - 1);
}

int GuildManager::getMaxNormalLevel() {
  SCRIPTED(GuildManager, getMaxNormalLevel);
  int highest = 0;
  for (auto [duty, row] : DataManager::Instance()._guildRightDatas->GetUnits())
    if (row->duty <= kHighestNormal) highest = std::max(highest, row->duty);
  return highest;
}

// Looks for the highest gift level whose two demands are both met, the player's contribution level
// and the guild's level. The rows may come in any order, and without a match the result is 1.
int GuildManager::getCurrentGiftLevel() {
  SCRIPTED(GuildManager, getCurrentGiftLevel);
  int best = 1;
  for (auto [level, row] : DataManager::Instance()._guildGiftOpenDatas->GetUnits())
    if (row->player_contributellevel <= ContributeLevel && row->guild_level <= MyGuild().level)
      best = std::max(best, row->gift_level);
  return best;
}

// Finds the first higher guild level that allows more members than the guild has places now, or 0
// if there is none. At level 3 with 30 places and limits of 20, 25, 30, 30 and 35 it returns 5,
// since level 4 brings nothing new.
int GuildManager::getNextMemberLimitLevel() {
  SCRIPTED(GuildManager, getNextMemberLimitLevel);
  int level = 0;
  for (auto row : LevelRows())
    if (++level > MyGuild().level && row->maxuser > MyGuild().maxuser) return level;
  return 0;
}

// Answers quietly whether the guild can still get bigger, now or at a later level; OffersRoom asks
// about now and explains a refusal to the player.
bool GuildManager::MayGrow() {
  SCRIPTED(GuildManager, MayGrow);
  return CanBuyMemberSlots(MyGuild()) || getNextMemberLimitLevel();
}

bool GuildManager::OffersRoom() {
  SCRIPTED(GuildManager, OffersRoom);
  if (CanBuyMemberSlots(MyGuild())) return true;
  // If no later level helps either, the result is false without a message.
  if (const int next = getNextMemberLimitLevel())
    Box::Tell("guild_more_room", Format(Helper::GetLanguage(kRoomNeedsLevel), next, MemberLimitAt(next)));
  return false;
}

// Sums the prices of several expansions, each dearer than the one before by growth. With 20 places
// at first, 5 per expansion and 30 now, 2 have been bought; at a cost of 100 and a growth of 10
// the next two cost 120 and 130, and the formula gives 2 * (100 + 10 * 2.5) = 250.
int GuildManager::EnlargePrice(int times) {
  SCRIPTED(GuildManager, EnlargePrice, times);
  const int more = Helper::GetGlobalConfig("FAMILY_EXPAND_NUM");
  const int first = DataManager::Instance()._guildLevelDatas->GetUnit(0)->maxuser;
  const int cost = Helper::GetGlobalConfig("GUILD_EXPAND_COST"),
            growth = Helper::GetGlobalConfig("GUILD_EXPAND_GROW");
  // A step of 0 counts as nothing bought instead of dividing by zero, and a negative number of
  // times costs 0. Calculating in double keeps large values from overflowing before ClampToInt.
  const double bought = more ? (std::int64_t{MyGuild().maxuser} - first) / more : 0,
               wanted = std::max(times, 0);
  return ClampToInt(wanted * (cost + growth * (bought + (wanted - 1) / 2)));  // the price rises each time
}

// Sends the price along with the request. The wait begun here ends in onGuildEnlargeRes.
bool GuildManager::Enlarge(int price) {
  return enlargement.Ask<CS_PacketGuildEnlargeReq>([=](auto& request) { request.price = price; });
}

Held<GuildRight> GuildManager::RightsOf(GUILDDUTY duty) {
  SCRIPTED_STATIC(GuildManager, RightsOf, duty);
  return DataManager::Instance()._guildRightDatas->GetUnit(static_cast<int>(duty));
}

std::string GuildManager::getTokenName(int tokenType) {
  SCRIPTED_STATIC(GuildManager, getTokenName, tokenType);
  return tokenType == 0   ? Helper::GetLanguage(Texts::kGold)
         : tokenType == 1 ? Helper::GetLanguage(Texts::kDiamonds)
                          : "";
}

// Answers and news

void GuildManager::onGuildMyInfoRes(const Bytes& ms) {
  SCRIPTED(GuildManager, onGuildMyInfoRes, ms);
  auto answer = Message::Read<CS_PacketGuildMyInfoRes>(ms);
  // The old number is kept for two decisions below: from a guild to none closes the member
  // windows, and from none to a guild may call for a welcome.
  const int before = std::exchange(SelfGuildId, answer->guildinfo ? answer->guildinfo->guildid : 0);
  const bool wasTold = std::exchange(isTold, true);
  // Leaves before the fields are filled, so the last guild's details and lists stay in place.
  if (!SelfGuildId) return before ? CloseMemberWindows() : void();  // kicked while disconnected
  SelfGuildInfoDetail = answer->guildinfo;
  Duty = answer->duty;
  ContributeLevel = answer->contribute_level;
  ContributePoint = answer->contribute_point;
  IsSignedToday = answer->signed_today;
  JoinDate = answer->join_date;
  contributeCnt = answer->contribute_cnt;
  selfPoint = answer->point_canuse;
  members = answer->memberlist;
  candidates = answer->appuser;
  contributionLogs = answer->contribute_list;
  operLogs = answer->operlog;
  iconList = answer->icon;
  // If the first answer says no guild and a later one names guild 7, the player was taken in
  // meanwhile. A first answer that already names guild 7 is no news, as wasTold is false.
  const bool isTakenIn = wasTold && !before;  // the notification may have been lost
  // The exchange has to stand first: behind isTakenIn it could be skipped, and the flag left set
  // would bring a second welcome with the next answer.
  if (std::exchange(needNoticeAcp, false) || isTakenIn) showNotice();
}

// Handles both the answer to the inviter and the invitation itself.
void GuildManager::onGuildInviteRes(const Bytes& ms) {
  SCRIPTED(GuildManager, onGuildInviteRes, ms);
  auto message = Message::Read<CS_PacketGuildInviteRes>(ms);
  if (message->res != ret_error_code::ERROR_GUILD_INVITE_NOTICE) {
    LogInfo("guild invitation: " + NameOf(message->res));
    // Guild windows show their own result; a menu does not.
    const bool isTold = UIManager::GetWindow("GuildSetWindow") || UIManager::GetWindow("GuildInviteWindow");
    if (!isTold && Helper::CheckServerErrorCode(message->res))
      TopUI::Instance().ShowTip(Texts::kInvitationIsOnItsWay);
  } else {
    // The invitation is handed over to the notices here; the question itself is put by
    // AskAboutInvitation.
    NoticeMsgMgr::Ins().add(NoticeClassName::CS_PacketGuildInviteRes, message);
  }
}

void GuildManager::AskAboutInvitation(std::shared_ptr<CS_PacketGuildInviteRes> invitation) {
  SCRIPTED(GuildManager, AskAboutInvitation, invitation);
  if (SelfGuildId) return;  // joined a guild meanwhile
  const auto words = Format(Helper::GetLanguage(kInvitation), invitation->sourcenick, invitation->guildname);
  // Copies the guild's number, so the callback does not depend on the invitation when the player
  // answers later.
  const auto answer = [guild = invitation->guildid](bool yes) {
    NoticeMsgMgr::Ins().Answered(NoticeClassName::CS_PacketGuildInviteRes);
    if (yes) return Accept(guild);
    // Declines, else the invitation returns at the next start; but another that waits may be to this guild.
    const auto waiting = NoticeMsgMgr::Ins().NoticeMsgDic();
    if (!std::ranges::count(waiting, NoticeClassName::CS_PacketGuildInviteRes))
      Client::Send<CS_PacketGuildCancelMyAppListReq>([&](auto& request) { request.guildid = guild; });
  };
  Box::Ask(invitation->guildname, words, answer, {Texts::kJoin, "lobby_not_now", true});
}

void GuildManager::onGuildNotice(const Bytes& ms) {
  SCRIPTED(GuildManager, onGuildNotice, ms);
  const auto news = Message::Read<CS_PacketGuildNotcieRes>(ms)->type;
  if (news == GUILD_UPDATE_TYPE::GUILD_UPDATE_KICK) {
    // Takes effect without waiting for the server's guild data. As the number is 0 already, a
    // later answer without a guild does not close the windows a second time.
    SelfGuildId = 0;
    CloseMemberWindows();
    TopUI::Instance().ShowTip(kExpelled);
  } else {
    MyInfoReq();
  }
  // The welcome waits for the answer to MyInfoReq, because the guild's name comes with it.
  if (news == GUILD_UPDATE_TYPE::GUILD_UPDATE_ACP) needNoticeAcp = true;
  GameNetHandler::Instance().GetSelfUserInfoReq();
}

void GuildManager::onGuildAppRes(const Bytes& ms) {
  SCRIPTED(GuildManager, onGuildAppRes, ms);
  auto answer = Message::Read<CS_PacketGuildAppRes>(ms);
  // The note is cleared whatever the result, so a reconnect does not repeat an answered request.
  // ERROR_GUILD_APP_ALREADY is taken as success just for an accepted invitation; after an ordinary
  // application it goes through the error check below.
  if (std::exchange(accepted, 0) && answer->res == ret_error_code::ERROR_GUILD_APP_ALREADY) {
    GameNetHandler::Instance().GetSelfUserInfoReq();  // an earlier acceptance worked
    return MyInfoReq();
  }
  // ERROR_GUILD_APP_APPING is tested first, so it neither reaches the error check nor counts as
  // joining.
  if (answer->res != ret_error_code::ERROR_GUILD_APP_APPING && Helper::CheckServerErrorCode(answer->res) &&
      answer->guildinfo) {  // works without an open guild window, too
    // Makes the player a member at once. onGuildMyInfoRes then sees no change from 0, so the
    // welcome depends on needNoticeAcp.
    SelfGuildId = answer->guildinfo->guildid;
    needNoticeAcp = true;
    MyInfoReq();
    GameNetHandler::Instance().GetSelfUserInfoReq();
  }
}

// Handles leaving a guild here, as the guild window may have closed by now.
void GuildManager::onGuildQuitRes(const Bytes& ms) {
  SCRIPTED(GuildManager, onGuildQuitRes, ms);
  // A refusal leaves the membership and the windows untouched.
  if (!Helper::CheckServerErrorCode(Message::Read<CS_PacketGuildQuitRes>(ms)->res)) return;
  SelfGuildId = 0;
  CloseMemberWindows();
  GameNetHandler::Instance().GetSelfUserInfoReq();
}

// Deducts the price for the old limit, which the player confirmed.
void GuildManager::onGuildEnlargeRes(const Bytes& ms) {
  SCRIPTED(GuildManager, onGuildEnlargeRes, ms);
  // Ends the wait before the result is checked, so that a refused expansion can be asked for
  // again.
  enlargement.End();
  if (!Helper::CheckServerErrorCode(Message::Read<CS_PacketGuildEnlargeRes>(ms)->res)) return;
  if (!SelfGuildInfoDetail) return;
  int &points = SelfGuildInfoDetail->point_canuse, &places = SelfGuildInfoDetail->maxuser;
  // Must come before the places are raised, because EnlargePrice derives the number of past
  // expansions from maxuser. With the numbers given there, 120 is due at 30 places, but 130 would
  // be taken at 35.
  points = ClampToInt(std::int64_t{points} - EnlargePrice());
  places = ClampToInt(std::int64_t{places} + Helper::GetGlobalConfig("FAMILY_EXPAND_NUM"));
  AliCollection::Instance().Pop("jiazukuojian");
}
