#pragma once
#include <deque>

#include "client/model/pets/pet_manager.hpp"
#include "client/ui/ui_window.hpp"
#include "engine/base/held.hpp"

class Camera;

// The three stages of a pet side by side, to choose its looks. Opened with [the pet's record].
class PetChooseWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnClose() override;
  void OnDestroy() override;
  void showAvatars();
  void onBtnChangeClicked(Node* button);
  void onBtnCloseClicked();
  void onPetChangeShowRes(const Bytes& ms);

  Held<Qm::PetInfo> pet;
  std::vector<std::shared_ptr<Qm::PetDetail>> petCfgs;  // by stage

 private:
  void ShowStageMarks();
  void ClosePreviews();
  std::vector<Ref<Camera>> cameras;  // one for each stage
};

// Shows, one by one, duplicate pets and the items given instead. Opened with [bag entries].
class PetResolveWindow : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  void setData(BagData entry);
  void OnBtnOkClicked();

  std::vector<BagData> petDatas;

 private:
  void ShowRewardSlot(int slot, int code);
  std::deque<BagData> que;
};
