#pragma once

// Units of the novice guide that the server handles specially.
namespace GuideUnits {
constexpr int kPresent = 2;     // finishing it grants the newcomer's present
constexpr int kFirstShow = 16;  // has no steps: the server adds it after the first complete round
constexpr int kAll = 999999;    // in the list of finished units: switches the guide off
}  // namespace GuideUnits
