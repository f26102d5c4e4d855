#pragma once
#include "client/model/babies/baby_manager.hpp"
#include "client/ui/ui_window.hpp"
#include "client/world/avatar/baby.hpp"
#include "engine/graphics/camera.hpp"
#include "engine/widgets/widgets.hpp"

// What the windows that dress babies share: one of the couple's on its pedestal, where it tries things on and
// turns under the finger, and the switch to the other one. All of it stands below "Mask/BoardLeft".
class BabyOnShow {
 public:
  int m_babyId = 0;  // 0: the couple has none
  Ref<Baby> m_Baby;  // none until its files are here
  Ref<Camera> CameraBaby;
  Ref<Node> m_layerSelect;
  std::vector<Ref<Toggle>> m_ToggleBaby;
  bool Wears(int code) const;

 protected:
  explicit BabyOnShow(UIWindow& window) : window(window) {}
  ~BabyOnShow() = default;
  void Enter(int baby);
  void Leave();
  void Show(std::shared_ptr<BabyData> data);  // in place of the one before
  virtual void OnShown() = 0;

  BabyManager::Record Record() const { return BabyManager::Instance().GetBaby(m_babyId); }
  int Other() const;   // the other baby's id, or 0
  int Chosen() const;  // on the switch
  void MarkChoice(int baby);
  std::vector<int> Look() const;  // place by place, without what it came in; 0 where it wears nothing

  bool IsWornByTheOther(int code) const;
  void PutOn(int place, int code);
  void FollowPartner();  // who may have dressed it, too: in what she has not changed herself
  void SendLook();
  void Turn(Vector2 delta);

 private:
  UIWindow& window;
  Held<BabyData> awaited;
  std::vector<int> worn;  // as it was last known, by BabyPart
};
