#pragma once
#include "client/model/media/media_delete.hpp"
#include "client/model/media/media_upload.hpp"
#include "client/model/media/my_media_info.hpp"
#include "client/ui/child_window.hpp"
#include "engine/base/held.hpp"
#include "engine/widgets/widgets.hpp"

// One recording on a player's page; on the own page it may be local only. Reports uploads and deletions with
// MH_PersonVideo events.
class VideoItem : public ChildWindow {
 public:
  VideoItem() : ChildWindow(nullptr) {}
  void setObject(Node* root, std::shared_ptr<MyMedia_Info> info, bool isMgr, bool isMine);  // reusable
  void setModeBg(Qm::GAMEMODE mode);

  void OnPlayClick();
  void OnPraiseClick();
  void OnUpClick();
  void OnTakeOutClick();
  void OnDelClick();
  bool UpMineFile();
  void MineFileUpFinish(Value job, bool ok, std::string serverres, MediaPost::Keys extra);
  void MineFileDelFinish(Value job, bool ok, std::string serverres, MediaPost::Keys extra);

  Ref<Label> labName, labComment, labHot, modename;
  Ref<Node> btnPlay, btnPraise, btnUp, btnDown, btnDel, uptype;
  Ref<Image> icon;
  Ref<Sprite> modebg;
  Held<MyMedia_Info> myMediaInfo;
  bool isLocal = false, isMySelf = false;

 private:
  // False once cancelled.
  bool IsUploading() const { return upload && !upload->upfinish && upload->upMediaFileToWWW; }
  void Delete(std::shared_ptr<MyMedia_Info> info);
  Held<UpMediaFileInfo> upload;
  Held<DelMediaFileInfo> deletion;
};
