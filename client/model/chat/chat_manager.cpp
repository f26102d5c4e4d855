/*
 * Stores chat lines by channel, and private ones by partner, and works out which lines a view
 * lacks, which are unread and who the speakers are. Lines enter through Keep, which trims the
 * list; Announce also tells the views. Queries return the lines whose `idx` is above the caller's
 * `slot`, and merge lists by sorting on `idx`. Changes to read state and deletions ask for a
 * delayed save, which Update carries out. Reset ends a player's session: it must save before it
 * clears the path and the lists.
 */
#include "client/model/chat/chat_manager.hpp"

#include <set>

#include "client/model/chat/chat_text.hpp"
#include "client/model/chat/chat_texts.hpp"
#include "client/model/friends/social_system_mgr.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/protocol/records/friends.hpp"

CLASS(ChatManager, LuaObjectBase);
FIELDS(ChatManager, SYSCOLOR, NICKCOLOR, maxLimitTimeItem, MAX_RECORD_COUNT, waitingRoomPaoPao, onSkinChange,
       onPencilChange, onNewChatReach, userSimpleInfo, normalChatMessageList, privateChatMessageList,
       curPrivateChatSn, curChannelList, labatitle, dangqiantitle, siliaotitle, fangjiantitle, jiazutitle,
       xitongtitle, isAutoLaba, lastAutoLabaTime, autoLabaCount, currentAutoLabaCount, autoLabaText,
       isAutoLabaAutoCount, curprivatechatid, lastdirystr, lastgoodstr, defaultchannelselidx,
       defaultprivateusersn, selfPrivateMessage, selfWorldMessage, selfGuildMessage, selfNearbyMessage,
       selfRoomMessage);
METHODS(ChatManager, DraftOf, SummaryOf, TitleOf, SkinOrDefault, TextColorOf, FlushLog);

namespace {

constexpr int kGuild = 13, kRoom = 351, kHorn = 9002, kLobby = 9003;
// Reset clears the channels named here, and the query for all messages reads them. A channel left
// out would keep the previous player's lines.
constexpr ChatChannel kChannels[] = {ChatChannel::World, ChatChannel::Private, ChatChannel::Guild,
                                     ChatChannel::Room,  ChatChannel::Area,    ChatChannel::Other,
                                     ChatChannel::Sys,   ChatChannel::Channel};
constexpr std::size_t kMostSummaries = 8000;  // more players than the message lists can name

// Needs `lines` in ascending order of `idx`. The search runs from the end, as a view usually lacks
// just a few lines. With idx 3, 5, 8 and slot 5 it stops at 5, base() points behind it, and 8 is
// appended; with slot 2 it finds none, and all three are.
void AppendNewerMessages(const ChatMessages& lines, int slot, ChatMessages& to) {
  const auto older =
      std::find_if(lines.rbegin(), lines.rend(), [=](auto& line) { return line->idx <= slot; });
  to.insert(to.end(), older.base(), lines.end());
}

ChatMessages Sorted(ChatMessages lines) {
  std::ranges::sort(lines, {}, &ChatMessage::idx);
  return lines;
}

std::shared_ptr<UserSimpleInfo> MakeUserSummary(const Qm::FriendInfo& player) {
  auto summary = std::make_shared<UserSimpleInfo>();
  summary->usersn = player.usersn;
  // Cleaned here as well as in UpdateUserSimpleInfo, because GetUserSimpleInfoBySn returns this
  // summary without storing it.
  summary->name = ChatText::Nick(player.name);
  summary->gender = player.gender;
  summary->level = player.level;
  summary->viplevel = player.viplevel;
  summary->icon = player.headicon;
  summary->iconurl = player.headiconurl;
  summary->iconurlmd5 = player.md5;
  return summary;
}

// An empty list has nothing unread, as all_of is true for it.
bool HasUnread(const ChatMessages& lines) { return !std::ranges::all_of(lines, &ChatMessage::read); }

}  // namespace

ChatManager::ChatManager()
    : labatitle(Helper::GetLanguage(kHorn)),
      dangqiantitle(Helper::GetLanguage(kLobby)),
      siliaotitle(Helper::GetLanguage(Texts::kPrivate)),
      fangjiantitle(Helper::GetLanguage(kRoom)),
      jiazutitle(Helper::GetLanguage(kGuild)),
      xitongtitle(Helper::GetLanguage(Texts::kSystem)) {
  // Must come before LoadLog, whose lines and path it would clear.
  Reset();
  ListenToServer();
  ListenToRoom();
  Listen(MH_RESET, MA_RESET, {this, &ChatManager::AppReset});
  LoadLog();
  SocialSystemMgr::Ins();  // must outlive this: the last save asks it for friends
}

ChatManager::~ChatManager() {
  // A save that is still counting down would otherwise be lost.
  reflect::RunWithoutScripts("the end of the chat", [this] { FlushLog(); });
}

void ChatManager::Reset() {
  SCRIPTED(ChatManager, Reset);
  // First, while the path and the lists still belong to the player who leaves.
  FlushLog();
  RestoreUnansweredDrafts();
  // With an empty path the next LoadLog reads the file again, even for the same player.
  logPath.clear();
  curPrivateChatSn = defaultprivateusersn = 0;
  userSimpleInfo.clear();
  for (ChatChannel channel : kChannels)
    if (channel != ChatChannel::Private) normalChatMessageList[channel].clear();
  privateChatMessageList.clear();
  curChannelList.clear();
  defaultchannelselidx = {ChatChannel::Channel, ChatChannel::Private, ChatChannel::Room, ChatChannel::Guild};
  StopAutoLaba();
  // StartAutoLaba compares its text with this one, so clearing it makes the numbering begin anew.
  autoLabaText.clear();
  isAutoLabaAutoCount = false;
}

void ChatManager::AppReset(Args pars) {
  SCRIPTED(ChatManager, AppReset, pars);
  Reset();
}

void ChatManager::Update(float t) {
  SCRIPTED(ChatManager, Update, t);
  if (isAutoLaba) SendDueAutoHorn(t);
  // FlushLog empties `saveIn`, so a save runs once and not on each later Update.
  if (saveIn && (*saveIn -= t) <= 0) FlushLog();
}

// Stores a line without telling the views and without asking for a save. The line needs its `idx`
// before, since the queries rely on ascending lists.
void ChatManager::Keep(const ChatMessage::Ptr& line) {
  auto& lines = line->channel == ChatChannel::Private ? privateChatMessageList[line->GetSlotSn()]
                                                      : normalChatMessageList[line->channel];
  // Drops the oldest line of a full list: 500 lines become 499, then 500 again.
  if (std::ssize(lines) >= kKeptLines) lines.erase(lines.begin());
  lines.push_back(line);
}

void ChatManager::Announce(const ChatMessage::Ptr& line) {
  // The factories in ChatMessage give none without a signed-in player, so their results can be
  // passed on unchecked.
  if (!line) return;
  Keep(line);
  ClientMsgDispatcher::Instance().Dispatch(MH_Chat, MA_Refresh, {});
}

// Queries

ChatMessages ChatManager::GetChatMessageList(ChatChannel channel, int slot, int sn) {
  SCRIPTED(ChatManager, GetChatMessageList, channel, slot, sn);
  if (channel == ChatChannel::Private) return GetPrivateChatMessageList(sn, slot);
  ChatMessages found;
  // The check keeps a mere query from creating a list.
  if (normalChatMessageList.contains(channel))
    AppendNewerMessages(normalChatMessageList[channel], slot, found);
  return found;
}

ChatMessages ChatManager::GetPrivateChatMessageList(int sn, int slot) {
  SCRIPTED(ChatManager, GetPrivateChatMessageList, sn, slot);
  ChatMessages found;
  for (auto& [partner, lines] : privateChatMessageList)
    if (sn == 0 || sn == partner) AppendNewerMessages(lines, slot, found);
  // Each conversation is in order by itself, but several joined ones are not.
  return Sorted(std::move(found));
}

ChatMessages ChatManager::GetAllChatMessageList(int slot) {
  SCRIPTED(ChatManager, GetAllChatMessageList, slot);
  return GetAllChatMessageList(slot, 0, {std::begin(kChannels), std::end(kChannels)});
}

ChatMessages ChatManager::GetAllChatMessageList(int slot, int sn, std::vector<ChatChannel> channels) {
  SCRIPTED(ChatManager, GetAllChatMessageList, slot, sn, channels);
  ChatMessages found;
  // `sn` matters for the private channel only; the other channels ignore it.
  for (ChatChannel channel : channels)
    std::ranges::move(GetChatMessageList(channel, slot, sn), std::back_inserter(found));
  return Sorted(std::move(found));
}

int ChatManager::ChatInfoSortFun(ChatMessage::Ptr a, ChatMessage::Ptr b) {
  SCRIPTED_STATIC(ChatManager, ChatInfoSortFun, a, b);
  // Gives -1, 0 or 1, for example 1 for idx 7 and 4. Comparing instead of subtracting cannot
  // overflow.
  return (a->idx > b->idx) - (a->idx < b->idx);
}

std::vector<int> ChatManager::GetPrivateUserList() {
  SCRIPTED(ChatManager, GetPrivateUserList);
  std::vector<int> partners;
  // Inserting at the front reverses the map's order: partners 7, 12 and 40 come out as 40, 12, 7.
  for (auto& each : privateChatMessageList) partners.insert(partners.begin(), each.first);
  return partners;
}

// Sorts the caller's list in place and also returns a copy. Conversations with unread lines come
// first, then a higher `idx` of the oldest kept line decides: unread with 10, read with 90 and
// unread with 40 are ordered 40, 10, 90. A partner without lines sorts as read with 0.
std::vector<int> ChatManager::SortPrivateUserList(std::vector<int>& list) {
  SCRIPTED(ChatManager, SortPrivateUserList, list);
  std::ranges::stable_sort(list, std::greater(), [this](int sn) {
    const auto talk = privateChatMessageList.find(sn);
    if (talk == privateChatMessageList.end() || talk->second.empty()) return std::pair(false, 0);
    return std::pair(HasUnread(talk->second), talk->second.front()->idx);
  });
  return list;
}

int ChatManager::GetFirstPrivateChatSn() {
  SCRIPTED(ChatManager, GetFirstPrivateChatSn);
  auto partners = GetPrivateUserList();
  // at() cannot fail here, as the partners are the map's own keys.
  std::erase_if(partners, [this](int sn) { return privateChatMessageList.at(sn).empty(); });
  return partners.empty() ? 0 : SortPrivateUserList(partners).front();
}

std::string ChatManager::TitleOf(ChatChannel channel) {
  switch (channel) {
    case ChatChannel::World:
      return labatitle;
    case ChatChannel::Area:
      return Helper::GetLanguage("chat_small_horn");
    case ChatChannel::Channel:
      return dangqiantitle;
    case ChatChannel::Guild:
      return jiazutitle;
    case ChatChannel::Private:
      return siliaotitle;
    case ChatChannel::Room:
      return fangjiantitle;
    default:
      return xitongtitle;
  }
}

// Read state

void ChatManager::SetCurrentChannel(std::vector<ChatChannel> channels) {
  SCRIPTED(ChatManager, SetCurrentChannel, channels);
  // Without a partner given, the private channel must not count as shown: SetChatRead would mark
  // the current conversation read and tell the server to delete its messages.
  std::erase(channels, ChatChannel::Private);
  SetCurrentChannel(curPrivateChatSn, std::move(channels));
}

void ChatManager::SetCurrentChannel(int sn, std::vector<ChatChannel> channels) {
  SCRIPTED(ChatManager, SetCurrentChannel, sn, channels);
  // Horns count as read whichever channels the caller shows.
  if (!std::ranges::count(channels, ChatChannel::World)) channels.push_back(ChatChannel::World);
  curPrivateChatSn = sn;
  curChannelList = channels;
  for (ChatChannel channel : channels) SetChatRead(channel, sn);
}

void ChatManager::SetChatRead(ChatChannel channel, int sn) {
  SCRIPTED(ChatManager, SetChatRead, channel, sn);
  // Without this check the lookup below would create an empty conversation.
  if (channel == ChatChannel::Private && !privateChatMessageList.contains(sn)) return;
  auto& lines = channel == ChatChannel::Private ? privateChatMessageList[sn] : normalChatMessageList[channel];
  // Asked before the lines are marked, since afterwards nothing is unread and the change would not
  // be saved.
  if (HasUnread(lines)) SaveLog();
  for (auto& line : lines) line->SetRead();
  if (channel == ChatChannel::Private) SendLeaveWordDelReq(sn);
}

bool ChatManager::IsChatUnRead(ChatChannel channel, int sn) {
  SCRIPTED(ChatManager, IsChatUnRead, channel, sn);
  if (channel != ChatChannel::Private) return HasUnread(normalChatMessageList[channel]);
  return std::ranges::any_of(privateChatMessageList, [=](auto& talk) {
    return (sn == 0 || sn == talk.first) && HasUnread(talk.second);
  });
}

void ChatManager::ClearChannel(ChatChannel channel, int sn) {
  SCRIPTED(ChatManager, ClearChannel, channel, sn);
  if (channel != ChatChannel::Private)
    normalChatMessageList[channel].clear();
  else
    for (int partner : sn ? std::vector{sn} : GetPrivateUserList()) DelPrivateChatBySn(partner);
  SaveLog();
}

void ChatManager::DelPrivateChatBySn(int sn) {
  SCRIPTED(ChatManager, DelPrivateChatBySn, sn);
  if (!privateChatMessageList.contains(sn)) return;
  SendLeaveWordDelReq(sn);  // else the server would resend the messages
  privateChatMessageList.erase(sn);
  SaveLog();
}

// Summaries of players

void ChatManager::UpdateUserSimpleInfo(std::shared_ptr<UserSimpleInfo> info) {
  SCRIPTED(ChatManager, UpdateUserSimpleInfo, info);
  // Makes room before the new summary is stored: the speaker's first line may not be in a list
  // yet, and the summary would be removed again.
  if (userSimpleInfo.size() >= kMostSummaries) ForgetSilentUsers();
  // Cleaned before the comparison below, which would otherwise report a change between a raw and a
  // cleaned name.
  info->name = ChatText::Nick(info->name);
  // Pass a new record, not the stored one with a changed name: both pointers would then be the
  // same, and no change would be noticed. A player's first summary raises no event either.
  const auto before = std::exchange(userSimpleInfo[info->usersn], info);
  if (before && before->name != info->name)
    ClientMsgDispatcher::Instance().Dispatch(MH_Chat, MA_SetName, {info->usersn});
}

void ChatManager::ForgetSilentUsers() {
  std::set<int> named;
  // Slot 0 asks for all lines. GetSlotSn names the sender, or the partner for the player's own
  // private lines.
  for (auto& line : GetAllChatMessageList(0)) named.insert(line->GetSlotSn());
  std::erase_if(userSimpleInfo, [&](auto& each) { return !named.contains(each.first); });
}

Held<UserSimpleInfo> ChatManager::GetUserSimpleInfoBySn(int sn) {
  SCRIPTED(ChatManager, GetUserSimpleInfoBySn, sn);
  const auto self = RoleManager::Instance().SelfData();
  const bool isSelf = self && self->ID == sn;
  // The player's own summary is built anew on each call, so that a changed level or picture shows
  // at once.
  if (!isSelf && userSimpleInfo.contains(sn)) return userSimpleInfo[sn];
  auto info = std::make_shared<UserSimpleInfo>();
  info->usersn = sn;
  if (isSelf) {
    info->name = self->Name;
    info->gender = static_cast<Qm::GENDER>(self->Gender);
    info->level = self->Level;
    info->icon = self->HeadIcon;
    info->iconurl = self->HeadIconUrl;
    info->iconurlmd5 = self->HeadIconMd5;
    info->viplevel = self->VIPLevel;
    // Stored because FlushLog takes the summaries for the log from this map.
    UpdateUserSimpleInfo(info);
    return info;
  }
  const auto known = SocialSystemMgr::Ins().FindUserInfo(sn);
  return known ? MakeUserSummary(*known) : nullptr;
}

void ChatManager::Introduce(const Qm::FriendInfo& player) { UpdateUserSimpleInfo(MakeUserSummary(player)); }

// Gives a summary in every case. The one named by number, such as "1234", is not stored, so a real
// one is used as soon as it arrives.
std::shared_ptr<UserSimpleInfo> ChatManager::SummaryOf(int sn) {
  if (auto known = GetUserSimpleInfoBySn(sn)) return known;
  auto stranger = std::make_shared<UserSimpleInfo>();
  stranger->usersn = sn;
  stranger->name = std::to_string(sn);
  return stranger;
}
