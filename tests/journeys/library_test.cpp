// Tests the library: Juno shares a recorded round, and other players comment on it.
#include "client/media/review/watch_video_review_window.hpp"
#include "client/model/media/web_file_operate.hpp"
#include "client/model/records/game_record_manager.hpp"
#include "client/protocol/messages/media.hpp"
#include "engine/device/files.hpp"
#include "tests/client/media/library_taps.hpp"

using namespace Qm;

struct LibraryJourney : Playing {};

TEST_F(LibraryJourney, ASharedRoundIsCommentedAnsweredAndTakenDown) {
  const LibraryTaps library{*this};
  constexpr int kClassic = 1;
  // Modes() holds factories by mode number, so the call at the end builds an empty record for that
  // mode. Load() fills it from the recording, and only then is self set to the test player, so
  // that Save() keeps the round as her own.
  const auto round = GameRecordManager::Modes().at(kClassic)();
  round->Load(Bytes(*Files::Read("content/recordings/kofi-20025-1.replay")));
  round->roomInfo->self = usersn;
  ASSERT_TRUE(round->Save());
  // The address arrives from a service some time after the start, and the upload below needs it.
  Until("the media service", [] { return !WebFileOperate::Instance().addurl.empty(); });
  library.Enter();
  Tap(library.kCenter + "ButtonMana");
  library.Tap(0, "/Right/Manage/Up");
  Tap("MessageBoxWindow/Mask/Background/OKOne");

  Guest ada(server, "Ada");
  // Each call sends a new search as Ada, so the result shows what another player sees at that
  // moment and can be polled.
  auto found = [&] {
    return ada
        .Ask<CS_PacketSearchMediaRes, CS_PacketSearchMediaReq>([&](auto& request) {
          request.content = "Juno";
          request.type = MEDIA_TYPE::MEDIA_DANCE;
          request.mode = MEDIA_INFO_MODE::MEDIA_ALL;
        })
        ->info;
  };
  ASSERT_EQ(found().size(), 1u);
  // The capture looks up the id before the request goes out, once for each of the two kinds.
  for (auto type : {EVALUATE_TYPE::EVALUATE_COMMENT, EVALUATE_TYPE::EVALUATE_FLOWER})
    ada.Send<CS_PacketEvaluateMediaReq>([&, id = found()[0]->mediaid](auto& request) {
      request.type = type;
      request.media_type = MEDIA_TYPE::MEDIA_DANCE;
      request.mediaid = id;
      request.content = "10001#Look at her feet!";
      request.time = 6;
    });

  Until("the server's list", [&] { return library.Find(0, "/Right/Manage/Down")->IsActive(); });
  Tap(library.kCenter + "ButtonManaOK");
  library.Tap(0);
  const std::string review = "WatchVideoReviewWindow/bg/b/";
  WaitFor(review + "ButtonReview", 60);
  Until("Ada's words", [] {
    auto& cells = UIManager::GetWindow<WatchVideoReviewWindow>()->_commentBoard->_commentCells;
    return std::ranges::any_of(cells, [](auto& cell) { return cell->_info->content.ends_with("her feet!"); });
  });
  Seconds(3);
  Shot("her_round");
  Tap(review + "ButtonReview");
  Type("InputVideoReviewWindow/bg/Input", "Thank you!");
  Tap("InputVideoReviewWindow/bg/ButtonSend");
  // Ada's comment is the first, so a count of two proves that the answer reached the server. The
  // next wait checks the client's own board, where the typed text has gained the prefix "10001#".
  Until("her answer", [&] { return found()[0]->comments >= 2; });
  Until("it among the others", [] {
    const auto said = UIManager::GetWindow<WatchVideoReviewWindow>()->_commentBoard->GetAllComment();
    return std::ranges::any_of(said, [](auto& one) { return one->content == "10001#Thank you!"; });
  });
  Tap("ClassicsDanceWindow/Hud/Right/ReplayBack");

  Until("the library", [&] { return Reaches(library.kBack); }, 60);
  // A label that isn't a number yet counts as 0, so the wait goes on until the flower shows.
  Until("the flowers",
        [&] { return ToNumber<int>(library.Text(0, "/Right/Numbers/Opinions/Flowers")).value_or(0) > 0; });
  Shot("flowers");
  Tap(library.kCenter + "ButtonMana");
  library.Tap(0, "/Right/Manage/Down");
  Tap("MessageBoxWindow/Mask/Background/OKOne");
  Until("its end", [&] { return found().empty(); });
}
