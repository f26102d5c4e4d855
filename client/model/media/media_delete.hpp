#pragma once
#include "client/model/media/media_post.hpp"
#include "client/protocol/enums.hpp"

// Asks the media service to delete one upload; the result comes later.
class DelMediaFileFromWWW : public MediaPost {
 public:
  static DelMediaFileFromWWW* DelMediaFile(std::string _url, std::shared_ptr<WWWForm> _form, Finished _fun,
                                           Value _callparam);
  void StartDelFile(std::string _url, std::shared_ptr<WWWForm> _form, Finished _fun, Value _callparam);
  Routine DelFileThread(std::string _url, std::shared_ptr<WWWForm> _form, Finished _fun, Value _callparam);
  void WorkFinish(Value job, bool ok, std::string info, Keys extra);
};

// One request to delete an upload. The caller fills in the name and the outcome.
class DelMediaFileInfo : public Object {
 public:
  DelMediaFileInfo() = default;
  DelMediaFileInfo(Qm::MEDIA_TYPE _media_type, std::uint64_t _mediaid, std::string _md5);
  std::shared_ptr<WWWForm> form();

  std::string url;
  Qm::MEDIA_TYPE media_type{};
  std::string md5;
  std::uint64_t mediaid = 0;
  std::string upname;
  bool delfinish = false, delok = false;
  std::string serverres;
  Ref<DelMediaFileFromWWW> delMediaFileToWWW;
};
