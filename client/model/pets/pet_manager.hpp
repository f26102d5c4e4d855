#pragma once
#include "client/model/items/bag_data_manager.hpp"
#include "client/net/ears.hpp"

namespace Qm {
struct PetDetail;
struct PetInfo;
}  // namespace Qm

// The player's pets as last sent by the server. Created at startup, so it handles each answer before any
// window does.
class PetManager : public Singleton<PetManager>, public Ears {
 public:
  using Record = std::shared_ptr<Qm::PetInfo>;
  static constexpr int kStages = 3, kFull = 100;

  std::vector<Record> pets;
  Held<Qm::PetInfo> currentPet;                 // the pet that follows the player
  bool isLevelUp = false, needMsgFeed = false;  // cleared once the player was told

  PetManager();
  void petInfoReq();
  bool petExist(int itemCode);  // a pet of that type, at any stage
  Record getPet(std::uint32_t id);
  Record getPetByItemCode(int itemCode);
  std::string getPetSkillDesc(Record pet);
  // Shows the compensation for rewarded pets of a type that the player already has.
  void openPetResolve(std::vector<int> itemCodes, std::vector<int> counts);
  void openPetResolve(std::vector<BagData> datas);
  void TellNews();  // after a round without other news: shows that the pet levelled up or is hungry

  static Held<Qm::PetDetail> Row(int itemCode);
  static int ItemCodeOfStage(int itemCode, int stage) { return itemCode / 10 * 10 + stage; }

  void onPetInfoRes(const Bytes& ms);
  void onPetUpgradeRes(const Bytes& ms);
  void onPetChangeShowRes(const Bytes& ms);
  void onPetRenameRes(const Bytes& ms);
  void onPetFeedRes(const Bytes& ms);
  void onPetEquipRes(const Bytes& ms);
  void ShowOwnPet();  // the scripts update the own avatar's pet
  void AppReset(Args pars);

 private:
  template <class Reply, class Change>
  void Apply(const Bytes& ms, Change change);
  void SetCurrentPet(Record pet);
};
