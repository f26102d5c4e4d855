/*
 * Turns the text columns of a tutorial row into a typed cue with converted positions. Read copies
 * the plain columns, parses the screen size, then takes the trace point by point through the
 * CoordinateConver. One point with seconds makes the whole path a line path, and from then on
 * movetracetime grows along with movetrace. A cue name or number that can't be read throws, so the
 * caller gets no half-filled cue.
 */
#include "client/model/tutorial/dance_movie_config_cell.hpp"

#include <regex>

#include "client/config/rows/guides.hpp"
#include "client/core/coordinate_conver.hpp"
#include "engine/base/nested_names.hpp"

RECORD(DanceMovieConfigCell);
FIELDS(DanceMovieConfigCell, gametype, time, timelen, uiname, movetrace, movetype, movetracetime, movetime,
       type, ext, screensize, speed, voice, close);
NAMES_OF(DanceMovieConfigCell::GameType, dance, music, taigu, result, paopao);
NAMES_OF(DanceMovieConfigCell::UIName, talk, finger, ring);
NAMES_OF(DanceMovieConfigCell::MoveType, Bezier, Line);

namespace {

enum Group { kX = 1, kY, kAnchor, kSeconds };

const std::regex& Point() {
  // "10_20_3_1.5" gives x 10, y 20, anchor 3 and 1.5 seconds. The pattern also lets through text
  // such as "1-2", which Whole then rejects.
  static const std::regex point(R"(([-.\d]+)_([-.\d]+)(?:_([-.\d]+))?(?:_([-.\d]+))?)");
  return point;
}

std::string WithoutBlanks(std::string text) {
  std::erase(text, ' ');
  return text;
}

template <class Number>
Number Whole(const std::string& text) {
  std::size_t used = 0;
  const auto number = std::is_integral_v<Number> ? std::stoi(text, &used) : std::stof(text, &used);
  // The standard parsers stop quietly at the first character that doesn't fit. For "1.5" as an
  // integer, one of three characters is used, so this throws.
  if (used != text.size()) throw std::invalid_argument(text + " is not the number that belongs there");
  return static_cast<Number>(number);
}

DanceMovieConfigCell::UIName CueKindOf(const std::string& name) {
  using enum DanceMovieConfigCell::UIName;
  if (name == "talk") return talk;
  if (name == "finger") return finger;
  if (name == "ring") return ring;
  throw std::invalid_argument(name + " is no kind of cue");
}

}  // namespace

std::string DanceMovieConfigCell::NameOf(GameType type) {
  // The order must follow GameType, whose value is the index. A value outside the list gives its
  // number as text.
  constexpr const char* kNames[] = {"dance", "music", "taigu", "result", "paopao"};
  const int index = static_cast<int>(type);
  return index >= 0 && index < std::ssize(kNames) ? kNames[index] : std::to_string(index);
}

DanceMovieConfigCell DanceMovieConfigCell::Read(const Qm::DanceMovie& row, GameType type,
                                                CoordinateConver& conver) {
  DanceMovieConfigCell cue{.gametype = type,
                           .time = row.time,
                           .timelen = row.timelen,
                           .uiname = CueKindOf(row.uiname),
                           .movetime = row.movetime,
                           .type = row.type,
                           .ext = row.ext,
                           .speed = row.speed > 0 ? row.speed : 1,
                           .voice = row.voice,
                           .close = row.close};
  const std::string size = WithoutBlanks(row.size), trace = WithoutBlanks(row.movetrace);
  // Without a readable size, screensize stays empty and the converter keeps the size it has.
  if (std::smatch found; std::regex_search(size, found, Point()))
    cue.screensize = Vector2(Whole<float>(found[kX]), Whole<float>(found[kY]));

  for (std::sregex_iterator each(trace.begin(), trace.end(), Point()), end; each != end; ++each) {
    const std::smatch& point = *each;
    const int anchor = point[kAnchor].matched ? Whole<int>(point[kAnchor]) : 0;
    if (point[kSeconds].matched) {
      // The first timed point's seconds are for the path leading to it.
      cue.movetype = MoveType::Line;
      // Fills in zeros for earlier points without seconds, one fewer than there are points. If
      // only the third of three points has 5 seconds, the list becomes 0, 5 here and 0, 5, 0 after
      // the resize below.
      if (cue.movetracetime.size() + 1 < cue.movetrace.size())
        cue.movetracetime.resize(cue.movetrace.size() - 1);
      cue.movetracetime.push_back(Whole<float>(point[kSeconds]));
    }
    // Set before the conversion below; a row without points leaves the converter untouched.
    if (cue.screensize) conver.setWindowSize(*cue.screensize);
    cue.movetrace.push_back(conver.getPosition(anchor, Whole<float>(point[kX]), Whole<float>(point[kY])));
    if (cue.movetype == MoveType::Line) cue.movetracetime.resize(cue.movetrace.size());
  }
  return cue;
}
