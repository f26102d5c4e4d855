#pragma once
#include "client/config/rows/songs.hpp"
#include "client/rooms/lobby/create_room_window.hpp"

// An engaged couple chooses its garden: by day for gold, by night for diamonds.
class CreateWeddinRoomWindow : public CreateRoomWindow {
 public:
  void OnInit() override;
  void OnDestroy() override;
  void OnOpen(Args pars) override;
  void OnClose() override;
  void OnClickOK(Node* go) override;
  void OnSetParams(std::shared_ptr<Qm::CS_PacketRoomCreateReq> req) override;
  void CreateRoomRes(const Bytes& ms) override;
  void SceneSelectNormal();  // only a hook for Lua
  void SceneSelectVip();

  Ref<Toggle> _normalRoomToggle, _vipRoomToggle;
  Ref<Image> _normalRoomTexture, _vipRoomTexture;
  Ref<Label> _normalRoomMaxLabel, _vipRoomMaxLabel, _normalRoomPriceLabel, _vipRoomPriceLabel;
  Held<Qm::SceneInfo> _normalInfo, _vipInfo;  // none when the table has too few gardens

 private:
  void OnLostAnswer(bool isGranted) override;
  void FindGardens();
};
