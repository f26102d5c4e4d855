#pragma once
#include "client/model/babies/baby_data.hpp"
#include "client/net/ears.hpp"
#include "client/protocol/records/rooms.hpp"

class Baby;
class Role;

// The couple's house while the player is in it: players at home, their avatars, and the babies. Entering and
// leaving is in content/scripts/house. Implemented in client/world/house, since model/ does not know avatars.
class CoupleHouse : public Object, public Ears {
 public:
  using Slot = Qm::PacketSlotUserInfo;
  static constexpr std::size_t kPlaces = 2;  // for players, and for babies

  static inline Held<CoupleHouse> CurrentHouse;               // null outside the house
  static void SetCurrentHouse(std::shared_ptr<CoupleHouse>);  // releases the previous house
  static inline bool iswaitingenterposres = false;            // waiting for a seat: the player cannot walk
  static inline bool isCloseUp = false;                       // true while a baby is fed, shown alone

  CoupleHouse();
  void Init();
  void Release();

  std::vector<std::shared_ptr<BabyData>> m_BabyDatas = std::vector<std::shared_ptr<BabyData>>(kPlaces);
  std::vector<Ref<Baby>> m_Babies = std::vector<Ref<Baby>>(kPlaces);
  int m_CurrentBabyId = 0;                        // the baby that the buttons act on; 0: none
  std::vector<std::shared_ptr<Slot>> m_RoleList;  // players present, as last sent
  std::vector<Ref<Role>> m_Roles = std::vector<Ref<Role>>(kPlaces);  // avatars in the order of `m_RoleList`
  bool enterRoomFinish = false;                                      // scene is loaded

  const std::vector<std::shared_ptr<Slot>>& RoleList() const { return m_RoleList; }
  void SetRoleList(std::vector<std::shared_ptr<Slot>> people);
  Held<Slot> GetSlotInfo(int usersn);
  Maybe<Role> GetRole(int usersn);
  Maybe<Role> GetOtherRole(int usersn);
  Maybe<Baby> GetBaby(int babyid);
  Held<BabyData> GetBabyData(int babyid);
  Maybe<Baby> CurrentBaby();
  Held<BabyData> CurrentBabyData();
  void ChangeSelect(Qm::GENDER gender);

  void UpdateRole();
  void UpdateBaby();
  void UpdateBedPlayers();
  void TryRemoveRole(int index);
  void TryRemoveBaby(int index);
  void ClearRolesAndBaby();

  void OnEnterScene();
  void OnLeaveScene();
  void OnReconnect(Args pars);
  void AppReset(Args pars);

  static void SendEnterCoupleHouse(bool enter);
  static void SendCoupleHouseEnterPos(Qm::SOCIAL_ROOM_POS pos, int point, Vector3 position,
                                      Vector3 direction);

  void OnEnterCoupleHouseRes(const Bytes& ms);
  void OnWalkRes(const Bytes& ms);
  void OnCoupleHouseEnterPos(const Bytes& ms);
  void OnGetBabyInfo(const Bytes& ms);
  void OnBabyAdoptRes(const Bytes& ms);
  void OnBabyCallBackRes(const Bytes& ms);
  void OnBabyFeedRes(const Bytes& ms);
  void OnBabyPlayRes(const Bytes& ms);
  void OnBabyOutRes(const Bytes& ms);
  void OnBabyEvolUpRes(const Bytes& ms);
  void OnBabyRenameRes(const Bytes& ms);
  void onShopBuyRes(const Bytes& ms);

 private:
  Role* MakeRole(const std::shared_ptr<RoleData>& data, const std::shared_ptr<Slot>& slot);
  void ShowBaby(std::size_t place, const std::shared_ptr<Qm::BabyInfo>& info);
  void RemoveBaby(std::size_t place);
};
