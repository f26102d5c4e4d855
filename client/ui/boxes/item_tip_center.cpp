/*
 * Shows an item's name and description with either a single OK or the pair Use and Cancel, as the
 * opener decides. The buttons close the window, and so does a tap on the surrounding "Tip" node;
 * only Use runs the callback first.
 */
#include "client/ui/boxes/item_tip_center.hpp"

#include "client/ui/ui_manager.hpp"
#include "engine/widgets/widgets.hpp"

CLASS(ItemTipCenter, UIWindow);

void ItemTipCenter::OnInit() {
  SCRIPTED(ItemTipCenter, OnInit);
  OnTap("Tip/Sprite/BtnOk", {this, &ItemTipCenter::OnClickOk});
  OnTap("Tip/Sprite/BtnUse", {this, &ItemTipCenter::OnClickUse});
  OnTap("Tip/Sprite/BtnCancel", {this, &ItemTipCenter::OnClickCancel});
  OnTap("Tip", {this, &ItemTipCenter::OnClickCancel});
}

void ItemTipCenter::OnOpen(Args pars) {
  SCRIPTED(ItemTipCenter, OnOpen, pars);
  GetChildComponent<Label>("Tip/Sprite/LabName")->SetText(pars.Get<std::string>(0));
  // Turns a written backslash and n into a real line break.
  GetChildComponent<Label>("Tip/Sprite/LabTips")->SetText(Replace(pars.Get<std::string>(1), "\\n", "\n"));
  const bool canUse = pars.Get<bool>(2, false);
  // A missing or empty fourth value also drops the callback of an earlier opening.
  use = pars.size() > 3 && !pars[3].IsNone() ? pars.Get<MethodCallback1>(3) : nullptr;
  GetChild("Tip/Sprite/BtnOk")->SetActive(!canUse);
  GetChild("Tip/Sprite/BtnUse")->SetActive(canUse);
  GetChild("Tip/Sprite/BtnCancel")->SetActive(canUse);
}

void ItemTipCenter::OnClickOk() {
  SCRIPTED(ItemTipCenter, OnClickOk);
  Qm::UIManager::CloseWindow(Name(), true);
}

void ItemTipCenter::OnClickUse() {
  SCRIPTED(ItemTipCenter, OnClickUse);
  // Copied first, so that closing needs nothing from this window after the callback, which may
  // have closed it already.
  const std::string name = Name();
  if (use) use();
  Qm::UIManager::CloseWindow(name, true);
}

void ItemTipCenter::OnClickCancel() {
  SCRIPTED(ItemTipCenter, OnClickCancel);
  Qm::UIManager::CloseWindow(Name(), true);
}
