/*
 * Adapts the normal shelves to a baby's clothes. Wake() lays out the baby's own categories,
 * Start() hides the controls that have no use here, and the two gender handlers switch the shelves
 * through Show(). Cells are filled with the help of ShopWindow, which also supplies the id of the
 * baby.
 */
#include "client/model/shop/shelf_texts.hpp"
#include "client/shop/shelves/shop_item_info.hpp"
#include "client/shop/shelves/shop_normal.hpp"
#include "client/shop/shelves/shop_window.hpp"

using enum ShopClassification;

CLASS(ShopBaby, ShopNormal);
FIELDS(ShopBaby, _babyshop);

void ShopBaby::Wake() {
  // ShopNormal::Wake() is passed over on purpose of the tables below, which must be in place
  // before OnAwake() runs.
  LuaBehaviour::Wake();
  _SecondClassificationNum = {3, 1, 0, 0};
  _SecondClassificationIndex = {SC_BabyHair, SC_BabyBody, SC_BabyFace, SC_BabyWing, SC_BabyWing, SC_BabyWing};
  _SecondClassificationName = {Texts::kHair, Texts::kClothes, Texts::kFace, Texts::kBabyWings};
  ShopType = ShopItem::kBabyShop;
  OnAwake();
}

void ShopBaby::Start() {
  ShopNormal::Start();
  _babyshop = m_Shop;
  male->node->SetActive(false);
  female->node->SetActive(false);
  // The first two tabs stay; with five of them, those at 2, 3 and 4 are hidden.
  for (std::size_t i = 2; i < firstClassification.size(); ++i) firstClassification[i]->node->SetActive(false);
  if (Node* caption = node->Find("Left/SexLab")) caption->SetActive(false);
}

void ShopBaby::Show(::Gender gender) {
  _isSelfGender = true;
  // The window and the shelves each keep a gender, and both must agree before the items are filled
  // in again.
  m_Shop->_Gender = _Gender = gender;
  UpdateShopItems(true);
}

void ShopBaby::OnMale() {
  SCRIPTED(ShopBaby, OnMale);
  Show(Gender::Boy);
}

void ShopBaby::OnFemale() {
  SCRIPTED(ShopBaby, OnFemale);
  Show(Gender::Girl);
}

void ShopBaby::OnRefresh() {
  SCRIPTED(ShopBaby, OnRefresh);
  m_Shop->OnRefresh1();
}

void ShopBaby::OnRefreshItem(Node* go, Value data) {
  SCRIPTED(ShopBaby, OnRefreshItem, go, data);
  m_Shop->OnRefreshItem(go, data);
  go->Need<ShopItemInfo>()->SetData(data.To<std::shared_ptr<ShopItem>>(),
                                    {m_Shop.get(), &ShopWindow::OnSelectItem}, m_Shop->_FlyPanel.get(),
                                    m_Shop->BabyId());
}
