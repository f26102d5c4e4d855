#pragma once
#include "client/core/callbacks.hpp"
#include "client/core/singleton.hpp"
#include "client/model/service/gm_data.hpp"
#include "engine/objects/component.hpp"

class WWWForm;
using OnGMCallBack = Callback<void(std::shared_ptr<GMDataBase>)>;

// The client of the feedback service: one signed form per request. `callBack` is only called on success;
// requests stop when their host is hidden. The settings "FeedbackUrl" and "FeedbackKey" configure the
// service; the default is the gateway's host.
class GMManager : public Singleton<GMManager> {
 public:
  GMManager();
  static std::string instance, key;
  std::map<std::string, std::string> status;  // tips by status code
  std::string lastTime;                       // time of the reply that was last reported as unread

  static std::string uid();
  bool isUnRead();
  bool HasAsked();               // true if this device has sent a question, so a reply may wait
  bool IsBusy(Component* host);  // true if `host` has a pending request

  void GetUnreadStatus(Component* host, OnGMCallBack callBack);
  void GetUnreadData(Component* host, OnGMCallBack callBack, bool read);
  void UpdateReplyRead(Component* host, OnGMCallBack callBack, int recordId);
  void ReplyQuality(Component* host, OnGMCallBack callBack, int reply_id, int quality);
  void SubmitImage(Component* host, OnGMCallBack callBack, std::string imgPath);
  void SubmitRecord(Component* host, OnGMCallBack callBack, std::string content, std::string name,
                    std::string tel, std::string url);
  void GetType(Component* host, OnGMCallBack callBack);
  void GetRecordHitory(Component* host, OnGMCallBack callBack, int parent_id, int record_id);
  void GetUserRecords(Component* host, OnGMCallBack callBack, int page);

  static std::string GetCode(std::string text);
  static std::string GetMD5Str(std::string text);
  Routine WWWPostAndGet(std::string url, std::shared_ptr<WWWForm> form, OnStringChange callBack);
  bool CheckError(std::shared_ptr<GMDataBase> data);

 private:
  using Fields = std::vector<std::pair<std::string, std::string>>;
  template <class Reply>
  void Post(Component* host, OnGMCallBack callBack, const char* request, const std::string& signedText,
            const Fields& fields);
  std::vector<std::pair<Ref<Component>, RoutineHandle>> running;
};
