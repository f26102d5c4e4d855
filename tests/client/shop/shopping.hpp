/*
 * Puts a player in the shop with gold to spend and gives shop tests their repeated steps. Taps
 * reach widgets by window path, while the static helpers read the client's own state, so a test
 * can act through the screen and check the result underneath. Work on the server goes through
 * server.Do, and short pauses follow the taps that change a window.
 */
#pragma once
#include "client/model/friends/social_system_mgr.hpp"
#include "client/model/items/bag_data_manager.hpp"
#include "client/protocol/messages/friends.hpp"
#include "client/shop/shelves/shop_item_info.hpp"
#include "client/shop/shelves/shop_normal.hpp"
#include "client/shop/shelves/shop_window.hpp"
#include "tests/client/playing.hpp"

inline const std::string kShop = "ShopWindow/Right/", kCart = "CartWindow/Right/Board/",
                         kLook = "CartSaveWindow/Right/Board/", kYes = "MessageBoxWindow/Mask/Background/OK";

// Juno is in the shop, with more gold than she needs.
struct Shopping : Playing {
  explicit Shopping(const std::string& content = Server::ServerOptions().content) : Playing(content) {
    server.Do([&] { Server::Wallet::Give(server, usersn, Qm::MONEYTYPE::GCASH, 50'000); });
    Tap("CommunityWindow/BottomRight/ShopWindow");
    Seconds(0.5);
  }
  static ShopNormal& Shelves() { return *Qm::UIManager::GetWindow<ShopWindow>()->shopNormal; }
  static RoleData& Me() { return *RoleManager::Instance().SelfData(); }
  static bool Owns(int code) { return BagDataManager::Instance().CheckHasItem(code); }

  int TapInCell(std::size_t place, const char* child) {  // taps a cell's child, and returns the cell's item
    // place counts from 0, so place 2 waits for at least three cells. Indexing sooner would run
    // past the end of the list.
    Until("the cell", [&] { return Shelves().loopSrollView->itemsList.size() > place; });
    Node* cell = Shelves().loopSrollView->itemsList[place]->itemObj.get();
    Tap(PointOf(cell->Find(child)));
    Seconds(0.4);
    return cell->Get<ShopItemInfo>()->_ItemData->ID;
  }
  int TryOn(std::size_t place) { return TapInCell(place, "Preview"); }
  int AddToCart(std::size_t place) { return TapInCell(place, "Buy"); }
  void GoToShop(const std::string& shop) {
    Tap(kShop + "Others");
    Seconds(0.4);
    Shot("doors");
    Tap(kShop + "Doors/Sheet/" + shop);
    Seconds(0.5);
    Shot(shop);
  }
  void DelayAnswers() {  // delays the server's messages by 15 s
    server.Do([&] {
      // The hook does the sending itself. It copies each body into the timer's lambda, because the
      // reference would not last 15 s.
      server.between = [](Session& session, const std::string& body) {
        session.After(15, [body](Session& later) { later.SendBody(body); });
      };
    });
  }
  void FollowPlayer(int other) {
    Client::Send<Qm::CS_PacketFriendAddReq>([&](auto& request) { request.usersn = other; });
    // The list is asked for again so that the client's SocialSystemMgr learns of the new friend,
    // which the wait below depends on.
    Lua("SocialSystemMgr.Ins:SendFriendListReq()");
    Until("a friend", [&] { return SocialSystemMgr::Ins().FindUserInfo(other) != nullptr; });
  }
  void ChooseFriend(const std::string& window, int other) {
    Tap(Format("{0}/Mask/AskLst/friendLst/background/DragablePanel/Grid/{1}/background/Toggle", window,
               other));
  }
};
