#pragma once
#include "client/core/native.hpp"
#include "client/model/media/media_post.hpp"
#include "client/protocol/records/media.hpp"
#include "client/ui/ui_window.hpp"
#include "engine/base/held.hpp"
#include "engine/widgets/widgets.hpp"

// A photo of an album, shrunk to fit the screen. Opened with [record, picture]; the owner may delete it,
// use it as head icon and disable comments, others may praise it.
class PhotoViewWindow : public UIWindow {
 public:
  static void OpenComments(const Held<Qm::MEDIA_INFO>& info, bool isOwn);

  void OnInit() override;
  void OnDestroy() override;
  void OnOpen(Args pars) override;
  void OnClose() override;
  void setData(std::shared_ptr<Qm::MEDIA_INFO> info);

  void OnClickClose();
  void OnCloseComment();
  void OnClickCommentPhoto();
  void OnClickLike();
  void OnDelClick();
  void delPic();
  void DelPhotoCallback(bool yes);
  void HeadIconClick();
  void setPicToPhoto();
  void NativeCallBack(ExcuNativeInterface::Reply reply);
  void getPhoto(std::string path);
  void MineFileUpFinish(Value job, bool ok, std::string info, MediaPost::Keys extra);
  void OnCloseCommentRes(const Bytes& stream);

  Ref<Image> mPhoto;
  Ref<Label> mPraiseNumLabel, CommentNumLab;
  Held<Qm::MEDIA_INFO> mediaInfo;
  Held<Texture> mTexture;
  bool isSelf = false;
  Ref<Node> mine, other;
  Ref<Toggle> closeCommentTog;

 private:
  // The player's last choice whether comments are closed; sent once the previous request is answered.
  struct Wish {
    Held<Qm::MEDIA_INFO> photo;
    bool asked = false, closed = false;
  };
  bool AreCommentsClosed() const;
  static void SendCommentsClosed(Wish& wish);
  std::map<std::uint64_t, Wish> unanswered;  // by photo
};
