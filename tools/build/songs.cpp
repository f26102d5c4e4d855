// Songs, charts and sound effects are finished files: copies them to where the game loads them.
#include "tools/build/build.hpp"

static void CopySongs(Build& build) {
  auto songs = build.Files("songs/music", ".mp3"), charts = build.Files("songs/charts", ""),
       sounds = build.Files("sounds", ".mp3");
  auto all = songs;
  all.insert(all.end(), charts.begin(), charts.end());
  all.insert(all.end(), sounds.begin(), sounds.end());
  const auto mixer = build.content / "sounds/AudioMixer.mixer";
  all.push_back(mixer);
  if (!build.Changed("songs", all, "with a song server")) return;
  build.WriteAsset("AudioMixer.mixer", Build::Read(mixer));

  // Puts a karaoke file into the game and, under its bare name, on the song server.
  auto putForKaraoke = [&](const std::string& name, const std::string& bytes) {
    build.WriteAsset("Optional/SingSongs/" + name, bytes);
    build.Release("songs/" + name, bytes);
  };
  std::set<std::string> sung;  // ids of songs with a pitch chart, for karaoke
  for (auto& chart : charts) {
    std::string folder = chart.parent_path().filename().string(), name = chart.filename().string();
    if (folder == "Sing") {
      sung.insert(chart.stem().string());
      putForKaraoke(name, Build::ReadText(chart));
    } else {
      build.WriteAsset("music/" + folder + "/" + name, Build::Read(chart));
    }
  }
  for (auto& song : songs) {
    std::string stem = song.stem().string(), id = stem.substr(0, stem.find('-')), bytes = Build::Read(song);
    bool whole = id == stem;
    if (id.size() < 5)
      build.WriteAsset("MusicBg/" + stem + ".mp3", bytes);
    else if (whole)
      build.WriteAsset("Optional_2/music/" + stem + ".mp3", bytes);
    else if (stem.ends_with("-inst"))  // also background music, by the song's last two digits: 20021 is 21
      build.WriteAsset(Format("Optional/MusicBg/{0}.mp3", std::stoi(id) % 100), bytes);
    if (sung.contains(id) && (whole || stem.ends_with("-inst"))) putForKaraoke(stem + ".mp3", bytes);
  }
  for (auto& sound : sounds) {
    std::string bytes = Build::Read(sound);
    for (auto* folder : {"Sound/", "UnPackage/Sound/"})
      build.WriteAsset(folder + sound.filename().string(), bytes);
  }
}
static const bool added = Build::AddStep(Build::Stage::Assets, "songs", CopySongs);
