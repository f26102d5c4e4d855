/*
 * Sends a chat line through the chat manager's request for its channel, and tells whether the
 * player can use a channel. WhyNot returns the text to show, or an empty string if nothing stands
 * in the way. Send does not ask it, so a caller that wants the reason has to do so first.
 */
#include "client/chat/chat_sender.hpp"

#include "client/model/chat/chat_manager.hpp"
#include "client/model/house/couple_house.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room.hpp"

CLASS(ChatSender, Object);

void ChatSender::Send(ChatChannel channel, int partner, std::string content, int type) {
  SCRIPTED_STATIC(ChatSender, Send, channel, partner, content, type);
  auto& chat = ChatManager::Instance();
  switch (channel) {
    case ChatChannel::World:
      return chat.SendChatDaLaBaReq(content, type);
    case ChatChannel::Private:
      return chat.SendChatPrivateReq(partner, content, type);
    case ChatChannel::Guild:
      return chat.SendChatGuildReq(content, type);
    case ChatChannel::Area:
      return chat.SendChatXiaoLaBaReq(content, type);
    case ChatChannel::Channel:
      return chat.SendChatLobbyReq(content, type);
    case ChatChannel::Room:
      // A current house goes before a room if both are set.
      return CoupleHouse::CurrentHouse ? chat.SendChatCoupleHouseReq(content, type)
                                       : chat.SendChatRoomReq(content, type);
    default:
      return;
  }
}

bool ChatSender::IsMemberOf(ChatChannel channel) {
  SCRIPTED_STATIC(ChatSender, IsMemberOf, channel);
  if (channel == ChatChannel::Room) return Room::CurrentRoom() || CoupleHouse::CurrentHouse;
  auto self = RoleManager::Instance().SelfData();
  // Channels other than Guild pass even without player data; a guildid of 0 means no guild.
  return channel != ChatChannel::Guild || (self && self->GuildInfo && self->GuildInfo->guildid != 0);
}

std::string ChatSender::WhyNot(ChatChannel channel, int partner) {
  SCRIPTED_STATIC(ChatSender, WhyNot, channel, partner);
  // Tested first, because IsMemberOf accepts Private without knowing the partner.
  if (channel == ChatChannel::Private && !partner) return Helper::GetLanguage("chat_window_no_partner");
  if (IsMemberOf(channel)) return {};
  // Only Room and Guild can get this far.
  return channel == ChatChannel::Room ? Helper::GetLanguage("chat_window_no_room")
                                      : Helper::GetLanguage("chat_window_no_guild");
}
