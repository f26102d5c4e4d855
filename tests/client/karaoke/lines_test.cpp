// Tests a song's lyrics and notes without a round.
#include "client/karaoke/round/sing_controller.hpp"
#include "tests/client/ui/stage.hpp"

TEST(Lyric, ALineIsSplitIntoSyllables) {
  // Each case has the source, the text shown and the count. Letters outside square brackets count
  // singly and a bracketed word counts by its parts: "[sun-shine] day" is sun, shine, d, a, y,
  // which makes 5. Text in round brackets is dropped, and the last three sources must give an
  // empty line without failing.
  const std::tuple<const char*, const char*, int> cases[] = {{"[01:02.5]ab cd\r", "ab cd", 4},
                                                             {"[00:10]yes(echo)_no", "yes no", 5},
                                                             {"[00:12][sun-shine] day", "sunshine day", 5},
                                                             {"[00:15][rock---roll]", "rock-roll", 2},
                                                             {"[00:20]a-b c", "a-b c", 3},
                                                             {"[00:30]hey [you--there-]", "hey youthere", 6},
                                                             {"[00:01]春の歌", "春の歌", 3},
                                                             {"[00:01])a(b", ")a", 2},
                                                             {"[00:01][o-pen", "open", 2},
                                                             {"[00:05](la la)", "", 0},
                                                             {"[ti:Title]x", "", 0},
                                                             {"]00:01[x", "", 0}};
  for (auto [file, shown, words] : cases) {
    auto lyric = Lyric::Parse(file);
    EXPECT_EQ(lyric->Item(0), shown) << file;
    EXPECT_EQ(lyric->WordsCount(), words) << file;
  }
}

TEST(Lyric, TimesAreSortedButLinesAreNot) {
  auto lyric = Lyric::Parse("[1:5.5]xy\n[00:02]a\nnoise\n[00:03]b");
  // "1:5.5" is 60 + 5.5 = 65.5 and moves to the end, while the start indexes keep the order of the
  // source: "xy" takes 0 and 1, "a" takes 2, "b" begins at 3. The line without a time adds
  // nothing.
  EXPECT_EQ(lyric->mTimes, (std::vector{2.0f, 3.0f, 65.5f}));
  EXPECT_EQ(lyric->StartIndex(), (std::vector{0, 2, 3}));
  EXPECT_EQ(lyric->CheckCurrentLyric(3), 1);
  EXPECT_EQ(lyric->CheckCurrentLyric(70), -1);
  // The first time is 2. From 0.8 that is 1.2 away, or 2.4 steps of 0.5, expected as 3; from 0 it
  // is 4 steps away, more than the 3 allowed, so -1.
  EXPECT_EQ(lyric->CheckCountDownIndex(0.8f, 0.5f, 3), 3);
  EXPECT_EQ(lyric->CheckCountDownIndex(0, 0.5f, 3), -1);
  lyric->Begin2Check(1);
  EXPECT_FALSE(lyric->CheckTime(65));
  // The last time, 65.5, lies between 65 and 66. The && runs CheckTime first, so RemainsLyric is
  // asked after that line has passed.
  EXPECT_TRUE(lyric->CheckTime(66) && !lyric->RemainsLyric());
}

namespace {

struct SongLane : Stage {
  // Loading the window without a round logs an error, so the expectation has to be set before the
  // load.
  SongLane() {
    ExpectErrors("there is no round to sing");
    lane = PrefabManager::Load("UI/karaoke/SingGameWindow")->GetInChildren<SingController>();
  }
  // Keeps the end consistent with the length: a note at 10 lasting 1 ends at 11.
  static BmsNote MakeNote(float time, float seconds) {
    return {.level = 1, .time = time, .fend = time + seconds, .fduration = seconds};
  }
  SingController* lane;
};

}  // namespace

TEST_F(SongLane, NoteCellsAreHitByPitchAndTime) {
  struct Case {
    float seconds, at, voice;
    std::vector<int> hit;
    bool isOver;
  };
  // The note starts at 10 and has cells of 0.25, so one second gives cells 0 to 3. At 10.3 cells 0
  // and 1 are hit, 9.9 is close enough for cell 0 and 9.8 is not. A voice of 2.7 still hits where
  // 2.9 misses, and a note of 0.05 has no cell to hit.
  const Case cases[] = {{1, 10.3f, 2, {0, 1}, false}, {1, 9.9f, 2, {0}, false}, {1, 9.8f, 2, {}, false},
                        {1, 11.1f, 2, {3}, false},    {1, 11.2f, 2, {}, true},  {0.25f, 10, 2.7f, {0}, true},
                        {0.25f, 10, 2.9f, {}, false}, {0.05f, 10, 2, {}, false}};
  auto bag = std::make_shared<SingNoteBag>(lane->_notePfb.get(), lane->_notesContainer.get(), true, 1);
  for (auto& one : cases) {  // all cases reuse the same note bar
    SingNoteCon holder(bag, 0, 0);
    holder.SetNote(MakeNote(10, one.seconds), 0.25f, 22);
    holder.UpdateNote(one.at, one.voice);
    // The second update at the same moment gives the checked result. The hit list covers both
    // calls, so a repeated update must not enter a cell twice.
    EXPECT_EQ(holder.UpdateNote(one.at, one.voice), one.isOver) << one.at;
    EXPECT_EQ(lane->_notesContainer->GetInChildren<SingNote>()->_hited, one.hit) << one.at;
    holder.SetVisible(false);
  }
}

TEST_F(SongLane, TheHighlightMovesOneWordPerNote) {
  SingLyric& line = *lane->_curLyric;
  // The blank is a word without a note: two notes serve three words.
  line.SetData("oo oo", {"oo", " ", "oo"}, {MakeNote(1, 0.25f), MakeNote(1.5f, 1)}, 0.25f);
  auto litAt = [&](float time) {
    line.UpdateLyric(time);
    // The clip offset runs from minus half the width to plus half, so adding 0.5 gives the lit
    // share from 0 to 1.
    return line._clipPanel->ClipOffset().x / static_cast<float>(line._lyricWidth) + 0.5f;
  };
  EXPECT_EQ(litAt(0.9f), 0);
  // The first note ends at 1.25 but is stretched to the next one at 1.5. At 1.25 it is therefore
  // half over, and half of the first word is lit, about 0.23 of the line.
  EXPECT_NEAR(litAt(1.25f), 0.23, 0.03) << "a sixteenth takes the rest behind it too";
  // Called for its effect alone: it takes the line on to the second note, which is half sung at 2.
  litAt(1.6f);
  EXPECT_NEAR(litAt(2), 0.77, 0.06);
  EXPECT_NEAR(litAt(2.6f), 1, 0.02);
  // The last note ends at 2.5, and from then on the update reports that the line is done.
  EXPECT_TRUE(line.UpdateLyric(2.7f));
}
