#pragma once
#include "client/model/items/cart_data.hpp"
#include "client/model/player/role_data.hpp"
#include "client/net/ears.hpp"
#include "client/protocol/records/singing.hpp"

class Item;
class Material;
class Node;
class Role;

// One choice for a starting avatar: item codes worn together.
struct RoleInitialItem {
  RoleInitialItem() = default;
  RoleInitialItem(::Gender gender, RolePart site, std::string name, std::string_view models);  // "101|102"
  RolePart Site = RolePart::One;
  ::Gender Gender = ::Gender::None;
  std::string Name;
  std::vector<int> Models;
};

// Names of the avatars' animation clips in scenes.
struct RoleMotion {
  static constexpr const char *WALK = "walk", *STANDBY = "daiji001", *FLY = "fly", *SIT1 = "zuo_01",
                              *SIT2 = "zuo_02", *TANGYI1 = "tang_01", *TANGYI2 = "tang_02",
                              *MUMA1 = "muma_01", *MUMA2 = "muma_02", *WAWAL = "L_wawa_01",
                              *WAWAR = "R_wawa_01", *SWIM1 = "youyong_01", *SWIM2 = "youyong_02",
                              *SWIM4 = "youyong_04", *HOUSESIT1 = "xf_zuo_01", *HOUSESIT3 = "xf_zuo_03",
                              *HOUSEBED = "xf_bed_01", *HOUSEBED_L = "L_xf_bed_01",
                              *HOUSEBED_R = "R_xf_bed_01";
};

// Players' records and avatars, and the own player.
class RoleManager : public Singleton<RoleManager>, public Ears {
 public:
  static constexpr int TOTAL_PARTS_COUNT = kPartPlaces;

  int Channel = 0;                 // the lobby channel that the player is in
  std::vector<int> newerChannels;  // channels for new players
  int newerLevel = 0;              // level limit of newcomers
  std::map<int, std::string> channelNames;
  bool isLevelUp = false;              // level reached during a match; its window is still pending
  Held<Qm::AnchorInfo> mMyAnchorInfo;  // null unless the player is an anchor
  bool isBindPhoneNumber = false;
  std::string inviteMask;  // the player's invitation code

  RoleManager();
  ~RoleManager() override;

  // The own player
  void SetSelf(int uid, std::string oid);
  int UID() const { return selfUid; }  // 0 before sign-in
  std::string OID() const { return selfOid; }
  void SetSelfData(std::shared_ptr<RoleData> data);
  Held<RoleData> SelfData() const;

  // Records
  void AddRoleData(std::shared_ptr<RoleData> role);  // keeps an existing record
  std::shared_ptr<RoleData> CheckRoleData(std::shared_ptr<Qm::PacketUserInfo> pkt);
  void CheckRoleName(int id, std::string name);
  Held<RoleData> GetRoleData(int id);
  Held<RoleData> GetRoleData(std::string name);

  // Avatars; implemented in client/world/avatar/role_registry.cpp
  void AddRole(int uid, Role* role);
  Maybe<Role> GetRole(int uid);
  Maybe<Role> Self();
  void DestroyRole(int uid);
  void SetExtra(Role* role);  // the avatar of the preview windows
  Maybe<Role> Extra();
  Maybe<Node> RoleRoot() const { return root.get(); }  // default parent of avatars; outlives scenes

  bool InNewerChannel();
  std::string ChannelName();
  std::shared_ptr<CartData> Cart = std::make_shared<CartData>();
  std::shared_ptr<Material> HeadMask();

  struct InitialPart {
    RolePart site;
    std::vector<std::shared_ptr<RoleInitialItem>> items;
  };
  std::vector<InitialPart> GetInitialItems(Gender gender);  // sites in order of first appearance in the table
  std::vector<int> GetDefaultItems(Gender gender);

  void OpenRoleDressing(std::shared_ptr<Item> item);
  void onRoleLevelUp(Args pars);
  void AppReset(Args pars);

 private:
  int selfUid = 0;
  std::string selfOid;
  std::map<int, std::shared_ptr<RoleData>> records;
  std::map<int, Handle> roles;
  Handle extra;
  Ref<Node> root;
  Held<Material> headMask;
};
