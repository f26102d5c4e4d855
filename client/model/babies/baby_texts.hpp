#pragma once

// Texts of babies.
namespace Texts {
constexpr int kShopOpensSoon = 8301, kAboutTasks = 8320, kTooYoung = 8419, kDoesNotSuit = 8420,
              kOtherBabyWearsIt = 8421;
}  // namespace Texts
