// Tests comments that fly across the screen during songs.
#include "client/chat/horns/super_horn.hpp"
#include "client/media/review/watch_video_review_window.hpp"
#include "client/model/chat/chat_manager.hpp"
#include "client/model/media/museum_mgr.hpp"
#include "client/model/records/game_record_manager.hpp"
#include "client/model/records/sing_game_recorder.hpp"
#include "client/protocol/messages/chat.hpp"
#include "client/protocol/messages/chat_skins.hpp"
#include "client/protocol/messages/media.hpp"
#include "server/chat/talk.hpp"
#include "server/media/opinions.hpp"
#include "tests/client/karaoke/in_song.hpp"
#include "tests/server/uploading.hpp"

using namespace Qm;

namespace {

// Comment texts start with their pen's code and a hash sign, so a comment written with this pen
// starts with "10002#".
constexpr int kLagoon = 10002;  // item code of a pen for comments
// Path prefix of the window in which comments are written. Both the live song and the recordings
// open this same window.
const std::string kInput = "InputVideoReviewWindow/bg/";

}  // namespace

// Follows comments through a live song. Ada's go straight to the server, the player's go through
// the window, and both are looked up in the recorder of the running song. The song has to run
// first, because the recorder's list is read from it.
TEST_F(InSong, CommentsFlyOverASongAndStayInItsRecording) {
  OpenOwnRoom();
  Guest ada(server, "Ada");
  Join(ada, "sesame");
  QueueFirstSong();
  Begin();
  PlayUntil(4);
  const std::string review = "WatchGameReviewWindow/bg/";
  // Sends a comment as Ada and returns the server's whole answer. It names neither a recording nor
  // a time, unlike PostComment below, so it counts for the song being sung in her room.
  auto say = [&](const std::string& content) {
    return ada.Ask<CS_PacketEvaluateMediaRes, CS_PacketEvaluateMediaReq>([&](auto& request) {
      request.type = EVALUATE_TYPE::EVALUATE_COMMENT;
      request.content = content;
    });
  };
  // The server accepts the comment but swaps the pen: 10003 becomes 10001, while the text and its
  // bracketed code stay as they were.
  EXPECT_EQ(say("10003#You sing like a bird![:(4)]")->content, "10001#You sing like a bird![:(4)]")
      << "she has no such pen";
  // Two spaces after the pen code count as an empty comment. It is refused, so the list below
  // stops at one entry.
  EXPECT_NE(say("10001#  ")->res, ret_error_code::ERROR_NONE);
  // A reference into the live recorder, so it sees comments as they arrive. It is not used after
  // the song is stopped.
  auto& kept = GameRecordManager::Instance().CurRecorder()->roomInfo->mediaComment;
  Until("her comment", [&] { return kept.size() == 1; });

  Tap(review + "tl/ButtonReview");
  Tap(kInput + "ButtonSend");
  EXPECT_TRUE(Sees("InputVideoReviewWindow")) << "nothing was written";
  Shot("pens");
  Tap(kInput + "ButtonRight");
  Seconds(0.5);
  Shot("more_pens");
  Type(kInput + "Input", "Thank you, Ada");
  Tap(kInput + "ButtonClose");
  Tap(review + "tl/ButtonReview");
  EXPECT_EQ(WaitFor(kInput + "Input")->Get<InputField>()->Value(), "Thank you, Ada") << "closed by mistake";
  // Makes the server refuse the next comment, to show that the draft survives a refusal as well as
  // a closed window.
  server.Do([&] { Server::Talk::Ban(server, usersn, 60); });
  Tap(kInput + "ButtonSend");
  Seconds(1);  // until the comment is refused
  // Soon after a comment was sent the button does not open the window, so every check taps it
  // again until the window shows.
  Until("the next comment", [&] {
    Tap(review + "tl/ButtonReview");
    return Sees("InputVideoReviewWindow");
  });
  EXPECT_EQ(WaitFor(kInput + "Input")->Get<InputField>()->Value(), "Thank you, Ada") << "refused";
  // Zero lifts the ban. Without this the comment sent below would be refused too, and the list
  // would never reach two.
  server.Do([&] { Server::Talk::Ban(server, usersn, 0); });
  // Puts the focus into the field, so that Return sends the draft just as the button would.
  Tap(kInput + "Input");
  Input::PostKey(Key::Return);
  Until("the own comment", [&] { return kept.size() == 2; });
  EXPECT_EQ(kept[1]->content, "10001#Thank you, Ada");
  Seconds(2.5);
  Shot("live_comments");
  Tap(review + "tl/ButtonReview");
  EXPECT_FALSE(Sees("InputVideoReviewWindow")) << "too soon";

  TypeInChatAtOnce("Who is next?");
  Tap(review + "bl/Chat_Input/txt/ButtonSend");
  Seconds(1);
  Shot("live_chat");
  Tap(review + "bl/Chat_Input/txt/ButtonSound");
  EXPECT_TRUE(Sees(review + "bl/Chat_Input/txt")) << "no voice messages while a song is sung";
  ada.Send<CS_PacketChatPrivateReq>([&](auto& request) {
    request.targetsn = usersn;
    request.content = "Psst";
  });
  Tap(review + "bl/Chat_S/paopao");
  Tap(review + "bl/ToggleHorn");
  EXPECT_TRUE(SuperHorn::ins->isHide);
  Shot("horns_off");
  Tap(kScreen + "BottomRight/Normal/Talk");
  EXPECT_FALSE(Sees(review + "bl/Chat_S"));
  Tap(kPads + "StopSong");
  Tap("MessageBoxWindow/Mask/Background/OK");
  Tap("DanceResultWindow/Buttons/OK");
  // Leaving the song must also bring back the horns that were switched off above, so either
  // condition alone fails the check.
  EXPECT_FALSE(Sees("WatchGameReviewWindow") || SuperHorn::ins->isHide);
  EXPECT_NE(say("10001#Too late")->res, ret_error_code::ERROR_NONE);
}

namespace {

// Juno watches Zola's shared recording, with a comment by Ada every half second for the first 22 seconds.
struct WatchedRecording : Playing {
  // Numbers 0 to 44 at half-second steps, so the last comment is due at 44 * 0.5 = 22 seconds.
  static constexpr int kComments = 45;
  inline static const std::string kReview = "WatchVideoReviewWindow/bg/",
                                  kFile = "content/recordings/kofi-20025-1.replay";
  // The upload comes first because the comments need its id. The same file serves as uploaded data
  // and as local recording, so what is played matches what was commented on.
  WatchedRecording() {
    Kept::Upload upload;
    upload.type = static_cast<int>(MEDIA_TYPE::MEDIA_DANCE);
    upload.name = "Kites on the Roof";
    server.Do([&] { id = AddUpload(*server.FindPlayer(zola.usersn), upload, *Files::Read(kFile)); });
    for (int i = 0; i < kComments; ++i) {
      Time::Turn(4);  // avoids the rate limit for comments
      PostComment("10001#Step " + std::to_string(i), i * 0.5f);
    }
    recording->localRecord = std::make_shared<LocalRecord>();
    recording->localRecord->filepath = kFile;
    // The entry is looked up for the player who watches, not for Zola who uploaded it.
    server.Do([&] { recording->media_info = Server::Opinions::Entry(*server.FindPlayer(usersn), id); });
  }
  // Posts as Ada to the uploaded recording at a given playing time and returns the result code.
  // The constructor ignores that code, so a refused comment would show up later as a count that
  // stays below kComments.
  ret_error_code PostComment(const std::string& content, float time) {
    return ada
        .Ask<CS_PacketEvaluateMediaRes, CS_PacketEvaluateMediaReq>([&](auto& request) {
          request.type = EVALUATE_TYPE::EVALUATE_COMMENT;
          request.media_type = MEDIA_TYPE::MEDIA_DANCE;
          request.mediaid = static_cast<std::uint64_t>(id);
          request.content = content;
          request.time = time;
        })
        ->res;
  }
  // Dereferences the window without a check, so a test must wait until the window is open before
  // calling this.
  static CommentBoard& Board() { return *Qm::UIManager::GetWindow<WatchVideoReviewWindow>()->_commentBoard; }
  // Cells are reused, so free ones are skipped. The texts keep their pen code, and equal texts
  // appear once per cell, which lets the tests count them.
  static std::vector<std::string> FlyingTexts() {
    std::vector<std::string> all;
    for (auto& cell : Board()._commentCells)
      if (!cell->isfree()) all.push_back(cell->_info->content);
    return all;
  }

  Guest zola{server, "Zola"}, ada{server, "Ada"};
  int id = 0;
  std::shared_ptr<MyMedia_Info> recording = std::make_shared<MyMedia_Info>();
};

}  // namespace

TEST_F(WatchedRecording, CommentsAppearAtTheirTimeAndViewersCanAddSome) {
  MuseumMgr::Instance().PlayRecord(recording);
  Until("its window", [] { return Qm::UIManager::GetWindow<WatchVideoReviewWindow>(); }, 60);
  server.CutLines();  // loses the first page of comments
  WaitFor(kReview + "b/ButtonReview", 60);
  // Throws if the label holds no number, so the review button is awaited first.
  auto number = [&] { return ToNumber<int>(Text(kReview + "b/LabelReview")).value(); };
  Until("all pages", [&] { return number() >= kComments; });  // inhabitants may have added comments
  Until("the sixth second", [] { return Board().time() > 6; });
  // Comment i is due at i / 2 seconds. At 6.1 seconds this gives 12 - 1 = 11, due at 5.5 and so
  // already flying, while 11 + 3 = 14 is due at 7 and must not show yet. Both keep at least half a
  // second's distance from the current time.
  const int latest = static_cast<int>(Board().time() * 2) - 1;
  EXPECT_EQ(std::ranges::count(FlyingTexts(), Format("10001#Step {0}", latest)), 1);
  EXPECT_EQ(std::ranges::count(FlyingTexts(), Format("10001#Step {0}", latest + 3)), 0);
  Shot("watching");

  auto given = [&](const char* what) { return ToNumber<int>(Text(kReview + "b/Label" + what)).value(); };
  const int flowers = given("Flower"), eggs = given("Egg");  // gifts from inhabitants
  // Counted before the double tap, so that the check below can tell one request from two.
  const auto asked = server.Received<CS_PacketEvaluateMediaReq>().size();
  TapTwice(*this, PointOf(WaitFor(kReview + "b/ButtonFlower")));
  Until("the flower", [&] { return given("Flower") == flowers + 1; });
  Seconds(0.5);
  Shot("flower");
  EXPECT_EQ(server.Received<CS_PacketEvaluateMediaReq>().size(), asked + 1);
  // The egg is tapped after this, so waiting for the egg also gives a wrong second flower time to
  // be counted.
  Tap(kReview + "b/ButtonFlower");  // a viewer can give only one flower
  Tap(kReview + "b/ButtonEgg");
  Until("the egg", [&] { return given("Egg") == eggs + 1; });
  EXPECT_EQ(given("Flower"), flowers + 1);
  Seconds(0.5);
  Shot("egg");

  // Buying the pen twice charges once, and the comment uses the pen.
  auto gold = [&] {
    // Filled on the server's side through the reference, so the call has to finish before the
    // value is returned.
    int gold = 0;
    server.Do([&] { gold = Server::Players::Base(server, usersn).gcash; });
    return gold;
  };
  // Given before the balance is noted, so that the difference measured later is the price alone.
  server.Do([&] { Server::Wallet::Give(server, usersn, MONEYTYPE::GCASH, 5000); });
  const int before = gold();
  Tap(kReview + "b/ButtonReview");
  Seconds(0.5);
  Shot("offer");
  // Places count from zero, so pen(1) is the second pen in the grid. The grid is looked up anew at
  // every call.
  auto pen = [&](int place) {
    return WaitFor(kInput + "Scroll View/Grid")->Get<Grid>()->ChildList().at(place);
  };
  Tap(PointOf(pen(1)));
  Seconds(0.5);
  Shot("pen_for_sale");
  Tap("MessageBoxWindow/Mask/Background/OK");
  Until("the pen", [] { return ChatManager::Instance().checkChatItemHold(kLagoon); });
  // Asks for the same pen again, past the window. The gold may drop by 500 in total, not by 1000.
  Client::Send<CS_PacketBuyPenReq>([](auto& request) { request.itemcode = kLagoon; });
  Seconds(0.5);
  EXPECT_EQ(before - gold(), 500);
  // The first tap on this pen offered it for sale. Now that it is owned, the tap chooses it.
  Tap(PointOf(pen(1)));
  const int others = number();
  Tap(kInput + "ButtonSend");  // sends the default text
  Until("the own comment", [&] { return number() == others + 1; });
  // The default text is not fixed here, so the comment is recognised by its pen code alone.
  Until("its flight", [] {
    return std::ranges::any_of(FlyingTexts(), [](auto& one) { return one.starts_with("10002#"); });
  });
  Until("the chosen pen", [] { return ChatManager::Instance().PencilID() == kLagoon; });
  Seconds(2);
  Shot("own_comment");

  // The same button hides the comments and, when tapped again below, shows them.
  Tap(kReview + "bl/sliderBtntm");
  Seconds(0.5);
  EXPECT_EQ(Qm::UIManager::GetWindow<WatchVideoReviewWindow>()->_reviewboard->Alpha(), 0);
  Shot("hidden");
  Tap(kReview + "bl/sliderBtntm");

  // Invalid comments by others neither stop the board nor fill the screen.
  std::vector<CommentBoard::Comment> flood;
  const float now = Board().time();
  for (int i = 0; i < 5000; ++i) {
    auto& one = *flood.emplace_back(std::make_shared<MediaComment>());
    one.usersn = 1;
    // Multiples of seven get a broken time: -5 when even (0, 14), not a number when odd (7, 21).
    // The others are all due one second from now, so they crowd in together.
    one.time = i % 7 ? now + 1 : i % 2 ? std::numeric_limits<float>::quiet_NaN() : -5;
    // Two of three texts are far wider than the screen. The third has a pen number too large for a
    // 32-bit integer, unfinished markup, a byte that is not valid UTF-8 and a line break.
    one.content = i % 3 ? std::string(3000, 'W') : "99999999999#[ff0000]#[:(1)][url=x]\xff\n[";
  }
  Board().AddComment(flood);
  Seconds(2);
  Shot("flood");
  EXPECT_LE(FlyingTexts().size(), 40u);
  // Free cells are measured too, so no cell may keep an excessive width after use.
  for (auto& cell : Board()._commentCells) EXPECT_LT(cell->w(), 1600);
  Seconds(15);  // until all comments have flown past
  // Shows that the board still takes and displays a normal comment after the flood.
  Board().ShowComment("10001#Still here", 1);
  Until("a sane one", [] { return std::ranges::count(FlyingTexts(), "10001#Still here") == 1; });

  Tap("ClassicsDanceWindow/Hud/Right/ReplayBack");
  Until("the end", [&] { return !Sees("WatchVideoReviewWindow"); });
}

TEST_F(WatchedRecording, ARecordingOpenedWhileOfflineLoadsItsComments) {
  server.CutLines();
  // Makes sure the client has noticed the lost connection before the recording is opened.
  WaitFor("ReloginWindow");
  MuseumMgr::Instance().PlayRecord(recording);
  WaitFor(kReview + "b/ButtonReview", 60);
  // Compares the optional itself: while the label holds no number it is less than any count, so
  // the wait simply goes on.
  Until("the comments", [&] { return ToNumber<int>(Text(kReview + "b/LabelReview")) >= kComments; });
}

TEST_F(WatchedRecording, KeysTypeACommentInsteadOfDancing) {
  MuseumMgr::Instance().PlayRecord(recording);
  WaitFor(kReview + "b/ButtonReview", 60);
  Until("the tenth second", [] { return Board().time() > 10; });
  Tap(kReview + "b/ButtonReview");
  const auto field = WaitFor(kInput + "Input")->Need<InputField>();
  // Removes the default text, so that the field ends up with exactly the typed letters.
  field->SetValue("");
  Tap(kInput + "Input");
  for (char letter : std::string("WA D")) {
    // Every letter arrives both as a key press and as text, as from a real keyboard. The field
    // must take the text while the keys stay away from the dance.
    Input::PostKey(static_cast<Key>(letter));
    Input::Post({.kind = InputEvent::Kind::Text, .text = {letter}});
    Seconds(0.1);
  }
  EXPECT_EQ(field->Value(), "WA D");
  Input::PostKey(Key::Return);
  Until("the comment", [] { return std::ranges::count(FlyingTexts(), "10001#WA D") == 1; });
}

TEST_F(WatchedRecording, CommentsDoNotCoverTheNotesOfASong) {
  // Turns the dance entry of the fixture into a song. This has to happen before the recording is
  // played.
  recording->media_info->type = MEDIA_TYPE::MEDIA_KTV;
  SingGameRecorder song;
  song.Load(Bytes(*Files::Read("content/recordings/zola-20021-50.replay")));
  auto said = std::make_shared<MediaComment>();  // the singer's own comment
  said->content = "10001#Thank you all!";
  said->time = 5;
  song.AddMediaComment(said);
  // The changed song is saved under a new name, and playback is pointed there, so the file it was
  // loaded from stays as it is.
  recording->localRecord->filepath = GameRecordManager::Instance().savePath + "song.replay";
  ASSERT_TRUE(song.Save(recording->localRecord->filepath));
  MuseumMgr::Instance().PlayRecord(recording);
  WaitFor(kReview + "b/ButtonReview", 60);
  Until("the seventh second", [] { return Board().time() > 7; });
  // Step 12 is due at 6 seconds and comes from the server, the singer's comment at 5 seconds comes
  // from the file. At 7 seconds both must be on the board.
  EXPECT_EQ(std::ranges::count(FlyingTexts(), "10001#Step 12"), 1);
  const auto kept = std::ranges::find(Board()._commentCells, said->content,
                                      [](auto& cell) { return cell->_info->content; });
  ASSERT_NE(kept, Board()._commentCells.end());
  EXPECT_FALSE((*kept)->_bound->IsActive()) << "the viewer has not said it";
  const auto corners = [&](const std::string& path) { return WaitFor(path)->Need<Widget>()->WorldCorners(); };
  // World coordinates make the heights comparable although the two widgets belong to different
  // windows.
  EXPECT_LT(corners(kReview + "reviewboard")[1].y,
            corners("SingGameWindow/Container/LyricController/Lane")[0].y);
  Shot("over_a_song");
  Tap(kReview + "b/ButtonReview");
  const std::string offer = WaitFor("InputVideoReviewWindow")->GetInChildren<InputField>()->Value();
  const std::string offers = Helper::GetLanguage("review_song_offers");
  // The field may start with any one of the offers, which are separated by bars, but it must match
  // one of them completely.
  EXPECT_TRUE(std::ranges::count(Split(offers, '|'), offer)) << offer;
}
