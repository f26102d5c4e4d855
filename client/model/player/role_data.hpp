#pragma once
#include "client/core/callbacks.hpp"
#include "client/model/player/role_parts.hpp"
#include "client/protocol/messages/account.hpp"
#include "client/protocol/records/players.hpp"
#include "client/protocol/records/rooms.hpp"

class Image;

// Data of one player, shared by all views: identity, levels, balances, social links, room state, and the
// three part arrays with the avatar's outfit.
class RoleData : public Object {
 public:
  using Parts = std::vector<int>;  // item codes by place, 0 for none; always 61 of them

  int Exp = 0, Level = 0;
  int CharmLevel = 0, Charm = 0;
  int PopularLevel = 0, Popularity = 0;
  int Constell = 0;
  std::string Name, Sign;
  ::Gender Gender = ::Gender::None;
  std::int64_t Birth = 0;                    // seconds since 1970
  Parts Avatar = Parts(kPartPlaces);         // worn now
  Parts DefaultAvatar = Parts(kPartPlaces);  // used where nothing is worn
  Parts TempAvatar = Parts(kPartPlaces);     // for scripts
  int Gold = 0, Diamond = 0;                 // changed through the operations below
  bool HasFirstPay = false;
  std::string Address;
  int PayNum = 0, VIPLevel = 0, ConsumeLevel = 0, ConsumeExp = 0;
  unsigned CoupleID = 0;
  Qm::COUPLE_STATUS CoupleStatus{};
  int CoupleLv = 0;
  int Tili = 0, TiliNextSec = 0;  // stamina; server time of its next point, 0 if none is due
  std::vector<int> BadgeIdLst, MuseumList;
  int PetID = 0, PersonalBoardID = 0;
  Held<Qm::PetInfo> PetInfo;
  Held<Qm::BabyInfo> BabyInfo;
  int ID = 0;  // the user number
  int PartyDanceCoin = 0, TumblerPlayCnt = 0;
  bool RefuseLover = false, RefuseOrderEmail = false;
  int HeadIcon = 0;  // a built-in picture or a portrait: see Likeness
  std::string HeadIconUrl, HeadIconMd5;
  bool RefuseMountInvite = false, RefuseMountRequire = false;
  std::vector<std::shared_ptr<Qm::PenInfo>> PenInfo;  // chat pens and bubble skins
  int LotteryJiFen = 0;
  std::vector<Qm::ROOMKIND> mWeddingRoom;  // wedding rooms that the player may use
  unsigned mbuildrolesec = 0;              // creation time, seconds since 1970
  int mGodNum = 0, mFansNum = 0;           // followed players, followers
  Qm::TEAMIDX mTeamIdx{};
  Qm::FLY_STATE mFlyState{};
  int mRoomTopCode = 0, mRoomTopTime = 0;  // room-top prop in force, and the server second at which it ends
  int mDriver = 0;                         // player number of the ride's driver
  std::vector<int> mPassengers;
  Held<Qm::PacketGuildInfo> GuildInfo;
  std::map<int, bool> RoomItemStates;          // room props in use
  std::vector<int> GiftItemCode, GiftItemNum;  // gifts received, and how many of each
  std::int64_t RegisterTime = 0;

  int MountID() const { return Avatar.at(PlaceOf(IndependentPart::Mount)); }
  void SetMountID(int id) { Avatar.at(PlaceOf(IndependentPart::Mount)) = id; }
  int BaozuoID() const { return Avatar.at(PlaceOf(IndependentPart::Baozuo)); }
  void SetBaozuoID(int id) { Avatar.at(PlaceOf(IndependentPart::Baozuo)) = id; }
  int Color() const { return Avatar.at(PlaceOf(IndependentPart::Skin)); }
  void SetColor(int id) { Avatar.at(PlaceOf(IndependentPart::Skin)) = id; }
  int DefaultColor() const { return DefaultAvatar.at(PlaceOf(IndependentPart::Skin)); }
  void SetDefaultColor(int id) { DefaultAvatar.at(PlaceOf(IndependentPart::Skin)) = id; }

  int GetAvatar(RolePart part);
  int GetAvatar(IndependentPart part);
  static void CopyAvatar(Parts& outAvatar, const Parts& inAvatar);  // throws if the target is shorter
  bool CanFly();
  bool isFlying();
  bool CanUseWeddingScene(int id);
  bool GetItemUsedStates(int id);
  void ResetBadgeLst(int badgeId, bool inUse);
  void UpdateMuseumList(bool add, int id);
  std::vector<std::shared_ptr<Qm::PenInfo>> GetPenInfo();
  std::vector<int> GetGiftItemCode();
  std::vector<int> GetGiftItemNum();

  // Head icons: an uploaded photo, or a built-in picture without one or while it loads
  static std::string StandFilePath(std::string path);
  static void CreateDirectory(std::string path);
  static std::string GetHeadIconFolder();
  static void SetHeadIconByPath(Image* texture, std::string path, std::string md5);
  static void GetHeadIcon(int id, Image* texture, int iconid, std::string url, std::string md5);

  // Balances may fall below 0. The overlay shows changes of the own player.
  void SetGold(int num);
  void AddGold(int num);
  void ReduceGold(int num);
  void SetDiamond(int num);
  void AddDiamond(int num);
  void ReduceDiamond(int num);

  static std::shared_ptr<RoleData> GetRoleData(std::shared_ptr<Qm::PacketUserInfo> pkt);
  static std::shared_ptr<RoleData> GetRoleData(std::shared_ptr<Qm::PacketSlotUserInfo> pkt);
  static std::shared_ptr<RoleData> CreateFormData(std::shared_ptr<RoleData> data);  // a copy to dress up
  static std::shared_ptr<RoleData> CreateFormGender(::Gender gender, std::vector<int> avatar);
  static std::shared_ptr<RoleData> CreateFormID(int id, std::string nickname);

  // The scripts fill records from messages.
  void UpdateUserInfo(std::shared_ptr<Qm::PacketUserInfo> pkt);
  void UpdateSlotUserInfo(std::shared_ptr<Qm::PacketSlotUserInfo> pkt);
  void UpdateNpcInfo(std::shared_ptr<Qm::NpcInfo> npc);
  void UpdateUserInfoDetail(std::shared_ptr<Qm::CS_PacketUserinfoDetailRes> pkt);
  void UpdateUpdateInfo(std::shared_ptr<Qm::PacketUpdateInfo> pkt);
  void UpdateLevelInfo(int addexp, int newlevel);
  int CurLoginDay();

 private:
  void RefreshShownBalance() const;
};
