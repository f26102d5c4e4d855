#pragma once
#include "client/model/items/bag_data_manager.hpp"
#include "client/net/ears.hpp"
#include "client/protocol/records/couples.hpp"

// The couple's babies as last sent by the server. Created at startup, so it handles each answer before any
// window does.
class BabyManager : public Singleton<BabyManager>, public Ears {
 public:
  using Record = std::shared_ptr<Qm::BabyInfo>;
  static constexpr int kFull = 100;  // maximum of feed, happy and activity

  std::vector<Record> myBabysInfo, oldBabysInfo;  // `oldBabysInfo`: earlier babies, can be taken back
  std::vector<std::shared_ptr<Qm::BabyAvatar>> babyAvatars;
  int m_TaskRefreshTime = 0;  // server time at which the task board changes
  int m_TaskFastCompletePrice = 0;
  std::vector<std::shared_ptr<Qm::BabyTaskObj>> m_TaskList;
  bool m_BabyTaskReady = false, m_BabyEvolutionReady = false, m_BabyTaskRewardReady = false;  // red dots

  BabyManager();
  void Init();  // after sign-in
  std::vector<Record>& MyBabyInfo() { return myBabysInfo; }
  std::vector<Record>& OldBabyInfo() { return oldBabysInfo; }
  Record GetBaby(int id);
  Record GetBabyByGender(int gender);
  Held<Qm::BabyAvatar> GetBabyAvatar(int id);  // by item code
  static bool IsGarment(const Item& item);     // true for baby clothes

  BagData GetItem(int id);
  int GetItemCount(int id);
  std::vector<BagData> GetItems();
  void AddItem(BagData data);
  void DelItem(BagData data);

  static void GetBabyInfo();
  static void SendBabyTaskInfoReq();
  // Called after each change: the scripts update the red dots and the own avatar's baby.
  void CheckBabyReady();

  // Items tried on in the baby shop but not worn yet, one per body part
  std::vector<int>& GetSavedItems(int babyid) { return shopSavedItem[babyid]; }
  void AddSavedItem(int babyid, int itemid);
  void RemoveSavedItem(int babyid, int itemid);
  void ClearSavedItems(int babyid);  // 0: for all babies
  int GetSavedItemCount(int babyid);

  void OnBabyInfoRes(const Bytes& ms);
  void OnBabyUpdateRes(const Bytes& ms);
  void OnBabyAdoptRes(const Bytes& ms);
  void OnBabyCallBackRes(const Bytes& ms);
  void OnBabyFeedRes(const Bytes& ms);
  void OnBabyPlayRes(const Bytes& ms);
  void OnBabyOutRes(const Bytes& ms);
  void OnBabyTaskInfoRes(const Bytes& ms);
  void OnBabyTaskUpdateRes(const Bytes& ms);
  void OnBabyTaskRefreshRes(const Bytes& ms);
  void OnBabyTakeTaskRes(const Bytes& ms);
  void OnBabyCompleteTaskRes(const Bytes& ms);
  void OnBabyTaskGetRewardRes(const Bytes& ms);
  void OnBabyEvolUpRes(const Bytes& ms);
  void OnBabyRenameRes(const Bytes& ms);
  void OnBabyEquipRes(const Bytes& ms);
  void AppReset(Args pars);

 private:
  template <class Reply, class Change>
  void Apply(const Bytes& ms, Change change);

  std::map<int, std::vector<int>> shopSavedItem;
  std::map<int, BagData> _BagItems;
};
