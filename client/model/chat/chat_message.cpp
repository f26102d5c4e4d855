/*
 * Makes chat lines from server answers, the player's own words, notices and log records, and turns
 * lines and summaries back into log records. The factories start with Begin, which gives none
 * while no player is signed in, so callers must check the result. Answers that carry a player's
 * words go through Heard, which also passes the speaker's summary to ChatManager. A shared counter
 * numbers the lines, and that number orders them across channels; a line from CreateBySelf or from
 * the log does not take one by itself.
 */
#include "client/model/chat/chat_message.hpp"

#include "client/model/chat/chat_log.hpp"
#include "client/model/chat/chat_manager.hpp"
#include "client/model/chat/chat_text.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/protocol/messages/chat.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "engine/base/nested_names.hpp"
#include "engine/base/plain_records.hpp"

RECORD(ChatChannelType);
FIELDS(ChatChannelType, _ch);
RECORD_METHODS(ChatChannelType, Contain, ToArray);
COMPARED(ChatChannelType);
CONSTRUCTOR(ChatChannelType, std::vector<ChatChannel>);
RECORD(UserSimpleInfo);
FIELDS(UserSimpleInfo, usersn, name, gender, level, icon, iconurl, iconurlmd5, viplevel);
RECORD(ChatMessage);
FIELDS(ChatMessage, g_idx, idx, sendusersn, recvusersn, pencode, bgcode, content, channel, number, read, type,
       voiceread);
METHODS(ChatMessage, SetRead, SetVoiceRead, IsVoice);
MAY_BE_NONE(ChatMessage, CreateByMsg, 0);
MAY_BE_NONE(ChatMessage, CreateBySelf, 0);
MAY_BE_NONE(ChatMessage, CreateOtherMsg, 0);

using namespace Qm;

namespace {

constexpr std::size_t kLongestVoice = 1024;  // a URL, a checksum and a duration

std::string Sanitized(const std::string& content, int type) {
  if (type == ChatMessage::kText) return ChatText::Line(content);
  // Content other than text is dropped whole when it is too long, as a shortened URL would be
  // useless. 1024 bytes still pass.
  return content.size() <= kLongestVoice ? RepairUtf8(content) : "";
}

int SelfId() {
  auto self = RoleManager::Instance().SelfData();
  // 0 stands for no signed-in player.
  return self ? self->ID : 0;
}

ChatMessage::Ptr Begin(ChatChannel channel, int sender) {
  if (!RoleManager::Instance().SelfData()) return nullptr;
  auto line = std::make_shared<ChatMessage>();
  line->channel = channel;
  line->sendusersn = sender;
  // The player's own voice messages count as heard.
  if (sender == SelfId()) line->SetVoiceRead();
  // Lines of this channel are read from the start, so they do not make it unread.
  if (channel == ChatChannel::Channel) line->SetRead();
  return line;
}

// Serves server answers and both directions of the log, so logged text is cleaned again when it is
// loaded. `type` decides how the content is cleaned.
template <class From, class To>
void CopyMessageContent(const From& from, To& to) {
  to.pencode = from.pencode;
  to.bgcode = from.bgcode;
  to.type = from.type;
  to.content = Sanitized(from.content, from.type);
}

// Works in both directions between a summary and its log record, as their fields have the same
// names. A field added to one must be added to the other and here.
template <class From, class To>
std::shared_ptr<To> CopySummary(const From& from) {
  auto to = std::make_shared<To>();
  to->usersn = from.usersn;
  to->name = ChatText::Nick(from.name);
  to->gender = from.gender;
  to->level = from.level;
  to->icon = from.icon;
  to->iconurl = from.iconurl;
  to->iconurlmd5 = from.iconurlmd5;
  to->viplevel = from.viplevel;
  return to;
}

template <class Answer>
ChatMessage::Ptr Heard(const Answer& answer, ChatChannel channel) {
  // Only this result code brings a line to show; an answer with any other code gives none.
  auto line = answer.res == ret_error_code::ERROR_CHAT_NOTICE ? Begin(channel, answer.sourcesn) : nullptr;
  if (!line) return nullptr;
  line->recvusersn = SelfId();
  CopyMessageContent(answer, *line);
  // Not every answer type has a number. The check happens at compile time, and lines of the other
  // types keep their default.
  if constexpr (requires { answer.number; }) line->number = answer.number;
  line->SetIdx();

  auto speaker = std::make_shared<UserSimpleInfo>();
  speaker->usersn = answer.sourcesn;
  // Left raw, as UpdateUserSimpleInfo cleans the name.
  speaker->name = answer.sourcenick;
  speaker->gender = answer.gender;
  speaker->level = answer.level;
  speaker->icon = answer.icon;
  speaker->iconurl = answer.url;
  speaker->iconurlmd5 = answer.urlmd5;
  speaker->viplevel = answer.viplevel;
  // Done before the caller gets the line, so the name is known by the time a view shows it.
  ChatManager::Instance().UpdateUserSimpleInfo(speaker);
  return line;
}

// The log stores channels up to Area.
ChatChannel Logged(int channel) {
  // A number outside the range becomes World, so that a damaged record cannot produce a channel
  // that does not exist.
  return channel >= 0 && channel <= static_cast<int>(ChatChannel::Area) ? ChatChannel(channel)
                                                                        : ChatChannel::World;
}

// Scripts pass the channels one by one: ChatChannelType(ChatChannel.Guild, ChatChannel.Room)
using Given = std::optional<ChatChannel>;
std::shared_ptr<ChatChannelType> MakeChannelSet(Given a, Given b, Given c, Given d, Given e, Given f, Given g,
                                                Given h) {
  auto set = std::make_shared<ChatChannelType>();
  // Skips arguments that were not given and keeps the order of the others.
  for (Given channel : {a, b, c, d, e, f, g, h})
    if (channel) set->_ch.push_back(*channel);
  return set;
}
OFFERED(ChatChannelType, reflect::kConstructor, &MakeChannelSet);

NAMES_OF(ChatMessage::CHATSENDER, SYS = 11, OTHER = 12, MAX = 999);

}  // namespace

bool ChatChannelType::Contain(ChatChannel channel) const { return std::ranges::count(_ch, channel); }

// The order does not matter: Guild, Room equals Room, Guild.
bool ChatChannelType::operator==(const ChatChannelType& other) const {
  return _ch.size() == other._ch.size() &&
         std::ranges::all_of(_ch, [&](auto each) { return other.Contain(each); });
}

std::shared_ptr<UserSimpleInfo> UserSimpleInfo::CreateByMsg(std::shared_ptr<ChatLogUser> msg) {
  SCRIPTED_STATIC(UserSimpleInfo, CreateByMsg, msg);
  return CopySummary<ChatLogUser, UserSimpleInfo>(*msg);
}

std::shared_ptr<ChatLogUser> UserSimpleInfo::FillData() {
  SCRIPTED(UserSimpleInfo, FillData);
  return CopySummary<UserSimpleInfo, ChatLogUser>(*this);
}

ChatMessage::Ptr ChatMessage::CreateByMsg(std::shared_ptr<CS_PacketChatPrivateRes> msg) {
  SCRIPTED_STATIC(ChatMessage, CreateByMsg, msg);
  return Heard(*msg, ChatChannel::Private);
}

ChatMessage::Ptr ChatMessage::CreateByMsg(std::shared_ptr<CS_PacketChatRoomRes> msg) {
  SCRIPTED_STATIC(ChatMessage, CreateByMsg, msg);
  return Heard(*msg, ChatChannel::Room);
}

ChatMessage::Ptr ChatMessage::CreateByMsg(std::shared_ptr<CS_PacketBabyRoomTalkRes> msg) {
  SCRIPTED_STATIC(ChatMessage, CreateByMsg, msg);
  return Heard(*msg, ChatChannel::Room);
}

ChatMessage::Ptr ChatMessage::CreateByMsg(std::shared_ptr<CS_PacketChatGuildRes> msg) {
  SCRIPTED_STATIC(ChatMessage, CreateByMsg, msg);
  return Heard(*msg, ChatChannel::Guild);
}

ChatMessage::Ptr ChatMessage::CreateByMsg(std::shared_ptr<CS_PacketChatXiaolabaRes> msg) {
  SCRIPTED_STATIC(ChatMessage, CreateByMsg, msg);
  return Heard(*msg, ChatChannel::Area);
}

ChatMessage::Ptr ChatMessage::CreateByMsg(std::shared_ptr<CS_PacketChatDalabaRes> msg) {
  SCRIPTED_STATIC(ChatMessage, CreateByMsg, msg);
  return Heard(*msg, ChatChannel::World);
}

ChatMessage::Ptr ChatMessage::CreateByMsg(std::shared_ptr<CS_PacketChatLobbyRes> msg) {
  SCRIPTED_STATIC(ChatMessage, CreateByMsg, msg);
  return Heard(*msg, ChatChannel::Channel);
}

ChatMessage::Ptr ChatMessage::CreateByMsg(std::shared_ptr<CS_PacketSystemGonggaoRes> msg) {
  SCRIPTED_STATIC(ChatMessage, CreateByMsg, msg);
  constexpr std::size_t kLongestAnnouncement = 1000;
  // The two zeros choose the default pen and bubble. The text is repaired and cut here because
  // CreateOtherMsg takes it as it is.
  auto line = CreateOtherMsg(Cut(RepairUtf8(msg->str), 0, kLongestAnnouncement), ChatChannel::Sys, 0, 0);
  // Replaces OTHER, which CreateOtherMsg enters as the sender.
  if (line) line->sendusersn = SYS;
  return line;
}

ChatMessage::Ptr ChatMessage::CreateByMsg(std::shared_ptr<ChatLogLine> msg) {
  SCRIPTED_STATIC(ChatMessage, CreateByMsg, msg);
  auto line = Begin(Logged(msg->channel), msg->sendusersn);
  if (!line) return nullptr;
  line->recvusersn = msg->recvusersn;
  CopyMessageContent(*msg, *line);
  // Adds to what Begin has set, so a line that is already read does not become unread again.
  line->read |= msg->read != 0;
  line->number = msg->number;
  // The number from the earlier run, good only for sorting the loaded lines; LoadLog then assigns
  // a new one.
  line->idx = msg->idx;
  return line;
}

// The line gets no `idx` here. It needs SetIdx before it is stored, or queries by slot would
// misjudge its place.
ChatMessage::Ptr ChatMessage::CreateBySelf(int sn, std::string content, ChatChannel channel, int type) {
  SCRIPTED_STATIC(ChatMessage, CreateBySelf, sn, content, channel, type);
  auto line = Begin(channel, SelfId());
  if (!line) return nullptr;
  line->recvusersn = sn;
  // The looks in use now are fixed in the line, so a later change of pen or bubble does not alter
  // it.
  line->pencode = ChatManager::Instance().PencilID();
  line->bgcode = ChatManager::Instance().SkinID();
  line->content = Sanitized(content, type);
  line->type = type;
  return line;
}

ChatMessage::Ptr ChatMessage::CreateOtherMsg(std::string content, ChatChannel channel, int pencode,
                                             int skincode) {
  SCRIPTED_STATIC(ChatMessage, CreateOtherMsg, content, channel, pencode, skincode);
  auto line = Begin(channel, OTHER);
  if (!line) return nullptr;
  line->content = std::move(content);
  // 0 asks for the default look.
  line->pencode = pencode ? pencode : ChatManager::DEFAULT_PENCIL();
  line->bgcode = skincode ? skincode : ChatManager::DEFAULT_SKIN();
  // Notices do not make a channel unread.
  line->SetRead();
  line->SetIdx();
  return line;
}

void ChatMessage::SetIdx() {
  SCRIPTED(ChatMessage, SetIdx);
  // One counter serves all channels, so a higher number means a later line wherever it is stored.
  idx = g_idx++;
}

int ChatMessage::GetSlotSn() {
  SCRIPTED(ChatMessage, GetSlotSn);
  // Both directions of a conversation lead to the same partner: for player 7, a line from 7 to 9
  // and one from 9 to 7 both give 9. In the other channels it is the sender.
  return channel == ChatChannel::Private && sendusersn == SelfId() ? recvusersn : sendusersn;
}

std::shared_ptr<ChatLogLine> ChatMessage::FillData() {
  SCRIPTED(ChatMessage, FillData);
  auto record = std::make_shared<ChatLogLine>();
  // Channels that the log does not know are written as World.
  record->channel = static_cast<int>(Logged(static_cast<int>(channel)));
  record->sendusersn = sendusersn;
  record->recvusersn = recvusersn;
  CopyMessageContent(*this, *record);
  record->read = read;
  record->number = number;
  // Kept so that LoadLog can restore the order across the lists.
  record->idx = idx;
  return record;
}
