#include "client/guilds/duties.hpp"

#include "client/model/guilds/guild_manager.hpp"
#include "client/protocol/messages/guilds.hpp"

using namespace Qm;

namespace {
constexpr int kSureToExpel = 2374, kNotAllowed = 3041;

GUILDDUTY Highest() { return static_cast<GUILDDUTY>(GuildManager::Instance().MemberMaxNormalLevel()); }
GUILDDUTY Next(GUILDDUTY duty, int step) { return static_cast<GUILDDUTY>(static_cast<int>(duty) + step); }
}  // namespace

GUILDDUTY Duties::Above(GUILDDUTY duty) { return duty == Highest() ? kDeputy : Next(duty, 1); }
GUILDDUTY Duties::Below(GUILDDUTY duty) { return duty == kDeputy ? Highest() : Next(duty, -1); }

bool Duties::May(bool GuildRight::* right) {
  const bool may = (*GuildManager::RightsOf(GuildManager::Instance().Duty)).*right;
  if (!may) TopUI::Instance().ShowTip(kNotAllowed);
  return may;
}

void Duties::Ask(const std::string& question, Callback<void()> yes) {
  UIManager::OpenWindow("MessageBoxWindow", {question, OnBoolChange([yes](bool agrees) {
                                               if (agrees) yes();
                                             })});
}

void Duties::SendAppointment(int usersn, GUILDDUTY duty) {
  Client::Send<CS_PacketGuildAppointMentReq>([&](auto& request) {
    request.targetsn = usersn;
    request.duty = duty;
  });
}

void Duties::AskToExpel(int usersn, const std::string& nick) {
  Ask(Format(Helper::GetLanguage(kSureToExpel), nick),
      [usersn] { Client::Send<CS_PacketGuildKickReq>([&](auto& request) { request.targetsn = usersn; }); });
}
