#pragma once
#include "client/model/player/role_parts.hpp"
#include "client/protocol/enums.hpp"
#include "engine/base/reflect.hpp"

namespace Qm {
struct ChatLogLine;
struct ChatLogUser;
struct CS_PacketBabyRoomTalkRes;
struct CS_PacketChatDalabaRes;
struct CS_PacketChatGuildRes;
struct CS_PacketChatLobbyRes;
struct CS_PacketChatPrivateRes;
struct CS_PacketChatRoomRes;
struct CS_PacketChatXiaolabaRes;
struct CS_PacketSystemGonggaoRes;
}  // namespace Qm

// World is the big horn, Area the small one, Channel the lobby channel that the player is in.
ENUM(ChatChannel, World, Private, Guild, Room, Area, Other, Sys, Channel);

// The channels that a view shows.
struct ChatChannelType {
  ChatChannelType() = default;
  ChatChannelType(std::initializer_list<ChatChannel> channels) : _ch(channels) {}
  explicit ChatChannelType(std::vector<ChatChannel> channels) : _ch(std::move(channels)) {}
  std::vector<ChatChannel> ToArray() const { return _ch; }
  bool Contain(ChatChannel channel) const;
  bool operator==(const ChatChannelType& other) const;  // in any order
  bool operator==(ChatChannel only) const { return _ch.size() == 1 && _ch[0] == only; }

  std::vector<ChatChannel> _ch;
};

// The chat's summary of a player.
class UserSimpleInfo : public Object {
 public:
  static std::shared_ptr<UserSimpleInfo> CreateByMsg(std::shared_ptr<Qm::ChatLogUser> msg);
  std::shared_ptr<Qm::ChatLogUser> FillData();

  int usersn = 0;
  std::string name;
  Qm::GENDER gender{};
  int level = 0, icon = 0;
  std::string iconurl, iconurlmd5;
  int viplevel = 0;
};

// One message. The factories return none before sign-in, or for an answer without a message. Text by players
// is safe for labels (chat_text.hpp); the client's own notices have mark-up.
class ChatMessage : public Object {
 public:
  using Ptr = std::shared_ptr<ChatMessage>;
  enum CHATSENDER { SYS = 11, OTHER = 12, MAX = 999 };  // player numbers are higher
  static constexpr int kText = 0, kVoice = 1;

  static Ptr CreateByMsg(std::shared_ptr<Qm::CS_PacketChatPrivateRes> msg);
  static Ptr CreateByMsg(std::shared_ptr<Qm::CS_PacketChatRoomRes> msg);
  static Ptr CreateByMsg(std::shared_ptr<Qm::CS_PacketBabyRoomTalkRes> msg);
  static Ptr CreateByMsg(std::shared_ptr<Qm::CS_PacketChatGuildRes> msg);
  static Ptr CreateByMsg(std::shared_ptr<Qm::CS_PacketChatXiaolabaRes> msg);
  static Ptr CreateByMsg(std::shared_ptr<Qm::CS_PacketChatDalabaRes> msg);
  static Ptr CreateByMsg(std::shared_ptr<Qm::CS_PacketChatLobbyRes> msg);
  static Ptr CreateByMsg(std::shared_ptr<Qm::CS_PacketSystemGonggaoRes> msg);
  static Ptr CreateByMsg(std::shared_ptr<Qm::ChatLogLine> msg);  // keeps the server's number
  static Ptr CreateBySelf(int sn, std::string content, ChatChannel channel, int type);  // `idx` not set yet
  static Ptr CreateOtherMsg(std::string content, ChatChannel channel, int pencode, int skincode);

  void SetIdx();
  void SetRead() { read = true; }
  void SetVoiceRead() { read = voiceread = true; }
  int GetSlotSn();  // the sender; for own private messages, the partner
  bool IsVoice() const { return type != kText; }
  std::shared_ptr<Qm::ChatLogLine> FillData();

  static inline int g_idx = 1;  // next `idx`; orders the messages of all channels within a run
  int idx = 0;
  int sendusersn = 0, recvusersn = 0;
  int pencode = 0, bgcode = 0;
  std::string content;  // JSON for voice lines
  ChatChannel channel = ChatChannel::World;
  int number = 0;  // server's number of a received private message
  bool read = false;
  int type = kText;
  bool voiceread = false;
};

using ChatMessages = std::vector<ChatMessage::Ptr>;
