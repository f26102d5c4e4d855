#pragma once
#include "client/config/rows/guilds.hpp"
#include "client/core/callbacks.hpp"
#include "client/protocol/enums.hpp"

// Guild duties and their rights, for the windows. The server checks each right again.
namespace Duties {

constexpr auto kHead = Qm::GUILDDUTY::GUILD_DUTY_SHAIKH, kDeputy = Qm::GUILDDUTY::GUILD_DUTY_CP,
               kPlain = Qm::GUILDDUTY::GUILD_DUTY_NORMAL;

Qm::GUILDDUTY NextDuty(Qm::GUILDDUTY duty);  // above the highest normal duty: the deputy, then the head
Qm::GUILDDUTY PreviousDuty(Qm::GUILDDUTY duty);

bool CheckRight(bool Qm::GuildRight::* right);  // shows a tip if not
void SendAppointment(int usersn, Qm::GUILDDUTY duty);
void AskToExpel(int usersn, const std::string& nick);

}  // namespace Duties
