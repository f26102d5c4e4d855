#include "client/model/media/media_delete.hpp"

#include "client/model/media/web_file_operate.hpp"
#include "client/model/player/role_manager.hpp"

CLASS(DelMediaFileFromWWW, MediaPost);
RECORD(DelMediaFileInfo);
CONSTRUCTOR(DelMediaFileInfo, Qm::MEDIA_TYPE, std::uint64_t, std::string);
FIELDS(DelMediaFileInfo, url, media_type, md5, mediaid, upname, delfinish, delok, serverres,
       delMediaFileToWWW);

DelMediaFileFromWWW* DelMediaFileFromWWW::DelMediaFile(std::string _url, std::shared_ptr<WWWForm> _form,
                                                       Finished _fun, Value _callparam) {
  SCRIPTED_STATIC(DelMediaFileFromWWW, DelMediaFile, _url, _form, _fun, _callparam);
  auto* post = (new Node)->Add<DelMediaFileFromWWW>();
  post->StartDelFile(_url, _form, _fun, _callparam);
  return post;
}

void DelMediaFileFromWWW::StartDelFile(std::string _url, std::shared_ptr<WWWForm> _form, Finished _fun,
                                       Value _callparam) {
  SCRIPTED(DelMediaFileFromWWW, StartDelFile, _url, _form, _fun, _callparam);
  callback = _fun;
  Run(DelFileThread(_url, _form, {this, &DelMediaFileFromWWW::WorkFinish}, _callparam));
}

Routine DelMediaFileFromWWW::DelFileThread(std::string _url, std::shared_ptr<WWWForm> _form, Finished _fun,
                                           Value _callparam) {
  SCRIPTED_ROUTINE(DelMediaFileFromWWW, DelFileThread, _url, _form, _fun, _callparam);
  co_await Post(_url, _form, _fun, _callparam);
}

void DelMediaFileFromWWW::WorkFinish(Value job, bool ok, std::string info, Keys extra) {
  SCRIPTED(DelMediaFileFromWWW, WorkFinish, job, ok, info, extra);
  callback(job, ok, info, extra);
}

DelMediaFileInfo::DelMediaFileInfo(Qm::MEDIA_TYPE _media_type, std::uint64_t _mediaid, std::string _md5)
    : url(WebFileOperate::Instance().delurl),
      media_type(_media_type),
      md5(std::move(_md5)),
      mediaid(_mediaid) {}

std::shared_ptr<WWWForm> DelMediaFileInfo::form() {
  SCRIPTED(DelMediaFileInfo, form);
  auto self = RoleManager::Instance().SelfData();
  auto form = std::make_shared<WWWForm>();
  form->AddEncryptedField("usersn", std::to_string(self ? self->ID : 0));
  form->AddEncryptedField("md5", md5);
  form->AddEncryptedField("mediaid", std::to_string(mediaid));
  form->AddEncryptedField("type", std::to_string(static_cast<int>(media_type)));
  return form;
}
