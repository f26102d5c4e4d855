#pragma once
#include "client/model/babies/baby_manager.hpp"
#include "client/ui/ui_window.hpp"
#include "client/world/avatar/baby.hpp"
#include "engine/graphics/camera.hpp"
#include "engine/widgets/widgets.hpp"

// Shared by the babies' wardrobe, shop and task board: a baby that tries items on and turns by dragging, and
// the switch to the couple's other baby. Its widgets are below "Mask/BoardLeft".
class BabyOnShow {
 public:
  int m_babyId = 0;  // 0 if the couple has no baby
  Ref<Baby> m_Baby;  // none until downloaded
  Ref<Camera> CameraBaby;
  Ref<Node> m_layerSelect;
  std::vector<Ref<Toggle>> m_ToggleBaby;
  bool Wears(int code) const;

 protected:
  explicit BabyOnShow(UIWindow& window) : window(window) {}
  ~BabyOnShow() = default;
  void OpenPreview(int baby);
  void ClosePreview();
  void Show(std::shared_ptr<BabyData> data);  // replaces the baby shown before
  virtual void OnBabyShown() = 0;

  BabyManager::Record Record() const { return BabyManager::Instance().GetBaby(m_babyId); }
  int OtherBabyId() const;     // id, or 0
  int SelectedBabyId() const;  // id, or 0
  void SelectBabyToggle(int baby);
  std::vector<int> ShownItems() const;  // item codes without default clothes; 0 for a bare part

  bool IsWornByOtherBaby(int code) const;
  void PutOn(int place, int code);
  void MergePartnerChanges();  // updates only parts not changed in this window
  void SendOutfit();
  void RotateBaby(Vector2 delta);

 private:
  UIWindow& window;
  Held<BabyData> awaited;
  std::vector<int> worn;  // last known look, by BabyPart
};
