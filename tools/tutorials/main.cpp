// Makes the tutorials' recordings: `build/play/tutorials content/tutorials [NAME]`. The perfect player dances
// a real round of each mode with three inhabitants. Prints when and where the first notes were hit, for the
// cues in content/scripts/config/dance_movie.lua.
#include <cstdio>
#include <filesystem>
#include <ranges>

#include "client/config/data_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "tools/live/recorded_round.hpp"

namespace {

constexpr int kSong = 20023, kFirstGirlsFace = 1500, kHitsTold = 14;
const std::vector<std::string> kNames{"dance", "music", "taigu", "paopao"};  // for the modes 1 to 4

// Gives the partners the genders that they have in the tutorial.
void CopyPartnerGenders(Qm::RoomInfoRecord& info) {
  std::size_t slot = 1;
  for (auto partner : DataManager::Instance()._Partner->GetUnits()) {
    if (slot == Room::kDancers) break;
    info.players.at(slot++)->baseinfo->gender =
        partner->face >= kFirstGirlsFace ? Qm::GENDER::GENDER_FEMALE : Qm::GENDER::GENDER_MALE;
  }
}

void PrintHits(const Qm::DanceGameBaseRecord& dance) {
  for (auto& hit : dance.selfRate | std::views::take(kHitsTold)) std::printf("judged %.2f\n", hit->time);
  for (auto& hit : dance.selfHitKeys | std::views::take(2 * kHitsTold))
    for (int key : hit->values) std::printf("key %d at %.2f\n", key, hit->time);
  for (auto& hit : dance.selfHitTouchs | std::views::take(2 * kHitsTold))
    for (auto& touch : hit->touchs)
      std::printf("touch %d, phase %d at %.2f: %.0f %.0f\n", touch->touchId, touch->touchState, hit->time,
                  touch->touchPosX, touch->touchPosY);
}

}  // namespace

int main(int count, char** words) try {
  if (count < 2) return std::fprintf(stderr, "tutorials FOLDER [NAME]\n"), 2;
  for (std::size_t index = 0; index < kNames.size(); ++index) {
    const std::string& name = kNames[index];
    if (count > 2 && name != words[2]) continue;
    const std::string home = "build/home/tutorial_" + name;
    std::filesystem::remove_all(home);
    LiveGame game({.home = home});
    const auto recorder = RecordedRound{.mode = static_cast<int>(index) + 1, .song = kSong}.Dance(game);
    CopyPartnerGenders(*recorder->roomInfo);
    if (!recorder->Save(std::filesystem::absolute(words[1]) / (name + ".bytes"))) return 1;
    std::printf("%s:\n", name.c_str());
    PrintHits(*recorder->baseInfo);
  }
} catch (const std::exception& error) {
  std::fprintf(stderr, "%s\n", error.what());
  return 1;
}
