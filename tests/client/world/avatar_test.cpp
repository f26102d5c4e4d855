/*
 * Places avatars in a `Town`, steps it frame by frame, and checks what they wear, where they stand
 * and which animation they play. Clothes are compared by the names of the visible parts, and their
 * codes come from the script's `Wardrobe`. The tests of movement set a walk or a seat going, let
 * some frames pass and then read the node's position. Most changes show up only after
 * `Town::Frames`, so a test that compares at once does so on purpose.
 */
#include "client/model/items/item_data_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/world/avatar/mount.hpp"
#include "client/world/avatar/name_board_controller.hpp"
#include "client/world/scene/walk_ground.hpp"
#include "engine/animation/animator.hpp"
#include "engine/base/random.hpp"
#include "engine/data/json.hpp"
#include "engine/device/files.hpp"
#include "engine/sound/audio_source.hpp"
#include "tests/client/world/town.hpp"
#include "tests/errors.hpp"

namespace {

// GoogleTest builds this anew for each test, so each one starts with a town of its own.
struct WorldAvatar : testing::Test {
  Town town;
  // The name is pasted into the script's text between single quotes, so it must not contain one
  // itself.
  static int CodeOf(const std::string& thing) {
    return Script::Run("return Wardrobe.CodeOf('" + thing + "')", "code").To<int>();
  }
  static std::vector<std::string> VisibleParts(Role* role) {  // returns the avatar's visible parts, each once
    std::vector<std::string> names;
    for (auto* renderer : role->Body()->AllInChildren<SkinnedMesh>()) names.push_back(renderer->node->name);
    // Sorted so that two avatars with the same clothes compare equal, whatever the order in which
    // the parts were put on.
    std::sort(names.begin(), names.end());
    return names;
  }
};

}  // namespace

TEST_F(WorldAvatar, InvalidRecordsWearDefaultClothes) {
  ExpectErrors("900021");
  auto plain = Town::MakePlayer(1, "Plain", Gender::Girl);
  auto odd = Town::MakePlayer(2, "Odd", Gender::Girl);
  auto broken = Town::MakePlayer(3, "../../x", Gender::Girl);
  // Each place gets a code of its own, 900000 + place, so the error expected above is the one for
  // place 21.
  for (int place = 0; place < kPartPlaces; ++place) odd->Avatar[place] = 900000 + place;
  broken->Avatar[1] = CodeOf("hoodie");  // wears a coat in place of hair
  broken->Avatar[2] = -5;
  Role* a = Town::PlaceAvatar(plain);
  Role* b = Town::PlaceAvatar(odd);
  Role* c = Town::PlaceAvatar(broken);
  Town::Frames(5);
  EXPECT_FALSE(VisibleParts(a).empty());
  EXPECT_EQ(VisibleParts(a), VisibleParts(b));
  EXPECT_EQ(VisibleParts(a), VisibleParts(c));
  // A bad code must not put the avatar on a mount either.
  EXPECT_FALSE(b->mMount);
}

TEST_F(WorldAvatar, ARoomListsOnlyVisibleAvatars) {
  Room room;
  room._roles[1] = Town::PlaceAvatar(Town::MakePlayer(5, "Mika", Gender::Girl));
  room._roles[4] = Town::PlaceAvatar(Town::MakePlayer(7, "Noor", Gender::Girl));
  // The result holds the players' ids, 5 and 7, and not their places in the room, 1 and 4.
  EXPECT_EQ(room.GetShowingRoleIds(), std::vector({5, 7}));
  room._roles[1]->node->SetActive(false);
  EXPECT_EQ(room.GetShowingRoleIds(), std::vector({7}));
}

TEST_F(WorldAvatar, PartsCoverEachOtherAsInTheModelsIndex) {
  // Joins the names with a space after each, just as `made` is built below. A kind that is missing
  // gives an empty text on both sides, and the order of the names counts too.
  Script::Run(R"(
    function listOf(code, kind)
      local names = ''
      for _, name in ipairs(Wardrobe.Find(code)[kind] or {}) do names = names .. name .. ' ' end
      return names
    end)",
              "list");
  const auto listOf = Script::Global("listOf").To<std::shared_ptr<ScriptFunction>>();
  const Json index = Json::Parse(*Files::Read("content/models/figure/index.json"));
  for (auto& part : index["parts"].Items())
    for (const std::string kind : {"covers", "layers"}) {
      const std::string name = part["name"].Text();
      std::string made;
      if (part[kind])
        for (auto& each : part[kind].Items()) made += each.Text() + " ";
      EXPECT_EQ((*listOf)(CodeOf(name), kind).Text(), made) << kind << " of " << name;
    }
}

TEST_F(WorldAvatar, ChangingClothesBackLeavesNoPartsBehind) {
  auto data = Town::MakePlayer(1, "Mika", Gender::Girl);
  Role* role = Town::PlaceAvatar(data);
  Town::Frames(2);
  auto before = VisibleParts(role);
  // Read before the changes, to put the first coat back on at the end.
  int coat = data->Avatar[2];
  // No frame passes between these changes, so each must also undo a predecessor that has not been
  // drawn yet. The hoodie comes twice to cover the return to something worn before.
  for (auto* thing : {"hoodie", "knit", "hoodie"}) role->ChangePart(PlaceOf(RolePart::Coat), CodeOf(thing));
  role->ChangePart(PlaceOf(RolePart::Coat), coat);
  Town::Frames(2);
  EXPECT_EQ(VisibleParts(role), before);
}

TEST_F(WorldAvatar, ACopiedRecordKeepsItsValuesAndHasItsOwnClothes) {
  auto data = Town::MakePlayer(12, "Mika", Gender::Girl);
  data->Avatar[2] = CodeOf("hoodie");
  auto slot = std::make_shared<Qm::PacketSlotUserInfo>();
  auto copy = RoleData::CreateFormData(data);
  EXPECT_EQ(copy->Name, "Mika");
  EXPECT_EQ(copy->Avatar, data->Avatar);
  // The copy must have its own list of clothes: if both shared one, this would also change what
  // the original wears.
  copy->Avatar[2] = CodeOf("knit");
  EXPECT_EQ(data->Avatar[2], CodeOf("hoodie"));

  slot->baseinfo = std::make_shared<Qm::PacketBaseInfo>();
  slot->baseinfo->coupleinfo = std::make_shared<Qm::CoupleInfo>();
  slot->baseinfo->coupleinfo->couplestatus = Qm::COUPLE_STATUS::COUPLE_STATUS_MARRIAGE;
  // The status must survive two steps, from the slot's record into `data` and from there into a
  // new copy.
  data->UpdateSlotUserInfo(slot);
  EXPECT_EQ(RoleData::CreateFormData(data)->CoupleStatus, Qm::COUPLE_STATUS::COUPLE_STATUS_MARRIAGE);
}

TEST_F(WorldAvatar, TheRingComesBackAfterATeamsHalo) {
  auto data = Town::MakePlayer(1, "Mika", Gender::Girl);
  data->Avatar[PlaceOf(IndependentPart::Ring)] = CodeOf("ring");
  Role* role = Town::PlaceAvatar(data);
  Town::Frames(2);
  auto withRing = VisibleParts(role);
  for (auto team : {Qm::TEAMIDX::TEAM_RED, Qm::TEAMIDX::TEAM_SINGLE}) {
    data->mTeamIdx = team;
    role->UpdateHola();
    role->UpdateData(data);
    Town::Frames(2);
    // Compares two truths: in the red team the parts must differ from those with the ring, and
    // without a team they must be the same again.
    EXPECT_EQ(VisibleParts(role) == withRing, team == Qm::TEAMIDX::TEAM_SINGLE);
  }
}

TEST_F(WorldAvatar, TheCameraMayMoveTheAudioListenerToTheAvatar) {
  Role* role = Town::PlaceAvatar(Town::MakePlayer(1, "Mika", Gender::Girl));
  EXPECT_FALSE(AudioListener::Current());
  // Must come first: `UseRoleAudioListner` is given no avatar, so the camera can only know it from
  // this lock.
  town.camera->Lock(role->Controller());
  town.camera->UseRoleAudioListner();
  EXPECT_EQ(AudioListener::Current()->node, role->node);
}

TEST_F(WorldAvatar, AnimationControllersHaveAllRequestedStates) {
  const std::pair<const char*, const char*> asked[] = {
      {"models/figure/male",
       "tang_02 youyong_04 L_wawa_01 xf_zuo_03 R_xf_bed_01 zuo_02 muma_02 daiji010 head"},
      {"Dancing/10000", "m_miss_01 w_miss_02 Showtime_02 L_zudui_01 w_ql_dance_10 dance_daiji_01"},
      {"Motion/Role/Common/man_pvp", "open_02 L_tiaoxin_01"},
      {"Motion/Role/Common/woman_pvp", "open_01 R_tiaoxin_01"},
      {"Motion/Role/Common/qinglv", "m_ql_daiji_01 w_ql_daiji_01"},
      {"Motion/Role/Common/wedding", "m_jiehun_daiji00 w_jiehun_daiji00"},
      {"Motion/Role/Common/man_wedding", "m_jinchang"},
      {"Motion/Role/Common/woman_wedding", "w_jinchang"},
      {"Motion/Role/Common/npc_wedding", "host_speak"},
      {"Motion/Pet/b_baby_lv03", "daiji_01 daiji_02 lvup run eat"},
      {"Motion/anchor", "zhubo01 zhubo02"}};
  for (auto [path, states] : asked) {
    auto controller = Assets::Load<AnimationController>(std::string(path) + ".controller");
    // Stops the test here, as the search for states below would follow a null pointer.
    ASSERT_TRUE(controller) << path;
    for (auto state : Words(states)) EXPECT_TRUE(controller->Find(state)) << path << " " << state;
  }
  Role* role = Town::PlaceAvatar(Town::MakePlayer(1, "Mika", Gender::Girl));
  role->PlayAnimation("head", 0, 0, 1, false);
  Town::Frames(120);
  // Nothing asks for "idle", so the controller must return to it by itself once the gesture is
  // over.
  EXPECT_EQ(role->Controller()->Animator()->State(), "idle") << "a gesture ends in standing about";
}

TEST_F(WorldAvatar, AWalkPassesEachCornerAndEndsExactlyAtItsGoal) {
  RoleController* walker = Town::PlaceAvatar(Town::MakePlayer(1, "Mika", Gender::Girl))->Controller();
  // The route uses the height at which the avatar was placed, so the walk stays level and the
  // final distance measures only x and z.
  float height = walker->node->Position().y;
  auto walk = [&] {
    walker->AddRouteNode({{1, height, 0}, {0, 0, 0}, false});
    walker->AddRouteNode(RouteNode(ActionCallBack([] { return 0.2f; })));
    walker->AddRouteNode({{1, height, 1}, {0, 0, 0}, true});
  };
  float widest = 0;
  int arrived = 0;
  // The corner and the goal both have x = 1, so running past the corner would show as a greater x.
  walker->onMove.Add(OnVector3Change([&](Vector3 place) { widest = std::max(widest, place.x); }));
  walk();
  walker->AddMoveFinishAction([&] { return ++arrived, 0.f; });
  // The action must wait for the end of the route, and not run when it is added.
  EXPECT_EQ(arrived, 0);
  Town::Frames(180);
  EXPECT_EQ(arrived, 1);
  EXPECT_LT(glm::distance(walker->node->Position(), Vector3(1, height, 1)), 1e-4f);
  EXPECT_LE(widest, 1.001f);  // the avatar does not run past the corner

  walk();  // stops the avatar on its way back
  walker->AddMoveFinishAction([&] { return ++arrived, 0.f; });
  Town::Frames(5);
  walker->StopMove();
  Vector3 stopped = walker->node->Position();
  Town::Frames(60);
  // Stopping also runs the finish action, though the goal was not reached: one call from the first
  // walk and one from this.
  EXPECT_EQ(arrived, 2);
  EXPECT_EQ(walker->node->Position(), stopped);
}

TEST_F(WorldAvatar, ARangeLimitsAnAvatarAlongOneAxis) {
  RoleController* walker = Town::PlaceAvatar(Town::MakePlayer(1, "Mika", Gender::Girl))->Controller();
  walker->SetRange({3, 3}, {-5, 5});  // the avatar may move along z only
  auto checked = [&](Vector3 place) {
    walker->node->SetPosition(place);
    walker->CheckRangeZ();
    return std::pair(walker->node->Position(), walker->Ranged());
  };
  // z = 7 is brought back to the limit 5 and reported. x stays 9 despite its range of 3 to 3,
  // since `CheckRangeZ` looks at z alone.
  EXPECT_EQ(checked({9, 0, 7}), std::pair(Vector3(9, 0, 5), true));
  EXPECT_EQ(checked({9, 0, 4}), std::pair(Vector3(9, 0, 4), false));
}

// Does 200 random deeds with pauses of varying length between them, so that walks, mounts and
// seats interrupt each other at many points. After each deed the avatar's place, its seat and the
// script's view of it must agree.
TEST_F(WorldAvatar, InterruptedMovementsNeverMakeAnAvatarJump) {
  constexpr auto kChair = Qm::SOCIAL_ROOM_POS::POS_CHAIR;
  Role* role = Town::PlaceAvatar(Town::MakePlayer(1, "Mika", Gender::Girl));
  role->Controller()->mSpeed = 3;
  Node* seat = new Node("seat");
  seat->SetPosition({3, 0, 0});
  Script::SetGlobal("seat", Value(seat));
  Script::SetGlobal("role", Value(role));
  Script::Run("Seats = { { node = seat, spot = Qm.SOCIAL_ROOM_POS.POS_CHAIR, point = 1 } }", "test");
  auto sits = [&] { return role->node->Parent() == seat; };
  auto walk = [] { Script::Run("WalkAlong(role, Vector3(-1, 0, 1))", "test"); };
  auto standUp = [&] { role->StandUp({1, 0, 1}, {0, 0, 1}); };
  // Some deeds depend on whether the avatar sits: the first one takes the mount away from a
  // sitting avatar and gives one to a standing one, and walking or standing up is skipped where it
  // makes no sense.
  const std::function<void()> deeds[] = {
      [&] { role->ChangeMount(sits() ? 0 : 23001, false); },
      [&] { role->ChangeMount(0, false); },
      [&] { role->ChangePart(PlaceOf(RolePart::Coat), CodeOf("hoodie")); },
      [&] { role->MoveAndTryToUseObj(seat, kChair, 1, seat->Position(), 0); },
      [&] {
        if (!sits()) role->BeginMoving();
      },
      [&] {
        if (!sits()) role->EndMoving();
      },
      [&] {
        if (sits()) standUp();
      },
      walk};
  // A fixed seed repeats the same deeds on each run, so a failure can be reproduced.
  SeedRandom(7);
  int seatings = 0;
  for (int step = 0; step < 200; ++step) {
    const bool sat = sits();
    const Vector3 before = role->GetPosition();
    // The upper bound must be exclusive, as the number is used as an index into `deeds`.
    const int deed = Random(0, static_cast<int>(std::size(deeds)));
    deeds[deed]();
    // Checked before any frame passes, so even a proper walk has not moved the avatar far yet. One
    // that was sitting is left out, as standing up may set it down elsewhere at once.
    if (!sat)
      ASSERT_LT(glm::distance(role->GetPosition(), before), 0.3f) << "deed " << deed << " made it jump";
    // Lets 0, 12 or 24 frames pass. With none, the next deed meets the last one before it has had
    // a frame to act.
    Town::Frames(Random(0, 3) * 12);
    ASSERT_EQ(sits(), Script::Run("return role.seat ~= nil", "test").To<bool>()) << "deed " << deed;
    if (!sits()) continue;
    // Counts only the change from standing to sitting, not each step spent on the seat.
    seatings += !sat;
    ASSERT_LT(glm::distance(role->node->Position(), seat->Position()), 0.1f) << "deed " << deed;
    ASSERT_TRUE(role->IsPlayingAnim(RoleMotion::SIT1) && !role->mMount) << "deed " << deed;
  }
  // Without this, a run in which the avatar hardly ever sat down would pass while checking little.
  EXPECT_GT(seatings, 1);
}
