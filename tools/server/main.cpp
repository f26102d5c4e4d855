// The game server as a program. Runs until it is stopped.
#include <sys/resource.h>

#include <csignal>
#include <cstdio>
#include <span>

#include "server/core/game_server.hpp"
#include "server/core/town.hpp"
#include "server/http/feedback_service.hpp"
#include "server/http/media_service.hpp"
#include "server/http/update_service.hpp"
#include "server/player/guide.hpp"

namespace {

// The defaults here are plain text, so a changed default in ProgramOptions or ServerOptions needs
// the same change by hand.
constexpr const char* kUsage = R"(game_server [OPTION VALUE]...

  --port 7700                       for the game; 0 takes a free one
  --http 7090                       for the gateway file and updates; 0 takes a free one
  --voice 7700                      for the voices of singers, over UDP; 0 takes a free one
  --address 127.0.0.1               address or name by which others reach it, or its router; this one lets none in
  --database home/server.db         where accounts and all that they own are kept
  --files build/content/server      what the content builder has made for the server
  --uploads home/server.db.uploads  where the files that players upload are kept
  --media-key KEY                   scrambles their forms; the clients' setting "MediaKey" must agree
  --feedback-key KEY                signs the forms of customer service; so must their "FeedbackKey"
  --guide on                        off: newcomers do not meet the novice guide
  --from-one-address 100            how many lines one address may have, and new accounts in an hour
  --help                            this text
)";

struct ProgramOptions {
  ServerOptions server{.port = 7700, .voicePort = 7700, .database = "home/server.db"};
  int http = 7090;
  std::string guide = "on";
  std::string uploads = "home/server.db.uploads", mediaKey{MediaForm::kUsualKey};
  std::string feedbackKey{FeedbackForm::kUsualKey};
};

// Throws for invalid options.
ProgramOptions ReadOptions(std::span<char*> words) {
  constexpr int kLastPort = 65535;
  ProgramOptions choices;
  // Both maps point into choices, so a value is written straight to its field. A new option needs
  // an entry here or in numbers, and a line in kUsage.
  const std::map<std::string, std::string*> texts{{"--address", &choices.server.address},
                                                  {"--database", &choices.server.database},
                                                  {"--files", &choices.server.content},
                                                  {"--uploads", &choices.uploads},
                                                  {"--feedback-key", &choices.feedbackKey},
                                                  {"--media-key", &choices.mediaKey},
                                                  {"--guide", &choices.guide}};
  struct NumberOption {
    int *choice, least, most;
    const char* otherwise;
  };
  const std::map<std::string, NumberOption> numbers{
      {"--port", {&choices.server.port, 0, kLastPort, " is no port."}},
      {"--http", {&choices.http, 0, kLastPort, " is no port."}},
      {"--voice", {&choices.server.voicePort, 0, kLastPort, " is no port."}},
      {"--from-one-address", {&choices.server.mostFromOneAddress, 1, INT32_MAX, " is no number of lines."}}};
  // Words are taken in pairs. A name left alone at the end gets an empty value, which is refused
  // below; an option given twice keeps its last value.
  for (std::size_t i = 0; i < words.size(); i += 2) {
    const std::string name = words[i], value = i + 1 < words.size() ? words[i + 1] : "";
    if (!texts.contains(name) && !numbers.contains(name))
      throw std::invalid_argument("What is " + name + "?");
    // A word with two dashes is taken for the next name, so "--port --http 7090" complains about
    // --port instead of shifting the later pairs. No value can begin that way.
    if (value.empty() || value.starts_with("--")) throw std::invalid_argument(name + " needs a value.");
    if (texts.contains(name)) {
      *texts.at(name) = value;
      continue;
    }
    // Text that is no number becomes -1, which lies below every least, so it meets the same error
    // as a number out of range.
    const auto& [choice, least, most, otherwise] = numbers.at(name);
    *choice = ToNumber<int>(value).value_or(-1);
    if (*choice < least || *choice > most) throw std::invalid_argument(value + otherwise);
  }
  if (choices.guide != "on" && choices.guide != "off") throw std::invalid_argument("--guide is on or off.");
  // Derived after the loop, so that --files counts wherever it stands.
  choices.server.tables = choices.server.content + "/tables";
  auto& address = choices.server.address;
  if (address == "localhost" || address.starts_with("127.")) address = "127.0.0.1";  // local clients only
  return choices;
}

// Raises the limit of open files, which each connection and transfer needs, from its low default.
void AllowManyFiles() {
  rlimit files{};
  if (getrlimit(RLIMIT_NOFILE, &files) != 0) return;
  // A process may raise its soft limit up to the hard one without privileges. If either call
  // fails, the server runs on with the limit it had.
  files.rlim_cur = files.rlim_max;
  setrlimit(RLIMIT_NOFILE, &files);
}

void Serve(const ProgramOptions& choices) {
  AllowManyFiles();
  if (!IsHostName(choices.server.address))
    throw std::runtime_error(choices.server.address + " is no address of one machine, like 192.168.1.5.");
  sigset_t ends;
  sigemptyset(&ends);
  for (int signal : {SIGINT, SIGTERM}) sigaddset(&ends, signal);
  // Threads inherit this mask, so it must be set before GameServer is made: a thread without it
  // could receive the signal and end the process at once. A signal that comes during the start
  // stays pending until sigwait.
  pthread_sigmask(SIG_BLOCK, &ends, nullptr);
  GameServer server(choices.server);
  server.Do([&] { server.notes.Of<Server::NoviceGuiding>().isOn = choices.guide == "on"; });
  // Made after server, so it is destroyed first, while the server that its services were given
  // still exists.
  HttpServer web(choices.http, choices.server.ListenAddress());
  // The server is asked for its port, since choices.server.port is 0 when a free one was wanted.
  ServeUpdates(web, choices.server.content, server.Port(), Server::TownId(server));
  web.Answers("/store.html", [text = server.catalogue.Text("server_new_version")](auto&) {
    return HttpServer::Answer{text};
  });
  ServeMedia(web, server, choices.uploads, choices.mediaKey);
  ServeFeedback(web, server, choices.uploads + "/feedback", choices.feedbackKey);
  const char* address = choices.server.address.c_str();
  std::printf("The game server listens on %s:%d, for voices on %d. Its gateway: http://%s:%d/gateway.txt\n",
              address, server.Port(), server.Voices().Port(), address, web.Port());
  // Into a pipe or file, stdout is buffered, and the program would sleep in sigwait with the line
  // unwritten.
  if (std::fflush(stdout) != 0)
    throw std::runtime_error("its first words cannot be written.");  // ./play waits for them
  int which = 0;
  // Returning from here, instead of dying by the signal, lets the destructors of web and server
  // run.
  sigwait(&ends, &which);
}

}  // namespace

int main(int count, char** all) {
  const std::span words(all + 1, all + count);
  // Help wins over all other words, even wrong ones. The string_view makes count compare text; a
  // bare char* would compare addresses.
  if (std::ranges::count(words, std::string_view("--help"))) return std::fputs(kUsage, stdout), 0;
  ProgramOptions choices;
  try {
    choices = ReadOptions(words);
  } catch (const std::invalid_argument& error) {
    return std::fprintf(stderr, "%s\n\n%s", error.what(), kUsage), 2;
  }
  // Kept apart from the first try, because the exit status tells the cases apart: 2 with the usage
  // for wrong options, 1 without it when the server cannot run.
  try {
    Serve(choices);
  } catch (const std::exception& error) {
    return std::fprintf(stderr, "The game server cannot run: %s\n", error.what()), 1;
  }
}
