/*
 * Connects the shortcut buttons of the community screen to the windows they open, and resets the
 * volumes when the square is enabled. Wake binds the clicks; Start draws the charge button and, if
 * no payment is known, asks the server. The answer draws the button again through the same method,
 * so picture and click both depend on HasEverPaid.
 */
#include "client/world/scene/community.hpp"

#include "client/core/ui_names.hpp"
#include "client/core/upstairs.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/rewards.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/sound/sound_controller.hpp"

CLASS(Community, LuaBehaviour);
CLASS(CommunityBottomWindow, UIWindow);
CLASS(CommunityFunctionTR, LuaBehaviour);
FIELDS(CommunityFunctionTR, vipButton, checkButton, firstButton, chargeButton, activityButton, luckyDraw,
       chargeSpr);

namespace {
// Without data of the player this answers false, so the first payment is offered until the data
// says otherwise.
bool HasEverPaid() {
  auto self = RoleManager::Instance().SelfData();
  return self && self->HasFirstPay;
}
void Open(UINames window) { Qm::UIManager::OpenWindow(NameOf(window)); }
}  // namespace

void Community::OnEnable() {
  if (SoundController::Instance) SoundController::Instance->ResetVolume();
}

void CommunityFunctionTR::Wake() {
  LuaBehaviour::Wake();
  const std::pair<Ref<Button>, void (CommunityFunctionTR::*)()> buttons[] = {
      {vipButton, &CommunityFunctionTR::OnVIP},
      {checkButton, &CommunityFunctionTR::OnCheck},
      {chargeButton, &CommunityFunctionTR::OnCharge},
      {activityButton, &CommunityFunctionTR::OnActivity},
      {luckyDraw, &CommunityFunctionTR::OnLuckyDraw}};
  // A button that the layout leaves unset is skipped.
  for (auto& [button, handler] : buttons)
    if (button) button->onClick.Add({this, handler});
}

// After sign-in, only the answer to this request tells if the player has paid.
void CommunityFunctionTR::Start() {
  ShowChargeButton();
  // Listening comes before the request, so that the answer finds its listener. The handler ignores
  // the bytes and reads the player's data again.
  Listen<Qm::CS_PacketRechargeInfoRes>([this](const Bytes&) { ShowChargeButton(); });
  if (!HasEverPaid()) Client::Send<Qm::CS_PacketRechargeInfoReq>();
}

void CommunityFunctionTR::ShowChargeButton() {
  const char* sprite = HasEverPaid() ? "sq_btn_chongzhi" : "sq_btn_shouchong";
  if (chargeSpr) chargeSpr->SetSprite(sprite);
  if (!chargeButton) return;
  chargeButton->SetNormalSprite(sprite);
  // The other states need the new picture too, or the button would show the old one when hovered
  // or pressed.
  chargeButton->hoverSprite = chargeButton->pressedSprite = sprite;
}

void CommunityFunctionTR::OnCharge() {
  SCRIPTED(CommunityFunctionTR, OnCharge);
  // Decided at the click, not when the button was drawn.
  Open(HasEverPaid() ? UINames::Pay : UINames::FirstPaySurprise);
}
void CommunityFunctionTR::OnVIP() {
  SCRIPTED(CommunityFunctionTR, OnVIP);
  Open(UINames::Vip);
}
void CommunityFunctionTR::OnCheck() {
  SCRIPTED(CommunityFunctionTR, OnCheck);
  Open(UINames::DailySign);
}
void CommunityFunctionTR::OnActivity() {
  SCRIPTED(CommunityFunctionTR, OnActivity);
  Open(UINames::WonderfulActivities);
}
void CommunityFunctionTR::OnLuckyDraw() {
  SCRIPTED(CommunityFunctionTR, OnLuckyDraw);
  Open(UINames::LuckyDrawWindow);
}
