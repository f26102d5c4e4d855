#pragma once

// Texts about buying, wearing and getting items.
namespace Texts {
constexpr int kTakeOff = 118, kPieces = 170, kItIsYours = 1146, kRewardIsYours = 2210, kNeedsVip = 2293,
              kForTwo = 8416, kForSeveral = 8417, kInYourBag = 9073, kNotEnoughDiamonds = 9132,
              kNotEnoughGold = 9133, kPresentIsOnItsWay = 9135, kGiftIsYours = 9181;
}  // namespace Texts
