#include "client/model/service/gm_manager.hpp"

#include "client/config/client_configs.hpp"
#include "client/core/debugger.hpp"
#include "client/model/media/media_post.hpp"
#include "client/model/platform/sdkhelper.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/protocol/feedback_form.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "engine/data/checksum.hpp"
#include "engine/device/device.hpp"
#include "engine/device/files.hpp"
#include "engine/device/settings.hpp"

CLASS(GMManager, LuaObjectBase);
FIELDS(GMManager, instance, key, status, lastTime);
MAY_BE_NONE(GMManager, CheckError, data);

std::string GMManager::instance = FeedbackForm::kProduct, GMManager::key;

namespace {

constexpr const char *kLastRead = "LastReadGMTime", *kHasAsked = "AskedGM";
constexpr int kNoReply = 9041;
constexpr std::pair<const char*, int> kTips[] = {
    {"000000", 9011}, {"000001", 9012}, {"000002", 9007}, {"000003", 9013},           {"000004", 9014},
    {"000005", 9015}, {"000011", 9016}, {"002001", 9017}, {"002002", 9018},           {"002003", 9019},
    {"002004", 9020}, {"002011", 9021}, {"002012", 9022}, {"002013", 9023},           {"003001", 9024},
    {"003002", 9025}, {"023001", 9024}, {"023002", 9026}, {"023003", 9027},           {"024001", 9028},
    {"024002", 9029}, {"024003", 9025}, {"004002", 9030}, {"004011", 9031},           {"004012", 9032},
    {"004013", 9033}, {"004014", 9025}, {"007001", 9034}, {"007002", 9035},           {"007003", 9036},
    {"007011", 9037}, {"007012", 9038}, {"007013", 9039}, {GMDataBase::kNoJson, 9040}};

std::string Address() {
  const std::string& gateway = ClientConfigs::Instance().gateways;
  return Settings::GetText("FeedbackUrl", gateway.substr(0, gateway.find('/', gateway.find("//") + 2)));
}

}  // namespace

GMManager::GMManager() {
  for (auto [code, text] : kTips) status[code] = Helper::GetLanguage(text);
}

std::string GMManager::uid() {
  SCRIPTED_STATIC(GMManager, uid);
  return instance + std::to_string(RoleManager::Instance().UID());
}

bool GMManager::isUnRead() {
  SCRIPTED(GMManager, isUnRead);
  return !lastTime.empty() && Settings::GetText(kLastRead) != lastTime;
}

bool GMManager::HasAsked() {
  SCRIPTED(GMManager, HasAsked);
  return Settings::Has(kHasAsked);
}

bool GMManager::IsBusy(Component* host) {
  SCRIPTED(GMManager, IsBusy, host);
  return std::ranges::any_of(running,
                             [&](auto& one) { return one.first.get() == host && !one.second->IsDone(); });
}

std::string GMManager::GetCode(std::string text) {
  SCRIPTED_STATIC(GMManager, GetCode, text);
  if (key.empty()) key = Settings::GetText("FeedbackKey", std::string(FeedbackForm::kUsualKey));
  return GetMD5Str(instance + key + text);
}

std::string GMManager::GetMD5Str(std::string text) {
  SCRIPTED_STATIC(GMManager, GetMD5Str, text);
  return Md5(text);
}

template <class Reply>
void GMManager::Post(Component* host, OnGMCallBack callBack, const char* request,
                     const std::string& signedText, const Fields& fields) {
  auto form = std::make_shared<WWWForm>();
  form->fields = {{"instance", instance}, {"code", GetCode(signedText)}};
  form->fields.insert(form->fields.end(), fields.begin(), fields.end());
  OnStringChange read = [this, callBack, request](std::string text) {
    auto reply = std::make_shared<Reply>(text);
    // Not the text itself: it holds questions and telephone numbers.
    Debugger::Log("GMManager: {0} gave {1} in {2} bytes", request, reply->status, text.size());
    if (!CheckError(reply)) return;
    if constexpr (std::is_same_v<Reply, GMGetUnreadStatus>) lastTime = reply->isUnRead ? reply->lastTime : "";
    if (callBack) callBack(reply);
  };
  std::erase_if(running, [](auto& one) { return one.second->IsDone(); });
  if (auto routine = Ref(host)->Run(WWWPostAndGet(Address() + FeedbackForm::kPath + request, form, read)))
    running.emplace_back(host, routine);
}

Routine GMManager::WWWPostAndGet(std::string url, std::shared_ptr<WWWForm> form, OnStringChange callBack) {
  SCRIPTED_ROUTINE(GMManager, WWWPostAndGet, url, form, callBack);
  auto call = HttpCall::Start(HttpRequest::Post(url, form->fields));
  co_await NextFrame();  // nobody is called back inside his own call
  co_await call->Wait();
  if (call->Error().empty())
    callBack(call->Text());
  else
    Debugger::LogError("GMManager:" + call->Error());
}

bool GMManager::CheckError(std::shared_ptr<GMDataBase> data) {
  SCRIPTED(GMManager, CheckError, data);
  if (data && data->status == FeedbackForm::kSuccess) return true;
  Debugger::LogError(data ? "GMManager error : " + data->status + " msg : " + data->msg
                          : "GMManager pares json fail!");
  const bool isKnown = data && status.contains(data->status);
  TopUI::Instance().ShowTip(isKnown ? status[data->status] : Helper::GetLanguage(kNoReply));
  return false;
}

void GMManager::GetUnreadStatus(Component* host, OnGMCallBack callBack) {
  SCRIPTED(GMManager, GetUnreadStatus, host, callBack);
  Post<GMGetUnreadStatus>(host, callBack, "get_unread_status", uid(), {{"uid", uid()}});
}

void GMManager::GetUnreadData(Component* host, OnGMCallBack callBack, bool read) {
  SCRIPTED(GMManager, GetUnreadData, host, callBack, read);
  Settings::SetText(kLastRead, lastTime);
  Post<GMGetUnreadData>(host, callBack, "get_unread_data", uid(),
                        {{"uid", uid()}, {"read", read ? "True" : "False"}});
}

void GMManager::UpdateReplyRead(Component* host, OnGMCallBack callBack, int recordId) {
  SCRIPTED(GMManager, UpdateReplyRead, host, callBack, recordId);
  const std::string id = std::to_string(recordId);
  Post<GMUpdateReplyRead>(host, callBack, "update_reply_read", uid() + id,
                          {{"uid", uid()}, {"recordId", id}});
}

void GMManager::ReplyQuality(Component* host, OnGMCallBack callBack, int reply_id, int quality) {
  SCRIPTED(GMManager, ReplyQuality, host, callBack, reply_id, quality);
  const std::string id = std::to_string(reply_id), value = std::to_string(quality);
  Post<GMReplyQuality>(host, callBack, "reply_quality", id + value,
                       {{"reply_id", id}, {"reply_quality", value}});
}

void GMManager::SubmitImage(Component* host, OnGMCallBack callBack, std::string imgPath) {
  SCRIPTED(GMManager, SubmitImage, host, callBack, imgPath);
  auto bytes = Files::Read(imgPath);
  if (!bytes) return Debugger::LogError("GMManager: cannot read " + imgPath);
  Post<GMSubmitImage>(host, callBack, "submit_image", "",
                      {{"ssBase64Content", Common::Base64Helper::EncodeBase64(Bytes(*bytes))}});
}

void GMManager::SubmitRecord(Component* host, OnGMCallBack callBack, std::string content, std::string name,
                             std::string tel, std::string url) {
  SCRIPTED(GMManager, SubmitRecord, host, callBack, content, name, tel, url);
  const auto me = RoleManager::Instance().SelfData();
  Fields fields{{"uid", uid()},
                {"content", content},
                {"type", "1"},
                {"feedback_type", "1"},
                {"role_id", std::to_string(RoleManager::Instance().UID())},
                {"role_name", me ? me->Name : ""},
                {"server", std::to_string(Settings::GetInt("SERVERID"))},
                {"channel", sdkhelper::Instance().sdk()},
                {"account", Settings::GetText("USERNAME")},
                {"mi", Device::Model()},
                {"system", Device::SystemName()}};
  for (auto& given : Fields{{"name", name}, {"tel", tel}, {"img_url", url}})
    if (!given.second.empty()) fields.push_back(given);
  Settings::SetInt(kHasAsked, 1);  // already now: it may arrive though its receipt is lost
  Post<GMSubmitRecord>(host, callBack, "submit_record", content, fields);
}

void GMManager::GetType(Component* host, OnGMCallBack callBack) {
  SCRIPTED(GMManager, GetType, host, callBack);
  Post<GMGetType>(host, callBack, "get_type", "", {});
}

void GMManager::GetRecordHitory(Component* host, OnGMCallBack callBack, int parent_id, int record_id) {
  SCRIPTED(GMManager, GetRecordHitory, host, callBack, parent_id, record_id);
  Fields fields{{"uid", uid()}, {"filterhtml", "true"}};
  std::string signedText = uid();
  for (auto [name, id] : {std::pair("parent_id", parent_id), std::pair("record_id", record_id)})
    if (id != 0) signedText += fields.emplace_back(name, std::to_string(id)).second;
  Post<GMGetRecordHistory>(host, callBack, "get_record_history", signedText, fields);
}

void GMManager::GetUserRecords(Component* host, OnGMCallBack callBack, int page) {
  SCRIPTED(GMManager, GetUserRecords, host, callBack, page);
  Post<GMGetUserRecords>(host, callBack, "get_user_records", uid(),
                         {{"uid", uid()}, {"page", std::to_string(page)}});
}
