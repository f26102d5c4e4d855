/*
 * Names text numbers as compile-time constants, so that code about rooms and rounds can refer to
 * them without bare integers.
 */
#pragma once

// Texts of rooms and rounds.
namespace Texts {
constexpr int kAnySong = 310, kAnyStage = 311, kAnyMode = 312, kInvitesToRoom = 319, kAskToSendOut = 325,
              kOnlyHostInvites = 362, kNotSoFast = 367, kNoWeddingStage = 415, kNoGrandWeddingStage = 416,
              kSecondsLeft = 2327, kLeaveToWatch = 2490, kNoSwimwear = 8048, kGetOff = 8401,
              kComeAndDance = 9049;
}  // namespace Texts
