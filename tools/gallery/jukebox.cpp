/*
 * Fills a list with the songs of an index file, plays the chosen one and shows its progress in
 * each frame. Start builds songs and wires the buttons, then Choose(0) starts the first. The rows,
 * the Last and Next buttons and the end of a song all go through Choose, which keeps chosen, the
 * marked row and the clip in step. Update reads the source's time and moves on when the clip is
 * over.
 */
#include <cmath>

#include "engine/data/json.hpp"
#include "engine/sound/audio_source.hpp"
#include "engine/widgets/widgets.hpp"
#include "tools/build/build.hpp"

// Plays the content's songs one after the other. The drum beats in time with the sound.
class Jukebox : public Component {
 public:
  Ref<Node> rows, drum;
  Ref<Label> title, band, place, end, playSign;
  Ref<Slider> slider;
  Ref<Button> play;

  void Start() override {
    source = node->Get<AudioSource>();
    Json index = Json::Parse(Build::Read("content/songs/index.json"));
    for (auto& song : index["songs"].Items()) songs.push_back({song, "Optional_2/music/"});
    for (auto& loop : index["background"].Items()) songs.push_back({loop, "MusicBg/"});
    // Row numbers match the indices in songs, and rows beyond the last song are hidden. There must
    // be a row for each song, because Choose looks one up for each.
    for (int i = 0; Node* row = rows->Find("Song" + std::to_string(i)); ++i) {
      row->SetActive(i < static_cast<int>(songs.size()));
      if (!row->Active()) continue;
      auto& song = songs[static_cast<std::size_t>(i)].about;
      row->Find("Name")->Get<Label>()->SetText(song["name"].Text());
      row->Find("Band")->Get<Label>()->SetText(Band(song));
      row->Find("Length")->Get<Label>()->SetText(FormatTime(song["seconds"].Number()));
      row->Get<Button>()->onClick.Set([this, i] { Choose(i); });
    }
    play->onClick.Set([this] { source->IsPlaying() ? source->Pause() : source->Play(); });
    for (auto [name, step] : {std::pair("Last", -1), std::pair("Next", 1)})
      play->node->Parent()->Find(name)->Get<Button>()->onClick.Set(
          [this, step = step] { Choose(chosen + step); });
    slider->onChange.Set([this] {
      // isShowing tells a value set by Update from one set by the player, so that showing the time
      // does not seek.
      if (!isShowing && source->clip) source->SetTime(slider->Value() * source->clip->Length());
    });
    Choose(0);
  }

  void Choose(int which) {
    int count = static_cast<int>(songs.size());
    // Adding count first wraps both ends: of 12 songs, -1 gives 11 and 12 gives 0. Needs at least
    // one song.
    chosen = (which + count) % count;
    auto& song = songs[static_cast<std::size_t>(chosen)];
    for (int i = 0; i < count; ++i)
      rows->Find("Song" + std::to_string(i))->Get<Sprite>()->SetSprite(i == chosen ? "row_own" : "row");
    title->SetText(song.about["name"].Text());
    band->SetText(Band(song.about));
    source->clip = Assets::Load<AudioClip>(song.folder + song.about["id"].Text() + ".mp3");
    source->Play();
  }

  void Update() override {
    if (!source->clip) return;
    double time = source->Time(), length = source->clip->Length(),
           bpm = songs[static_cast<std::size_t>(chosen)].about["bpm"].Number();
    isShowing = true;
    slider->SetValue(static_cast<float>(time / length));
    isShowing = false;
    place->SetText(FormatTime(time));
    end->SetText(FormatTime(std::ceil(length)));
    playSign->SetText(source->IsPlaying() ? "Pause" : "Play");
    // The beat is counted an eighth late, and since is the part of it gone by. At 120 bpm and
    // 1.0625 s, beat is 2 and since is 0, so the drum is at its largest, 1.09; it then shrinks
    // quickly until the next beat.
    double beat = time * bpm / 60 - 0.125, since = beat - std::floor(beat);
    drum->SetLocalScale(
        Vector3(source->IsPlaying() ? 1 + 0.09f * static_cast<float>(std::exp(-6 * since)) : 1));
    if (source->Time() >= length) Choose(chosen + 1);
  }

 private:
  struct Song {
    Json about;
    std::string folder;
  };
  static std::string Band(const Json& song) {
    return song["artist"] ? song["artist"].Text() : "Background, " + song["for"].Text();
  }
  static std::string FormatTime(double seconds) {
    int whole = static_cast<int>(seconds);
    return Format("{0}:{1:D2}", whole / 60, whole % 60);
  }
  std::vector<Song> songs;
  int chosen = 0;
  bool isShowing = false;
  AudioSource* source = nullptr;
};
CLASS(Jukebox, Component);
FIELDS(Jukebox, rows, drum, title, band, place, end, playSign, slider, play);
