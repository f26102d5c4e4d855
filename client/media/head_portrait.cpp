/*
 * Fills the player's own details on a main screen from RoleManager's data: name, level,
 * experience, VIP badge and portrait. Enabling the component reads all of these again. In between,
 * a role refresh updates only the badge, and an answer with the player's own user info only the
 * portrait. While there is no own data, the labels, badge and picture stay as they are.
 */
#include "client/config/data_manager.hpp"
#include "client/core/amounts.hpp"
#include "client/core/lua_behaviour.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/net/ears.hpp"
#include "client/protocol/messages/account.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/widgets/widgets.hpp"

// The player's portrait, name and experience on a main screen, with links to the personal page and the VIP
// levels. Parts may be missing in a template.
class HeadPortrait : public LuaBehaviour, public Ears {
 public:
  void Wake() override;
  void OnEnable() override;
  void CheckInformation();
  void ShowOwnPortrait();
  void OnRefresh();
  void OnClickHeadPortrait();
  void onBtnVipClicked();

  Ref<Label> nameLabel, levelLabel, popularityLabel, charmLabel, expLabel;
  Ref<ProgressBar> expBar;
  Ref<Button> vipBtn, headButton;
  Ref<Image> headTexture;
};

CLASS(HeadPortrait, LuaBehaviour);
FIELDS(HeadPortrait, nameLabel, levelLabel, popularityLabel, charmLabel, expLabel, expBar, vipBtn, headButton,
       headTexture);

void HeadPortrait::Wake() {
  LuaBehaviour::Wake();
  headButton->onClick.Add({this, &HeadPortrait::OnClickHeadPortrait});
  if (vipBtn) vipBtn->onClick.Add({this, &HeadPortrait::onBtnVipClicked});
  Listen(MH_RoleInfo, MA_Refresh, [this](Args) { OnRefresh(); });
  Listen<Qm::CS_PacketUserinfoSelfRes>(
      [this](const Bytes&) { ShowOwnPortrait(); });  // the hair may have changed
}

void HeadPortrait::OnEnable() {
  LuaBehaviour::OnEnable();
  CheckInformation();
  ShowOwnPortrait();
}

void HeadPortrait::ShowOwnPortrait() {
  if (auto self = RoleManager::Instance().SelfData(); self && headTexture)
    RoleData::GetHeadIcon(self->ID, headTexture.get(), self->HeadIcon, self->HeadIconUrl, self->HeadIconMd5);
}

void HeadPortrait::CheckInformation() {
  SCRIPTED(HeadPortrait, CheckInformation);
  auto self = RoleManager::Instance().SelfData();
  if (!self) return;
  if (nameLabel) nameLabel->SetText(self->Name);
  if (levelLabel) levelLabel->SetText(Format("Lv.{0}", self->Level));
  const auto levels = DataManager::Instance()._levelExpDatas->GetUnits();
  // The table starts at level 1, so level 5 reads entry 4. A level outside the table leaves the
  // experience label and bar untouched.
  if (self->Level >= 1 && self->Level <= std::ssize(levels)) {
    const auto full = levels[static_cast<std::size_t>(self->Level - 1)]->exp;
    if (expLabel) expLabel->SetText(Amounts::Short(self->Exp) + "/" + Amounts::Short(full));
    // Own experience of 250 out of 1000 fills a quarter; the casts keep the fraction. A level that
    // needs no experience shows a full bar, which also avoids dividing by zero.
    if (expBar) expBar->SetValue(full ? static_cast<float>(self->Exp) / static_cast<float>(full) : 1);
  }
  // Runs even if the level is not in the table, since the badge depends on the VIP level alone.
  OnRefresh();
}

// Levels below 1 have no badge.
void HeadPortrait::OnRefresh() {
  SCRIPTED(HeadPortrait, OnRefresh);
  auto self = RoleManager::Instance().SelfData();
  if (!self || !vipBtn) return;
  vipBtn->node->SetActive(self->VIPLevel > 0);
  // The button is already hidden, so no sprite such as "VIP0" is looked up.
  if (self->VIPLevel <= 0) return;
  const std::string badge = Format("VIP{0}", self->VIPLevel);
  vipBtn->SetNormalSprite(badge);
  // All button states get the same badge, or a touch would bring up the sprite of another level.
  vipBtn->hoverSprite = vipBtn->pressedSprite = badge;
}

void HeadPortrait::OnClickHeadPortrait() {
  SCRIPTED(HeadPortrait, OnClickHeadPortrait);
  Qm::UIManager::OpenWindow("PersonalWindow", {RoleManager::Instance().SelfData()});
}

void HeadPortrait::onBtnVipClicked() {
  SCRIPTED(HeadPortrait, onBtnVipClicked);
  constexpr int kVipPage = 2;
  Qm::UIManager::OpenWindow("RechargeWindow", {kVipPage});
}
