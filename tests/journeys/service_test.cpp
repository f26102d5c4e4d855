// Tests a question to customer service, from the settings to its rating.
#include "client/model/media/web_file_operate.hpp"
#include "client/service/gm_window.hpp"
#include "engine/data/checksum.hpp"
#include "engine/device/files.hpp"
#include "engine/device/phone.hpp"
#include "engine/device/settings.hpp"
#include "engine/graphics/picture.hpp"
#include "engine/http/http.hpp"
#include "server/media/uploads.hpp"
#include "server/service/questions_kept.hpp"
#include "tests/client/playing.hpp"

namespace {

const std::string kBoard = "GMWindow/Board/", kAsk = kBoard + "Ask/", kRating = kBoard + "PingJia/Board/";
constexpr double kLong = 300;  // seconds to wait for other threads on a busy machine

struct ServiceJourney : Playing {
  // Looks the window up on each call because the tests close and reopen it, so a kept reference
  // could dangle. It must be open, as the cast and the dereference check nothing.
  GMWindow& Window() { return *static_cast<GMWindow*>(Qm::UIManager::GetWindow("GMWindow").get()); }
  Kept::Question Question(int id) {
    Kept::Question question;
    // Reads the store through server.Do and copies the record out. The tests also ask for ids that
    // have no question yet and count on getting a blank record, with owner 0.
    server.Do([&] { question = server.store.Get<Kept::Question>(id); });
    return question;
  }
  void OpenSettings() {
    Tap("CommunityWindow/BottomRight/More");
    Tap("CommunityWindow/Drawer/Plate/Settings");
  }
  void WaitForQuestionList() {
    Until("the list of questions", [&] { return Window().askWindow->lastQustionReply; }, kLong);
  }
  static std::string NoisyPicture() {  // a picture that compresses badly
    Picture picture(160, 120);
    unsigned seed = 1;
    // The unsigned product wraps around, and the shift keeps the top 8 bits, the least regular
    // ones of such a generator. From seed 1 the next seed is 1015568748, which gives the byte 60.
    // The fixed seed makes each call return the same picture, so a later call can serve as the
    // expected value.
    for (auto& byte : picture.pixels) byte = (seed = seed * 1664525 + 1013904223) >> 24;
    return picture.Png();
  }
};

TEST_F(ServiceJourney, AQuestionOutlastsAFailureAndIsAnsweredAndRated) {
  // The ampersand, percent sign, brackets and accented letter would expose a step that encodes the
  // text wrongly or takes part of it for markup.
  const std::string words =
      "The notes come before the beat & I miss 50% of them [ff0000]. Can you help me, café?";
  OpenSettings();
  Tap("SysSet/Board/Service");
  Tap(kBoard + "ToggleAnswer");
  WaitFor(kBoard + "Answer/NoQuestion");
  Shot("service_none");
  Tap(kBoard + "ToggleAsk");
  WaitForQuestionList();
  Tap(kAsk + "ButtonOK");
  Shot("service_empty");
  Type(kAsk + "InputInfo", words);
  Type(kAsk + "InputPhone", "0123456789");
  Tap(kAsk + "ButtonOK");
  EXPECT_FALSE(Sees(kAsk + "Sending"));          // refused: the phone number lacks a digit
  Qm::UIManager::CloseWindow("GMWindow", true);  // closes the window, as a beginning round does
  Tap("SysSet/Board/Service");
  WaitForQuestionList();
  // The refused text has outlived the window it was typed in.
  EXPECT_EQ(Window().askWindow->inputInfo->Value(), words);
  Window().askWindow->inputTel->SetValue("01234567890");
  auto& phone = static_cast<DesktopPhone&>(Phone::Instance());
  Files::Write(Device::persistentPath + "/dropped.png", NoisyPicture());
  for (auto* slot : {"Photo1", "Photo2", "Photo3"}) {
    // The sample is set anew for each pick, and the wait for the delete button ensures that a slot
    // is filled before the next is tapped. Three pictures less the one deleted below leave the two
    // that the server must hold.
    phone.samplePicture = Device::persistentPath + "/dropped.png";
    Tap(kAsk + slot);
    WaitFor(kAsk + slot + "/DeleteBtn");
  }
  Tap(kAsk + "Photo1/DeleteBtn");
  // A copy, since the window that owns the list is closed on the next line.
  const auto chosen = Window().askWindow->photo;
  Qm::UIManager::CloseWindow("GMWindow", true);
  Tap("SysSet/Board/Service");
  WaitForQuestionList();
  EXPECT_EQ(Window().askWindow->photo, chosen);

  // The service refuses the damaged second picture.
  ExpectErrors("GMManager error : 023002", "GMManager error : 000003");
  // photo holds file paths, so overwriting the file damages a picture that has already been
  // chosen. The path is copied because the list is emptied once the question is received.
  const std::string second = Window().askWindow->photo.at(1);
  Files::Write(second, "damaged");
  Tap(kAsk + "ButtonOK");
  WaitFor(kAsk + "Unsent", kLong);
  Shot("service_unsent");
  Files::Write(second, NoisyPicture());
  Tap(kAsk + "ButtonOK");
  Window().askWindow->OnClickSubmit(WaitFor(kAsk + "ButtonOK"));  // simulates a second tap
  // The emptied photo list is the sign of success; the text alone would not show it, because it
  // stays.
  Until("the receipt", [&] { return Window().askWindow->photo.empty(); }, kLong);
  EXPECT_EQ(Window().askWindow->inputInfo->Value(), words) << "what he has asked stays there to be read";
  const auto question = Question(1);
  EXPECT_EQ(question.content, words);
  const auto pictures = Split(question.pictures, ';');
  ASSERT_EQ(pictures.size(), 2u);
  // Downloads the second picture to show that the repaired file arrived byte for byte, not the
  // damaged one.
  EXPECT_EQ(Md5(HttpStream(HttpRequest::Get(std::string(pictures[1]))).ReadAll()), Md5(NoisyPicture()));

  WaitFor(kBoard + "AnswerRedDot", kLong);
  Tap(kBoard + "ButtonClose");
  Tap("SysSet/Board/Close");
  // A letter also announces the answer.
  WaitFor("CommunityWindow/BottomRight/Email/Dot", kLong);
  OpenSettings();
  WaitFor("SysSet/Board/Service/Dot", kLong);
  Shot("service_settings");
  Tap("SysSet/Board/Service");
  Tap(kBoard + "ToggleAnswer");
  // A nonzero pingJiaID is the sign that an answer has loaded; only then is records.at(0) read.
  Until("the answer", [&] { return Window().answerWin->pingJiaID != 0; }, kLong);
  EXPECT_NE(Window().answerWin->records.at(0)->gmAnswer->content->Text().find("offset"), std::string::npos);
  EXPECT_FALSE(Sees("SysSet/Board/Service/Dot"));
  Shot("service_answer");

  // Rating is optional: its window can be closed, and opens again later.
  Tap(kBoard + "ToggleAsk");
  WaitFor(kRating + "OK");
  Shot("service_rate");
  Seconds(0.5);
  Input::PostKey(Key::Escape);
  // Both conditions are needed: the rating must be gone and the form within reach again.
  Until("the form", [&] { return Reaches(kAsk + "ButtonOK") && !Sees(kRating + "OK"); });
  Tap(kBoard + "ToggleAnswer");
  Until("the answer again", [&] { return Window().answerWin->pingJiaID != 0; }, kLong);
  Tap(kBoard + "ButtonClose");
  // Closing the service window with an unrated answer brings up the rating first, and closing that
  // leads back to the settings.
  Tap(kRating + "Close");
  Until("the settings", [&] { return Reaches("SysSet/Board/Service"); });
  Tap("SysSet/Board/Service");
  Tap(kBoard + "ToggleAnswer");
  Until("the answer once more", [&] { return Window().answerWin->pingJiaID != 0; }, kLong);

  // A rating with a wrong signature fails, but can be sent again.
  Tap(kBoard + "ButtonClose");
  Tap(kRating + "BG_1");
  // The key is static and shared, so exchange keeps the old one to be put back before the second
  // attempt.
  const std::string key = std::exchange(GMManager::key, "another");
  Tap(kRating + "OK");
  WaitFor(kRating + "Unsent", kLong);
  Shot("service_rating");
  GMManager::key = key;
  Tap(kRating + "OK");
  Until("the settings", [&] { return Reaches("SysSet/Board/Service"); }, kLong);
  Tap("SysSet/Board/Service");
  WaitForQuestionList();
  // Once the answer is rated the form is blank again, while the question remains in the record
  // list.
  EXPECT_EQ(Window().askWindow->inputInfo->Value(), "");
  EXPECT_EQ(
      Lua("return Qm.UIManager.GetWindow('GMWindow').gmDatas.userRecordList[1].content").To<std::string>(),
      words);
  EXPECT_EQ(Question(1).quality, 1);
  // No second question exists, so neither the failed attempt nor the double tap created a
  // duplicate.
  EXPECT_EQ(Question(2).owner, 0);
}

TEST_F(ServiceJourney, AcceptsAQuestionAfterAServerRestart) {
  Until("a ticket", [] { return !WebFileOperate::Instance().Ticket().empty(); });
  // Emptying the tickets makes the server forget the one the client holds, as a restart would;
  // cutting the lines then makes the client fetch another.
  server.Do([&] { server.notes.Of<Server::Tickets>() = {}; });
  server.CutLines();
  const std::string before = WebFileOperate::Instance().Ticket();
  Until("a new ticket", [&] { return WebFileOperate::Instance().Ticket() != before; });
  Open("GMWindow");
  WaitForQuestionList();
  Type(kAsk + "InputInfo", "My line broke.");
  Tap(kAsk + "ButtonOK");
  Until("the question", [&] { return Question(1).content == "My line broke."; }, kLong);
}

TEST_F(ServiceJourney, SurvivesADeadConnectionAndRepeatedTaps) {
  ExpectErrors("GMManager:");
  // Switches the service address between the test server, less the last character of its URL, and
  // a local port where no answer is expected.
  const auto line = [&](bool works) {
    Settings::SetText("FeedbackUrl",
                      (works ? updates.Url().substr(0, updates.Url().size() - 1) : "http://127.0.0.1:1"));
  };
  // Requests are tracked by host, and the answer tab has a host of its own, so each must be waited
  // for separately.
  const auto untilIdle = [&](Component* host) {
    Until("the replies", [&] { return !GMManager::Instance().IsBusy(host); }, kLong);
  };
  std::string words;
  // Twenty lines, from 0 to 19, make the answer page long enough to need scrolling later.
  for (int i = 0; i < 20; ++i) words += Format("Line {0}\n", i);
  line(false);
  Open("GMWindow");
  Window().askWindow->inputInfo->SetValue(words);
  Tap(kAsk + "ButtonOK");
  Shot("service_unreached");
  Tap(kBoard + "ToggleAnswer");
  EXPECT_EQ(Text(kBoard + "Answer/NoQuestion"), Helper::GetLanguage("service_unreached"));
  Tap(kBoard + "ToggleAsk");
  // Lets the requests sent over the dead line finish before it is restored, so that their failures
  // cannot mix with later replies.
  untilIdle(Window().host.get());
  line(true);
  WaitForQuestionList();
  Files::Write(Device::persistentPath + "/dropped.png", NoisyPicture());
  static_cast<DesktopPhone&>(Phone::Instance()).samplePicture = Device::persistentPath + "/dropped.png";
  Tap(kAsk + "Photo1");
  WaitFor(kAsk + "Photo2");
  line(false);
  Tap(kAsk + "ButtonOK");
  WaitFor(kAsk + "Unsent", kLong);
  line(true);
  Tap(kAsk + "ButtonOK");
  Until("the question", [&] { return Window().gmDatas->total == 1; }, kLong);
  EXPECT_EQ(Question(1).content, words);
  EXPECT_NE(Question(1).pictures, "");
  // Sends the same text again, as after a lost receipt: this updates the same question.
  GMManager::Instance().SubmitRecord(Window().host.get(), nullptr, words, "Juno", "", "");
  untilIdle(Window().host.get());
  // The new name on question 1 shows that the repeated text changed the existing record.
  EXPECT_EQ(Question(1).name, "Juno");
  Tap(kAsk + "ButtonOK");
  Shot("service_one_at_a_time");

  // Tapping the open tab marks the new answer as read before it is loaded; it must still appear.
  Tap(kBoard + "ToggleAnswer");
  untilIdle(Window().host.get());
  untilIdle(Window().answerWin->host.get());
  // The question is made older only after both hosts are idle, so the answer cannot already be
  // among the replies loaded before the next tap.
  server.Do([&] { server.store.Get<Kept::Question>(1).date -= 60; });
  Tap(kBoard + "ToggleAnswer");
  Until("the answer", [&] { return Window().answerWin->pingJiaID != 0; }, kLong);
  Shot("service_long");
  Node* end = Window().answerWin->records.at(0)->endline->node;
  const float before = PointOf(end).y;
  // Two drags of 300 each could move the page by 600; asking for just over 100 leaves room for it
  // to stop at its end.
  for (int i = 0; i < 2; ++i) Drag({480, 150}, {480, 450});
  Seconds(1);
  Shot("service_scrolled");
  EXPECT_GT(PointOf(end).y, before + 100);

  Tap(kBoard + "ToggleAsk");
  Tap(kRating + "OK");
  WaitForQuestionList();
  // The callback stores the name in a global because the reply comes later; rawset bypasses any
  // metamethod on _G. The value is read once the host is idle.
  Lua(R"(GMManager.Instance:GetType(Qm.UIManager.GetWindow('GMWindow').host,
                                    function(reply) rawset(_G, 'kind', reply.typeList[1].name) end))");
  untilIdle(Window().host.get());
  EXPECT_EQ(Lua("return kind").To<std::string>(), "Question");
}

}  // namespace
