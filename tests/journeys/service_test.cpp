// A question to customer service, from the settings to its rating.
#include "client/service/gm_window.hpp"
#include "engine/data/checksum.hpp"
#include "engine/device/files.hpp"
#include "engine/device/phone.hpp"
#include "engine/graphics/picture.hpp"
#include "engine/http/http.hpp"
#include "server/service/questions_kept.hpp"
#include "tests/client/playing.hpp"

namespace {

const std::string kBoard = "GMWindow/Board/", kAsk = kBoard + "Ask/", kRating = kBoard + "PingJia/Board/";
constexpr double kLong = 300;  // seconds, for what waits for other threads on a busy machine

struct ServiceJourney : Playing {
  GMWindow& Window() { return *static_cast<GMWindow*>(Qm::UIManager::GetWindow("GMWindow")); }
  Kept::Question Question(int id) {
    Kept::Question question;
    server.Do([&] { question = server.store.Get<Kept::Question>(id); });
    return question;
  }
  void OpenSettings() {
    Tap("CommunityWindow/BottomRight/More");
    Tap("CommunityWindow/Drawer/Plate/Settings");
  }
  void UntilItMayAsk() {
    Until("the list of questions", [&] { return Window().askWindow->lastQustionReply; }, kLong);
  }
  static std::string Noise() {  // a picture that makes a long form
    Picture picture(160, 120);
    unsigned seed = 1;
    for (auto& byte : picture.pixels) byte = (seed = seed * 1664525 + 1013904223) >> 24;
    return picture.Png();
  }
};

TEST_F(ServiceJourney, AQuestionOutlastsAFailureAndIsAnsweredAndRated) {
  const std::string words =
      "The notes come before the beat & I miss 50% of them [ff0000]. Can you help me, café?";
  OpenSettings();
  Tap("SysSet/Board/Service");
  Tap(kBoard + "ToggleAnswer");
  WaitFor(kBoard + "Answer/NoQuestion");
  Shot("service_none");
  Tap(kBoard + "ToggleAsk");
  UntilItMayAsk();
  Tap(kAsk + "ButtonOK");
  Shot("service_empty");
  Type(kAsk + "InputInfo", words);
  Type(kAsk + "InputPhone", "0123456789");
  Tap(kAsk + "ButtonOK");
  EXPECT_FALSE(Sees(kAsk + "Sending"));  // a digit is missing
  Window().askWindow->inputTel->SetValue("01234567890");
  Tap(kAsk + "Photo1");
  Tap(kAsk + "Photo2");
  WaitFor(kAsk + "Photo3");
  auto& phone = static_cast<DesktopPhone&>(Phone::Instance());
  Files::Write(phone.samplePicture = Device::persistentPath + "/dropped.png", Noise());
  Tap(kAsk + "Photo3");
  WaitFor(kAsk + "Photo3/DeleteBtn");
  phone.samplePicture.clear();
  Tap(kAsk + "Photo1/DeleteBtn");

  // The service refuses the second picture.
  ExpectErrors("GMManager error : 023002", "GMManager error : 000003");
  const std::string second = Window().askWindow->photo.at(1);
  Files::Write(second, "damaged");
  Tap(kAsk + "ButtonOK");
  WaitFor(kAsk + "Unsent", kLong);
  Shot("service_unsent");
  Files::Write(second, Noise());
  Tap(kAsk + "ButtonOK");
  Window().askWindow->OnClickSubmit(WaitFor(kAsk + "ButtonOK"));  // a second tap
  Until("the receipt", [&] { return Window().askWindow->photo.empty(); }, kLong);
  const auto question = Question(1);
  EXPECT_EQ(question.content, words);
  const auto pictures = Split(question.pictures, ';');
  ASSERT_EQ(pictures.size(), 2u);
  EXPECT_EQ(Md5(HttpStream(HttpRequest::Get(std::string(pictures[1]))).ReadAll()), Md5(Noise()));

  WaitFor(kBoard + "AnswerRedDot", kLong);
  Tap(kBoard + "ButtonClose");
  Tap("SysSet/Board/Close");
  OpenSettings();
  WaitFor("SysSet/Board/Service/Dot", kLong);
  Shot("service_settings");
  Tap("SysSet/Board/Service");
  Tap(kBoard + "ToggleAnswer");
  Until("the answer", [&] { return Window().answerWin->pingJiaID != 0; }, kLong);
  Seconds(1);
  Until("the page at rest", [&] { return Window().answerWin->pingJiaID != 0; }, kLong);
  EXPECT_NE(Window().answerWin->records.at(0)->gmAnswer->content->Text().find("offset"), std::string::npos);
  EXPECT_FALSE(Sees("SysSet/Board/Service/Dot"));
  Shot("service_answer");

  // A rating with a wrong signature fails, and does not lock the player in.
  Tap(kBoard + "ButtonClose");
  Tap(kRating + "BG_1");
  const std::string key = std::exchange(GMManager::key, "another");
  Tap(kRating + "OK");
  WaitFor(kRating + "Close", kLong);
  Shot("service_rating");
  GMManager::key = key;
  Tap(kRating + "OK");
  Until("the settings", [&] { return Reaches("SysSet/Board/Service"); }, kLong);
  Tap("SysSet/Board/Service");
  UntilItMayAsk();
  EXPECT_EQ(
      Lua("return Qm.UIManager.GetWindow('GMWindow').gmDatas.userRecordList[1].content").To<std::string>(),
      words);
  EXPECT_EQ(Question(1).quality, 1);
  EXPECT_EQ(Question(2).owner, 0);
}

}  // namespace
