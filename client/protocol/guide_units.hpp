#pragma once

// Units of the novice guide that mean something to the server.
namespace GuideUnits {
constexpr int kPresent = 2;     // brings the newcomer's present
constexpr int kFirstShow = 16;  // has no steps: the server adds it when she has danced or sung to the end
constexpr int kAll = 999999;    // among the finished ones, it switches the guide off
}  // namespace GuideUnits
