/*
 * Lets a couple choose one of two gardens and sends that choice with the request to create a room.
 * OnOpen binds the widgets, shows prices and capacities from the global config and takes the
 * gardens from the scene table. From then on the VIP toggle decides the currency, the price and
 * the stage. OnClickOK checks the balance and pushes a spending report before it hands over to the
 * base class; OnSetParams fills in the request, and CreateRoomRes pops the report on success.
 */
#include "client/couples/wedding/create_weddin_room_window.hpp"

#include "client/config/data_manager.hpp"
#include "client/core/client_msg_dispatcher.hpp"
#include "client/core/helper.hpp"
#include "client/core/texts.hpp"
#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/model/platform/ali_collection.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/pieces/picture.hpp"
#include "client/ui/overlay/top_ui.hpp"

CLASS(CreateWeddinRoomWindow, CreateRoomWindow);
FIELDS(CreateWeddinRoomWindow, _normalRoomToggle, _vipRoomToggle, _normalRoomTexture, _vipRoomTexture,
       _normalRoomMaxLabel, _vipRoomMaxLabel, _normalRoomPriceLabel, _vipRoomPriceLabel, _normalInfo,
       _vipInfo);
MAY_BE_NONE(CreateWeddinRoomWindow, _normalInfo);
MAY_BE_NONE(CreateWeddinRoomWindow, _vipInfo);

using namespace Qm;

namespace {

constexpr int kNightCosts = 2321, kDayCosts = 2322, kGardenByNight = 9195, kGardenByDay = 9196;
constexpr int kFirstGarden = 100, kLastGarden = 199;  // range of `jurisdiction` of their scenes
constexpr const char* kReport = "createweddingroom";

void RaiseTreeEvent(UITag tag) {
  ClientMsgDispatcher::Instance().Dispatch(MH_LoversTree, MA_CoupleChange, {tag});
}

// Reads the same config keys that OnOpen shows as prices, so the label, the balance check and the
// request agree on the amount.
int CostOf(bool isVip) {
  return Helper::GetGlobalConfig(isVip ? "MARRIAGE_ROOM_COST_VIP" : "MARRIAGE_ROOM_COST_N");
}

// Without a garden the image keeps the texture it already has.
void ShowPicture(Image& image, const std::shared_ptr<SceneInfo>& garden) {
  if (garden) image.SetTexture(LoadPicture("ScenePreview/" + garden->thumbnail));
}

}  // namespace

void CreateWeddinRoomWindow::OnInit() {
  SCRIPTED(CreateWeddinRoomWindow, OnInit);
  CreateRoomWindow::OnInit();
}
void CreateWeddinRoomWindow::OnDestroy() {
  SCRIPTED(CreateWeddinRoomWindow, OnDestroy);
  CreateRoomWindow::OnDestroy();
}

void CreateWeddinRoomWindow::OnOpen(Args pars) {
  SCRIPTED(CreateWeddinRoomWindow, OnOpen, pars);
  constexpr int kCapacity = 2319, kProposedName = 2320;
  RaiseTreeEvent(UITag::CreateRoomOpen);
  CreateRoomWindow::OnOpen(pars);
  // `scene` is the path of the option's node and `kind` the ending of its config keys: "VIP" reads
  // MARRIAGE_ROOM_COST_VIP and MARRIAGE_ROOM_NUM_VIP.
  auto bind = [this](const std::string& scene, auto& toggle, auto& texture, auto& most, auto& price,
                     const std::string& kind) {
    toggle = GetChildComponent<Toggle>(scene);
    texture = GetChildComponent<Image>(scene + "/Background");
    most = GetChildComponent<Label>(scene + "/LabelMax");
    price = GetChildComponent<Label>(scene + "/LabelPrice");
    price->SetText(std::to_string(Helper::GetGlobalConfig("MARRIAGE_ROOM_COST_" + kind)));
    most->SetText(
        Format(Helper::GetLanguage(kCapacity), Helper::GetGlobalConfig("MARRIAGE_ROOM_NUM_" + kind)));
  };
  bind("SceneNormal", _normalRoomToggle, _normalRoomTexture, _normalRoomMaxLabel, _normalRoomPriceLabel, "N");
  bind("SceneVip", _vipRoomToggle, _vipRoomTexture, _vipRoomMaxLabel, _vipRoomPriceLabel, "VIP");
  _normalRoomToggle->SetChange({this, &CreateWeddinRoomWindow::SceneSelectNormal});
  _vipRoomToggle->SetChange({this, &CreateWeddinRoomWindow::SceneSelectVip});
  _roomName->SetValue("");
  if (auto& couple = LoversTreeMgr::Ins().coupleInfo)
    _roomName->SetPlaceholder(
        Format(Helper::GetLanguage(kProposedName), couple->malenick, couple->femalenick));
  // Has to run before the pictures are set, as it provides the records whose thumbnails they load.
  FindGardens();
  ShowPicture(*_normalRoomTexture, _normalInfo);
  ShowPicture(*_vipRoomTexture, _vipInfo);
}

// Takes the first two matching scenes in table order, both limits included: with jurisdictions 99,
// 100, 150 and 199, the scene with 100 becomes the normal garden and 150 the VIP one. Records
// found at an earlier opening are kept. The comparison with _normalInfo matters then: a lone
// garden would otherwise be taken for the VIP one too.
void CreateWeddinRoomWindow::FindGardens() {
  for (auto [id, scene] : DataManager::Instance()._sceneDatas->GetUnits()) {
    if (scene->jurisdiction < kFirstGarden || scene->jurisdiction > kLastGarden) continue;
    if (!_normalInfo)
      _normalInfo = scene;
    else if (!_vipInfo && scene != _normalInfo)
      _vipInfo = scene;
  }
}

void CreateWeddinRoomWindow::OnClose() {
  SCRIPTED(CreateWeddinRoomWindow, OnClose);
  RaiseTreeEvent(UITag::CreateRoomClose);
}

void CreateWeddinRoomWindow::SceneSelectNormal() { SCRIPTED(CreateWeddinRoomWindow, SceneSelectNormal); }
void CreateWeddinRoomWindow::SceneSelectVip() {
  SCRIPTED(CreateWeddinRoomWindow, SceneSelectVip);
  // Sets the kind for both directions of the toggle, which is why SceneSelectNormal has nothing to
  // set.
  _roomkind = _vipRoomToggle->Value() ? ROOMKIND::ROOMKIND_VIP_WEDDING : ROOMKIND::ROOMKIND_WEDDING;
}

void CreateWeddinRoomWindow::OnClickOK(Node* go) {
  SCRIPTED(CreateWeddinRoomWindow, OnClickOK, go);
  const bool isVip = _vipRoomToggle->Value();
  const int cost = CostOf(isVip);
  auto self = RoleManager::Instance().SelfData();
  // Diamonds pay for the VIP garden and gold for the other. A balance equal to the cost is enough:
  // at a cost of 500, 500 passes and 499 only shows the tip, with no report pushed and no request
  // made.
  if ((isVip ? self->Diamond : self->Gold) < cost)
    return TopUI::Instance().ShowTip(Format(Helper::GetLanguage(isVip ? kNightCosts : kDayCosts), cost));
  // Pushed before the base class goes on, so the report is waiting when the answer arrives. The
  // lambda copies isVip and cost, so a later change of the toggle doesn't alter what is reported.
  AliCollection::Instance().Push(kReport, [=] {
    AliCollection::consumeCoins(Helper::GetLanguage(isVip ? kGardenByNight : kGardenByDay),
                                Helper::GetLanguage(isVip ? Texts::kDiamonds : Texts::kGold), cost);
  });
  CreateRoomWindow::OnClickOK(go);
}

void CreateWeddinRoomWindow::OnSetParams(std::shared_ptr<CS_PacketRoomCreateReq> req) {
  SCRIPTED(CreateWeddinRoomWindow, OnSetParams, req);
  req->randstage = false;
  req->price = CostOf(_vipRoomToggle->Value());
  // If the table had no garden for this choice, the request's stage stays as it was.
  if (auto& garden = _vipRoomToggle->Value() ? _vipInfo : _normalInfo) req->stage = garden->id;
}

void CreateWeddinRoomWindow::CreateRoomRes(const Bytes& ms) {
  // A value-initialised ret_error_code is zero and means success; with another code the report
  // isn't popped. The base class handles the answer in both cases.
  SCRIPTED(CreateWeddinRoomWindow, CreateRoomRes, ms);
  // Errors have been shown by the session's handler.
  if (Message::Read<CS_PacketRoomCreateRes>(ms)->res == ret_error_code{})
    AliCollection::Instance().Pop(kReport);
  CreateRoomWindow::CreateRoomRes(ms);
}

// Closes if paid: the tree leads to the garden.
void CreateWeddinRoomWindow::OnLostAnswer(bool isGranted) {
  AwaitedAnswer::Say(isGranted);
  if (isGranted) UIManager::CloseWindow(Name(), true);
}
