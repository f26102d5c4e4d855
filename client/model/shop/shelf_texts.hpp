#pragma once

// Category texts of shops and wardrobes.
namespace Texts {
constexpr int kClothes = 100, kCharms = 101, kHair = 104, kTops = 105, kTrousers = 106, kOutfits = 107,
              kShoes = 108, kBabyWings = 109, kFace = 110, kUseful = 113, kPresents = 114, kChests = 115,
              kLooks = 257, kWings = 4353, kPlayerWings = 8231, kSkin = 8314;
}  // namespace Texts
