#pragma once
// The babies of married couples, and who carries one. Both partners have the same rights, and each is
// notified of what the other does.
#include "server/babies/babies_kept.hpp"
#include "server/couples/couples.hpp"

namespace Server::Babies {

constexpr int kFull = 100;  // maximum of `feed`, `happy` and `activity`

std::vector<std::shared_ptr<Qm::BabyInfo>> Of(GameServer& server, int couple);
void DetachFromCouple(GameServer& server, int couple);  // called when a couple parts

// For this folder only. Nursery and RequireBaby refuse unmarried players; RequireBaby also other couples'
// babies.
Kept::Nursery& Nursery(Session& player);
Qm::BabyInfo& RequireBaby(Session& player, int baby);
bool IsOnTask(const Kept::Nursery& nursery, int baby);    // false once the task's time is up
void RequireAtHome(Session& player, Qm::BabyInfo& baby);  // refuses babies that are out or on a task
void Publish(GameServer& server, int usersn);             // updates the player's public record
void TellOfChange(GameServer& server, int couple);        // makes both partners' clients fetch the babies
void GainExperience(GameServer& server, Qm::BabyInfo& baby, int points);
// Babies' clothes are in the couple's nursery. When the couple parts, they return to their buyers, who bring
// them to their next couple; worn ones stay with the baby.
void ReturnClothesToOwners(GameServer& server, int couple);
void MoveClothesToNursery(GameServer& server, int couple);
void RestoreWornClothes(Session& player, Qm::BabyInfo& baby);

template <class News>
void TellPartner(Session& player, const News& news) {
  if (Session* partner = player.server.FindPlayer(Couples::PartnerOf(player.server, player.usersn)))
    partner->Send(news);
}
template <class News>
void TellPartner(Session& player) {
  TellPartner(player, *Message::New<News>());
}

void AddNewsForPartner(Session& player, Qm::MessageType news);

// Raised for toys that need both partners. The house sets `isHere` if the partner is there.
struct PartnerPresenceQuery {
  bool& isHere;
};

}  // namespace Server::Babies
