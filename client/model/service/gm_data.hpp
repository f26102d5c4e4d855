/*
 * Models the feedback service's answers as one class per request, each built from the reply text
 * in a single step. Callers look at status first, because the other members carry the reply's data
 * only after a success and hold their defaults otherwise. Lists own their records through shared
 * pointers, and the two kinds of question record extend GMQuestion, so code for the common part
 * can take either.
 */
#pragma once
// Replies of the feedback service, parsed from text. A success without its required members throws.
#include <memory>
#include <string>
#include <vector>

#include "engine/base/object.hpp"

class Json;

class GMDataBase : public Object {
 public:
  // Put into status when the text is no JSON object.
  static constexpr const char* kNoJson = "ffffff";
  std::string status, msg;

 protected:
  // Must be called from the body of the derived constructor. By then the members have their
  // defaults, which would otherwise overwrite what was parsed, and the virtual call reaches the
  // derived Parse; from the base constructor it would reach the empty one.
  void Read(const std::string& text, const char* className);
  // Empty for replies that consist of status and msg alone.
  virtual void Parse(const Json&) {}
};

// ReadReply fills it by position, so a new or moved member needs the same change there.
struct GMReplyInfo {
  int id = 0;
  std::string content, replier_name, replier_role, create_time, replier_id;
  std::string reply_quality_value, make_reply_quality_time;  // empty until the player has rated the reply
};

// Common part of the question list and a question's history.
struct GMQuestion : Object {
  int id = 0, parent_id = 0, times = 0;
  std::string content, uid;
  bool reply_state = false;
  std::vector<std::shared_ptr<GMReplyInfo>> reply_infos;

  int UnratedReplyId() const;  // the first reply's id while it waits for its rating, else 0
};

class GMGetUnreadStatus : public GMDataBase {
 public:
  explicit GMGetUnreadStatus(std::string text) { Read(text, "GMGetUnreadStatus"); }
  std::string lastTime;
  bool isUnRead = false;
  int unReadNum = 0;
  std::vector<int> unReadIds;

 private:
  void Parse(const Json& json) override;
};

class GMGetUnreadData : public GMDataBase {
 public:
  struct GMUnreadData {
    // Read as 64-bit numbers, unlike the int ids of the other records.
    std::int64_t id = 0, parent_id = 0;
    std::string uid, content, reply_time, submit_time;
  };
  explicit GMGetUnreadData(std::string text) { Read(text, "GMGetUnreadData"); }
  std::vector<std::shared_ptr<GMUnreadData>> unreadDatas;

 private:
  void Parse(const Json& json) override;
};

class GMUpdateReplyRead : public GMDataBase {
 public:
  explicit GMUpdateReplyRead(std::string text) { Read(text, "GMUpdateReplyRead"); }
  // Also 0 when a successful reply has no data.
  int count = 0;

 private:
  void Parse(const Json& json) override;
};

class GMReplyQuality : public GMDataBase {
 public:
  explicit GMReplyQuality(std::string text) { Read(text, "GMReplyQuality"); }
};

class GMSubmitImage : public GMDataBase {  // `msg` is the picture's URL
 public:
  explicit GMSubmitImage(std::string text) { Read(text, "GMSubmitImage"); }
};

class GMGetType : public GMDataBase {
 public:
  struct GMTypeData {
    int id = 0;
    std::string name, description;
  };
  explicit GMGetType(std::string text) { Read(text, "GMGetType"); }
  std::vector<std::shared_ptr<GMTypeData>> typeList;

 private:
  void Parse(const Json& json) override;
};

class GMSubmitRecord : public GMDataBase {
 public:
  explicit GMSubmitRecord(std::string text) { Read(text, "GMSubmitRecord"); }
  // Stays 0 unless the service reported success.
  int record_id = 0;

 private:
  void Parse(const Json& json) override;
};

class GMGetRecordHistory : public GMDataBase {
 public:
  struct GMRecordHistory : GMQuestion {
    int type = 0;
    std::string feedback_type_value, submit_time, tel, email;
  };
  explicit GMGetRecordHistory(std::string text) { Read(text, "GMGetRecordHistory"); }
  std::vector<std::shared_ptr<GMRecordHistory>> recordHistorys;

 private:
  void Parse(const Json& json) override;
};

class GMGetUserRecords : public GMDataBase {
 public:
  struct GMUserRecord : GMQuestion {
    std::string submitTime, img_url;
  };
  explicit GMGetUserRecords(std::string text) { Read(text, "GMGetUserRecords"); }
  int total = 0, recrod_id = 0;
  std::vector<std::shared_ptr<GMUserRecord>> userRecordList;  // the newest first

 private:
  void Parse(const Json& json) override;
};
