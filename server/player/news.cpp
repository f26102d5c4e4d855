// What is new for a player: the dots on buttons, and the box of short news.
#include "client/protocol/messages/account.hpp"
#include "server/player/players.hpp"

namespace Server {

using namespace Qm;

namespace {

auto& Entries(Session& player) {
  auto& entries = player.My<Kept::News>().entries;
  auto add = [&](int id, MessageType type, const char* nick, const std::string& content) {
    auto& entry = *entries.emplace_back(std::make_shared<MessageBoxInfo>());
    entry.id = id;
    entry.type = type;
    entry.nick = nick;
    entry.usersn = Players::Find(player.server, nick);
    entry.content = content;
    entry.sec = Now();
  };
  if (!entries.empty()) return entries;
  add(3, MessageType::MessageType_Zan, "Noor", "");
  add(2, MessageType::MessageType_Flower, "Kofi", "");
  add(1, MessageType::MessageType_System, "", player.server.catalogue.Text("server_welcome"));
  return entries;
}

void IsNew(Session& player, const CS_PacketRedPointReq& request, CS_PacketRedPointRes& answer) {
  answer.point = request.point;
  answer.bNew = std::ranges::count(player.My<Kept::News>().dots, static_cast<int>(request.point));
}

void List(Session& player, const CS_PacketMessageBoxReq&, CS_PacketMessageBoxRes& answer) {
  answer.messagebox = Entries(player);
}

void Read(Session& player, const CS_PacketMessageBoxReadReq& request, CS_PacketMessageBoxReadRes& answer) {
  answer.messagetype = request.messagetype;
  answer.id = request.id;
  for (auto& entry : Entries(player))
    if (entry->type == request.messagetype && entry->id <= request.id) entry->readflag = true;
}

const Handlers kNews{Answer(IsNew), Answer(List), Answer(Read)};

}  // namespace

void Dots::Light(GameServer& server, int usersn, REDPOINT point) {
  auto& dots = server.store.Get<Kept::News>(usersn).dots;
  if (!std::ranges::count(dots, static_cast<int>(point))) dots.push_back(static_cast<int>(point));
  Tell<CS_PacketRedPointRes>(server, usersn, [&](auto& push) { push.point = point, push.bNew = true; });
}

void Dots::PutOut(GameServer& server, int usersn, REDPOINT point) {
  if (std::erase(server.store.Get<Kept::News>(usersn).dots, static_cast<int>(point)))
    Tell<CS_PacketRedPointRes>(server, usersn, [&](auto& push) { push.point = point; });
}

}  // namespace Server
