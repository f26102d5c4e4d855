/*
 * Steps duties up and down in a closed ring, checks the player's own rights, and sends
 * appointments and expulsions to the server. Expelling goes through a question box first, while an
 * appointment is sent at once.
 */
#include "client/guilds/duties.hpp"

#include "client/model/guilds/guild_manager.hpp"
#include "client/model/guilds/guild_texts.hpp"
#include "client/protocol/messages/guilds.hpp"
#include "client/ui/boxes/box.hpp"

using namespace Qm;

namespace {
constexpr int kExpel = 2373, kSureToExpel = 2374;

GUILDDUTY HighestDuty() { return static_cast<GUILDDUTY>(GuildManager::Instance().MemberMaxNormalLevel()); }
GUILDDUTY Next(GUILDDUTY duty, int step) { return static_cast<GUILDDUTY>(static_cast<int>(duty) + step); }
}  // namespace

// The normal duties end at a level given by GuildManager, so the step from there to the deputy is
// a jump, not an increment. PreviousDuty makes the same jump backwards; change both together.
GUILDDUTY Duties::NextDuty(GUILDDUTY duty) { return duty == HighestDuty() ? kDeputy : Next(duty, 1); }
GUILDDUTY Duties::PreviousDuty(GUILDDUTY duty) { return duty == kDeputy ? HighestDuty() : Next(duty, -1); }

bool Duties::CheckRight(bool GuildRight::* right) {
  const bool may = (*GuildManager::RightsOf(GuildManager::Instance().Duty)).*right;
  if (!may) TopUI::Instance().ShowTip(Texts::kNotAllowed);
  return may;
}

void Duties::SendAppointment(int usersn, GUILDDUTY duty) {
  Client::Send<CS_PacketGuildAppointMentReq>([&](auto& request) {
    request.targetsn = usersn;
    request.duty = duty;
  });
}

void Duties::AskToExpel(int usersn, const std::string& nick) {
  Box::Ask(
      "guild_mine", Format(Helper::GetLanguage(kSureToExpel), nick),
      [usersn] { Client::Send<CS_PacketGuildKickReq>([&](auto& request) { request.targetsn = usersn; }); },
      {kExpel});
}
