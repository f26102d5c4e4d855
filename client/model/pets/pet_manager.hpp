#pragma once
#include "client/model/items/bag_data_manager.hpp"
#include "client/net/ears.hpp"

namespace Qm {
struct PetDetail;
struct PetInfo;
}  // namespace Qm

// The player's pets as the server last told them. It is made at the start, and so hears each answer before
// any window does.
class PetManager : public Singleton<PetManager>, public Ears {
 public:
  using Record = std::shared_ptr<Qm::PetInfo>;
  static constexpr int kStages = 3, kFull = 100;

  std::vector<Record> pets;
  Held<Qm::PetInfo> currentPet;                 // the one taken along
  bool isLevelUp = false, needMsgFeed = false;  // whoever tells the player clears them

  PetManager();
  void petInfoReq();
  bool petExist(int itemCode);  // one of that kind, at whatever stage
  Record getPet(std::uint32_t id);
  Record getPetByItemCode(int itemCode);
  std::string getPetSkillDesc(Record pet);
  // Shows what became of those rewards that are pets of a kind which the player has already.
  void openPetResolve(std::vector<int> itemCodes, std::vector<int> counts);
  void openPetResolve(std::vector<BagData> datas);
  void TellNews();  // after a round, when there is nothing else to tell: it has grown, or is hungry

  static Held<Qm::PetDetail> Row(int itemCode);
  static int CodeOfStage(int itemCode, int stage) { return itemCode / 10 * 10 + stage; }

  void onPetInfoRes(const Bytes& ms);
  void onPetUpgradeRes(const Bytes& ms);
  void onPetChangeShowRes(const Bytes& ms);
  void onPetRenameRes(const Bytes& ms);
  void onPetFeedRes(const Bytes& ms);
  void onPetEquipRes(const Bytes& ms);
  void ShowOwnPet();  // the scripts bring the own avatar's pet up to date
  void AppReset(Args pars);

 private:
  template <class Reply, class Change>
  void Apply(const Bytes& ms, Change change);
  void TakeAlong(Record pet);
};
