#pragma once

// Texts of menus about a player, and of what they do.
namespace Texts {
constexpr int kInviteToGuild = 1048, kLook = 1153, kHandOver = 2328, kInvitationsAreOnTheirWay = 3039,
              kAddFriend = 4010, kWhisper = 4011, kYouFollow = 4020, kFollow = 4118, kProfile = 4120;
}  // namespace Texts
