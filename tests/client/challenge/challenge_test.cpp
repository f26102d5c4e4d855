/*
 * Plays a challenge against an opponent from the square to the results, saves the round and
 * watches it again from the library. The opponents get a dark skin and a guild on the server
 * first, because the same look must appear both in the live room and in the playback. One helper
 * waits through a whole round in either case. The playback is left halfway once and then run to
 * its end, and after each time nothing of it may remain.
 */
#include "client/model/challenge/challenge_dace_mgr.hpp"
#include "client/model/records/game_record_manager.hpp"
#include "client/model/songs/music_manager.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/avatar/user_name_board.hpp"
#include "client/world/sound/sound_controller.hpp"
#include "server/guilds/guilds.hpp"
#include "server/town/inhabitants.hpp"
#include "tests/client/media/library_taps.hpp"
#include "tests/client/rooms/in_room.hpp"
#include "tools/journey/perfect_player.hpp"

namespace {

struct Challenge : InRoom {
  // The remaining time is read after the 20 seconds have passed, so it covers just the rest of the
  // round. The game may be gone by then, so the handle is tested before it is used.
  void SitOut(const Ref<DanceGame>& game) {
    Until("the music", [&] { return game->m_IsStart; });
    Seconds(20);
    Shot("challenge_round");
    Seconds(game->m_LeftTime);
    Until("the end of the round", [&] { return !game || !game->IsActive(); });
  }
  static constexpr int kLightest = 22001, kDarkest = 22005;
  // Changes every inhabitant, as the opponent is not known yet. The first one without a guild
  // founds it, and the others without one join; 0 means that none has been founded.
  void GiveOpponentsADarkSkinAndAGuild() {
    server.Do([&] {
      int guild = 0;
      for (Session* one : Server::Inhabitants::All(server)) {
        Server::Players::Base(server, one->usersn).defaultskin = kDarkest;
        if (Server::Guilds::Of(server, one->usersn)) continue;
        if (guild)
          Server::Guilds::AddMember(server, guild, one->usersn);
        else
          guild = Server::Guilds::Found(server, one->usersn, "Night Owls", "");
      }
    });
  }
  static void ExpectNameSkinAndGuild(Role& opponent, const std::string& name) {
    EXPECT_EQ(opponent.Data()->Name, name);
    // The colour counts from the lightest skin: 22005 - 22001 = 4.
    EXPECT_EQ(opponent.mColor, kDarkest - kLightest);
    EXPECT_TRUE(opponent.NameBoard()->guildGO->IsActive());
  }
};

const std::string kWaiting = "DanceWaitingWindow/Container/", kChooser = "DanceSettingWindow/";

}  // namespace

TEST_F(Challenge, AChallengeRoundEarnsStarsAndCanBeReplayed) {
  GiveOpponentsADarkSkinAndAGuild();
  Tap("CommunityWindow/BottomRight/More");
  Tap("CommunityWindow/Drawer/Plate/Challenge");
  Seconds(0.5);
  Shot("what_it_is");
  Tap("MessageBoxWindow/Mask/Background/OK");
  WaitForRoom();
  Until("the opponent", [] { return room().RoleAt(1) != nullptr; });
  // Copied as text, because the playback is compared with it after this room has been left.
  const std::string opponent = room().RoomInfo->npc->nick;
  ExpectNameSkinAndGuild(*room().RoleAt(1), opponent);
  Seconds(1);
  Shot("challenge_room");
  Tap(kWaiting + "TopRight/ButtonPlayers");
  const std::string rival = kWaiting + "TopRight/PlayersContainer/BG/Scroll View/Grid/player_1_01";
  WaitFor(rival);
  EXPECT_FALSE(Sees(rival + "/ButtonKick"));
  Tap(kWaiting + "TopRight/ButtonPlayers");
  Tap(kWaiting + "BottomRight/Grid/Setting");
  Tap(kChooser + "Bord/Scroll View/Grid/01_49500");
  Tap(kChooser + "Bottom/OK");
  Until("the choice", [] { return room().RoomInfo->musicid == 20024 && !room().RoomInfo->randmusic; });

  auto& records = GameRecordManager::Instance();
  {
    // The hands live only in this block, so they are gone before the results and the playback.
    PerfectPlayer hands;
    Tap(kWaiting + "BottomRight/Begin");
    Until("the match", [] { return bool(room().Game); });
    SitOut(Ref(room().Game));
  }
  EXPECT_EQ(MusicManager::Instance().GetSongStar(Qm::GAMEMODE::SINGLE_GAMEMODE_TAIKO, 20024, 1), 3);
  Tap("DanceResultWindow/Buttons/Save");
  Tap("MessageBoxWindow/Mask/Background/OKOne");
  LeaveResultsAtOnce();
  const LibraryTaps library{*this};
  library.Enter();
  EXPECT_FALSE(ChallengeDaceMgr::Ins().IsChallenge);

  // Leaving early comes first, so the second pass also shows that a broken-off playback can be
  // started again.
  for (bool toTheEnd : {false, true}) {
    library.Tap(0);
    // Each link is tested before the next is used, since the replay room and its game appear one
    // after the other.
    Until("the playback", [] { return Room::Replay && Room::Replay->Game && Room::Replay->Game->m_IsReady; });
    ExpectNameSkinAndGuild(*Room::Replay->RoleAt(1), opponent);
    if (toTheEnd) {
      SitOut(Ref(Room::Replay->Game));
      WaitFor("DanceResultWindow/Buttons/OK");
      // A round that is itself a playback must not be offered for saving again.
      EXPECT_FALSE(Sees("DanceResultWindow/Buttons/Save"));
      Tap("DanceResultWindow/Buttons/OK");
    } else {
      Room::Replay->Game->OnBack();
    }
    Until("the list", [&] { return Reaches(library.kBack); });
    EXPECT_FALSE(records.IsReplay() || Room::Replay);
  }
  Tap(library.kBack);
  Until("the square with its music", [&] {
    return Sees("CommunityWindow") && RoleManager::Instance().Self() &&
           SoundController::Instance->BgAudio()->IsPlaying();
  });
  Shot("square_after_playback");
}
