/*
 * Checks the client's records without any window: item bindings, the bag, known players and room
 * slots. The tests fill the shared managers directly and then query them, including with damaged
 * texts, unknown numbers and empty slots. The fixture gives up the current room before it empties
 * the singletons and the world, so nothing carries over to the next test.
 */
#include "client/model/items/bag_data_manager.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/protocol/records/items.hpp"
#include "tests/client/world/town.hpp"

namespace {

// Registers the item with the item manager as well, so that the bag can look up its kind by
// number.
std::shared_ptr<Item> CreateItem(int id, int type, int subType, BagType counted = BagType::NUM) {
  auto item = std::make_shared<Item>();
  item->ID = id;
  item->Type = type;
  item->SubType = subType;
  item->BagType = static_cast<unsigned>(counted);
  ItemDataManager::Instance().AddItem(item);
  return item;
}

struct ClientData : testing::Test {
  ~ClientData() override {
    Room::SetCurrentRoom(nullptr);
    Singletons::Clear();
    World::Clear();
  }
};

}  // namespace

TEST_F(ClientData, ItemBindingsAreParsedAndDamagedOnesIgnored) {
  Item item;
  item.ID = 7;
  item.Avatar = "wings";
  // A bar separates the pairs, and a star separates the two names within a pair.
  item.SetBinding("LeftWing*Bip01 Spine|RightWing*Bip01 Neck", "");
  EXPECT_EQ(item.BindingInfo().size(), 2u);
  item.bindings.clear();
  // A lone word without a star is accepted in this one case, while other texts without a star give
  // no pair.
  item.SetBinding("parent", "");
  ASSERT_EQ(item.bindings.size(), 1u);
  EXPECT_EQ(item.bindings[0].second, "parent");
  using Pairs = decltype(item.bindings);
  const std::pair<const char*, Pairs> damaged[] = {
      {"", {}}, {"|", {}}, {"a|b", {}}, {"a*b*c|", {{"a", "b"}}}, {"a*b|a*c|d", {{"a", "b"}}}};
  for (auto& [text, pairs] : damaged) {
    item.bindings.clear();
    item.SetBinding(text, "");
    EXPECT_EQ(item.bindings, pairs) << text;
  }
}

TEST_F(ClientData, TheBagCountsAndUsesUpItems) {
  CreateItem(1, 0, 1);
  CreateItem(2, 0, 2, BagType::TIME);
  auto& bag = BagDataManager::Instance();
  bag.BagLimit = 3;
  // The result tells whether the item is new to the bag. The second call returns false and sets
  // the number to 4 rather than adding to it.
  EXPECT_TRUE(bag.UpdateBagItem({1, 5}));
  EXPECT_FALSE(bag.UpdateBagItem({1, 4}));
  EXPECT_TRUE(bag.UpdateBagItem({2, -1}));
  EXPECT_EQ(bag.GetItemNum(1), 4);
  EXPECT_TRUE(bag.CheckHasItem(2));
  // The limit counts kinds, not pieces. With two kinds owned, one more makes 3, which still fits;
  // two more make 4, which does not.
  EXPECT_FALSE(bag.CheckBagExtends(1));
  EXPECT_TRUE(bag.CheckBagExtends(2));
  bag.UseItem(1, 3);
  EXPECT_EQ(bag.GetItemNum(1), 1);
  bag.UseItem(1, 9);  // uses more items than the player owns
  // The number stops at 0 and does not become negative, though 9 were asked for and 1 was left.
  EXPECT_EQ(bag.GetItemNum(1), 0);
  EXPECT_EQ(bag.GetHairItems().size(), 0u);
  EXPECT_EQ(bag.GetCoatItems().size(), 1u);
  EXPECT_EQ(bag.GetItemNum(4711), 0);
}

TEST_F(ClientData, PlayersAreFoundByNumberAndName) {
  auto& players = RoleManager::Instance();
  auto data = Town::MakePlayer(12, "Mika", Gender::Girl);
  players.AddRoleData(data);
  players.AddRoleData(Town::MakePlayer(12, "Impostor", Gender::Boy));
  // The first record for a number stays, and the later one with the same number is ignored.
  EXPECT_EQ(players.GetRoleData(12), data);
  EXPECT_EQ(players.GetRoleData("Mika"), data);
  players.CheckRoleName(12, "Mikan");  // known players keep their names
  EXPECT_EQ(data->Name, "Mika");
  EXPECT_FALSE(players.GetRoleData(99));
}

TEST_F(ClientData, ARoomMapsPlayersToSlots) {
  auto room = std::make_shared<Room>();
  room->RoomInfo = std::make_shared<Qm::PacketRoomInfo>();
  Room::SetCurrentRoom(room);
  // A room without players answers with fixed values: -1 for an unknown player's slot and 0 for
  // the player in a slot, also when the slot number is negative or far too large.
  EXPECT_EQ(room->IDSlot(5), -1);
  EXPECT_EQ(room->SlotID(3), 0);
  EXPECT_EQ(room->SlotID(-1), 0);
  EXPECT_EQ(room->SlotID(4000), 0);
  EXPECT_EQ(room->PlayerTeam(5), 0);
  EXPECT_FALSE(room->GetRole(5));
  for (int i = 0; i < 6; ++i) {
    auto slot = std::make_shared<Room::Slot>();
    slot->baseinfo = std::make_shared<Qm::PacketBaseInfo>();
    slot->slotstate = Qm::SLOT_STATE::STATE_EXIST;
    // Slot 2 is occupied but has no player number; the others hold 100, 101, 103, 104 and 105.
    slot->baseinfo->usersn = i == 2 ? 0 : 100 + i;
    room->Players.push_back(slot);
  }
  EXPECT_EQ(room->IDSlot(104), 4);
  // The list may contain empty pointers, which both the lookup and the count below have to pass
  // over.
  room->Players[2] = nullptr;
  EXPECT_EQ(room->SlotID(2), 0);
  EXPECT_EQ(room->GetWatchPlayerCount(), 2);
}
