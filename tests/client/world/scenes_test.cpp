/*
 * Checks how scenes, the camera and the boards with names behave while avatars come and go. Two
 * kinds of setting are used: SignedIn runs the whole client where scenes must really load, and
 * Town suffices for the camera alone. The tests change scenes or move avatars, let frames pass so
 * that loading and layout can finish, and then inspect the nodes that remain.
 */
#include "client/core/client_msg_dispatcher.hpp"
#include "client/world/avatar/bones.hpp"
#include "client/world/avatar/user_name_board.hpp"
#include "client/world/scene/stick.hpp"
#include "engine/base/random.hpp"
#include "tests/client/world/game.hpp"

TEST(WorldScenes, TheLatestSceneChangeWinsAndNoAvatarIsLeftBehind) {
  SignedIn game;
  SceneManager& scenes = SceneManager::Instance();
  std::string ended;
  // Each callback writes its scene's name when the change has ended, so the string shows which
  // changes were completed and in what order.
  auto go = [&](const std::string& scene) {
    scenes.ChangeScene(scene, MethodCallback1([&ended, scene] { ended += scene + " "; }), 1);
  };
  go("harbour_stage");
  // One frame lets the first change begin without finishing. The second then replaces it, and the
  // first callback must never run.
  game.player.Frames(1);
  go("Community");
  game.player.Until("the square", [&] { return !ended.empty(); });
  EXPECT_EQ(ended, "Community ");
  EXPECT_EQ(scenes.Current(), "Community2");
  ASSERT_TRUE(scenes.CurrentController());

  SeedRandom(5);  // random scene changes interrupt random actions
  for (int step = 0; step < 40; ++step) {
    Role* me = RoleManager::Instance().Self();
    // Without an avatar only the first two cases can be drawn, since the others use `me`. It is
    // fetched anew at each step because a scene change may have removed it.
    switch (Random(0, me ? 6 : 2)) {
      case 0:
        go("Community");
        break;
      case 1:
        go("harbour_stage");
        break;
      case 2:
        me->MoveTo({5, 0, -5}, Vector3(0), true);
        break;
      case 3:
        me->ChangeMount(23001, true);
        break;
      case 4:
        me->UseObject(Qm::SOCIAL_ROOM_POS::POS_CHAIR, 9, Vector3(0), Vector3(0));
        break;
      case 5:
        me->ChangeGender(Gender::Boy, false, false);
        break;
    }
    // Drawing 0 lets two actions fall into the same frame.
    game.player.Frames(Random(0, 5));
  }
  game.EnterScene("Community");
  // Exactly one child means that the player's own avatar exists and that the interrupted changes
  // left no second one.
  EXPECT_EQ(RoleManager::Instance().RoleRoot()->ChildCount(), 1);
  Role* me = RoleManager::Instance().Self();
  ASSERT_TRUE(me);
  EXPECT_EQ(me->node->Parent(), RoleManager::Instance().RoleRoot());
  game.EnterScene("harbour_stage");
  EXPECT_EQ(RoleManager::Instance().RoleRoot()->ChildCount(), 0);

  ended.clear();
  // The next change starts from within the callback of the one that has just ended. The avatar of
  // the town must not survive into the stage.
  scenes.ChangeScene("Community", MethodCallback1([&] { go("harbour_stage"); }), 1);
  game.player.Until("the stage", [&] { return !ended.empty(); });
  EXPECT_EQ(RoleManager::Instance().RoleRoot()->ChildCount(), 0);
}

TEST(WorldScenes, TheCameraFollowsItsAvatarAndKeepsItsLimits) {
  Town town;
  CameraControl& camera = *town.camera;
  auto* eye = new Node("sceneCamera");
  eye->SetPosition({0, 1, -4});
  camera.SetTransform(eye, 40, false);
  camera.SetRange({-2, 2}, {-2, 2});
  // The right limit is 1, which the camera has to reach and keep when the stick is held.
  camera.SetCameraMoveLimit(1, -1, 1, -5);
  EXPECT_FLOAT_EQ(camera.MainCamera()->fieldOfView, 40);

  auto tell = [](MsgAction action, Value value) {
    ClientMsgDispatcher::Instance().Dispatch(MH_Room, action, {value});
  };
  tell(MA_MoveCamera, Vector2(1, 0));  // holds the left stick for long
  Town::Frames(200);
  EXPECT_NEAR(camera.node->Position().x, 1, 1e-3f);
  // A zero vector lets go of the stick; otherwise the camera would go on moving after its reset.
  tell(MA_MoveCamera, Vector2(0, 0));
  camera.Reset();
  EXPECT_EQ(camera.node->Position(), Vector3(0, 1, -4));

  Role* role = Town::PlaceAvatar(Town::MakePlayer(1, "Mika", Gender::Girl));
  camera.Lock(role->Controller());
  Town::Frames(2);
  // Remembers the distance between camera and avatar as a vector. After the avatar jumps, 12
  // frames must be enough to restore the same vector.
  Vector3 before = camera.node->Position() - role->GetPosition();
  role->SetPosition({1, 0, 1});
  Town::Frames(12);
  EXPECT_LT(glm::distance(camera.node->Position() - role->GetPosition(), before), 1e-3f);
  // The camera is still locked to this avatar, so the next frames check that it copes with a
  // target that no longer exists.
  DestroyNow(role->node);  // the camera's target is gone
  Town::Frames(2);
}

TEST(WorldScenes, OverlappingNamesMoveAndOneGuildNameIsHidden) {
  SignedIn game;
  game.EnterScene("Community");
  Role* near = Town::PlaceAvatar(Town::MakePlayer(2, "Theo", Gender::Boy));
  Role* far = Town::PlaceAvatar(Town::MakePlayer(3, "Zola", Gender::Girl));
  Node* eye = Camera::Main()->node;
  // The avatars stand 8 and 8.2 ahead of the camera, so with no step aside their names fall on
  // nearly the same spot. Half a second gives the boards time to move or fade.
  auto alphas = [&](float aside) {  // returns the opacity of both names, with one moved by `aside`
    near->SetPosition(eye->Position() + eye->Forward() * 8.0f);
    far->SetPosition(eye->Position() + eye->Forward() * 8.2f + eye->Right() * aside);
    game.player.Seconds(0.5);
    return std::pair(near->NameBoard()->panel->GetAlpha(), far->NameBoard()->panel->GetAlpha());
  };
  for (Role* role : {far, near}) {
    role->ShowName(true, false);
    role->NameBoard()->Introduce();  // shows the name as after a tap: distant strangers have none
  }
  // Names that meet are moved apart, so both stay fully visible.
  EXPECT_EQ(alphas(0), std::pair(1.0f, 1.0f));
  EXPECT_EQ(alphas(3), std::pair(1.0f, 1.0f));
  for (Role* role : {far, near}) {
    auto guild = std::make_shared<Qm::PacketGuildInfo>();
    guild->guildid = guild->icon = 999;  // a guild without an emblem to download
    // The name is long so that the guild lines still meet when the avatars stand 1.5 apart, where
    // the players' own short names do not.
    guild->guildname = "The Midnight Drummers of the Old Harbour";
    role->Data()->GuildInfo = guild;
    role->NameBoard()->UpdateGuild();
  }
  EXPECT_EQ(alphas(1.5f), std::pair(1.0f, 1.0f));
  // A sum of 1 accepts either name as the hidden one, but not both shown or both hidden.
  EXPECT_EQ(near->NameBoard()->guildGO->Need<Widget>()->Alpha() +
                far->NameBoard()->guildGO->Need<Widget>()->Alpha(),
            1)
      << "only their guilds' names meet";
  far->NameBoard()->OnCombo(7, true);  // combos are always visible
  EXPECT_EQ(alphas(0), std::pair(1.0f, 1.0f));
}

TEST(WorldScenes, AvatarsTooCloseToTheCameraHaveNoName) {
  SignedIn game;
  game.EnterScene("Community");
  Role* role = Town::PlaceAvatar(Town::MakePlayer(2, "Theo", Gender::Boy));
  role->ShowName(true, false);
  const Camera& eye = *Camera::Main();
  // Measures how far the name's bone lies from the avatar's position. Subtracting this below puts
  // the head, not the feet, at the wanted distance before the camera.
  const Vector3 head = role->node->NeedInChildren<Bones>()->GetBone("Name")->Position() - role->GetPosition();
  auto isInPicture = [&](float ahead) {
    role->SetPosition(eye.node->Position() + eye.node->Forward() * ahead - head);
    game.player.Seconds(0.1);
    // A hidden board is recognised by its place: its height then lies far outside the picture.
    return std::abs(role->NameBoard()->node->Position().y) < 2;
  };
  EXPECT_TRUE(isInPicture(4));
  EXPECT_FALSE(isInPicture(0.1f));
}
