// Tests what all modes share, mostly in the drum mode.
#include "client/game/rhythm/match_windows.hpp"
#include "client/model/records/game_record_manager.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/avatar/user_name_board.hpp"
#include "client/world/scene/camera_control.hpp"
#include "client/world/scene/scene_controller.hpp"
#include "client/world/sound/sound_controller.hpp"
#include "engine/graphics/screen.hpp"
#include "engine/objects/world.hpp"
#include "engine/widgets/widgets.hpp"
#include "tests/client/rhythm/rehearsing.hpp"

using enum DanceScore;

namespace {

struct Match : Rehearsing {
  static std::string HudPath(const std::string& path) { return "TaiguDanceWindow/Hud/" + path; }
  static std::string LinePath(const std::string& path) { return "TaiguDanceWindow/Line/" + path; }
  void ReceiveScore(int id, int score) { game->GetScore(id, score, 1); }
  // Compares only x and z, so a mark may lie at another height than the dancer's node.
  bool StandsAt(int id, const Ref<Node>& mark) {
    const Vector3 away = game->m_Roles[id]->node->Position() - mark->Position();
    return std::hypot(away.x, away.z) < 0.01f;
  }
  bool IsPlaying(int id, const std::string& state) {
    return game->m_Roles[id]->Body()->GetInChildren<Animator>()->State() == state;
  }
};

}  // namespace

TEST_F(Match, TheJudgeLineFollowsAllTempoChangesButTheLast) {
  Rehearse({});
  DanceController& notes = *game->m_Controller;
  notes.m_LinePerSecond = 8;
  notes.m_AllBmpNotes = {std::make_shared<BpmNote>(8, 120.9f), std::make_shared<BpmNote>(16, 240),
                         std::make_shared<BpmNote>(20, 60)};
  EXPECT_FLOAT_EQ(notes.MoveLine(0, 2), 32);  // 1 s at 8, 0.5 s at 16, 0.5 s at 32 lines a second
  EXPECT_EQ(notes.GetBpm(), 240u);
}

TEST_F(Match, TheSongIsBackInTimeAfterASoundStutter) {
  Rehearse({});
  DanceTo(5);
  // The match runs on for 0.3 s while the sound stands still. That lag is six times the tolerance
  // below, so the test passes only if the sound catches up.
  Sound::Pause(true);
  DanceTo(5.3f);
  Sound::Pause(false);
  DanceTo(8);
  EXPECT_NEAR(SoundController::Instance->MusicAudioOrigin()->Time(), game->m_MusicTime + game->m_MusicOffset,
              0.05);
}

TEST_F(Match, TheRankingFollowsScoresAndTheSongBarOpensDetails) {
  Rehearse({.stage = "roof_terrace"});
  DanceTo(3);
  ReceiveScore(13, 250000);
  ReceiveScore(usersn, 900);
  EXPECT_EQ(Text(LinePath("Left/Single/1/Name")), "Ravi");
  EXPECT_EQ(Text(LinePath("Left/Single/1/Score")), "250,000");
  EXPECT_TRUE(Sees(LinePath("Left/Single/2/Own")));
  for (auto& name : World::Find(LinePath("Left/Single"))->AllInChildren<Label>())
    EXPECT_EQ(name->ProcessedText(), name->Text()) << "it is cut";
  // Combos are shown for every dancer before the positions are compared, so the picture and the
  // check cover the crowded case.
  for (auto& [id, role] : game->m_Roles) game->ShowCombo(id, 150);
  Seconds(0.5);
  Shot("combos");
  EXPECT_GT(PointOf(game->m_Roles[usersn]->NameBoard()->nameLabel->node).x,
            PointOf(World::Find(LinePath("Left/Single/1/Score"))).x + 40)
      << "the first dancer's name lies behind the ranking";
  Tap(LinePath("Song"));
  EXPECT_EQ(Text("DanceGameInfoTip/mask/Top/LabelSceneName"), "Roof Terrace");
  Tap(HudPath("Right/Live/Pads/FixCamera"));
  Tap(HudPath("Right/Live/Pads/HideScene"));
  EXPECT_FALSE(room().Scene->m_Scene->IsActive());
  Shot("switches");
  // A tap on the details closes them. The song bar below must then be reachable again, not merely
  // visible.
  Tap("DanceGameInfoTip/mask/Top");
  EXPECT_TRUE(Reaches(LinePath("Song")));
}

TEST_F(Match, TheCountdownCoversNoDancersName) {
  // Points are compared, not boxes, so this margin stands for half the height of the name and half
  // that of the countdown together.
  constexpr float kHalfOfBoth = 70;
  for (int mode : {1, 2, 3, 4}) {
    Rehearse({.mode = mode, .stage = "harbour_stage"});
    while (!game->m_Ready->IsActive()) Step(0.1);
    for (auto& [id, role] : game->m_Roles)
      EXPECT_GT(PointOf(role->NameBoard()->nameLabel->node).y, PointOf(game->m_Ready.get()).y + kHalfOfBoth)
          << "mode " << mode;
  }
}

TEST_F(Match, TheTeamScoreBarCoversNoDancersName) {
  constexpr float kHalfOfBoth = 20;
  for (int mode : {102, 202}) {  // in the falling mode, dancers stand high on the screen
    Rehearse({.mode = mode, .stage = "roof_terrace"});
    DanceTo(2);
    for (auto& [id, role] : game->m_Roles) {
      EXPECT_LT(PointOf(role->NameBoard()->nameLabel->node).y,
                PointOf(game->m_TeamScoreBar->node).y - kHalfOfBoth);
      // A name that has been faded out would pass the check of its position, so it must be visible
      // as well.
      EXPECT_GT(role->NameBoard()->panel->GetAlpha(), 0);
    }
    Shot("teams_bar");
  }
}

// Tries several screen sizes while the dancers leave one by one.
TEST_F(Match, AFixedCameraShowsAllDancersBesideTheRanking) {
  constexpr float kHead = 0.2f, kHeadsHeight = 0.85f, kAside = 30;
  // Indexed by mode % 100, so modes 2 and 102 share a window. The empty first entry makes mode 1
  // match index 1.
  const char* windows[] = {"", "ClassicsDanceWindow", "DanceControllerWindow", "TaiguDanceWindow"};
  for (const char* stage : {"harbour_stage", "karaoke_room", "wutai_010"})
    for (const int mode : {1, 2, 102}) {
      Rehearse({.mode = mode, .stage = stage});
      DanceTo(1, 0.1);
      game->m_FixCamera->SetValue(true);
      // A dancer who leaves keeps his map entry with a null role, so the iterator stays valid and
      // the checks skip him. With four dancers, the sizes are tried with four, three and two of
      // them on stage.
      for (auto gone = game->m_Roles.begin(); gone != game->m_Roles.end(); ++gone) {
        for (auto [width, height] : {std::pair(1024, 768), {960, 640}, {1280, 720}, {1600, 720}}) {
          SCOPED_TRACE(Format("{0}, mode {1}, {2} x {3}", stage, mode, width, height));
          Screen::SetSize(width, height);
          Seconds(1);
          const Widget& ranking =
              *World::Find(Format("{0}/Line/Left/Area", windows[mode % 100]))->Get<Widget>();
          const Rect area = ranking.BoundsIn(nullptr);
          for (auto& [id, role] : game->m_Roles) {
            if (!role) continue;
            // The middle of the screen is 0, and 1 is half the height away. On 1280 x 720, the
            // right edge is therefore at about 1.78.
            auto seen = [&, &role = role](float aside) {  // screen position, in halves of the screen's height
              const Vector3 head = role->GetPosition() + Vector3(aside, kHeadsHeight, 0);
              const Vector3 point = Camera::Main()->WorldToScreen(head);
              return Vector2(point.x - width / 2.0f, point.y - height / 2.0f) / (height / 2.0f);
            };
            const Vector2 head = seen(0);
            // The width of a head on the screen depends on the camera's distance, so it is
            // measured with a second point 0.2 beside the head.
            const float radius = std::abs(seen(kHead).x - head.x);
            // It is enough that the head lies wholly to the right of the ranking or wholly below
            // it.
            EXPECT_TRUE(head.x - radius > area.x + area.width || head.y + radius < area.y) << id;
            const Rect name = role->NameBoard()->nameLabel->BoundsIn(nullptr);
            // The factor height / 2 turns halves of the screen back into pixels, so the limit of
            // 30 means the same on every size.
            EXPECT_NEAR((name.x + name.width / 2 - head.x) * height / 2, 0, kAside) << "the name of " << id;
          }
        }
        if (gone->second) gone->second->node->SetActive(false);
        gone->second = nullptr;
        // Stops while one dancer is left. In another round, std::next(gone, 2) would step past the
        // end of the map.
        if (std::next(gone, 2) == game->m_Roles.end()) break;
      }
      Screen::SetSize(960, 640);
    }
}

TEST_F(Match, TeamsOpenTheMatchAndFailShowTimesTogether) {
  Rehearse({.mode = 103, .stage = "harbour_stage"});
  SceneController& stage = *room().Scene;
  const int red = 13, blue = 12, otherBlue = 14;
  DanceTo(-10);
  Shot("opening");
  EXPECT_TRUE(StandsAt(red, stage.positionsTeamStart[1]));
  EXPECT_TRUE(StandsAt(blue, stage.positionsTeamStart[2]));
  Tap(HudPath("Right/Live/Pads/FixCamera"));
  EXPECT_FALSE(game->m_FixCamera->Value()) << "not before the music";

  DanceTo(1);
  // The bar exaggerates the lead instead of showing the plain share: 1500 to 1000 would be 0.6,
  // but 0.6667 is expected, and 3000 to 1000 would be 0.75, but 0.95 is expected. The tolerance is
  // small enough to tell these apart.
  for (auto [reds, blues, share] :
       {std::tuple(1500, 1000, 0.6667f), {1000, 1500, 0.3333f}, {3000, 1000, 0.95f}}) {
    ReceiveScore(red, reds);
    ReceiveScore(blue, blues);
    Seconds(0.7);
    EXPECT_NEAR(game->m_TeamScoreBar->Value(), share, 0.05f);
  }
  Shot("teams");

  game->OnShowTime(blue, 1, true, false);
  EXPECT_FALSE(game->inShowTime) << "a dancer's show waits for his own report";
  game->OnShowTime(usersn, 1, true, false);
  // Dancer 12 succeeded, but this failure of his partner makes the whole blue team fail: below, 12
  // plays the miss clip at the team's show time mark while red performs.
  game->OnShowTime(otherBlue, 1, false, false);
  Seconds(0.7);
  EXPECT_TRUE(StandsAt(blue, stage.positionsTeamShowTime[2]));
  EXPECT_TRUE(IsPlaying(blue, "w_miss_01"));
  EXPECT_TRUE(IsPlaying(red, "R_shuangren_Showtime01"));
  Tap(HudPath("Faces/2"));
  // A second face right after the first must send nothing, so exactly one face line is counted.
  Tap(PointOf(World::Find(HudPath("Faces/3"))));
  EXPECT_EQ(std::ranges::count_if(sent, [](auto& line) { return line.starts_with("face"); }), 1);
  Shot("show_time");
  // Nine seconds outlast the show time: the team must be back on its usual marks and the scene
  // active again.
  Seconds(9);
  EXPECT_TRUE(StandsAt(blue, stage.positionsTeam[2]));
  EXPECT_TRUE(stage.m_Scene->IsActive());
}

TEST_F(Match, CouplesStandInPairsUnderTheirHearts) {
  Rehearse({.mode = 203, .stage = "roof_terrace"});
  PerfectPlayer hands;
  DanceTo(4);
  // Dancer 13 and the player are a couple and take the first two marks side by side.
  EXPECT_TRUE(StandsAt(13, room().Scene->positionsCouple[0]));
  EXPECT_TRUE(StandsAt(usersn, room().Scene->positionsCouple[1]));
  game->GetSameNotesTrigger(usersn, 13, Qm::PANJUNG::PERFECT);
  ReceiveScore(12, 123456);
  ReceiveScore(13, 98000);
  EXPECT_EQ(Text(LinePath("Left/Couple/11/Name")), "Sol");
  EXPECT_EQ(Text(HudPath("Top/Couples/Blue")), "123,456");
  DanceTo(5);
  Shot("couples");
}

TEST_F(Match, EverySelectablePlaceWorksAsAStage) {
  for (auto* stage : {"karaoke_room", "wutai_010", "wutai_011"}) {
    Rehearse({.mode = 103, .stage = stage});
    DanceTo(1, 0.1);
    Shot(stage);
    // The show time and the finish are triggered by hand on each stage, because a place has to
    // support them as well as the plain dance, and waiting for them would take a whole song.
    game->OnShowTime(usersn, 1, true, false);
    Seconds(1);
    Shot(stage);
    game->DanceFinish();
    Seconds(1);
  }
}

TEST_F(Match, TheSkyOfAShowTimeFillsAWideScreen) {
  Rehearse({.mode = 103, .stage = "roof_terrace"});
  Screen::SetSize(1400, 640);
  DanceTo(1, 0.1);
  const auto sky = room().Scene->m_SkyShowtime->Find("show_sky")->Need<Renderer>()->Bounds();
  for (int shot = 1; shot <= 6; ++shot) {
    game->OnShowTime(usersn, shot, true, false);
    // Plays a fixed camera clip for each shot, such as roof_terrace_001, so the result does not
    // depend on which clip the show picks.
    CameraControl::Instance->Animator()->Play(Format("roof_terrace_{0:D3}", shot));
    Seconds(1.2);
    for (float x : {0, 1400}) {
      const Ray ray = Camera::Main()->ScreenRay({x, 320});
      // Finds where the ray crosses the plane through the sky's centre. With the camera at z = -5,
      // a direction of 0.5 in z and the sky at z = 5, the factor is 10 / 0.5 = 20. The rays start
      // at the left and right edges, halfway up the 640 pixels.
      const Vector3 point = ray.At((sky.center.z - ray.origin.z) / ray.direction.z);
      EXPECT_LT(std::abs(point.x - sky.center.x), sky.radius) << shot;
    }
    Shot("sky");
    Seconds(3);
  }
  Screen::SetSize(960, 640);
}

TEST_F(Match, AWatcherSeesTheShowAndSendsNothing) {
  Rehearse({.stage = "roof_terrace", .slot = 4});
  DanceTo(6);
  EXPECT_FALSE(game->m_Controller->IsActive());
  EXPECT_EQ(Text(HudPath("Right/Live/Watchers/Count")), "1");
  Shot("watching");
  game->OnShowTime(12, 1, true, false);
  EXPECT_TRUE(game->inShowTime);
  EXPECT_FALSE(Sees(HudPath("Faces")));
  // Shortens the round to its last second. A watcher must not report its end, so nothing may have
  // been sent after it.
  game->m_LeftTime = 1;
  Seconds(4.5);
  EXPECT_TRUE(sent.empty());
  EXPECT_TRUE(Sees(HudPath("Top/Waiting/Finish")));
  Shot("waiting");
  Tap(HudPath("Right/Live/Pads/Back"));
  EXPECT_EQ(Text("MessageBoxWindow/Mask/Background/Board/Label"),
            "You leave the room, too. Do you want to leave?");
  Shot("way_out");
  Tap("MessageBoxWindow/Mask/Background/OK");
  // Only the confirmed question sends the request to leave, and it is the first thing this watcher
  // sends at all.
  EXPECT_EQ(sent, std::vector<std::string>{"leave"});
}

TEST_F(Match, NoticesFromScriptsPlayOneAfterAnother) {
  Open("EffectWindow");
  // Both notices are added at once. The second has to wait for the first: x2 is shown after 0.7 s
  // and x3 after 1.4 s.
  Lua(R"(for count = 2, 3 do
    Qm.UIManager.GetWindow('EffectWindow'):addEffect(EffectWindow.EffThing(301, count, 1, 'A rose from Sol'))
  end)");
  Seconds(0.7);
  EXPECT_EQ(Text("EffectWindow/lab_count_eff"), "x2");
  Shot("notice");
  Seconds(0.7);
  EXPECT_EQ(Text("EffectWindow/lab_count_eff"), "x3");
}

TEST_F(Match, ScriptsCanAccessRetainedShaders) {
  EXPECT_TRUE(World::Find("Shaders"));
  EXPECT_TRUE(Lua("return RetainShader.mShadersDic.glow ~= nil").To<bool>());
}
