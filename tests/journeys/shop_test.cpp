/*
 * Plays one shopping trip through the interface and checks each step against what the client, the
 * server and a second player know. The stages depend on each other: the top tried on first is
 * bought from the look window and later seen in a room, while Ada, who joins midway, receives
 * first a gift by mail and then a present in that room.
 */
#include "client/protocol/messages/shop.hpp"
#include "client/model/rooms/room.hpp"
#include "client/protocol/messages/mail.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/world/avatar/role.hpp"
#include "server/player/mail_kept.hpp"
#include "tests/client/shop/shopping.hpp"
#include "tools/journey/journeys.hpp"

using namespace Qm;
using ShopJourney = Shopping;

TEST_F(ShopJourney, ClothesAreTriedOnBoughtAndGivenAway) {
  Tap(kShop + "Shelves/Tabs/Words/item_01");
  // The gold is read before anything is bought, so the later check can compare it with the price
  // shown in the cart.
  const int top = TryOn(1), coat = PlaceOf(RolePart::Coat), gold = Me().Gold;
  // Trying on changes the extra role alone; the player's own avatar keeps its old coat until the
  // look is paid for.
  EXPECT_EQ(RoleManager::Instance().Extra()->Data()->Avatar[coat], top);
  EXPECT_NE(Me().Avatar[coat], top);
  const int other = AddToCart(2), unwanted = AddToCart(3);
  AddToCart(2);  // picking a timed item again adds nothing
  Seconds(1.5);
  Shot("shop");

  Tap(kShop + "Cart");
  // Cart rows are named after the item, so the path stays right when another row is removed.
  const std::string line = Format("{0}Lines/View/Grid/{1}/", kCart, other);
  for (int step = 0; step < 3; ++step) Tap(line + "Days/More");
  EXPECT_EQ(Text(line + "Days/Label"), "Forever");
  Shot("cart");
  Tap(Format("{0}Lines/View/Grid/{1}/Remove", kCart, unwanted));
  // The price must be read after the duration is set and before paying, as it has to match the
  // gold that is taken.
  const int price = std::stoi(Text(line + "Price"));
  Tap(kCart + "Pay");
  Until("the purchase", [&] { return Owns(other); });
  EXPECT_EQ(Me().Gold, gold - price);
  EXPECT_FALSE(Owns(unwanted));

  Tap(kShop + "Look");
  WaitFor(kLook + "Pay");
  Shot("look");
  Tap(kLook + "Pay");
  Until("the new top", [&] { return Me().Avatar[coat] == top; });

  Guest ada(server, "Ada");
  FollowPlayer(ada.usersn);
  const int gift = AddToCart(4);
  Tap(kShop + "Cart");
  Tap(kCart + "Give");
  Tap(kYes);
  ChooseFriend("GiftGiving", ada.usersn);
  Type("GiftGiving/Mask/Msg", "For the next round 🎁");
  Shot("give");
  Tap("GiftGiving/Mask/BtnOk");
  Until("an empty cart", [] { return RoleManager::Instance().Cart->CartItems.empty(); });
  auto letters = ada.Ask<CS_PacketNoteListRes, CS_PacketNoteListReq>()->notelist;
  // The cart held the gift alone, so the letter must list exactly that one item.
  EXPECT_EQ(letters.at(0)->pid, std::vector{gift});
  server.Do([&] {
    const auto& letter = *server.store.Get<Kept::Mailbox>(ada.usersn).letters.back();
    // The emoji typed at the end, and the space before it, are gone from the text the server
    // keeps.
    EXPECT_TRUE(letter.text.ends_with("For the next round")) << letter.text;
  });

  Tap("ShopWindow/TopLeft/Back");
  OpenARoom(*this);
  const auto room = Room::CurrentRoom();
  ada.Send<CS_PacketRoomEtnerReq>([&](auto& request) { request.roomno = room->RoomInfo->roomno; });
  Until("Ada in the room", [&] { return room->GetRole(ada.usersn) != nullptr; });
  EXPECT_EQ(room->GetMyRole()->Data()->Avatar[coat], top);
  const int purse = Me().Gold;
  Tap("DanceWaitingWindow/Container/BottomRight/Grid/Gift");
  Seconds(0.5);
  Tap("PresentWindow/Mask/Board/item_list/item_0");
  Tap("PresentSendWindow/Mask/Board/Information/btn_send");
  auto row = [](int i) {
    return Format("PresentChoosePlayerWindow/Mask/Board/player_list/Grid/player_{0}", i);
  };
  // The search below ends only at Ada's name, so the list has to be there before it starts.
  WaitFor(row(0));
  int hers = 0;  // Ada's row; inhabitants may be listed above her
  while (Text(row(hers) + "/Content/lab_name") != "Ada") ++hers;
  Tap(row(hers));
  Until("the present", [&] { return Me().Gold < purse && !Sees("PresentSendWindow"); });
  Seconds(0.7);
  Shot("present");
  const auto seen = ada.Heard<CS_PacketItemSendPresentRes>();
  ASSERT_EQ(seen.size(), 1u);
  EXPECT_EQ(seen[0]->sourcesn, usersn);
  EXPECT_EQ(seen[0]->targetsn, ada.usersn);
}
