/*
 * Answers the forms with which players send questions and pictures, read replies and rate them.
 * ServeFeedback registers one handler per entry of kOperations; each handler checks lengths and
 * signature with CheckForm on the HTTP thread, then lets Run call the operation, as a job on the
 * game thread unless the entry says otherwise. Operations read the request through Form and fill a
 * JSON reply. A refusal is thrown as Refused and becomes a status code, while a failed job ends as
 * kFault.
 */
#include "server/http/feedback_service.hpp"

#include "engine/base/calendar.hpp"
#include "engine/data/base64.hpp"
#include "engine/data/checksum.hpp"
#include "engine/data/json.hpp"
#include "engine/device/files.hpp"
#include "engine/graphics/picture_head.hpp"
#include "server/core/days.hpp"
#include "server/core/rate_limits.hpp"
#include "server/media/uploads.hpp"
#include "server/service/help_desk.hpp"

using namespace Server;

namespace {

struct Refused {  // refuses a form; thrown only before any change
  const char* status;
};
constexpr Refused kBadForm{"000001"}, kWrongProduct{"000002"}, kWrongCode{"000003"}, kStranger{"000004"},
    kFault{"000005"}, kEmpty{"002001"}, kTooLong{"002002"}, kStillOpen{"002011"}, kEnough{"002012"},
    kNotKept{"002013"}, kNoPicture{"023002"}, kNoRoom{"023003"}, kNoReply{"007001"}, kBadRating{"007002"};
// In base64 a picture of 12 MiB becomes 16 MiB of text, which still fits into
// HttpLibrary::kLargestPost of 17 MiB.
constexpr std::size_t kLongestField = 2000, kLargestPicture = 12 << 20;
constexpr const char* kPicture = "ssBase64Content";
constexpr std::size_t kPicturesOfAPlayer = 30;  // a further one replaces the oldest
constexpr int kPage = 10, kWorstQuality = 2, kQuestionsADay = 20;

void Check(bool condition, Refused otherwise) {
  if (!condition) throw otherwise;
}

std::string DateText(std::int64_t seconds) { return Date::Utc(seconds * 1000).Text("yyyy-MM-dd HH:mm:ss"); }

// Wraps one request for the operations. It holds only references, so it must not outlive the
// handler call that made it.
struct Form {
  GameServer& game;
  const HttpServer::Request& request;
  const std::string &folder, &picturesUrl;

  std::string Text(const std::string& name) const {
    return request.fields.contains(name) ? request.fields.at(name) : "";
  }
  int Number(const std::string& name) const {
    const auto number = ToNumber<int>(Text(name));
    Check(number.has_value(), kBadForm);
    return *number;
  }
  // Returns the player, who may be offline: many ask about a lost connection.
  int Player() const {
    const int holder = Uploads::TicketHolder(game, request.ticket);
    const bool isNamed = request.fields.contains("uid");
    // The ticket decides who the player is. A uid is optional, but one that is sent must be the
    // product followed by the holder's number, or the form is refused.
    Check(holder && (!isNamed || Text("uid") == Format("{0}{1}", FeedbackForm::kProduct, holder)), kStranger);
    return holder;
  }
  std::vector<int> Questions() const { return HelpDesk::QuestionsOf(game, Player()); }
  Kept::Question& Question(int id) const { return game.store.Get<Kept::Question>(id); }
  std::vector<int> Unread() const {
    auto ids = Questions();
    std::erase_if(ids, [&](int id) { return !Question(id).replied || Question(id).read; });
    return ids;
  }

  // Returns an entry that fits all three lists of questions.
  Json Entry(int id) const {
    const auto& question = Question(id);
    // The reply carries the id of its question, as a question has just one reply. Rate therefore
    // looks up `reply_id` as a question.
    Json reply = Json::Object({{"id", id},
                               {"content", question.reply},
                               {"replier_name", game.catalogue.Text("server_help_name")},
                               {"create_time", DateText(question.replied)}});
    if (question.rated) {
      reply.Set("reply_quality_value", std::to_string(question.quality));
      reply.Set("make_reply_quality_time", DateText(question.rated));
    }
    Json::Array replies;
    if (question.replied) replies.push_back(reply);
    return Json::Object({{"id", id},
                         {"parent_id", id},
                         {"uid", Text("uid")},
                         {"content", question.content},
                         {"type", 1},
                         {"times", 1},
                         {"img_url", question.pictures},
                         {"submitTime", DateText(question.date)},
                         {"submit_time", DateText(question.date)},
                         {"reply_time", question.replied ? DateText(question.replied) : ""},
                         {"reply_state", question.replied != 0},
                         {"feedback_reply_info", replies}});
  }
  Json::Array Entries(const std::vector<int>& ids) const {
    Json::Array entries;
    for (int id : ids) entries.push_back(Entry(id));
    return entries;
  }
};

void CountUnread(const Form& form, Json& reply) {
  const auto unread = form.Unread();
  std::string ids;
  for (int id : unread) ids += (ids.empty() ? "" : ",") + std::to_string(id);
  reply.Set("lastTime", unread.empty() ? "" : DateText(form.Question(unread[0]).replied));
  reply.Set("isUnRead", !unread.empty());
  reply.Set("unReadNum", unread.size());
  reply.Set("unReadIds", ids);
}

// Marks the replies as read only if the form says exactly "True"; otherwise the same ones are
// listed again next time.
void ListUnread(const Form& form, Json& reply) {
  const auto unread = form.Unread();
  reply.Set("data", form.Entries(unread));
  if (form.Text("read") == "True")
    for (int id : unread) form.Question(id).read = true;
}

void MarkRead(const Form& form, Json& reply) {
  const int id = form.Number("recordId");
  // Searching the player's own unread questions makes the count 0 for a foreign id or one already
  // read, and then nothing is changed.
  const auto count = std::ranges::count(form.Unread(), id);
  if (count) form.Question(id).read = true;
  reply.Set("data", Json::Object({{"count", count}}));
}

void Rate(const Form& form, Json&) {
  const int quality = form.Number("reply_quality");
  auto& question = form.Question(form.Number("reply_id"));
  // The id comes from the form, so the owner is compared too: players rate only replies to their
  // own questions.
  Check(question.replied && question.owner == form.Player(), kNoReply);
  Check(quality >= 0 && quality <= kWorstQuality, kBadRating);
  if (question.rated) return;  // keeps the first rating: clients repeat it if the reply was lost
  question.quality = quality;
  question.rated = Now();
}

// Adds `picture`. Returns the oldest picture if it must be deleted.
std::string RememberPicture(GameServer& game, int player, const std::string& picture) {
  auto& pictures = game.store.Get<Kept::Questions>(player).pictures;
  // Removing the name first keeps it unique and makes a picture that is sent again the newest.
  // Only a 31st different picture pushes out the oldest.
  std::erase(pictures, picture);
  pictures.push_back(picture);
  if (pictures.size() <= kPicturesOfAPlayer) return {};
  const std::string oldest = pictures.front();
  pictures.erase(pictures.begin());
  return oldest;
}

// Runs on the HTTP thread, so that the game does not wait for decoding and disk.
void AcceptPicture(const Form& form, Json& reply) {
  int player = 0;
  bool hasRoom = false;
  const std::string text = form.Text(kPicture);
  // A first short job finds the player and reserves space for the encoded text. `hasRoom` is
  // judged only after decoding, so a broken picture is reported as kNoPicture even when there is
  // no room.
  form.game.Do([&, size = text.size()] {
    player = Uploads::TicketHolder(form.game, form.request.ticket);
    hasRoom = player && Uploads::ReserveSpace(form.game, form.request.address, size);
  });
  Check(player, kStranger);
  std::string bytes;
  try {
    bytes = FromBase64(text);
    RequireSmallPicture(bytes);
  } catch (const std::exception&) {
    throw kNoPicture;
  }
  Check(bytes.size() <= kLargestPicture && hasRoom, kNoRoom);
  const bool isPng = bytes.starts_with("\x89PNG");
  // The digest stands for the content, so the same bytes from the same player get the same name
  // and take no second file.
  const std::string name = Format("{0}-{1}.{2}", player, Md5(bytes), isPng ? "png" : "jpg");
  TemporaryFile file(form.folder, bytes);
  std::string oldest;
  // If this job fails, kFault is thrown before the move and before the oldest picture is deleted,
  // so the stored files stay as they were.
  Check(form.game.Do([&] { oldest = RememberPicture(form.game, player, name); }), kFault);
  // Moves the file only now: the same picture may exist already, and must survive if the job fails.
  file.MoveTo(Files::Join(form.folder, name));
  file.Keep();
  if (!oldest.empty()) Files::Delete(Files::Join(form.folder, oldest));
  reply.Set("msg", form.picturesUrl + name);
}

void AcceptQuestion(const Form& form, Json& reply) {
  const auto earlier = form.Questions();
  Check(!Trim(form.Text("content")).empty(), kEmpty);
  std::size_t bytes = 0;
  for (const char* field : {"content", "name", "tel", "img_url"}) {
    Check(form.Text(field).size() <= kLongestField, kTooLong);
    bytes += form.Text(field).size();
  }
  // An open question may be resent, perhaps with new pictures, if the reply was lost.
  const bool isOpen = !earlier.empty() && !form.Question(earlier[0]).rated;
  // Until the question is rated, the player can only resend it with the same content; other text
  // gets kStillOpen.
  Check(!isOpen || form.Question(earlier[0]).content == form.Text("content"), kStillOpen);
  const int player = form.Player();
  // Only a new question uses up one of the 20 a day, so resending after a lost reply takes none of
  // them.
  if (!isOpen) {
    const std::string name = Format("questions of {0}", player);
    Check(form.game.notes.Of<RateLimits>().Take(name, kQuestionsADay, kDay), kEnough);
  }
  Check(Uploads::ReserveSpace(form.game, form.request.address, bytes), kNotKept);
  // Ids continue from the highest one stored: after 41 comes 42. As this runs as a job on the game
  // thread, no other form takes the same id meanwhile.
  const int id = isOpen ? earlier[0] : form.game.store.Highest<Kept::Question>() + 1;
  auto& question = form.Question(id);
  if (!isOpen) {
    question.owner = player;
    question.content = form.Text("content");
    question.date = Now();
    form.game.store.Get<Kept::Questions>(question.owner).ids.push_back(id);
    HelpDesk::ScheduleLetter(form.game, id);
  }
  // These fields are overwritten on a resend as well, which is how new pictures reach an open
  // question.
  question.name = form.Text("name");
  question.tel = form.Text("tel");
  question.pictures = form.Text("img_url");
  reply.Set("record_id", id);
}

void ListTypes(const Form& form, Json& reply) {
  Json types;
  types.Add(Json::Object({{"id", 1}, {"name", form.game.catalogue.Text("server_help_type")}}));
  reply.Set("data", types);
}

void ListHistory(const Form& form, Json& reply) {
  auto ids = form.Questions();
  // Entry gives the question's id as both `id` and `parent_id`, so either field selects the same
  // question. If both are set, both must match.
  for (const char* field : {"parent_id", "record_id"})
    if (!form.Text(field).empty()) std::erase_if(ids, [&](int id) { return id != form.Number(field); });
  reply.Set("data", form.Entries(ids));
}

void ListRecords(const Form& form, Json& reply) {
  const auto ids = form.Questions();
  const int page = form.Number("page");
  std::vector<int> shown;
  // Pages count from 1: of 23 questions, indexes 0 to 9 are on page 1 and 20 to 22 on page 3. Any
  // other page gives an empty list, but still the full total.
  for (int i = 0; i < std::ssize(ids); ++i)
    if (i / kPage + 1 == page) shown.push_back(ids[i]);
  reply.Set("total", ids.size());
  reply.Set("record_id", ids.empty() ? 0 : ids[0]);
  reply.Set("data", form.Entries(shown));
}

struct Operation {
  const char* name;
  void (*run)(const Form&, Json&);
  // CheckForm joins the values in this order, so it must be the order in which clients sign them.
  std::vector<const char*> signedFields;
  bool isJob = true;  // runs as a job on the game thread
};
const Operation kOperations[] = {{"get_unread_status", CountUnread, {"uid"}},
                                 {"get_unread_data", ListUnread, {"uid"}},
                                 {"update_reply_read", MarkRead, {"uid", "recordId"}},
                                 {"reply_quality", Rate, {"reply_id", "reply_quality"}},
                                 {"submit_image", AcceptPicture, {}, false},
                                 {"submit_record", AcceptQuestion, {"content"}},
                                 {"get_type", ListTypes, {}},
                                 {"get_record_history", ListHistory, {"uid", "parent_id", "record_id"}},
                                 {"get_user_records", ListRecords, {"uid"}}};

Json Reply(const char* status) { return Json::Object({{"status", status}}); }

// Runs off the game thread: anybody can send a long form.
void CheckForm(const Operation& operation, const Form& form, const std::string& key) {
  for (auto& [name, value] : form.request.fields)
    Check(name == kPicture || value.size() <= kLongestField, kTooLong);
  // For `reply_quality`, the digest covers the product, the key, `reply_id` and `reply_quality`,
  // joined without separators. A missing field adds nothing.
  std::string signedText = FeedbackForm::kProduct + key;
  for (const char* field : operation.signedFields) signedText += form.Text(field);
  Check(form.request.method == "POST", kBadForm);
  Check(form.Text("instance") == FeedbackForm::kProduct, kWrongProduct);
  Check(form.Text("code") == Md5(signedText), kWrongCode);
}

Json Run(const Operation& operation, const Form& form) {
  // Catches refusals inside the job, so that the job ends normally and the client gets the precise
  // status.
  try {
    Json reply = Reply(FeedbackForm::kSuccess);
    operation.run(form, reply);
    return reply;
  } catch (const Refused& why) {
    return Reply(why.status);
  }
}

HttpServer::Answer ToAnswer(const Json& reply) { return {reply.Write(), "application/json"}; }

}  // namespace

void ServeFeedback(HttpServer& web, GameServer& game, const std::string& folder, const std::string& key) {
  TemporaryFile::DeleteAll(folder);
  const std::string pictures = "feedback/pictures/", picturesUrl = web.Url() + pictures;
  web.ServeFolder("/" + pictures, folder);
  // HttpServer asks this from the headers alone, before it reads a body of more than 1 MiB.
  const auto admits = [&game](const HttpServer::Request& request) {
    return Uploads::IsKnownTicket(game, request.ticket);
  };
  for (const Operation& operation : kOperations) {
    const auto answer = [=, &game, &operation](const HttpServer::Request& request) {
      const Form form{game, request, folder, picturesUrl};
      try {
        CheckForm(operation, form, key);
      } catch (const Refused& why) {
        return ToAnswer(Reply(why.status));
      }
      // Starts as a fault, which is what the client gets if `run` is cut short off the game
      // thread. A job can still fail after `run` has filled the reply, hence the second assignment
      // below.
      Json reply = Reply(kFault.status);
      const auto run = [&] { reply = Run(operation, form); };
      if (!operation.isJob)
        RunGuarded("a form of customer service", run);
      else if (!game.Do(run))
        reply = Reply(kFault.status);  // the job was rolled back
      return ToAnswer(reply);
    };
    web.Answers(std::string(FeedbackForm::kPath) + operation.name, answer, admits);
  }
}
