/*
 * Turns the text of a feedback reply into a filled object while that object is being constructed.
 * The constructors hand their text to GMDataBase::Read, which sets status and msg and calls the
 * class's own Parse only if the service reports success. The Parse functions share a few helpers:
 * Needed for required members, ReadData for arrays and ReadQuestion for the part that questions
 * and histories have in common. After any other status the remaining members keep their defaults,
 * whereas a success with a required member missing ends in an exception from the constructor.
 */
#include "client/model/service/gm_data.hpp"

#include "client/protocol/feedback_form.hpp"
#include "engine/data/json.hpp"

CLASS(GMDataBase, Object);
FIELDS(GMDataBase, status, msg);
RECORD(GMReplyInfo);
FIELDS(GMReplyInfo, id, content, replier_name, replier_role, create_time, replier_id, reply_quality_value,
       make_reply_quality_time);
RECORD(GMQuestion);
FIELDS(GMQuestion, id, parent_id, times, content, uid, reply_state, reply_infos);
CLASS(GMGetUnreadStatus, GMDataBase);
CONSTRUCTOR(GMGetUnreadStatus, std::string);
FIELDS(GMGetUnreadStatus, lastTime, isUnRead, unReadNum, unReadIds);
CLASS(GMGetUnreadData, GMDataBase);
CONSTRUCTOR(GMGetUnreadData, std::string);
FIELDS(GMGetUnreadData, unreadDatas);
RECORD(GMGetUnreadData::GMUnreadData);
FIELDS(GMGetUnreadData::GMUnreadData, id, parent_id, uid, content, reply_time, submit_time);
CLASS(GMUpdateReplyRead, GMDataBase);
CONSTRUCTOR(GMUpdateReplyRead, std::string);
FIELDS(GMUpdateReplyRead, count);
// Adds no members to status and msg, so there are no fields to list and no Parse.
CLASS(GMReplyQuality, GMDataBase);
CONSTRUCTOR(GMReplyQuality, std::string);
CLASS(GMSubmitImage, GMDataBase);
CONSTRUCTOR(GMSubmitImage, std::string);
CLASS(GMGetType, GMDataBase);
CONSTRUCTOR(GMGetType, std::string);
FIELDS(GMGetType, typeList);
RECORD(GMGetType::GMTypeData);
FIELDS(GMGetType::GMTypeData, id, name, description);
CLASS(GMSubmitRecord, GMDataBase);
CONSTRUCTOR(GMSubmitRecord, std::string);
FIELDS(GMSubmitRecord, record_id);
CLASS(GMGetRecordHistory, GMDataBase);
CONSTRUCTOR(GMGetRecordHistory, std::string);
FIELDS(GMGetRecordHistory, recordHistorys);
CLASS(GMGetRecordHistory::GMRecordHistory, GMQuestion);
FIELDS(GMGetRecordHistory::GMRecordHistory, type, feedback_type_value, submit_time, tel, email);
CLASS(GMGetUserRecords, GMDataBase);
CONSTRUCTOR(GMGetUserRecords, std::string);
FIELDS(GMGetUserRecords, total, recrod_id, userRecordList);
CLASS(GMGetUserRecords::GMUserRecord, GMQuestion);
FIELDS(GMGetUserRecords::GMUserRecord, submitTime, img_url);

namespace {

using Kind = Json::Kind;

// A member of the wrong kind counts as missing, so a number sent as text throws too. The result
// refers into `json` and must not outlive it.
const Json& Needed(const Json& json, const char* key, Kind kind = Kind::Number) {
  if (!json[key].Is(kind)) throw std::runtime_error(Format("a reply of the feedback service lacks {0}", key));
  return json[key];
}

// Reads the elements of "data". One that is no object throws when its "id" is read.
template <class Record, class Fill>
void ReadData(const Json& json, std::vector<std::shared_ptr<Record>>& list, Fill fill) {
  // A record joins the list before it is filled. If filling throws, the reply object is never
  // finished, so no caller sees a list with a half-read record.
  for (auto& item : Needed(json, "data", Kind::Array).Items())
    fill(*list.emplace_back(std::make_shared<Record>()), item);
}

GMReplyInfo ReadReply(const Json& json) {
  // An element that is no object becomes a blank reply with id 0 instead of an error, so the
  // replies after it keep their positions.
  if (!json.Is(Kind::Object)) return {};
  // Filled by position, so the order must match the declaration of GMReplyInfo. Most members are
  // strings, and the compiler wouldn't notice two of them swapped.
  return {Needed(json, "id").Int(),           json["content"].Text(),
          json["replier_name"].Text(),        json["replier_role"].Text(),
          json["create_time"].Text(),         json["replier_id"].Text(),
          json["reply_quality_value"].Text(), json["make_reply_quality_time"].Text()};
}

void ReadQuestion(GMQuestion& question, const Json& json) {
  question.id = Needed(json, "id").Int();
  question.content = json["content"].Text();
  question.uid = json["uid"].Text();
  question.reply_state = Needed(json, "reply_state", Kind::Bool).Bool();
  question.parent_id = Needed(json, "parent_id").Int();
  question.times = Needed(json, "times").Int();
  // Replies are optional: if the member is absent or no array, the list stays empty.
  if (auto& replies = json["feedback_reply_info"]; replies.Is(Kind::Array))
    for (auto& reply : replies.Items())
      question.reply_infos.push_back(std::make_shared<GMReplyInfo>(ReadReply(reply)));
}

}  // namespace

void GMDataBase::Read(const std::string& text, const char* className) {
  // Stays in its default state if parsing throws, and so fails the object test below.
  Json json;
  try {
    json = Json::Parse(text);
  } catch (const std::exception&) {  // handled below, like any other non-object
  }
  if (!json.Is(Kind::Object)) {
    // A marker in place of the service's own status, with a readable text in msg, so callers can
    // treat broken text like any other failed reply.
    status = kNoJson;
    msg = Helper::GetLanguage("service_parse_error");
    return LogError(Format("{0} Parse fail!", className));
  }
  status = json["status"].Text();
  msg = json["msg"].Text();
  // Failures needn't carry the required members, so Parse must not see them.
  if (status == FeedbackForm::kSuccess) Parse(json);
}

int GMQuestion::UnratedReplyId() const {
  // Looks at the first reply only. With id 12 and no rating it gives 12; once that reply is rated
  // it gives 0, even if later ones are unrated.
  return !reply_infos.empty() && reply_infos[0]->reply_quality_value.empty() ? reply_infos[0]->id : 0;
}

void GMGetUnreadStatus::Parse(const Json& json) {
  lastTime = json["lastTime"].Text();
  isUnRead = Needed(json, "isUnRead", Kind::Bool).Bool();
  unReadNum = Needed(json, "unReadNum").Int();
  const std::string ids = json["unReadIds"].Text();
  // Parts that aren't numbers are skipped: "3,x,8" gives 3 and 8.
  for (auto part : Split(ids, ','))
    if (auto id = ToNumber<int>(part)) unReadIds.push_back(*id);
}

void GMGetUnreadData::Parse(const Json& json) {
  // Absent data is accepted as an empty list, but data of another kind than an array still throws
  // in ReadData.
  if (json["data"].Is(Kind::Missing)) return;
  ReadData(json, unreadDatas, [](GMUnreadData& unread, const Json& item) {
    // By position again, in the order in which GMUnreadData declares its members.
    unread = {Needed(item, "id").Int64(), Needed(item, "parent_id").Int64(), item["uid"].Text(),
              item["content"].Text(),     item["reply_time"].Text(),         item["submit_time"].Text()};
  });
}

void GMUpdateReplyRead::Parse(const Json& json) {
  // The outer member may be absent, which leaves count at 0. If it is there, it must contain a
  // number.
  if (!json["data"].Is(Kind::Missing)) count = Needed(json["data"], "count").Int();
}

void GMGetType::Parse(const Json& json) {
  ReadData(json, typeList, [](GMTypeData& type, const Json& item) {
    type = {Needed(item, "id").Int(), item["name"].Text(), item["description"].Text()};
  });
}

void GMSubmitRecord::Parse(const Json& json) { record_id = Needed(json, "record_id").Int(); }

void GMGetRecordHistory::Parse(const Json& json) {
  ReadData(json, recordHistorys, [](GMRecordHistory& entry, const Json& item) {
    // Fills the members inherited from GMQuestion; the lines after it add what only a history
    // entry has.
    ReadQuestion(entry, item);
    entry.feedback_type_value = item["feedback_type_value"].Text();
    entry.type = Needed(item, "type").Int();
    entry.submit_time = item["submit_time"].Text();
    entry.tel = item["tel"].Text();
    entry.email = item["email"].Text();
  });
}

void GMGetUserRecords::Parse(const Json& json) {
  total = Needed(json, "total").Int();
  // The field recrod_id is filled from the key "record_id".
  recrod_id = Needed(json, "record_id").Int();
  ReadData(json, userRecordList, [](GMUserRecord& question, const Json& item) {
    ReadQuestion(question, item);
    // The key is "submitTime" here but "submit_time" in a history entry, so the two can't share
    // their reading code.
    question.submitTime = item["submitTime"].Text();
    question.img_url = item["img_url"].Text();
  });
}
