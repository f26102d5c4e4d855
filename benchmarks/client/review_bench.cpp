/*
 * Finds what flying comments cost in the video review window by timing the same game with and
 * without them. One lambda takes the median processor time of 5,400 frames, and runs before the
 * comments are added, while they fly and after they have left. The lower of the two runs without
 * comments is subtracted from the middle one.
 */
#include "benchmarks/bench.hpp"
#include "benchmarks/client/measured_game.hpp"
#include "benchmarks/drawing.hpp"
#include "client/media/review/watch_video_review_window.hpp"
#include "client/model/media/museum_mgr.hpp"
#include "client/model/records/game_record_manager.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/graphics/screen.hpp"
#include "engine/objects/world.hpp"

namespace {

constexpr double kFrame = 1.0 / 60;

std::vector<CommentBoard::Comment> Comments(int count, float seconds) {
  std::vector<CommentBoard::Comment> all;
  for (int i = 0; i < count; ++i) {
    auto& one = *all.emplace_back(std::make_shared<Qm::MediaComment>());
    one.usersn = 1;
    // Spreads the comments evenly: of 2,000 over 90 seconds, number 1,000 is due at 45.
    one.time = seconds * static_cast<float>(i) / static_cast<float>(count);
    one.content = Format(i % 2 ? "10001#Where did you learn that? {0}" : "10003#Bravo!![:(4)] {0}", i);
  }
  return all;
}

}  // namespace

// Measures the processor time that 2,000 flying comments add to the median frame
// of a 90-second recording, without rendering.
BENCH(comment_board, "ms") {
  constexpr int kComments = 2000;
  constexpr float kSong = 90;
  MeasuredGame game(true);
  game.Open("EmptyWindow");
  GameRecordManager::Instance().SetRecorder(std::make_shared<GameRecorder>());
  MuseumMgr::Instance().playRecordMediaInfo = std::make_shared<Qm::MEDIA_INFO>();
  game.Open("WatchVideoReviewWindow");
  game.Seconds(3);
  Screen::Shot();  // compiles the shaders
  const IdleCard card;
  auto& board = *Qm::UIManager::GetWindow<WatchVideoReviewWindow>()->_commentBoard;
  constexpr int kFrames = static_cast<int>(kSong / kFrame);
  // Single slow frames of the town in the background would distort a mean.
  auto median = [&] {
    std::vector<double> frames;
    for (int i = 0; i < kFrames; ++i) {
      // Stays outside the timing, so that only the frame and its draw calls count.
      game.eachFrame(kFrame);
      frames.push_back(ThreadMilliseconds([] {
        World::Frame(kFrame);
        Screen::DrawCalls();
      }));
    }
    std::ranges::sort(frames);
    return frames[frames.size() / 2];
  };
  const double before = median();
  auto comments = Comments(kComments, kSong);
  // The times start at 0, so they are shifted to begin at the board's present time.
  for (auto& one : comments) one->time += board.time();
  board.AddComment(comments);
  const double full = median();
  // Without enough comments in flight, the difference would look small and mean nothing.
  if (board._commentCells.size() < 30) throw std::runtime_error("few comments flew");
  game.Seconds(20);  // the last comments leave the screen
  const double empty = std::min(before, median());
  LogInfo(Format("without: {0} ms, with: {1} ms, {2} at once", empty, full, board._commentCells.size()));
  return full - empty;
}
