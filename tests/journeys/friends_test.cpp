// Tests how two players find each other and become friends.
#include "client/protocol/messages/friends.hpp"
#include "client/model/friends/social_system_mgr.hpp"
#include "client/model/items/bag_data_manager.hpp"
#include "client/world/avatar/role.hpp"
#include "engine/graphics/camera.hpp"
#include "tests/client/playing.hpp"

namespace {
constexpr int kRose = 25001;
// The search result, the fans and the blocked players appear in the same list, so this path names
// the first row of whichever tab is open.
const std::string kFriends = "SocialSystemWindow/",
                  kFirst = kFriends + "Page/List/View/board/element(Clone)/Row/Left";
const std::string kActions = "SocialSystemMenu/Actions/", kBack = "PersonalWindow/Mask/TopLeft/Return";
}  // namespace

TEST_F(Playing, APlayerFollowsAndBlocksAFriendAndAppearsInARanking) {
  Guest ada(server, "Ada");
  auto& relations = SocialSystemMgr::Ins();
  Tap("CommunityWindow/BottomRight/SocialSystemWindow");
  WaitFor(kFriends + "Page/Empty");
  Shot("friends_empty");
  Type(kFriends + "Wanted", std::to_string(ada.usersn));
  Tap(kFriends + "Find");
  // The row's button depends on the page: here it follows the player found, and on the Blocked tab
  // further down it ends the block.
  Tap(kFirst + "/Act");
  Until("the follow", [&] { return relations.IsFriend(ada.usersn); });
  // Following is one-sided. `IsFriend` is already true before Ada answers, and her own request is
  // what raises the count of fans to 1.
  ada.Send<Qm::CS_PacketFriendAddReq>([&](auto& request) { request.usersn = usersn; });
  Until("a fan", [&] { return relations.myFans() == 1; });
  Tap(kFriends + "Tabs/Fans");
  Tap(kFirst);
  EXPECT_EQ(Text("PersonalWindow/Mask/Page/Details/Name"), "Ada");

  Tap(kActions + "sendgifts");
  WaitFor("PresentWindow");
  Seconds(1);
  Shot("give");
  Qm::UIManager::CloseWindow("PresentWindow");
  Tap(kActions + "blackit");
  Seconds(0.5);
  Shot("block");
  Tap("MessageBoxWindow/Mask/Background/OK");
  WaitFor(kActions + "unblackit");
  // Blocking replaces the menu's entries, so the chat must be gone as soon as `unblackit` is
  // there.
  EXPECT_FALSE(Sees(kActions + "privatechat"));
  Tap(kBack);
  Tap(kFriends + "Tabs/Blocked");
  Tap(kFirst + "/Act");
  Until("the end of the block", [&] { return !relations.IsBlack(ada.usersn); });
  Tap(kFriends + "TopLeft/Back");

  int welcome = 0;
  // The mailbox is read inside `server.Do`, and the number of its last mail becomes the row's
  // name: mail 1 is found at `Grid/1`.
  server.Do([&] { welcome = server.store.Get<Kept::Mailbox>(usersn).last; });
  Tap("CommunityWindow/BottomRight/Email");
  Tap("Email/Container/Mask/EmailAera/Box/Title/Toggle2");
  Tap(Format("Email/Container/Mask/EmailAera/Box/Player/DragablePanel/Grid/{0}", welcome));
  Tap("EmailGiftWindow/Container/Mask/EmailAera/Box/InBox/EmailContent/RewardNomalContainer/btnOk");
  Until("the roses", [] { return BagDataManager::Instance().GetItemNum(kRose) > 0; });
  Tap("Email/Container/TopLeft/btnClose");

  const Vector3 sign = WaitFor("board_rankings")->Position();
  RoleManager::Instance().Self()->SetPosition({sign.x, 0, sign.z - 3});  // puts the player at the sign
  // The sign is projected to the screen after this second, because the point to tap depends on
  // where the camera then is.
  Seconds(1);
  Tap(Vector2(Camera::Main()->WorldToScreen(sign)));
  Tap("RankingWindow/Tabs/friendship");
  Until("the own place", [&] { return Text("RankingWindow/Page/Own/Value") == "5"; });
  Tap("RankingWindow/TopLeft/Back");
  WaitFor("CommunityWindow");
  EXPECT_FALSE(Sees("RoleBoardWindow"));
}

TEST_F(Playing, FriendSearchFindsAnyOnlinePlayerByPartialName) {
  constexpr std::size_t kPage = 50;
  Guest ada(server, "Quillandra");
  server.Do([&] {
    // This is a precondition, not a result: with 50 players or fewer, a search that looks through
    // a single page would find her too.
    EXPECT_GT(server.Players().size(), kPage) << "her place is unknown, so she is on the last page";
  });
  Tap("CommunityWindow/BottomRight/SocialSystemWindow");
  // The small first letter and the missing end check that the search ignores case and accepts part
  // of a name.
  Type(kFriends + "Wanted", "quilland");
  Tap(kFriends + "Find");
  WaitFor(kFirst);
  EXPECT_EQ(Text(kFirst + "/Name"), "Quillandra");
  Type(kFriends + "Wanted", "Nobody at all");
  Tap(kFriends + "Find");
  WaitFor(kFriends + "Page/Empty");
}
