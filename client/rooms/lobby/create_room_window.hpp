#pragma once
#include "client/model/session/awaited_answer.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/ui/ui_window.hpp"
#include "engine/widgets/widgets.hpp"

// Asks for the name and password of a new room, and for the scene unless it is social. Opened with
// [ROOMKIND]. The answer only closes it; GameNetHandler enters the room.
class CreateRoomWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  virtual void CreateRoomRes(const Bytes& ms);
  virtual void OnClickOK(Node* go);
  virtual void OnSetParams(std::shared_ptr<Qm::CS_PacketRoomCreateReq> req);
  virtual void OnSetSceneIds(std::vector<int>& sceneIds);
  virtual void UpdateScenes();
  static bool IsName(std::string name);
  void OnClickCancel(Node* go);
  void OnClickLeft(Node* go);
  void OnClickRight(Node* go);
  void ShowScene(std::string name, std::string thumbnail, int jurisdiction);

  Ref<InputField> _roomName, _roomPwd;
  int _teamMode = 0;
  Qm::ROOMKIND _roomkind{};
  Ref<Image> _sceneIcon;
  Ref<Label> _sceneName;
  Ref<Node> _vipTag, _randTag, _weddingTag;
  int _sceneId = 0;
  std::vector<int> _sceneIds;

 protected:
  bool MayUseScene(int jurisdiction, bool needsVip);              // if not, shows the reason
  void Select(const std::vector<int>& scenes);                    // selects the first scene
  virtual void OnLostAnswer(bool) { AwaitedAnswer::Say(false); }  // even a created room was not entered

 private:
  void Turn(int step);
  // Ignores a second tap, which would create a second room.
  AwaitedAnswer creation{[this](bool isGranted) { OnLostAnswer(isGranted); }};
};

class CreateDanceRoomWindow : public CreateRoomWindow {
 public:
  void OnOpen(Args pars) override;
  void OnClickOK(Node* go) override;
  void OnSetParams(std::shared_ptr<Qm::CS_PacketRoomCreateReq> req) override;
  void OnSetSceneIds(std::vector<int>& sceneIds) override;
  void UpdateScenes() override;
  void OnSelectTeamMode();

  Ref<DropDown> popUpList;
  Ref<Sprite> _spriteTeamMode;
};

class CreateKTVRoomWindow : public CreateRoomWindow {
 public:
  void OnOpen(Args pars) override;
  void OnClickOK(Node* go) override;
  void OnSetParams(std::shared_ptr<Qm::CS_PacketRoomCreateReq> req) override;
  void OnSetSceneIds(std::vector<int>& sceneIds) override;
  void UpdateScenes() override;  // implemented in Lua
  void OnSwitchToggle();

  Ref<Toggle> _normalRoom, _vipRoom;
  Ref<Label> _pepoleNum;
  bool _isRand = false;
  std::vector<int> _normalRoomIds, _vipRoomIds;
};

class CreateCarnivalRoomWindow : public CreateRoomWindow {};
