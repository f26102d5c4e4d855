#pragma once
#include "client/model/couples/couple_data.hpp"
#include "client/ui/child_window.hpp"
#include "engine/base/held.hpp"

// A couple in the wedding hall's list. Its node's name is its index.
class CoupleItem : public ChildWindow {
 public:
  CoupleItem(Node* go, Vector3 pos);
  void SetData(std::shared_ptr<CoupleData> data, OnIntChange selectItem);
  void Hide();
  void Select(bool b);
  void OnClickItem();
  void OnClickMaleIcon();
  void OnClickFemaleIcon();

  Held<CoupleData> m_CouleData;
  OnIntChange m_OnSelectItem;
  Held<RoleData> m_Male, m_Female;
  Vector3 m_RolePos;
};
