/*
 * Keeps banned players off the server, using a text file that the operator edits while it runs. On
 * server start a timer begins, provided a database is configured. At each tick the file's text is
 * compared with the text kept in `Bans`, parsed again only if it differs, and then all open
 * sessions are checked against the bans. Sign-in consults the same `Bans` notes, so a player
 * closed here is refused there until the ban ends.
 */
#include "server/player/bans.hpp"

#include <regex>

#include "engine/base/calendar.hpp"
#include "engine/device/files.hpp"
#include "server/core/every.hpp"
#include "server/core/operator_files.hpp"
#include "server/player/players.hpp"

namespace Server {

namespace {

constexpr const char* kFile = "kept_out.txt";
constexpr double kLooksEvery = 2;  // seconds

// Local midnight at the start of a day like 2027-01-31; nothing for an invalid date.
std::optional<std::int64_t> ParseDay(const std::string& day) {
  // `substr` throws if it starts beyond the end, so `day` must have the ten characters that the
  // pattern in `Parse` ensures.
  const auto number = [&](int from, int count) { return ToNumber<int>(day.substr(from, count)).value_or(0); };
  const std::int64_t begins = Date{number(0, 4), number(5, 2), number(8, 2)}.LocalToUtc();
  // A day like 2027-02-30 cannot come back as the same text, so this comparison rejects it.
  if (Date::Local(begins).Text("yyyy-MM-dd") != day) return std::nullopt;
  // Converts to the unit of Now(), with which `until` is compared.
  return begins / 1000;
}

struct ParsedLine {
  int usersn = 0;  // 0: unknown name; see `fault`
  Bans::Ban ban;
  const char* fault = "";
};

// Brackets quote a name that begins with "#": player names contain no brackets.
ParsedLine Parse(GameServer& server, const std::string& line) {
  // The unbracketed name matches as little as it can, so it may contain spaces and ends before the
  // blanks that precede the day.
  static const std::regex kLine(R"((?:\[([^\]]+)\]|(\S.*?))\s+(\d{4}-\d\d-\d\d)\s*(.*))");
  std::smatch cells;
  const auto until = std::regex_match(line, cells, kLine) ? ParseDay(cells[3]) : std::nullopt;
  if (!until) return {.fault = "a name, a day like 2027-01-31 and the reason are missing"};
  const int usersn = Players::Find(server, cells[1].matched ? cells[1] : cells[2]);
  return {usersn, {*until, cells[4]}, "nobody has the name"};
}

void ReadBans(GameServer& server, Bans& bans) {
  constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";  // some editors write one
  std::string_view lines = bans.lines;
  if (lines.starts_with(kByteOrderMark)) lines.remove_prefix(kByteOrderMark.size());
  // Starting from nothing lifts the bans whose lines were deleted. If a player has two lines, the
  // later one counts.
  bans.players.clear();
  for (auto part : Split(lines, '\n')) {
    const std::string line(Trim(part));
    if (line.empty()) continue;
    const auto [usersn, ban, fault] = Parse(server, line);
    const bool isComment = line.starts_with('#');
    // A "#" line that still parses to an existing player is probably a ban without brackets, so it
    // is logged; other comments stay silent.
    if (usersn && !isComment)
      bans.players[usersn] = ban;
    else if (usersn || !isComment)
      LogWarning(Format("{0}: {1} in \"{2}\"", kFile,
                        isComment ? "a name that begins with # stands in [brackets], not" : fault, line));
  }
}

// Disconnects banned players; their next sign-in tells them why.
void EnforceBans(GameServer& server) {
  auto& bans = server.notes.Of<Bans>();
  const std::string lines = Files::Read(OperatorFile(server, kFile)).value_or("");
  // The new text is stored and compared with the old in one step. A missing file reads as empty
  // text, so deleting it lifts all bans.
  if (std::exchange(bans.lines, lines) != lines) ReadBans(server, bans);
  for (Session* session : server.Sessions()) {
    const auto found = bans.players.find(session->usersn);
    if (found != bans.players.end() && found->second.until > Now()) session->Close();
  }
}

void WatchFile(GameServer& server) {
  if (!server.options.database.empty()) Every(server, kLooksEvery, EnforceBans);
}

const Handlers kBans{OnServerStart(WatchFile)};

}  // namespace

}  // namespace Server
