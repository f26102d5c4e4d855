/*
 * Runs one picture upload at a time and reports its URL. StartWork stores the path and callback,
 * pushfile2www starts the upload, and MineFileUpFinish sends the answer to WorkFinish or WorkFail.
 * Both of those destroy the node that holds this component, so a tool serves until one upload
 * ends.
 */
#include "client/media/image_share_tool.hpp"

#include "client/ui/overlay/top_ui.hpp"
#include "engine/device/files.hpp"

CLASS(ImageShareTool, LuaBehaviour);
FIELDS(ImageShareTool, Ins, _filepath, _callback);

ImageShareTool* ImageShareTool::getInstance() {
  SCRIPTED_STATIC(ImageShareTool, getInstance);
  if (!Ins) Ins = (new Node("ImageShareTool"))->Add<ImageShareTool>();
  return Ins.get();
}

void ImageShareTool::StartWork(std::string filepath, OnStringChange callback) {
  SCRIPTED(ImageShareTool, StartWork, filepath, callback);
  if (!Files::Exists(filepath)) return;
  if (job && job->upMediaFileToWWW) ::Destroy(job->upMediaFileToWWW->node);  // the previous upload
  _filepath = filepath;
  _callback = callback;
  pushfile2www();
}

void ImageShareTool::pushfile2www() {
  SCRIPTED(ImageShareTool, pushfile2www);
  job = std::make_shared<UpImageFileInfo>(_filepath);
  job->upMediaFileToWWW =
      UpMediaFileToWWW::UpMediaFile(job->url, job->form(), {this, &ImageShareTool::MineFileUpFinish}, job);
}

void ImageShareTool::MineFileUpFinish(Value o, bool ok, std::string serverres, MediaPost::Keys ext) {
  SCRIPTED(ImageShareTool, MineFileUpFinish, o, ok, serverres, ext);
  constexpr const char* kNoAddress = "1002";
  if (!ok) return WorkFail(serverres);
  // An answer marked ok still counts as failed when it carries no URL, so the callback never gets
  // an empty address.
  if (ext["url"].empty()) return WorkFail(kNoAddress);
  WorkFinish(ext["url"]);
}

void ImageShareTool::WorkFinish(std::string url) {
  SCRIPTED(ImageShareTool, WorkFinish, url);
  // Copied first, because Destroy(node) takes this object and its _callback with it; the callback
  // runs last, from the copy.
  const OnStringChange tell = _callback;
  ::Destroy(node);
  ClientMsgDispatcher::Instance().Dispatch(MH_WeiBo, MA_Num, {100, true});
  if (tell) tell(url);
}

void ImageShareTool::WorkFail(std::string reson) {
  SCRIPTED(ImageShareTool, WorkFail, reson);
  TopUI::Instance().ShowTip(reson);
  ::Destroy(node);
}
