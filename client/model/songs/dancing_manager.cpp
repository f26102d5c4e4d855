/*
 * Loads a song's choreography on first request, parses it into motions ordered by begin time, and
 * keeps the timeline so that later requests for the same id share it.
 */
#include "client/model/songs/dancing_manager.hpp"

#include "engine/assets/assets.hpp"

RECORD(MotionData);
FIELDS(MotionData, ClipName, BeginTime, NormalizedTime, Duration, Speed);
CLASS(DancingManager, LuaObjectBase);

Held<Timeline> DancingManager::GetDanceMotion(unsigned id) {
  SCRIPTED(DancingManager, GetDanceMotion, id);
  if (auto known = motions.find(id); known != motions.end()) return known->second;
  auto text = Assets::Bytes(Format("Dancing/{0}.txt", id));
  if (!text) text = Assets::Bytes(Format("Dancing/{0}.txt", kFallback));
  if (!text) throw std::runtime_error("there is no choreography, not even the common one");
  // The common choreography is stored under the requested id too, so a missing file is looked up
  // only once. Analyze runs before the entry is created, so a damaged text leaves no null timeline
  // behind.
  return motions[id] = Analyze(*text);
}

std::shared_ptr<Timeline> DancingManager::Analyze(std::string content) {
  SCRIPTED(DancingManager, Analyze, content);
  constexpr std::string_view kBetween = "-----";
  auto timeline = std::make_shared<Timeline>();
  for (std::size_t at = 0; at < content.size();) {
    // Without a further separator the record extends to the end of the text, and `at` then passes
    // the end and stops the loop.
    std::size_t end = std::min(content.find(kBetween, at), content.size());
    std::string_view record = Trim(std::string_view(content).substr(at, end - at));
    at = end + kBetween.size();
    std::vector<std::string_view> lines;
    for (auto line : Split(record, '\n'))
      if (line = Trim(line); !line.empty()) lines.push_back(line);
    // Blank records, such as one after a closing separator, are allowed.
    if (lines.empty()) continue;
    auto number = [&](std::size_t line) {
      auto value = lines.size() >= 5 ? ToNumber<float>(lines[line]) : std::nullopt;
      if (!value || !std::isfinite(*value))
        throw std::runtime_error("a motion needs begin, clip, normalized time, duration and speed: " +
                                 std::string(record));
      return *value;
    };
    // The clip is read before number() checks the count of lines; the remainder keeps the index
    // valid for a record of one line, which number(0) then rejects.
    MotionData motion{std::string(lines[1 % lines.size()]), number(0), number(2), number(3), number(4)};
    if (!timeline->emplace(motion.BeginTime, motion).second)
      throw std::runtime_error("two motions begin at " + std::string(lines[0]));
  }
  return timeline;
}
