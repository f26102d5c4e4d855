/*
 * Sends questions, pictures and ratings to the feedback service as signed web forms, and passes
 * accepted replies to the caller. The request methods choose a path, the text to sign and the
 * fields, then hand over to Post. It adds the signature, runs WWWPostAndGet as a routine on the
 * host, and lets CheckError filter the parsed reply before the callback. The unread methods share
 * lastTime: GetUnreadStatus refreshes it, isUnRead compares it with a stored setting, and
 * GetUnreadData copies it into that setting.
 */
#include "client/model/service/gm_manager.hpp"

#include "client/config/client_configs.hpp"
#include "client/model/media/media_post.hpp"
#include "client/model/media/web_file_operate.hpp"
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

// The key starts empty and is filled by the first GetCode, so a value assigned before then takes
// precedence over the setting.
std::string GMManager::instance = FeedbackForm::kProduct, GMManager::key;

namespace {

// These number the texts for Helper::GetLanguage and are not the service's codes. Several codes
// may share one text, as the three that map to kNothingFound do.
constexpr int kUnknownGame = 9007, kDone = 9011, kIncomplete = 9012, kWrongSignature = 9013,
              kUnknownPlayer = 9014, kWentWrong = 9015, kIsBusy = 9016, kEmptyQuestion = 9017,
              kLongQuestion = 9018, kNoSuchKind = 9019, kCheckNameAndNumber = 9020, kLastIsOpen = 9021,
              kEnoughForToday = 9022, kQuestionNotKept = 9023, kIncompleteRequest = 9024,
              kNothingFound = 9025, kUnreadablePicture = 9026, kNoRoomForPicture = 9027,
              kNoSuchQuestion = 9028, kNotYourQuestion = 9029, kNoSuchPage = 9030,
              kUnreadableQuestions = 9031, kUnreadableAnswers = 9032, kNotMarkedAsRead = 9033,
              kNoSuchAnswer = 9034, kNeedsStars = 9035, kRatedAlready = 9036, kRatingNotKept = 9037,
              kTooLateToRate = 9038, kCannotBeRated = 9039, kUnreadableReply = 9040;
// GetUnreadData stores lastTime under the first name. For the second only its presence counts, not
// its value.
constexpr const char *kLastRead = "LastReadGMTime", *kHasAsked = "AskedGM";
// The fallback tip, for a reply that is null or has a status outside kTips.
constexpr int kNoReply = 9041;
// The codes are compared as strings, so leading zeros count: "000001" and "1" are different keys.
constexpr std::pair<const char*, int> kTips[] = {{"000000", kDone},
                                                 {"000001", kIncomplete},
                                                 {"000002", kUnknownGame},
                                                 {"000003", kWrongSignature},
                                                 {"000004", kUnknownPlayer},
                                                 {"000005", kWentWrong},
                                                 {"000011", kIsBusy},
                                                 {"002001", kEmptyQuestion},
                                                 {"002002", kLongQuestion},
                                                 {"002003", kNoSuchKind},
                                                 {"002004", kCheckNameAndNumber},
                                                 {"002011", kLastIsOpen},
                                                 {"002012", kEnoughForToday},
                                                 {"002013", kQuestionNotKept},
                                                 {"003001", kIncompleteRequest},
                                                 {"003002", kNothingFound},
                                                 {"023001", kIncompleteRequest},
                                                 {"023002", kUnreadablePicture},
                                                 {"023003", kNoRoomForPicture},
                                                 {"024001", kNoSuchQuestion},
                                                 {"024002", kNotYourQuestion},
                                                 {"024003", kNothingFound},
                                                 {"004002", kNoSuchPage},
                                                 {"004011", kUnreadableQuestions},
                                                 {"004012", kUnreadableAnswers},
                                                 {"004013", kNotMarkedAsRead},
                                                 {"004014", kNothingFound},
                                                 {"007001", kNoSuchAnswer},
                                                 {"007002", kNeedsStars},
                                                 {"007003", kRatedAlready},
                                                 {"007011", kRatingNotKept},
                                                 {"007012", kTooLateToRate},
                                                 {"007013", kCannotBeRated},
                                                 {GMDataBase::kNoJson, kUnreadableReply}};

std::string Address() {
  const std::string& gateway = ClientConfigs::Instance().gateways;
  return Settings::GetText("FeedbackUrl", gateway.substr(0, gateway.find('/', gateway.find("//") + 2)));
}

}  // namespace

GMManager::GMManager() {
  // The texts are looked up once, here, so a tip keeps the language that was in use when the
  // manager was created.
  for (auto [code, text] : kTips) status[code] = Helper::GetLanguage(text);
}

std::string GMManager::uid() {
  SCRIPTED_STATIC(GMManager, uid);
  // Puts the product before the role's number: with the instance "X" and the role 42 this gives
  // "X42". SubmitRecord also sends the bare number, as role_id.
  return instance + std::to_string(RoleManager::Instance().UID());
}

bool GMManager::isUnRead() {
  SCRIPTED(GMManager, isUnRead);
  // An empty lastTime means that no status has arrived yet or that the last one reported nothing
  // unread. The times are only compared for equality, never for order, so any difference from the
  // stored one counts as unread.
  return !lastTime.empty() && Settings::GetText(kLastRead) != lastTime;
}

bool GMManager::HasAsked() {
  SCRIPTED(GMManager, HasAsked);
  return Settings::Has(kHasAsked);
}

bool GMManager::IsBusy(Component* host) {
  SCRIPTED(GMManager, IsBusy, host);
  // Finished routines stay in the list until the next Post, so being listed is not enough and
  // IsDone has to be asked too.
  return std::ranges::any_of(running,
                             [&](auto& one) { return one.first.get() == host && !one.second->IsDone(); });
}

std::string GMManager::GetCode(std::string text) {
  SCRIPTED_STATIC(GMManager, GetCode, text);
  // Read once and then kept: a later change of the setting has no effect while key is filled.
  if (key.empty()) key = Settings::GetText("FeedbackKey", std::string(FeedbackForm::kUsualKey));
  // The parts are joined without separators, so the digest depends on their order. Callers must
  // join the pieces of their text in the order the service expects.
  return GetMD5Str(instance + key + text);
}

std::string GMManager::GetMD5Str(std::string text) {
  SCRIPTED_STATIC(GMManager, GetMD5Str, text);
  return Md5(text);
}

// Reply must be constructible from the response text and convert to GMDataBase, as CheckError and
// the callback take the base type.
template <class Reply>
void GMManager::Post(Component* host, OnGMCallBack callBack, const char* request,
                     const std::string& signedText, const Fields& fields) {
  // Shared, because the routine still needs the form after Post has returned.
  auto form = std::make_shared<WWWForm>();
  form->fields = {{"instance", instance}, {"code", GetCode(signedText)}};
  form->fields.insert(form->fields.end(), fields.begin(), fields.end());
  // Captures `request` as a bare pointer, so it must outlive the transfer; the callers pass string
  // literals.
  OnStringChange read = [this, callBack, request](std::string text) {
    auto reply = std::make_shared<Reply>(text);
    // Omits the text, which has questions and phone numbers.
    LogInfo(Format("GMManager: {0} gave {1} in {2} bytes", request, reply->status, text.size()));
    // A refused reply ends here: it neither changes lastTime nor reaches the caller.
    if (!CheckError(reply)) return;
    // Compiled only for the reply type that has these members. It runs before the callback, so a
    // callback that asks isUnRead already sees the new state.
    if constexpr (std::is_same_v<Reply, GMGetUnreadStatus>) lastTime = reply->isUnRead ? reply->lastTime : "";
    if (callBack) callBack(reply);
  };
  // The only place where finished entries leave the list, which keeps it from growing with each
  // request.
  std::erase_if(running, [](auto& one) { return one.second->IsDone(); });
  // A routine that did not start gives a false handle and is not listed, so IsBusy does not count
  // it.
  if (auto routine = Ref(host)->Run(WWWPostAndGet(Address() + FeedbackForm::kPath + request, form, read)))
    running.emplace_back(host, routine);
}

// Takes its arguments by value, since the routine outlives the statement that started it and
// references to temporaries would dangle.
Routine GMManager::WWWPostAndGet(std::string url, std::shared_ptr<WWWForm> form, OnStringChange callBack) {
  SCRIPTED_ROUTINE(GMManager, WWWPostAndGet, url, form, callBack);
  auto request = HttpRequest::Post(url, form->fields);
  // The ticket is fetched anew for each request, so a renewed one is used from the next request
  // on.
  request.headers = {{"Authorization", "Bearer " + WebFileOperate::Instance().Ticket()}};
  auto call = HttpCall::Start(std::move(request));
  co_await NextFrame();  // never calls back within the call itself
  co_await call->Wait();
  // A failed transfer is only logged. As callBack does not run, CheckError shows no tip and the
  // requester hears nothing; IsBusy still turns false once the routine is done.
  if (call->Error().empty())
    callBack(call->Text());
  else
    LogError("GMManager:" + call->Error());
}

bool GMManager::CheckError(std::shared_ptr<GMDataBase> data) {
  SCRIPTED(GMManager, CheckError, data);
  // Only this one status lets a reply through; each other outcome is logged and shown as a tip.
  if (data && data->status == FeedbackForm::kSuccess) return true;
  LogError(data ? "GMManager error : " + data->status + " msg : " + data->msg : "GMManager pares json fail!");
  // Tested first because operator[] would insert an empty tip for an unknown status.
  const bool isKnown = data && status.contains(data->status);
  TopUI::Instance().ShowTip(isKnown ? status[data->status] : Helper::GetLanguage(kNoReply));
  return false;
}

void GMManager::GetUnreadStatus(Component* host, OnGMCallBack callBack) {
  SCRIPTED(GMManager, GetUnreadStatus, host, callBack);
  // Post itself stores the outcome in lastTime, so isUnRead is up to date even if callBack is
  // null.
  Post<GMGetUnreadStatus>(host, callBack, "get_unread_status", uid(), {{"uid", uid()}});
}

void GMManager::GetUnreadData(Component* host, OnGMCallBack callBack, bool read) {
  SCRIPTED(GMManager, GetUnreadData, host, callBack, read);
  // Stored before the request goes out, so isUnRead turns false at once and stays so even if the
  // request fails.
  Settings::SetText(kLastRead, lastTime);
  Post<GMGetUnreadData>(host, callBack, "get_unread_data", uid(),
                        {{"uid", uid()}, {"read", read ? "True" : "False"}});
}

void GMManager::UpdateReplyRead(Component* host, OnGMCallBack callBack, int recordId) {
  SCRIPTED(GMManager, UpdateReplyRead, host, callBack, recordId);
  const std::string id = std::to_string(recordId);
  // Signs the user and then the record: "X42" and 7 give "X427".
  Post<GMUpdateReplyRead>(host, callBack, "update_reply_read", uid() + id,
                          {{"uid", uid()}, {"recordId", id}});
}

void GMManager::ReplyQuality(Component* host, OnGMCallBack callBack, int reply_id, int quality) {
  SCRIPTED(GMManager, ReplyQuality, host, callBack, reply_id, quality);
  const std::string id = std::to_string(reply_id), value = std::to_string(quality);
  // Signs the reply and then the rating, without the user: reply 7 with quality 5 gives "75".
  Post<GMReplyQuality>(host, callBack, "reply_quality", id + value,
                       {{"reply_id", id}, {"reply_quality", value}});
}

void GMManager::SubmitImage(Component* host, OnGMCallBack callBack, std::string imgPath) {
  SCRIPTED(GMManager, SubmitImage, host, callBack, imgPath);
  auto bytes = Files::Read(imgPath);
  // Leaves before Post, so an unreadable picture starts no request and callBack is not called.
  if (!bytes) return LogError("GMManager: cannot read " + imgPath);
  Post<GMSubmitImage>(host, callBack, "submit_image", "",
                      {{"ssBase64Content", Common::Base64Helper::EncodeBase64(Bytes(*bytes))}});
}

void GMManager::SubmitRecord(Component* host, OnGMCallBack callBack, std::string content, std::string name,
                             std::string tel, std::string url) {
  SCRIPTED(GMManager, SubmitRecord, host, callBack, content, name, tel, url);
  // May be null, in which case the role's name is sent as an empty text.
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
  // Optional details are left out when empty, while the fields above are sent even if they have no
  // value.
  for (auto& given : Fields{{"name", name}, {"tel", tel}, {"img_url", url}})
    if (!given.second.empty()) fields.push_back(given);
  Settings::SetInt(kHasAsked, 1);  // set early: the reply may be lost
  // Only the content is signed; the other fields travel beside it.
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
  // An id of 0 means "not given" and is left out of both the form and the signed text, so the two
  // stay in step. With the user "X42", parent 0 and record 7, the form gets only record_id and the
  // signed text is "X427". If both are given, the parent comes first.
  for (auto [name, id] : {std::pair("parent_id", parent_id), std::pair("record_id", record_id)})
    if (id != 0) signedText += fields.emplace_back(name, std::to_string(id)).second;
  Post<GMGetRecordHistory>(host, callBack, "get_record_history", signedText, fields);
}

void GMManager::GetUserRecords(Component* host, OnGMCallBack callBack, int page) {
  SCRIPTED(GMManager, GetUserRecords, host, callBack, page);
  // The page is sent but is not part of the signed text.
  Post<GMGetUserRecords>(host, callBack, "get_user_records", uid(),
                         {{"uid", uid()}, {"page", std::to_string(page)}});
}
