/*
 * Names the integer numbers of shared texts, of the kind that the Spans functions take for their
 * units.
 */
#pragma once

// Texts that many features show.
namespace Texts {
constexpr int kGoodToKnow = 16, kTooLittleGold = 27, kTooFewDiamonds = 28, kGold = 31, kDiamonds = 32,
              kForEver = 123, kForDays = 171, kWantToLeave = 268, kSaved = 411, kMinutes = 2046,
              kDaysAgo = 2256, kHoursAgo = 2257, kMinutesAgo = 2258, kForbiddenName = 2445, kDays = 4113,
              kTypeNameFirst = 9193;
}  // namespace Texts
