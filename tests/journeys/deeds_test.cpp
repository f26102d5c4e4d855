// Tests tasks that need no dancing, finished by taps.
#include "client/model/friends/social_system_mgr.hpp"
#include "client/model/tasks/task_manager.hpp"
#include "tests/client/karaoke/in_song.hpp"
#include "tests/client/shop/shopping.hpp"

namespace {

// Leads one player through four tasks in a row: following three guests, buying an item, sending
// three chat messages and listening to a song. The constants are the task numbers that
// WaitUntilFinished looks for in the client's list. Each step leaves its window before the next
// begins, since later taps need the square or the chat in view.
constexpr int kChat = 5, kHearASong = 4, kBuy = 102, kFollow = 103;

struct DeedsJourney : InSong {
  void WaitUntilFinished(int task) {
    // The number must be listed exactly once; a duplicate entry would let the wait run out.
    Until(
        Format("task {0}", task),
        [&] { return std::ranges::count(TaskManager::Instance().canGetTasks, task) == 1; }, 150);
  }
};

}  // namespace

TEST_F(DeedsJourney, FollowingBuyingChattingAndListeningFinishTasks) {
  const std::string friends = "SocialSystemWindow/",
                    floor = "ChatWindow/Container/Bottom/RightFloorArea/multi/txt/";
  Guest ben(server, "Ben"), cleo(server, "Cleo"), dan(server, "Dan");
  Tap("CommunityWindow/BottomRight/SocialSystemWindow");
  for (Guest* guest : {&ben, &cleo, &dan}) {
    // Empties the field, which still holds the previous guest's number from the second round on.
    WaitFor(friends + "Wanted")->Get<InputField>()->SetValue("");
    Type(friends + "Wanted", std::to_string(guest->usersn));
    Tap(friends + "Find");
    Tap(friends + "Page/List/View/board/element(Clone)/Row/Left/Act");
    Until("the follow", [&] { return SocialSystemMgr::Ins().IsFriend(guest->usersn); });
  }
  WaitUntilFinished(kFollow);
  Tap(friends + "TopLeft/Back");

  Tap("CommunityWindow/BottomRight/ShopWindow");
  Until("the shelves", [] {
    const auto shop = Qm::UIManager::GetWindow<ShopWindow>();
    // Checked from left to right, so nothing is read from a window or shelf that does not exist
    // yet.
    return shop && shop->shopNormal && shop->shopNormal->loopSrollView->itemsList.size() > 0;
  });
  Seconds(1);
  Tap(PointOf(
      Qm::UIManager::GetWindow<ShopWindow>()->shopNormal->loopSrollView->itemsList[0]->itemObj->Find("Buy")));
  Seconds(1);
  Tap(kShop + "Cart");
  Tap(kCart + "Pay");
  WaitUntilFinished(kBuy);
  Qm::UIManager::ReturnOpenWindow();
  // Goes back once more if another window still hides the square.
  if (!Sees("CommunityWindow")) Qm::UIManager::ReturnOpenWindow();

  Lua("Helper.OpenTraceWindowById(4, nil)");  // like a tap on the task's "Go" button
  for (auto* words : {"Hello!", "Who sings tonight?", "I am coming."}) {
    Type(floor + "InputChat", words);
    Tap(floor + "ButtonSend");
    Seconds(3);
  }
  WaitUntilFinished(kChat);
  Qm::UIManager::CloseWindow("ChatWindow");

  Microphone::StandIn(nullptr);
  ListenToInhabitant();
  WaitUntilFinished(kHearASong);
}
