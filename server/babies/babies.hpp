#pragma once
// The babies of married couples: who has which, and who has taken one along. Both partners have the same
// rights, and hear of what the other does by the same answers.
#include "server/babies/babies_kept.hpp"
#include "server/couples/couples.hpp"

namespace Server::Babies {

constexpr int kFull = 100;  // of what it has eaten, of its mood and of its activity

std::vector<std::shared_ptr<Qm::BabyInfo>> Of(GameServer& server, int couple);
void GiveAway(GameServer& server, int couple);  // the couple has parted

// For this folder. Each refuses who is not married, and a baby of others.
Kept::Nursery& Nursery(Session& player);
Qm::BabyInfo& Own(Session& player, int baby);
bool IsOnTask(const Kept::Nursery& nursery, int baby);    // and not back yet
void RequireAtHome(Session& player, Qm::BabyInfo& baby);  // with nobody outside, and at no task
void Show(GameServer& server, int usersn);                // what a player has along, to everybody there
void TellOfChange(GameServer& server, int couple);        // both ask for the rest
void Learn(GameServer& server, Qm::BabyInfo& baby, int points);
// Each garment belongs to its buyer, and is in the nursery of whatever couple he lives in, unless a baby
// wears it, which keeps it on.
void PackClothes(GameServer& server, int couple);
void UnpackClothes(GameServer& server, int couple);
void UnpackWornClothes(Session& player, Qm::BabyInfo& baby);

template <class News>
void TellPartner(Session& player, const News& news) {
  if (Session* partner = player.server.FindPlayer(Couples::PartnerOf(player.server, player.usersn)))
    partner->Send(news);
}
template <class News>
void TellPartner(Session& player) {
  TellPartner(player, *Message::New<News>());
}

void WriteToPartner(Session& player, Qm::MessageType news);  // a line for later

// Some toys need both. The partner is not at home, unless the house that hears this says so.
struct WantsPartner {
  bool& isHere;
};

}  // namespace Server::Babies
