/*
 * Plays through song selection, star rewards and the music box with a real client window and a
 * test server. The chooser tests replace the room's requests with a recorder, so they compare the
 * exact text of what would be sent. The reward tests write stars into the server's store first,
 * fetch them, and wait for the total before the window opens, as it must show them. Waits on a
 * visible condition separate the steps, because answers from the server arrive some frames later.
 */
#include "client/game/songs/dance_setting_window.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/songs/notes.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/matches.hpp"
#include "client/world/sound/music_box.hpp"
#include "client/world/sound/sound_controller.hpp"
#include "engine/graphics/screen.hpp"
#include "engine/objects/world.hpp"
#include "engine/script/script.hpp"
#include "server/rooms/stars_kept.hpp"
#include "tests/client/full_bag.hpp"
#include "tests/client/playing.hpp"

namespace {

using enum Qm::GAMEMODE;
const std::string kChooser = "DanceSettingWindow/", kRows = kChooser + "Bord/Scroll View/Grid/";
const std::string kBox = "TopUI/MusicBox/Board/Handle";

struct Songs : Playing {
  // The current room is static and would otherwise outlive the test that set it.
  ~Songs() override { Room::SetCurrentRoom(nullptr); }
  static MusicManager& Catalogue() { return MusicManager::Instance(); }

  // Opens the song list in a room that only records requests.
  void OpenChooser(int teamMode = 0) {
    auto info = std::make_shared<Qm::PacketRoomInfo>();
    // The mode combines the team mode and the game: team mode 0 gives 2 and team mode 2 gives 202.
    info->teammode = teamMode, info->gamemode = static_cast<Qm::GAMEMODE>(100 * teamMode + 2);
    info->musicid = 20022, info->diff = 2, info->speed = 2, info->stageid = 1;
    info->randmode = info->randmusic = info->randstage = false;
    Room::SetCurrentRoom(std::make_shared<Room>(info, std::vector<std::shared_ptr<Room::Slot>>()));
    // Each replaced function appends its name and arguments to the global "asked", for example
    // "Stage 2 false;". The text is emptied whenever the chooser is opened through this helper, so
    // SentRequests covers one opening.
    Script::Run(R"(asked = ''
      for _, what in ipairs { 'Mode', 'Stage', 'Music' } do
        Room['Change' .. what .. 'Req'] = function(...)
          asked = asked .. what
          for _, value in ipairs { ... } do asked = asked .. ' ' .. tostring(value) end
          asked = asked .. ';'
        end
      end)",
                "test");
    Open("DanceSettingWindow");
  }
  void OpenStarRewardsWithAFullBag() {
    server.Do([&] {
      // Ten songs with three stars each make the 30 stars awaited below. The bag is filled in the
      // same step, before any reward can be taken.
      for (int song = 20021; song <= 20030; ++song) {
        auto& won = *server.store.Get<Kept::Stars>(usersn).won.emplace_back(std::make_shared<Qm::StarInfo>());
        won.gamemode = SINGLE_GAMEMODE_VOS, won.musicid = song, won.diff = 1, won.star = 3;
      }
      FillTheBag(server, usersn);
    });
    Catalogue().GetStarInfoReq();
    Until("the stars", [] { return Catalogue().GetModeSongStars(SINGLE_GAMEMODE_VOS) == 30; });
    OpenChooser();
    Tap(kChooser + "Bottom/StarGift");
  }
  static std::string SentRequests() { return Script::Global("asked").To<std::string>(); }
  static DanceSettingWindow& Chooser() { return *Qm::UIManager::GetWindow<DanceSettingWindow>(); }
  static long RowsShown() {
    // Rows that a filter hides stay in the list, so its size would not tell what is shown.
    return std::ranges::count_if(Chooser().m_SongList, [](auto& row) { return row->m_Root->Active(); });
  }
};

}  // namespace

TEST_F(Songs, TheCatalogueHasEveryChartAndPicksSuitableSongs) {
  ASSERT_EQ(Catalogue().AllDanceSongs().size(), 9u);
  for (auto& song : Catalogue().AllDanceSongs())
    for (auto mode : {SINGLE_GAMEMODE_VOS, SINGLE_GAMEMODE_TAIKO, SINGLE_GAMEMODE_PAOPAO})
      for (int diff = 1; diff <= 3; ++diff)
        EXPECT_NO_THROW(song->GetNotesInfo(mode, song->GetNotesText(mode, diff))) << song->ID();
  // Difficulties run from 1 to 3, and a text for 4 is refused like a damaged chart.
  EXPECT_THROW(Catalogue().GetDanceSongData(20021)->GetNotesText(SINGLE_GAMEMODE_VOS, 4), DamagedChart);

  // Making this channel one for newcomers narrows the draw to six of the nine songs. If they are
  // equally likely, the chance that 200 draws miss one is far below one in a trillion.
  RoleManager::Instance().newerChannels = {RoleManager::Instance().Channel};
  std::set<int> drawn;
  for (int i = 0; i < 200; ++i) drawn.insert(Catalogue().RandDanceSong(SINGLE_GAMEMODE_VOS, 2));
  EXPECT_EQ(drawn, (std::set{20021, 20022, 20023, 20024, 20026, 20028}));
  ExpectErrors("Rand song fail!");
  // With no suitable song the draw logs the error announced above and returns 0.
  EXPECT_EQ(Catalogue().RandDanceSong(SINGLE_GAMEMODE_CLASSIC, 3), 0);

  // A song sung again keeps its first place and is not added twice. The list must also survive
  // InitDatas. Number 5 is no song of the catalogue, so it stays in the stored list but is missing
  // from the songs returned.
  for (int id : {20023, 5, 20021, 20023}) Catalogue().AddHasSingSongs(id);
  Script::Run("MusicManager.Instance:InitDatas()", "test");
  EXPECT_EQ(Catalogue().mHasSingSongs, (std::vector{20023, 5, 20021}));
  EXPECT_EQ(Catalogue().GetHasSingSongs().size(), 2u);
}

TEST_F(Songs, TheSongChooserSendsOnlyChangesInOrder) {
  RoleManager::Instance().newerChannels.clear();
  // The second result for 20022 is worse and must not replace the first, so the total is 3 + 2 + 1
  // = 6 and not 5.
  for (auto [song, stars] : {std::pair(20021, 3), {20022, 2}, {20022, 1}, {20024, 1}})
    Catalogue().UpdateSongStar(SINGLE_GAMEMODE_VOS, song, 2, stars);
  OpenChooser();
  Until("the preview", [] { return SoundController::Instance->IsPlayeringShortClip(); });
  Shot("song_choice");
  EXPECT_EQ(RowsShown(), 9) << "chance and eight songs, but no lesson";
  EXPECT_EQ(Text(kChooser + "Bottom/StarGift/LabelStarNum"), "6/5");
  Tap(kChooser + "Bottom/OK");
  // Confirming without a change still sends the music, but neither the mode nor the stage.
  EXPECT_EQ(SentRequests(), "Music 20022 2 2 false;");
  Until("the background music", [] { return SoundController::Instance->BgAudio()->IsPlaying(); });

  OpenChooser();
  Tap(kChooser + "Left/SelectModel/Right");
  Tap(kChooser + "Top/Diffs/ToggleDiff_2");
  // The first step left from stage 1 reaches the choice of any stage and the second reaches the
  // wedding's stage.
  Tap(kChooser + "Left/SelectScene/Left");
  Shot("song_choice_any_stage");
  Tap(kChooser + "Left/SelectScene/Left");
  Tap(kChooser + "Bottom/OK");
  // With that stage selected nothing is sent, not even the new mode and difficulty. The window
  // stays open and keeps them for the confirmation at the end.
  EXPECT_EQ(SentRequests(), "") << "a wedding's stage";
  // Three steps right lead back over any stage and stage 1 to stage 2.
  for (int i = 0; i < 3; ++i) Tap(kChooser + "Left/SelectScene/Right");

  Type(kChooser + "Bottom/SerchInput", "nothing like it");
  Tap(kChooser + "Bottom/Search");
  EXPECT_TRUE(Sees(kChooser + "Bord/Empty"));
  Shot("song_choice_empty");
  Tap(kChooser + "Bottom/CancelSearch");
  EXPECT_EQ(RowsShown(), 9);
  // The space at the end must not prevent the match.
  Type(kChooser + "Bottom/SerchInput", "copper sun ");
  Tap(kChooser + "Bottom/Search");
  EXPECT_EQ(RowsShown(), 1);
  Tap(kRows + "01_49800");
  Tap(kChooser + "Bottom/OK");
  // The order is fixed as mode, stage, music, whatever the order of the taps.
  EXPECT_EQ(SentRequests(), "Mode 3 false;Stage 2 false;Music 20027 3 1 false;");
}

TEST_F(Songs, NewcomersAndCouplesHaveFewerChoices) {
  RoleManager::Instance().newerChannels = {RoleManager::Instance().Channel};
  OpenChooser(2);
  EXPECT_FALSE(Sees(kChooser + "Left/SelectModel/Left") || Sees(kChooser + "Bottom/StarGift"));
  EXPECT_EQ(RowsShown(), 7) << "two are of level 6";
  // The mask covers the hardest difficulty, so tapping it must leave the room's difficulty, 2,
  // selected.
  Tap(kChooser + "Top/Diffs/XinShouMask_2");
  Shot("song_choice_newcomers");
  EXPECT_EQ(Chooser().m_Diff, 2);
  Tap(kChooser + "ButtonClose");
  // Closing the window discards the choices instead of sending them.
  EXPECT_EQ(SentRequests(), "");
  EXPECT_TRUE(Sees(kBox)) << "the overlay is back";
}

TEST_F(Songs, LevellingUpUnlocksHardSongsAtOnce) {
  constexpr int kLastOfBeginners = 5;
  const std::string lock = kChooser + "Top/Diffs/XinShouMask_1";
  OpenChooser();
  EXPECT_TRUE(Sees(lock));
  Tap(kChooser + "ButtonClose");
  Room::SetCurrentRoom(nullptr);
  // Experience is given in steps of 100 until the level passes 5, so the test does not depend on
  // how much a level costs.
  server.Do([&] {
    while (Server::Players::Base(server, usersn).level <= kLastOfBeginners)
      Server::Experience::Give(server, usersn, 100);
  });
  Tap("RoleLevelUpWindow/Board/Ok");
  OpenChooser();
  // The lock may still be visible when the window opens, so its disappearance is awaited.
  Until("no lock", [&] { return !Sees(lock); });
}

TEST_F(Songs, StarsBringARewardOnce) {
  auto gold = [] { return RoleManager::Instance().SelfData()->Gold; };
  const int before = gold();
  server.Do([&] {
    for (int song : {20021, 20022}) {
      auto& won = *server.store.Get<Kept::Stars>(usersn).won.emplace_back(std::make_shared<Qm::StarInfo>());
      won.gamemode = SINGLE_GAMEMODE_VOS, won.musicid = song, won.diff = 1, won.star = 3;
    }
  });
  Catalogue().GetStarInfoReq();
  Until("the stars", [] { return Catalogue().GetModeSongStars(SINGLE_GAMEMODE_VOS) == 6; });
  OpenChooser();
  WaitFor(kChooser + "Bottom/StarGift/SpriteGift_2");
  Tap(kChooser + "Bottom/StarGift");
  // Card 1 needs 12 stars and only 6 are there, so this tap must not collect anything. Card 0
  // needs 5 and can be taken.
  Tap("StarRewardWindow/Scroll View/Grid/1");
  Shot("star_rewards");
  Tap("StarRewardWindow/Scroll View/Grid/0");
  WaitFor("StarRewardWindow/Scroll View/Grid/0/HasGet");
  Shot("star_reward_collected");
  // These requests bypass the window, so the server itself has to refuse all four.
  for (int id : {5, 6, 1, 99})  // rewards already taken, not yet earned, of another mode, and unknown
    Client::Send<Qm::CS_PacketRoomStarGetReq>([&](auto& request) { request.id = id; });
  Tap("StarRewardWindow/Board/Close");
  // Gives the server time to answer, as a refusal shows nothing that could be awaited.
  Seconds(1);
  // The goal has moved from 5 to 12 stars, while the stars themselves are not spent.
  EXPECT_EQ(Text(kChooser + "Bottom/StarGift/LabelStarNum"), "6/12");
  // Exactly one payment: a second one for reward 5 would add another 500.
  EXPECT_EQ(gold(), before + 500);
  server.Do([&] { EXPECT_EQ(server.store.Get<Kept::Stars>(usersn).rewards, std::vector{5}); });
}

TEST_F(Songs, TheLastStarOfAModeBringsItsLastReward) {
  // Eight songs with three difficulties and three stars each give 72. Four of the seven cards fit
  // into view at once.
  constexpr int kRewards = 7, kAtOnce = 4, kAll = 72;
  server.Do([&] {
    for (int song = 20021; song <= 20028; ++song)
      for (int diff = 1; diff <= 3; ++diff) {
        auto& won = *server.store.Get<Kept::Stars>(usersn).won.emplace_back(std::make_shared<Qm::StarInfo>());
        won.gamemode = SINGLE_GAMEMODE_VOS, won.musicid = song, won.diff = diff, won.star = 3;
      }
  });
  Catalogue().GetStarInfoReq();
  Until("all stars", [] { return Catalogue().GetModeSongStars(SINGLE_GAMEMODE_VOS) == kAll; });
  OpenChooser();
  Tap(kChooser + "Bottom/StarGift");
  const std::string row = "StarRewardWindow/Scroll View/Grid/";
  for (int reward = 0; reward < kRewards; ++reward) {
    const std::string card = row + std::to_string(reward);
    if (reward == kAtOnce) {
      Shot("more_star_rewards");
      // Cards 4 to 6 lie outside the view, so the strip is dragged left by its last visible card
      // before the first of them is tapped.
      const Vector2 last = PointOf(World::Find(row + "3"));
      Drag(last, last - Vector2(420, 0));
      Seconds(1);
    }
    Tap(card);
    WaitFor(card + "/HasGet");
  }
  Shot("all_star_rewards");
}

TEST_F(Songs, TheLastSingingRewardNeedsExactlyAllStars) {
  constexpr int kStarsOfASong = 3;
  int last = 0, all = 0;
  server.Do([&] {
    // Compares the server's tables directly. A higher threshold could never be reached, and a
    // lower one would pay out before the last star.
    for (auto& row : server.Rows<Qm::StarReward>("starreward"))
      if (row.gamemode == SINGLE_GAMEMODE_KSONG) last = std::max(last, row.starnum);
    all = kStarsOfASong * static_cast<int>(server.Rows<Qm::KSongInfo>("ksong").size());
  });
  EXPECT_EQ(last, all);
}

TEST_F(Songs, WithAFullBagAStarRewardGoesToTheMail) {
  constexpr int kHerShoes = 20845, kRose = 25001;
  // The shoes must be given before the bag is filled, so that the second reward is an item already
  // owned and needs no free place.
  server.Do([&] { Server::Bag::Give(server, usersn, kHerShoes, Server::Bag::kForEver); });
  OpenStarRewardsWithAFullBag();
  const std::string tip = "/TopUI/Tips/Tip(Clone)";
  // The first three rewards fit in spite of the full bag. Only the jacket needs a place of its own
  // and goes to the mail.
  for (int reward = 0; reward < 4; ++reward) {  // gold, an item that Juno owns, diamonds, a jacket
    const char* words = reward < 3 ? "The reward is yours." : "Your bag is full. The reward is in your mail.";
    server.Do([&] { Server::Bag::Reward(server, usersn, kRose, 1); });  // sends an unrelated letter
    Seconds(0.3);
    Tap(Format("StarRewardWindow/Scroll View/Grid/{0}", reward));
    Until(words, [&] { return Sees(tip) && Text(tip).find(words) != std::string::npos; });
    // Every tip has the same path, so the old one must vanish before the next round, or its words
    // could pass for the new answer.
    Until("its end", [&] { return !Sees(tip); });
  }
}

// The delayed notifications of letters arrive after the reconnect window closes.
TEST_F(Songs, OldLettersDoNotChangeTheTipAboutAReward) {
  OpenStarRewardsWithAFullBag();
  server.Do([&] {
    server.between = [](Server::Session& session, const std::string& body) {
      // The timer holds a weak pointer because the session may be gone after 0.4 s, in which case
      // the message is dropped. The body is copied, since the reference ends with the call.
      session.server.After(0.4, [line = session.weak_from_this(), body] {
        if (const auto to = line.lock()) to->SendBody(body);
      });
    };
  });
  const std::string tip = "/TopUI/Tips/Tip(Clone)", gold = "StarRewardWindow/Scroll View/Grid/0";
  server.CutLines();
  Until("the search", [&] { return Sees("ReconnectServerWindow"); });
  // The card can be reached again once the reconnect window no longer covers it.
  Until("the new line", [&] { return Reaches(gold); });
  Seconds(0.5);
  Tap(gold);
  Until("the reward", [&] { return Sees(tip) && Text(tip).find("reward") != std::string::npos; });
  // The tip for a full bag also contains "reward" and would end the wait above, so the whole text
  // is compared.
  EXPECT_EQ(Text(tip), "The reward is yours.");
}

TEST_F(Songs, TheMusicBoxControlsThePlaylist) {
  SoundController& sound = *SoundController::Instance;
  auto plays = [&] { return sound.BgAudio()->IsPlaying(); };
  Until("music", plays);
  Tap(kBox);
  const int first = sound.mBgIndex;
  Tap(kBox + "/Panel/Next");
  Until("the next track",
        [&] { return plays() && Text(kBox + "/Panel/Clip/Name") == sound.CurrBgMusicID(); });
  // The ten tracks form a ring: after index 9 comes 0.
  EXPECT_EQ(sound.mBgIndex, (first + 1) % 10);
  Tap(kBox + "/Panel/Track");
  // The tap lands in the middle of the bar and so jumps to about half of the track.
  EXPECT_NEAR(sound.BgAudio()->Time() / sound.Clip()->Length(), 0.5, 0.1);
  Shot("music_box");
  Tap(kBox + "/Panel/Pause");
  EXPECT_FALSE(plays());
  Tap(kBox + "/Panel/Play");
  EXPECT_TRUE(plays());

  Node* name = WaitFor(kBox + "/Panel/Clip/Name");
  // The name is set twice on purpose: a second scroll running beside the first would move the
  // label at double speed.
  for (int i = 0; i < 2; ++i)
    MusicBox::Instance->SetMusicName("A name that is far too long for its little box");
  const float start = name->LocalPosition().x;
  Seconds(4);
  // Within four seconds the label travels for just one, as it rests for the remaining time.
  EXPECT_NEAR(start - name->LocalPosition().x, MusicBox::Instance->speed, 3) << "a second at the one speed";
  Seconds(3);
  EXPECT_FALSE(Sees(kBox + "/Panel")) << "it folds up by itself";

  Drag(PointOf(WaitFor(kBox)), {-80, 300});
  // A drag beyond the left edge stops at 0.
  EXPECT_NEAR(PointOf(WaitFor(kBox)).x, 0, 1);
  const auto width = static_cast<float>(Screen::Width());
  Drag({10, 300}, {width - 20, 300});
  Tap(Vector2(width - 20, 300));
  Shot("music_box_at_the_edge");
  Tap(kBox + "/Panel/Next");  // the music box has unfolded inwards
  Screen::SetSize(1200, 640);
  Frames(2);
  // Position 1180 is valid at a width of 1200 but lies outside 960, so shrinking the window must
  // pull the box back to the new edge.
  Drag(PointOf(WaitFor(kBox)), {1180, 300});
  Screen::SetSize(960, 640);
  Frames(2);
  EXPECT_NEAR(PointOf(WaitFor(kBox)).x, 960, 1) << "a narrow window leaves it in reach";
}
