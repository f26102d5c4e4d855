/*
 * Fills one row of a list of recordings and handles its buttons: play, comments, share, take back
 * and delete. A recording without media_info exists only as a local file, and this decides which
 * buttons appear and how deletion works. Uploads and server deletions run as jobs that carry their
 * own data, because the row can be given another recording before they end. Their results go out
 * as MH_PersonVideo messages.
 */
#include "client/media/video_item.hpp"

#include "client/model/media/museum_mgr.hpp"
#include "client/model/songs/music_manager.hpp"
#include "client/pieces/song_cover.hpp"
#include "client/protocol/messages/media.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "engine/device/files.hpp"

using namespace Qm;

CLASS(VideoItem, ChildWindow);
FIELDS(VideoItem, labName, labComment, labHot, modename, btnPlay, btnPraise, btnUp, btnDown, btnDel, uptype,
       icon, modebg, myMediaInfo, isLocal, isMySelf);

namespace {

void RaiseEvent(MsgAction action, Args pars) {
  ClientMsgDispatcher::Instance().Dispatch(MH_PersonVideo, action, std::move(pars));
}

}  // namespace

void VideoItem::setObject(Node* root, std::shared_ptr<MyMedia_Info> info, bool isMgr, bool isMine) {
  SCRIPTED(VideoItem, setObject, root, info, isMgr, isMine);
  m_Root = root;
  myMediaInfo = info;
  isMySelf = isMine;
  isLocal = !info->media_info;
  labName = GetChildComponent<Label>("video1/Clip/Name");
  labComment = GetChildComponent<Label>("video1/ButtonPraise/LabComment");
  labHot = GetChildComponent<Label>("video1/ButtonPraise/LabHot");
  btnPlay = GetChild("video1/ButtonVideo");
  btnPraise = GetChild("video1/ButtonPraise");
  btnUp = GetChild("video1/ButtonUp");
  btnDown = GetChild("video1/ButtonDown");
  btnDel = GetChild("video1/ButtonDel");
  icon = GetChildComponent<Image>("video1/TexturePic");
  modebg = GetChildComponent<Sprite>("video1/UpFlag");
  modename = GetChildComponent<Label>("video1/UpFlag/Label");
  uptype = GetChild("video1/UpType");

  icon->SetTexture(
      SongCover::Of(MusicManager::Instance().GetMusicIdByTypeAndSongName(info->type(), info->upname())));
  icon->CropToFill();
  labName->SetText(info->upname());
  labComment->SetText(std::to_string(info->comments()));
  labHot->SetText(std::to_string(info->goals()));
  setModeBg(info->gamemode());
  uptype->SetActive(!isLocal);
  // In the managing view, a local recording has Up and Del, and a shared one Down and Del. Other
  // views show the praise button instead.
  btnDel->SetActive(isMgr);
  btnUp->SetActive(isMgr && isLocal);
  btnDown->SetActive(isMgr && !isLocal);
  btnPraise->SetActive(!isMgr);
  OnTap("video1/ButtonVideo", {this, &VideoItem::OnPlayClick});
  OnTap("video1/ButtonPraise", {this, &VideoItem::OnPraiseClick});
  OnTap("video1/ButtonUp", {this, &VideoItem::OnUpClick});
  OnTap("video1/ButtonDown", {this, &VideoItem::OnTakeOutClick});
  OnTap("video1/ButtonDel", {this, &VideoItem::OnDelClick});
}

void VideoItem::setModeBg(GAMEMODE mode) {
  SCRIPTED(VideoItem, setModeBg, mode);
  constexpr int kNames = 8000, kModesInFamily = 100;
  static const std::map<GAMEMODE, const char*> tags{{GAMEMODE::SINGLE_GAMEMODE_CLASSIC, "pic_biaoqian_blue"},
                                                    {GAMEMODE::SINGLE_GAMEMODE_VOS, "pic_biaoqian_zi"},
                                                    {GAMEMODE::SINGLE_GAMEMODE_TAIKO, "pic_biaoqian_huang"},
                                                    {GAMEMODE::SINGLE_GAMEMODE_PAOPAO, "pic_biaoqian_lv"},
                                                    {GAMEMODE::SINGLE_GAMEMODE_KSONG, "pic_biaoqian_red"}};
  // A mode without a tag leaves the sprite as it was.
  if (tags.contains(mode)) modebg->SetSprite(tags.at(mode));
  const int number = static_cast<int>(mode);
  // The last two digits give the family. Mode 203 belongs to family 3, and if that has a tag, its
  // name is text 8203. Others get an empty name, so no text is looked up for an unexpected number.
  const bool isKnown = tags.contains(static_cast<GAMEMODE>(number % kModesInFamily));  // untrusted input
  modename->SetText(isKnown ? Helper::GetLanguage(kNames + number) : "");
}

// Watching

void VideoItem::OnPlayClick() {
  SCRIPTED(VideoItem, OnPlayClick);
  MuseumMgr::Instance().PlayRecord(myMediaInfo);
}

void VideoItem::OnPraiseClick() {
  SCRIPTED(VideoItem, OnPraiseClick);
  // A local recording has no log on the server, so the tap does nothing.
  if (myMediaInfo->media_info) UIManager::OpenWindow("CommentAndPraiseLogWindow", {myMediaInfo->media_info});
}

// Sharing

void VideoItem::OnUpClick() {
  SCRIPTED(VideoItem, OnUpClick);
  constexpr int kOnItsWay = 2495;
  if (IsUploading()) return TopUI::Instance().ShowTip(kOnItsWay);
  UpMineFile();
}

bool VideoItem::UpMineFile() {
  SCRIPTED(VideoItem, UpMineFile);
  // Needs a local file and a recording that is not yet shared. The result is false whether or not
  // an upload starts, and OnUpClick does not read it.
  if (!myMediaInfo->localRecord || myMediaInfo->media_info) return false;
  const LocalRecord& local = *myMediaInfo->localRecord;
  upload =
      std::make_shared<UpMediaFileInfo>(local.filepath, local.type, local.upname, myMediaInfo->gamemode());
  upload->md5 = myMediaInfo->md5();
  upload->hotdegree = myMediaInfo->goals();
  // Keeps the recording with the job, so MineFileUpFinish can report the right one whatever the
  // row shows then.
  upload->ext = std::shared_ptr<MyMedia_Info>(myMediaInfo);
  upload->upMediaFileToWWW = UpMediaFileToWWW::UpMediaFile(upload->url, upload->form(),
                                                           {this, &VideoItem::MineFileUpFinish}, upload);
  upload->upMediaFileToWWW->ShowProgress();
  return false;
}

// After the upload, the row may show another recording.
void VideoItem::MineFileUpFinish(Value job, bool ok, std::string serverres, MediaPost::Keys extra) {
  SCRIPTED(VideoItem, MineFileUpFinish, job, ok, serverres, extra);
  // Both finish handlers receive their job as a general value, so its type is checked before it is
  // converted.
  if (!job.Is<std::shared_ptr<UpMediaFileInfo>>()) return;
  const auto info = job.To<Held<UpMediaFileInfo>>();
  info->serverres = serverres;
  info->upfinish = true;
  info->upok = ok;
  info->date = std::to_string(static_cast<std::int64_t>(Client::Instance().ServerTime()));
  // Sent after a failure too, so receivers have to look at `ok`.
  RaiseEvent(MA_PersonVideoUp, {ok, info->ext});
}

void VideoItem::OnTakeOutClick() {
  SCRIPTED(VideoItem, OnTakeOutClick);
  btnDown->SetActive(false);  // until the list is drawn again
  // The button is shown only for shared recordings, so media_info is set here.
  Client::Send<CS_PacketMediaTakeOutReq>(
      [&](auto& request) { request.mediaid = static_cast<std::int64_t>(myMediaInfo->media_info->mediaid); });
}

// Deleting

void VideoItem::OnDelClick() {
  SCRIPTED(VideoItem, OnDelClick);
  // The question can outlive the row. The callback then finds `row` empty and deletes nothing.
  Box::Ask(myMediaInfo->upname(), "recording_delete",
           [row = Ref(this), info = myMediaInfo] {
             if (row) row->Delete(info);
           },
           {"delete"});
}

// Deletes `info`, since the row may show another recording by now.
void VideoItem::Delete(std::shared_ptr<MyMedia_Info> info) {
  if (!info->media_info) {
    Files::Delete(info->localRecord->filepath);
    // For a local file the message carries the recording itself, but after a server deletion it
    // carries the deletion job. Receivers must tell the two apart.
    return RaiseEvent(MA_PersonVideo, {info});
  }
  const auto id = info->media_info->mediaid;
  // Ignores a second request for the same id while the first is running. Another id gets its own
  // job, which takes the place of the old one in `deletion`.
  if (deletion && !deletion->delfinish && deletion->mediaid == id) return;
  auto job = deletion = std::make_shared<DelMediaFileInfo>(info->type(), id, info->md5());
  job->upname = info->upname();
  job->delMediaFileToWWW =
      DelMediaFileFromWWW::DelMediaFile(job->url, job->form(), {this, &VideoItem::MineFileDelFinish}, job);
}

void VideoItem::MineFileDelFinish(Value job, bool ok, std::string serverres, MediaPost::Keys extra) {
  SCRIPTED(VideoItem, MineFileDelFinish, job, ok, serverres, extra);
  if (!job.Is<std::shared_ptr<DelMediaFileInfo>>()) return;
  const auto info = job.To<Held<DelMediaFileInfo>>();
  // Set on failure as well, or Delete would refuse another try for this recording.
  info->delfinish = true;
  info->delok = ok;
  info->serverres = serverres;
  // The message goes out only on success, so a failed deletion shows a tip and leaves the list
  // alone.
  if (ok)
    RaiseEvent(MA_PersonVideo, {info});
  else
    TopUI::Instance().ShowTip(Format(Helper::GetLanguage("video_not_deleted"), serverres));
}
