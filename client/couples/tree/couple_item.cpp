/*
 * Draws one row of the couple list and passes its clicks on. SetData has to come first: it stores
 * the couple, looks up both partners and keeps the callback that OnClickItem later calls with the
 * row's index. A click doesn't highlight the row by itself; that waits for a call of Select, which
 * also opens the couple's board.
 */
#include "client/couples/tree/couple_item.hpp"

#include "client/core/texts.hpp"
#include "client/model/friends/social_system_mgr.hpp"

CLASS(CoupleItem, ChildWindow);
CONSTRUCTOR(CoupleItem, Node*, Vector3);
FIELDS(CoupleItem, m_CouleData, m_OnSelectItem, m_Male, m_Female, m_RolePos);

CoupleItem::CoupleItem(Node* go, Vector3 pos) : ChildWindow(go), m_RolePos(pos) {
  GetChild("Background/Select")->SetActive(false);
  OnTap("Background", {this, &CoupleItem::OnClickItem});
  OnTap("Background/MaleIcon", {this, &CoupleItem::OnClickMaleIcon});
  OnTap("Background/FemaleIcon", {this, &CoupleItem::OnClickFemaleIcon});
}

void CoupleItem::SetData(std::shared_ptr<CoupleData> data, OnIntChange selectItem) {
  SCRIPTED(CoupleItem, SetData, data, selectItem);
  constexpr int kIcon = 2;
  m_CouleData = data;
  m_OnSelectItem = selectItem;
  m_Male = RoleManager::Instance().GetRoleData(static_cast<int>(m_CouleData->m_Male));
  m_Female = RoleManager::Instance().GetRoleData(static_cast<int>(m_CouleData->m_Female));
  auto write = [this](const char* label, const std::string& text) {
    GetChildComponent<Label>(std::string("Background/Label") + label)->SetText(text);
  };
  // A partner for whom no role data is found gets an empty name and no icon request.
  auto show = [&](const char* icon, const char* name, const Held<RoleData>& partner) {
    if (partner) RoleData::GetHeadIcon(partner->ID, GetChildComponent<Image>(icon), kIcon, "", "");
    write(name, partner ? partner->Name : "");
  };
  show("Background/MaleIcon", "MaleName", m_Male);
  show("Background/FemaleIcon", "FemaleName", m_Female);
  const int days = m_CouleData->GetMarryDay();
  // A count of 3 goes into the day text; 0 or less gives the since-today text.
  write("CoupleTime", days > 0 ? Format(Helper::GetLanguage(Texts::kForDays), days)
                               : Helper::GetLanguage("couple_since_today"));
  write("CoupleIntimacy", std::to_string(m_CouleData->m_Intinacy));
  m_Root->SetActive(true);
}

void CoupleItem::Hide() {
  SCRIPTED(CoupleItem, Hide);
  m_Root->SetActive(false);
}

void CoupleItem::Select(bool b) {
  SCRIPTED(CoupleItem, Select, b);
  GetChild("Background/Select")->SetActive(b);
  // Clearing the highlight leaves an open board window as it is.
  if (b) Qm::UIManager::OpenWindow("CoupleBoardWindow", {std::shared_ptr<CoupleData>(m_CouleData)});
}

void CoupleItem::OnClickItem() {
  SCRIPTED(CoupleItem, OnClickItem);
  // A node named "4" reports 4; a name that isn't a number counts as 0.
  if (m_OnSelectItem) m_OnSelectItem(ToNumber<int>(m_Root->name).value_or(0));
}

void CoupleItem::OnClickMaleIcon() {
  SCRIPTED(CoupleItem, OnClickMaleIcon);
  // Before SetData there is no couple to look up, so the tap is dropped.
  if (m_CouleData) SocialSystemMgr::Ins().GoLookPlayer(static_cast<int>(m_CouleData->m_Male));
}

void CoupleItem::OnClickFemaleIcon() {
  SCRIPTED(CoupleItem, OnClickFemaleIcon);
  if (m_CouleData) SocialSystemMgr::Ins().GoLookPlayer(static_cast<int>(m_CouleData->m_Female));
}
