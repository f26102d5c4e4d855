/*
 * Writes a mode's star count on a button and shows one of two gift pictures.
 */
#include "client/game/songs/star_gift.hpp"

#include "client/config/data_manager.hpp"
#include "client/model/songs/music_manager.hpp"
#include "engine/widgets/widgets.hpp"

void ShowStarGift(Node& button, Qm::GAMEMODE mode) {
  auto& music = MusicManager::Instance();
  int reward = 0;
  const int stars = music.GetModeSongStars(mode);
  const int needed = DataManager::Instance()._starRewardDatas->GetNextNeedStar(mode, stars, reward);
  // GetNextNeedStar also fills in the reward's ID, where 0 means none: 12 stars, 10 needed and
  // untaken reward 3 make it wait.
  const bool waits = reward != 0 && stars >= needed && !music.IsStarRewardTaken(reward);
  button.Need("LabelStarNum")->Need<Label>()->SetText(Format("{0}/{1}", stars, needed));
  button.Need("SpriteGift")->SetActive(!waits);
  button.Need("SpriteGift_2")->SetActive(waits);
}
