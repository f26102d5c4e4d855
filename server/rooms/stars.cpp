// The stars that players win with songs, and the rewards for them.
#include "client/config/rows/songs.hpp"
#include "client/protocol/messages/matches.hpp"
#include "server/core/damaged_record.hpp"
#include "server/rooms/rooms.hpp"
#include "server/rooms/stars_kept.hpp"

namespace Server {

using namespace Qm;

namespace {

// Both the answer to a request and the push after a new best use this, so the client gets the
// complete lists each time, not a difference.
void FillStars(const Kept::Stars& stars, CS_PacketStarInfoRes& message) {
  message.starinfo = stars.won;
  message.gotstarrewardid = stars.rewards;
}

void ListStars(Session& player, const CS_PacketStarInfoReq&, CS_PacketStarInfoRes& answer) {
  FillStars(player.My<Kept::Stars>(), answer);
}

void Collect(Session& player, const CS_PacketRoomStarGetReq& request, CS_PacketRoomStarGetRes& answer) {
  using enum ret_error_code;
  answer.id = request.id;
  auto& rewards = player.server.Rows<StarReward>("starreward");
  auto reward = std::ranges::find(rewards, request.id, &StarReward::id);
  auto& mine = player.My<Kept::Stars>();
  // Comes before reward is dereferenced below; an id without a row ends here.
  Require(reward != rewards.end(), ERROR_OPERATE_FAILED);
  Require(!std::ranges::count(mine.rewards, request.id), ERROR_QUEST_GET_ALREADY);
  int stars = 0;
  // Adds up the stars of all songs and difficulties in the reward's mode. With bests of 3, 3 and 2
  // there, a reward with a starnum of 8 is granted and one of 9 refused. Collecting does not use
  // stars up, so the same ones count towards further rewards.
  for (auto& won : mine.won) stars += won->gamemode == reward->gamemode ? won->star : 0;
  Require(stars >= reward->starnum, ERROR_QUEST_GET_NO_GOAL);
  // Noted before the present is given, so that a repeated request fails the check for collected
  // ids above.
  mine.rewards.push_back(request.id);
  const bool isBoy = Players::Base(player.server, player.usersn).gender == GENDER::GENDER_MALE;
  Bag::Reward(player.server, player.usersn, isBoy ? reward->maleid : reward->femaleid, reward->num);
}

// Stores a song's best result in solo modes, and tells the player about a new best.
void StoreStars(Room& room, std::vector<std::shared_ptr<PacketRecord>>& records) {
  const PacketRoomInfo& round = room.info;
  if (static_cast<int>(round.gamemode) >= kModesInFamily) return;
  for (auto& record : records)
    SkipIfDamaged(room.server, [&] {
      // A return in this lambda ends the work for one record only; the loop goes on with the next
      // player.
      if (record->star_num <= 0) return;
      auto& stars = room.server.store.Get<Kept::Stars>(record->usersn);
      auto isOfRound = [&](auto& won) {
        return won->gamemode == round.gamemode && won->musicid == round.musicid && won->diff == round.diff;
      };
      auto known = std::ranges::find_if(stars.won, isOfRound);
      // Refers to the stored entry itself, found or just appended, so the assignments below change
      // the player's kept stars.
      StarInfo& best =
          known != stars.won.end() ? **known : *stars.won.emplace_back(std::make_shared<StarInfo>());
      // An equal result changes nothing and sends nothing: after a best of 2, only a 3 gets
      // through.
      if (record->star_num <= best.star) return;
      best.gamemode = round.gamemode;
      best.musicid = round.musicid;
      best.diff = round.diff;
      best.star = record->star_num;
      Tell<CS_PacketStarInfoRes>(room.server, record->usersn, [&](auto& push) { FillStars(stars, push); });
    });
}

const RoomListener kEarning{{.roundEnds = StoreStars}};
const Handlers kStars{Answer(ListStars), Answer(Collect)};

}  // namespace

}  // namespace Server
