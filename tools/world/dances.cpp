// Lays out the avatars' dance to each song: clips of eight beats that suit the song's sections.
// All songs share one controller with a figure's clips.
#include <nlohmann/json.hpp>

#include "tools/build/build.hpp"
#include "tools/models/controllers.hpp"

namespace {

using Json = nlohmann::json;

constexpr double kClipBeats = 8, kClipTempo = 120;
constexpr int kCommon = 10000;  // for songs without a dance of their own

const std::map<std::string, std::vector<std::string>> kMoods{
    {"calm", {"dance_01_sway", "dance_02_bounce", "dance_03_wave"}},
    {"moving", {"dance_02_bounce", "dance_04_kick", "dance_05_point", "dance_06_salsa"}},
    {"wild", {"dance_08_spin", "dance_09_jump", "dance_07_run", "dance_06_salsa", "dance_05_point"}},
    {"show", {"dance_10_show", "dance_09_jump"}},
};

std::string MoodOf(const std::string& section) {
  if (section == "intro" || section == "outro" || section == "bells") return "calm";
  if (section == "chorus" || section == "finale" || section == "last") return "wild";
  return section == "show" ? "show" : "moving";
}

// Lists each clip's start, name, offset, duration and speed.
std::string LayOutDance(double tempo, double offset, double seconds,
                        const std::map<double, std::string>& sections) {
  const double length = kClipBeats * 60 / tempo;
  std::string text;
  int count = 0;
  for (double begin = offset; begin + length / 2 < seconds; begin += length, ++count) {
    auto section = sections.upper_bound(begin + 0.05);
    auto& clips = kMoods.at(section == sections.begin() ? "calm" : MoodOf(std::prev(section)->second));
    // Plays each clip twice, as dancers do.
    text += Format("{0:0.####}\n{1}\n0\n{2:0.####}\n{3:0.####}\n-----\n", begin,
                   clips[static_cast<std::size_t>(count / 2) % clips.size()], length, tempo / kClipTempo);
  }
  return text;
}

// Makes the controller of both bodies: states with a gender play that body's clip, the others fit both.
std::string MakeController(const Json& clips) {
  auto bodyOf = [](const std::string& state) {
    return state.starts_with("m_") ? "models/figure/body_male" : "models/figure/body_female";
  };
  return AnimationControllerXml(clips, bodyOf, "dance_daiji_01");
}

void MakeDances(Build& build) {
  auto songs = build.content / "songs/index.json", figure = build.content / "models/figure/index.json";
  if (!std::filesystem::exists(songs) || !std::filesystem::exists(figure)) return;
  if (!build.Changed("dances", {songs, figure}, "2")) return;
  Build::RunWithErrorPrefix(songs, [&] {
    const Json list = Json::parse(Build::Read(songs));
    for (auto& song : list.at("songs")) {
      std::map<double, std::string> sections;
      for (auto& [name, begin] : song.at("sections").items()) sections[begin] = name;
      build.WriteAsset(Format("Dancing/{0}.txt", song.at("id").get<int>()),
                       LayOutDance(song.at("bpm"), song.at("offset"), song.at("seconds"), sections));
    }
  });
  build.WriteAsset(
      Format("Dancing/{0}.txt", kCommon),
      LayOutDance(kClipTempo, 0, 300,
                  {{0, "intro"}, {16, "verse"}, {48, "chorus"}, {80, "verse"}, {112, "finale"}}));
  Build::RunWithErrorPrefix(figure, [&] {
    build.WriteAsset(Format("Dancing/{0}.controller", kCommon),
                     MakeController(Json::parse(Build::Read(figure)).at("clips")));
  });
}

const bool added = Build::AddStep(Build::Stage::Assets, "dances", MakeDances);

}  // namespace
