#pragma once
// Couples. A player's Love names the couple, and the couple its partners. Both change together, and only
// here, so that nobody has two partners.
#include "client/protocol/records/couples.hpp"
#include "server/couples/couples_kept.hpp"
#include "server/player/mail_if_disconnected.hpp"
#include "server/player/players.hpp"

namespace Server::Couples {

constexpr std::size_t kLongestLetter = 200;

int Of(GameServer& server, int usersn);             // 0: single
int PartnerOf(GameServer& server, int usersn);      // 0: none
Kept::Couple& Get(GameServer& server, int couple);  // without partners if not found
Kept::Couple& RequireCouple(Session& player, Qm::ret_error_code single);
std::shared_ptr<Qm::CoupleInfo> Info(GameServer& server, int couple);  // with both partners' clothes

int Join(GameServer& server, int one, int other, const std::string& name);
void Separate(GameServer& server, int couple);
void Grow(GameServer& server, int couple, int closeness);
void Publish(GameServer& server, int couple);   // updates the partners' public records
void SendInfo(GameServer& server, int couple);  // sends Info to both partners

const std::vector<int>& CouplesByCloseness(GameServer& server);  // all couples, closest first
int RankOf(GameServer& server, int couple);  // place in CouplesByCloseness, from 1; 0: none
void ForgetRanking(GameServer& server);

void SendLetter(GameServer& server, int usersn, int from, const std::string& text);
// Sends a push if the player is online; otherwise, or if the connection is lost, a letter with `text`.
template <class Push>
void SendOrMail(GameServer& server, int usersn, int from, const std::string& text,
                std::function<void(Push&)> fill) {
  const auto write = [&server, usersn, from, text] { SendLetter(server, usersn, from, text); };
  Session* player = server.FindPlayer(usersn);
  if (!player) return write();
  player->Send<Push>(std::move(fill));
  MailIfDisconnected(*player, write);
}

}  // namespace Server::Couples
