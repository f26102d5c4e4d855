/*
 * Follows a wish from the cart through the pool to the personal page, and grants another player's
 * wish on the way. The steps build on each other: the wish made first is the one looked for under
 * MyWish and, after a wait, under HasGift.
 */
#include "tests/client/shop/shopping.hpp"

TEST_F(Shopping, AWishComesTrueAndAnotherIsGranted) {
  const std::string box = "WishPoolWindow/Container/Mask/Wish/Box/",
                    list = box + "WishPool/DragablePanel/Grid/", tab = "PersonalWindow/Mask/Page/Wishes/";
  Pick(0);
  Open("CartWindow");
  Tap(kCart + "Wish");
  WaitFor("GoToWishWindow");
  Tap("GoToWishWindow/Board/Close");
  Lua("Qm.UIManager.OpenWindow('GoToWishWindow', { { [250011] = { [3] = '' } } })");  // roses: a modest wish
  Type("GoToWishWindow/Board/Words", "Roses, please");
  Shot("making");
  Tap("GoToWishWindow/Board/Send");
  Tap("WishTipBox/Mask/Background/Cancel");
  Tap(box + "Toggles/MyWish");
  WaitFor(list + "1/SprIsInpool");
  Tap(box + "Toggles/AllWish");
  Seconds(1);
  Shot("pool");

  const auto gold = Me().Gold;
  Tap(list + "6/BtnLook");
  Seconds(0.5);
  Shot("wish");
  Tap("WishListWindow/Mask/Pay");
  // Granting must both cost gold and take the wish off the list.
  Until("the payment", [&] { return Me().Gold < gold && !Sees(list + "6/BtnLook"); });
  Tap(box + "Toggles/FriendWish");
  WaitFor(box + "Empty");

  // Nothing in this test grants the player's own wish, so this wait leaves time for it to come
  // true.
  Seconds(21);
  Open("PersonalWindow");
  Tap("PersonalWindow/Mask/Tabs/Tab10");
  WaitFor(tab + "HasGift/Scroll View/Grid/1/BtnFinish");
  Shot("tab");
  Tap(tab + "HasGift/btn_gift_log");
  Tap(tab + "HasGift/Scroll View/Grid/1/BtnDel");
  Tap(tab + "NoGift/ButtonWish");
  Tap("WishTip/Board/Close");
}
