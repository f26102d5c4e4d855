// Builds the inhabitants' voices: each karaoke song's lead track, and the seconds at which lines end.
#include "client/model/songs/bms_data.hpp"
#include "client/model/songs/lyric.hpp"
#include "tools/build/build.hpp"

static void ReleaseVoices(Build& build) {
  for (auto& words : build.Files("songs/charts/Sing", "-lrc.txt")) {
    // The id is the part before the first hyphen: "20021-lrc.txt" gives "20021", which then names
    // the chart and the lead track.
    const std::string name = words.stem().string(), id = name.substr(0, name.find('-'));
    const auto chart = words.parent_path() / (id + ".txt");
    const auto lead = build.content / "songs/music" / (id + "-lead.mp3");
    // Also throws if the chart or the lead track is missing, so lyrics cannot be added without
    // them.
    if (!build.Changed("voice " + id, {words, chart, lead})) continue;
    const auto lyric = Lyric::Parse(Build::Read(words));
    const auto notes = BmsData::Parse(Build::Read(chart))->Notes();
    // Words and notes are matched by index below, so unequal counts would give lines the wrong end
    // times.
    if (lyric->WordsCount() != std::ssize(notes))
      throw std::runtime_error(
          Format("{0}: {1} words for {2} notes", words.string(), lyric->WordsCount(), notes.size()));
    std::string ends;
    // A line ends with the note of its last word: one that starts at word 5 and has 3 words ends
    // with note 5 + 3 - 1 = 7.
    for (int line = 0; line < lyric->Line(); ++line)
      ends += Format("{0}\n", notes.at(lyric->StartIndex()[line] + lyric->WordLength()[line] - 1).FEnd());
    build.Release("voices/" + id + ".txt", ends);
    build.Release("voices/" + id + ".mp3", Build::Read(lead));
  }
}
static const bool added = Build::AddStep(Build::Stage::Assets, "voices", ReleaseVoices);
