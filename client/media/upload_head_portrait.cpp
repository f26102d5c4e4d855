/*
 * Connects four buttons of the portrait to handlers that contain nothing but the SCRIPTED hook, so
 * the script decides what a tap does.
 */
#include "client/core/lua_behaviour.hpp"
#include "engine/widgets/widgets.hpp"

// The player's portrait, where it can be changed. Its buttons are scripted (content/scripts/media/head.lua).
class UploadHeadPortrait : public LuaBehaviour {
 public:
  void Wake() override;
  void OnTakePhoto();
  void OnChangeHead();
  void OnEnterCommunity();
  void OnUploadLocalFile();

  Ref<Image> headTexture;
  Ref<Button> changeButton, enterButton2, enterButton, localButton, takeButton;
  Ref<Node> board, menu;
};

CLASS(UploadHeadPortrait, LuaBehaviour);
FIELDS(UploadHeadPortrait, headTexture, changeButton, enterButton2, enterButton, localButton, takeButton,
       board, menu);

void UploadHeadPortrait::Wake() {
  // The base class wakes first, and the handlers are added after it. The four buttons used below
  // must be set by now, since they are used without a test.
  LuaBehaviour::Wake();
  takeButton->onClick.Add({this, &UploadHeadPortrait::OnTakePhoto});
  changeButton->onClick.Add({this, &UploadHeadPortrait::OnChangeHead});
  enterButton->onClick.Add({this, &UploadHeadPortrait::OnEnterCommunity});
  localButton->onClick.Add({this, &UploadHeadPortrait::OnUploadLocalFile});
}

// This handler and the three below have no native fallback: without a script, a tap has no effect.
void UploadHeadPortrait::OnTakePhoto() { SCRIPTED(UploadHeadPortrait, OnTakePhoto); }
void UploadHeadPortrait::OnChangeHead() { SCRIPTED(UploadHeadPortrait, OnChangeHead); }
void UploadHeadPortrait::OnEnterCommunity() { SCRIPTED(UploadHeadPortrait, OnEnterCommunity); }
void UploadHeadPortrait::OnUploadLocalFile() { SCRIPTED(UploadHeadPortrait, OnUploadLocalFile); }
