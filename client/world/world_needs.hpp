#pragma once
#include <functional>
#include <string>
#include <vector>

// What the world needs of the rooms above it. They put their answers here when they start; until then the
// neutral ones hold.
struct WorldNeeds {
  // What the background music does, for who shows it.
  static inline std::function<void()> musicPlays = [] {};
  static inline std::function<void(float share)> musicProgress = [](float) {};
  static inline std::function<void(std::string name)> musicName = [](std::string) {};
  static inline std::function<void()> clearRoomChat = [] {};
  static inline std::function<std::string(int badge)> badgePicture = [](int) { return std::string(); };
  static inline std::function<bool()> petLevelUp = [] { return false; };       // its window is still to come
  static inline std::function<bool()> takePetReminder = [] { return false; };  // the pet is hungry; told once
  static inline std::function<void(std::string source, const std::vector<int>& items,
                                   const std::vector<int>& counts)>
      reportGain =
          [](std::string, const std::vector<int>&, const std::vector<int>&) {};  // to the game's statistics
  // Whether the novice guide lets a window open now; if not, a text for the player.
  static inline std::function<bool(const std::string& window, std::string& tip)> mayOpenWindow =
      [](const std::string&, std::string&) { return true; };
};
