#pragma once

// Texts of guilds.
namespace Texts {
constexpr int kWelcomeTo = 1104, kNoGuild = 2338, kInvitationIsOnItsWay = 2370, kNotAllowed = 3041,
              kHasApplied = 4056, kJoin = 5000;
}  // namespace Texts
