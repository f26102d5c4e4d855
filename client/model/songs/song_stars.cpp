// The stars won per song, as sent by the server, and the rewards collected for them.
#include "client/core/helper.hpp"
#include "client/model/items/reward_tip.hpp"
#include "client/model/platform/ali_collection.hpp"
#include "client/model/songs/music_manager.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/matches.hpp"

namespace {

// Joins song and difficulty, so song 12 at difficulty 3 is stored as "12_3" and each difficulty
// keeps its own count. The underscore keeps pairs apart: without it, 1 and 23 would give the same
// key as 12 and 3.
std::string SongKeyOf(int musicid, int diff) { return Format("{0}_{1}", musicid, diff); }

}  // namespace

MusicManager::MusicManager() {
  Listen<Qm::CS_PacketStarInfoRes>({this, &MusicManager::GetStarInfoRes});
  Listen<Qm::CS_PacketRoomStarGetRes>({this, &MusicManager::OnRoomStarGetRes});
  Listen(MH_RESET, MA_RESET, {this, &MusicManager::AppReset});
}

int MusicManager::GetSongStar(Qm::GAMEMODE gamemode, int musicid, int diff) {
  SCRIPTED(MusicManager, GetSongStar, gamemode, musicid, diff);
  auto& stars = mSongStars[gamemode];
  // A lookup with find adds no entry, so asking about a song without stars just gives 0.
  auto found = stars.find(SongKeyOf(musicid, diff));
  return found == stars.end() ? 0 : found->second;
}

void MusicManager::UpdateSongStar(Qm::GAMEMODE gamemode, int musicid, int diff, int star) {
  SCRIPTED(MusicManager, UpdateSongStar, gamemode, musicid, diff, star);
  int& best = mSongStars[gamemode][SongKeyOf(musicid, diff)];
  // A new entry starts at 0 and a count can't fall here: with 5 stored, 3 leaves 5 and 7 stores 7.
  best = std::max(best, star);
}

int MusicManager::GetModeSongStars(Qm::GAMEMODE gamemode) {
  SCRIPTED(MusicManager, GetModeSongStars, gamemode);
  // Summed in 64 bits, so adding can't overflow before the total is clamped.
  std::int64_t sum = 0;
  for (auto& [song, stars] : mSongStars[gamemode]) sum += stars;
  return ClampToInt(sum);
}

bool MusicManager::IsStarRewardTaken(int id) const { return std::ranges::count(mGotStarRewards, id) > 0; }

void MusicManager::GetStarInfoReq() {
  SCRIPTED(MusicManager, GetStarInfoReq);
  Client::Send<Qm::CS_PacketStarInfoReq>();
}

void MusicManager::GetStarInfoRes(const Bytes& stream) {
  SCRIPTED(MusicManager, GetStarInfoRes, stream);
  auto answer = Message::Read<Qm::CS_PacketStarInfoRes>(stream);
  for (auto& won : answer->starinfo) UpdateSongStar(won->gamemode, won->musicid, won->diff, won->star);
  // The server's list replaces the collected rewards, while stars are merged one by one above.
  mGotStarRewards = answer->gotstarrewardid;
}

void MusicManager::OnRoomStarGetRes(const Bytes& stream) {
  SCRIPTED(MusicManager, OnRoomStarGetRes, stream);
  auto answer = Message::Read<Qm::CS_PacketRoomStarGetRes>(stream);
  if (!Helper::CheckServerErrorCode(answer->res)) return;
  ShowRewardTip();
  // Added locally, so IsStarRewardTaken answers true without another request.
  mGotStarRewards.push_back(answer->id);
  AliCollection::Instance().Pop("ROOM_STAR_GET");
}

void MusicManager::AppReset(Args pars) {
  SCRIPTED(MusicManager, AppReset, pars);
  // UpdateSongStar only raises counts, so stars left here would outlast lower ones sent later.
  mSongStars.clear();
  mGotStarRewards.clear();
}
