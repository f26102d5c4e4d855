#include "server/http/feedback_service.hpp"

#include <future>

#include "client/protocol/messages/media.hpp"
#include "engine/data/base64.hpp"
#include "engine/data/checksum.hpp"
#include "engine/data/json.hpp"
#include "engine/device/device.hpp"
#include "engine/device/files.hpp"
#include "engine/http/http.hpp"
#include "server/http/media_service.hpp"
#include "server/media/uploads.hpp"
#include "server/service/questions_kept.hpp"
#include "tests/server/full_disk.hpp"
#include "tests/server/guest.hpp"
#include "tests/server/heavy_files.hpp"

using namespace Qm;

namespace {

struct Service {
  Service() {
    ServeMedia(web, server, Device::persistentPath + "/uploads");
    ServeFeedback(web, server, Device::persistentPath + "/uploads/feedback");
  }
  std::string TicketOf(Guest& player) {
    const auto path = player.Ask<CS_PacketGetPhpSvrInfoRes, CS_PacketGetPhpSvrInfoReq>()->phpname;
    return path.substr(path.rfind('/') + 1);
  }
  static std::string Uid(const Guest& player) {
    return FeedbackForm::kProduct + std::to_string(player.usersn);
  }

  // Posts a form, signed with the key that every client has.
  Json Post(const std::string& ticket, const std::string& operation, const std::string& signedText,
            std::vector<std::pair<std::string, std::string>> fields) {
    fields.emplace_back("instance", FeedbackForm::kProduct);
    fields.emplace_back("code",
                        Md5(FeedbackForm::kProduct + std::string(FeedbackForm::kUsualKey) + signedText));
    auto request = HttpRequest::Post(web.Url() + (FeedbackForm::kPath + 1) + operation, fields);
    request.headers = {{"Authorization", "Bearer " + ticket}};
    return Json::Parse(HttpStream(std::move(request)).ReadAll());
  }

  const std::string database = Device::persistentPath + "/server.db";
  GameServer server{{.database = database}};
  HttpServer web;
  Guest ada{server, "Ada"}, ben{server, "Ben"};
};
struct CustomerService : testing::Test, Service {};

TEST_F(CustomerService, QuestionsNeedTheTicketOfTheirOwner) {
  const std::string hers = TicketOf(ada), his = TicketOf(ben), uid = Uid(ada), words = "It is my secret.";
  server.Do([&] { server.Leave(*server.FindPlayer(ada.usersn)); });  // disconnected players can ask, too
  ASSERT_EQ(Post(hers, "submit_record", words, {{"uid", uid}, {"content", words}})["status"].Text(),
            FeedbackForm::kSuccess);
  server.Do([&] { server.store.Get<Kept::Question>(1).date -= 60; });
  const auto records = [&](const std::string& ticket) {
    return Post(ticket, "get_user_records", uid, {{"uid", uid}, {"page", "1"}});
  };
  EXPECT_EQ(records(hers)["data"].Items().at(0)["content"].Text(), words);

  for (const auto& ticket : {his, std::string()}) {
    EXPECT_EQ(records(ticket)["status"].Text(), "000004");
    EXPECT_EQ(Post(ticket, "submit_record", "Hi", {{"uid", uid}, {"content", "Hi"}})["status"].Text(),
              "000004");
    EXPECT_NE(
        Post(ticket, "reply_quality", "12", {{"reply_id", "1"}, {"reply_quality", "2"}})["status"].Text(),
        FeedbackForm::kSuccess);
  }
  EXPECT_EQ(Post(hers, "reply_quality", "10", {{"reply_id", "1"}, {"reply_quality", "0"}})["status"].Text(),
            FeedbackForm::kSuccess);
  server.Do([&] { EXPECT_EQ(server.store.Get<Kept::Question>(1).quality, 0); });
}

TEST(CustomerServiceAfterARestart, SendsAPendingLetterOnce) {
  Time::Turn(0);
  int ada = 0;
  {
    Service before;
    ada = before.ada.usersn;
    const std::string ticket = before.TicketOf(before.ada);
    before.Post(
        ticket, "submit_record", "Hi,\nŁukasz",
        {{"uid", Service::Uid(before.ada)}, {"content", "Hi,\nŁukasz"}, {"tel", "\x1b[2J0123\u009b4567890"}});
  }
  for (const bool isWritten : {true, false}) {
    Service later;
    std::size_t letters = 0;
    auto count = [&] { letters = later.server.store.Get<Kept::Mailbox>(ada).letters.size(); };
    later.server.Do(count);
    const std::size_t before = letters;
    Time::Turn(20);
    later.server.Do(count);
    EXPECT_EQ(letters, before + isWritten);
  }
  const auto forTheHost = Files::Read(Device::persistentPath + "/questions.txt").value_or("");
  EXPECT_TRUE(forTheHost.ends_with("  Ada\n    Hi,\n    Łukasz\n    [2J01234567890\n\n"))
      << "what a terminal would obey is left out: " << forTheHost;
}

TEST_F(CustomerService, AnswersQuestionsAskedUnderAFastClock) {
  constexpr std::int64_t kAhead = 40LL * 24 * 60 * 60 * 1000;
  Time::Turn(0);
  const std::string ticket = TicketOf(ada);
  std::size_t letters = 0;
  auto count = [&] { letters = server.store.Get<Kept::Mailbox>(ada.usersn).letters.size(); };
  server.Do(count);
  const std::size_t before = letters;
  Time::SetUtc(Time::Utc() + kAhead);
  Post(ticket, "submit_record", "Hi", {{"uid", Uid(ada)}, {"content", "Hi"}});
  Time::SetUtc(Time::Utc() - kAhead);
  Time::Turn(20);
  server.Do([] {});
  server.Do(count);
  EXPECT_EQ(letters, before + 1);
}

TEST_F(CustomerService, ConfirmsNothingThatCannotBeSaved) {
  ExpectErrors("disk I/O error");
  const std::string ticket = TicketOf(ada), uid = Uid(ada);
  const auto ask = [&] {
    return Post(ticket, "submit_record", "Hi", {{"uid", uid}, {"content", "Hi"}})["status"].Text();
  };
  const auto show = [&] {
    return Post(ticket, "submit_image", "", {{"ssBase64Content", ToBase64(Picture(2, 2).Png())}})["status"]
        .Text();
  };
  const auto pictures = [] { return Files::List(Device::persistentPath + "/uploads/feedback").size(); };
  {
    const FullDisk full(database + "-wal");
    EXPECT_NE(ask(), FeedbackForm::kSuccess);
    EXPECT_NE(show(), FeedbackForm::kSuccess);
    EXPECT_EQ(pictures(), 0u);
  }
  EXPECT_EQ(ask(), FeedbackForm::kSuccess);
  EXPECT_EQ(show(), FeedbackForm::kSuccess);
  EXPECT_EQ(pictures(), 1u);
}

TEST_F(CustomerService, QuestionsAreLimitedPerDayAndAddress) {
  const std::string ticket = TicketOf(ada), uid = Uid(ada);
  const auto ask = [&](const std::string& words) {
    return Post(ticket, "submit_record", words, {{"uid", uid}, {"content", words}})["status"].Text();
  };
  std::string status;
  int asked = 0;
  for (; asked < 100 && (status = ask(std::to_string(asked))) == FeedbackForm::kSuccess; ++asked)
    server.Do([&] {
      auto& question = server.store.Get<Kept::Question>(asked + 1);
      question.replied = question.rated = Server::Now();
    });
  EXPECT_EQ(asked, 20);
  EXPECT_EQ(status, "002012");
  Time::SetUtc(Time::Utc() + 1000LL * 60 * 60 * 25);
  Time::Turn(60 * 60 * 25);
  EXPECT_EQ(ask("The next day"), FeedbackForm::kSuccess);
  server.Do([&] { server.notes.Of<Server::UploadSettings>().ofAnAddress = 10; });
  EXPECT_EQ(ask("The next day"), "002013");
}

TEST_F(CustomerService, PicturesNeedATicketAndFreeDiskSpace) {
  const auto send = [&](const std::string& ticket, const std::string& end) {
    return Post(ticket, "submit_image", "",
                {{"ssBase64Content", ToBase64(Picture(2, 2).Png() + end)}})["status"]
        .Text();
  };
  const std::string his = TicketOf(ben);
  EXPECT_EQ(send("", "1"), "000004");
  EXPECT_EQ(send(his, "1"), FeedbackForm::kSuccess);
  for (int i = 0; i < 40; ++i) send(his, std::to_string(i));
  EXPECT_EQ(Files::List(Device::persistentPath + "/uploads/feedback").size(), 30u) << "older ones make way";
  server.Do([&] { server.notes.Of<Server::UploadSettings>().leftFree = INT64_MAX; });
  EXPECT_EQ(send(his, "41"), "023003");
}

TEST_F(CustomerService, RefusesOversizedUploadsWhileTheGameServerIsBusy) {
  const std::string hers = TicketOf(ada), uid = Uid(ada), words(500'000, 'x');
  for (auto& [what, bytes] : HeavyPictures())
    EXPECT_EQ(Post(hers, "submit_image", "", {{"ssBase64Content", ToBase64(bytes)}})["status"].Text(),
              "023002")
        << what;
  std::future<Json> sent;
  server.Do([&] {  // sends the form while the game server is busy
    sent = std::async(std::launch::async,
                      [&] { return Post("", "submit_record", words, {{"uid", uid}, {"content", words}}); });
    ASSERT_EQ(sent.wait_for(std::chrono::seconds(20)), std::future_status::ready);
  });
  EXPECT_EQ(sent.get()["status"].Text(), "002002");
}

}  // namespace
