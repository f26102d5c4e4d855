// A window keeps its state when the player returns to it, and starts fresh when it is opened again.
#include <ranges>

#include "client/protocol/messages/babies.hpp"
#include "engine/widgets/widgets.hpp"
#include "server/couples/couples.hpp"
#include "server/player/mail.hpp"
#include "server/player/relations.hpp"
#include "server/town/inhabitants.hpp"
#include "tests/client/signing_in.hpp"

using namespace Qm;

namespace {

// Reads a window's state from its live widgets into sorted sets, so that states taken at two
// moments compare equal whatever order the widgets are found in.
struct ReturningToAWindow : Playing {
  static std::set<std::string> SelectedTabs(const std::string& window) {
    std::set<std::string> on;
    // Inactive toggles are left out, so a choice on a hidden page does not count. The node's path
    // serves as the key because it tells tabs of the same name apart.
    for (auto* tab : UIManager::GetWindow(window)->Root->AllInChildren<Toggle>())
      if (tab->IsActive() && tab->Value()) on.insert(tab->node->Path());
    return on;
  }
  // Returns a window's selected tabs and its lists' texts, except numbers and dance rooms, which change by
  // themselves.
  static std::set<std::string> StableTexts(const std::string& window) {
    const Ref<Node> root = UIManager::GetWindow(window)->Root;
    std::set<std::string> seen = SelectedTabs(window);
    if (window == "DanceHallWindow") return seen;
    for (auto* list : root->AllInChildren<ScrollView>())
      for (auto* label : list->node->AllInChildren<Label>()) {
        const auto corners = label->WorldCorners();  // hidden rows have no size
        // One digit anywhere excludes the whole text: "Level 12" is dropped just like "12".
        const bool isNumber = label->Text().find_first_of("0123456789") != std::string::npos;
        if (label->IsVisible() && corners[1].y > corners[0].y && !isNumber) seen.insert(label->Text());
      }
    return seen;
  }
  // Drags each active list that can move by 150 units over half a second, then waits a second so
  // that the rows are at rest before anyone reads them. Lists too short to scroll are skipped, so
  // a window without rows stays as it was.
  void Scroll(const std::string& window) {
    for (auto* list : UIManager::GetWindow(window)->Root->AllInChildren<ScrollView>())
      if (list->IsActive() && list->CanMoveVertically()) {
        // The drag starts from the middle of the panel's parent, as the panel itself moves with
        // the rows.
        const Vector2 middle = PointOf(list->GetPanel()->node->Parent());
        Drag(middle, middle + Vector2(0, 150), 0.5);
      }
    Seconds(1);
  }
};

}  // namespace

TEST_F(ReturningToAWindow, RestoresTabsFiltersAndScrolledRows) {
  const std::string wishes = "WishPoolWindow/Container/Mask/Wish/Box/Toggles/";
  server.Do([&] {
    // Fills the account before any window opens: a married couple with a grown tree, a baby
    // request, followers and a bag of clothes. Without such rows many lists would be too short to
    // scroll.
    auto& partner = Server::Inhabitants::Named(server, "Theolo");
    const int couple = Server::Couples::Join(server, usersn, partner.usersn, "Next Dance");
    Server::Couples::Get(server, couple).status = COUPLE_STATUS::COUPLE_STATUS_MARRIAGE;
    Server::Couples::Grow(server, couple, 5000);
    partner.Ask<CS_PacketBabyAdoptReq>(0);
    for (Session* one : Server::Inhabitants::All(server))
      Server::Relations::AddFollower(server, usersn, one->usersn);
    // The filter stands before `take`, so the sixty garments are counted among those with an offer
    // and not among all in the catalogue.
    auto isSold = [&](auto* thing) { return server.catalogue.OfferOf(thing->id); };
    for (auto* garment : server.catalogue.Items(static_cast<int>(BIGTYPE::BIGTYPE_AVATAR)) |
                             std::views::filter(isSold) | std::views::take(60))
      Server::Bag::Give(server, usersn, garment->id, 1);
  });
  // Each window comes with the tabs to tap, in this order. An empty list, as for
  // BadgePreviewWindow, means that scrolling alone has to change what is seen.
  const std::pair<std::string, std::vector<std::string>> windows[] = {
      {"DanceHallWindow", {"HallWindow/Left/Dancing/Mode2", "HallWindow/BottomLeft/Waiting/Toggle"}},
      {"SingHallWindow", {"HallWindow/Left/Singing/Anchors"}},
      {"ShopWindow",
       {"ShopWindow/Left/Male", "ShopWindow/Right/Shelves/Tabs/Things",
        "ShopWindow/Right/Shelves/Tabs/Words/item_01"}},
      {"BagWindow", {"BagWindow/Right/Page/Extras", "BagWindow/Right/Page/Kind3"}},
      {"BabyShopWindow", {"BabyShopWindow/Mask/BottomRight/ShopBaby/Tabs/Words/item_01"}},
      {"FriendShipWindow", {"FriendShipWindow/mask/left/Grid/rank"}},
      {"TaskWindow", {"TaskWindow/Tabs/Growth"}},
      {"PersonalWindow", {"PersonalWindow/Mask/Tabs/Tab6"}},
      {"WishPoolWindow", {wishes + "FriendWish"}},
      {"WaWaJiRankWindow", {"WaWaJiRankWindow/mask/TogRankAll"}},
      {"LadderWindow", {"LadderWindow/Page/Fights"}},
      {"RankingWindow", {"RankingWindow/Tabs/level"}},
      {"SocialSystemWindow", {"SocialSystemWindow/Tabs/Nearby"}},
      {"BadgePreviewWindow", {}},
      {"MuseumWindow", {"MuseumWindow/Container/Center/tab/ToggleNear"}},
      {"GuildWindow", {"GuildWindow/Mask/Bottom/TopGuildButtons/My_App"}},
      {"LoversTreeWindow",
       {"LoversTreeWindow/Container/BottomRight/Panel/couple(Clone)/br/ButtonToMyLoveTree"}}};
  for (auto& [window, tabs] : windows) {
    SCOPED_TRACE(window);
    Open(window);
    Seconds(1);
    // `fresh` holds tabs and texts and is compared with the state after tapping and scrolling.
    // `usual` holds the tabs alone and is compared with the window when it is opened anew.
    const auto fresh = StableTexts(window), usual = SelectedTabs(window);
    for (auto& tab : tabs) {
      Tap(tab);
      Seconds(0.7);
    }
    Scroll(window);
    const auto left = StableTexts(window);
    // Guards the checks below: if tapping and scrolling had changed nothing, a window that forgets
    // everything would pass them too.
    EXPECT_NE(left, fresh);
    // Both ways start from the same window and must lead back to the same state. The second one
    // also leaves the wedding hall early and opens it again, so the way back is tried after a
    // hasty change of windows.
    const std::pair<std::string, std::function<void()>> ways[] = {
        {"more diamonds",
         [&] {
           Tap("TopUI/Riches/Riches/Diamond");
           Tap("FirstPaySurprise/Mask/Board/btn_pay");
         }},
        {"the weddings", [&] {
           Open("WeddingHallWindow");
           UIManager::ReturnOpenWindow();  // leaves the window before much has loaded
           Frames(10);
           UIManager::OpenWindow("WeddingHallWindow");
         }}};
    for (auto& [way, leave] : ways) {
      leave();
      // Makes sure that the window was really left. Otherwise the comparison after the return
      // could succeed without any return.
      Until(way, [&] { return UIManager::Instance().CurOpenWindow() != window; });
      Seconds(1);
      UIManager::ReturnOpenWindow();
      // Polls instead of comparing once, since rows may still be loading after the return. `left`
      // is not taken again for the second way, so changes from the first return would show up
      // there.
      Until(way + " leads back", [&] { return StableTexts(window) == left; });
    }
    // Goes to CommunityWindow first, so that the next opening is a new visit and not a step back.
    UIManager::OpenWindow("CommunityWindow");
    Open(window);
    Seconds(1);
    // MuseumWindow is the exception: its tabs must still differ from the usual ones after a new
    // opening, while the tabs of the other windows must equal them. Scrolled rows are not compared
    // here.
    const bool remembersByItself = window == "MuseumWindow";
    EXPECT_EQ(SelectedTabs(window) == usual, !remembersByItself) << "opened anew";
    UIManager::OpenWindow("CommunityWindow");
  }
}

TEST_F(ReturningToAWindow, FromARoomRestoresTheHallsTabAndFilter) {
  Open("DanceHallWindow");
  Tap("HallWindow/Left/Dancing/Mode3");
  Tap("HallWindow/BottomLeft/Waiting/Toggle");
  Seconds(1);
  // Taken before the room is entered, as the tabs can be read only from the hall's own window.
  const auto left = SelectedTabs("DanceHallWindow");
  Tap("HallWindow/Page/Scroll View/Grid/room_9_06");
  Tap("DanceWaitingWindow/Container/TopLeft/Return");
  WaitFor("HallWindow/Left");
  Seconds(1);
  EXPECT_EQ(SelectedTabs("DanceHallWindow"), left);
}

// Changes tabs as one account, then signs in as Ben with the same client. Choices kept in the
// client's memory must not reach the second account.
TEST_F(ReturningToAWindow, AnotherAccountStartsWithDefaultTabs) {
  const std::string mail = "Email/Container/Mask/EmailAera/Box/";
  Guest ben(server, "Ben");
  Open("MuseumWindow");
  Tap("MuseumWindow/Container/Center/tab/ToggleNear");
  Open("RankingWindow");
  Tap("RankingWindow/Tabs/level");
  int letter = 0;
  server.Do([&] {
    Qm::PacketNoteInfoLite gift;
    Server::Mail::Attach(gift, 25001, 1);
    Server::Mail::Send(server, usersn, gift, "For you");
    // The number is read right after sending, inside the same server task, because the letter's
    // row in the list is named after it.
    letter = server.store.Get<Kept::Mailbox>(usersn).last;
  });
  Open("Email");
  Tap(mail + "Player/DragablePanel/Grid/" + std::to_string(letter));
  WaitFor("EmailGiftWindow");

  server.Do([&] {
    // Ben's mailbox is emptied first, so that the letter sent next is the only one in it.
    server.store.Get<Kept::Mailbox>(ben.usersn).letters.clear();
    Server::Mail::Send(server, ben.usersn,
                       Server::Mail::MakeLetterHead(server, usersn, NOTE_TYPE::NOTE_TYPE_SEND), "Hi");
  });
  SignInAs(*this, ben.usersn);
  WaitFor("CommunityWindow/BottomRight", 60);
  Open("MuseumWindow");
  // MuseumWindow keeps its tab between openings for one player, so this is where a choice left
  // over from the first account would show.
  EXPECT_TRUE(
      SelectedTabs("MuseumWindow").contains("NormalUI/Camera/MuseumWindow/Container/Center/tab/ToggleKtv"));
  Open("RankingWindow");
  EXPECT_TRUE(SelectedTabs("RankingWindow").contains("NormalUI/Camera/RankingWindow/Tabs/popularity"));
  Open("Email");
  // No tab is tapped after the sign-in, so this mark has to come from opening the window.
  WaitFor(mail + "Title/Toggle2/select");
}
