#include "benchmarks/bench.hpp"
#include "client/protocol/messages/media.hpp"
#include "server/media/uploads.hpp"
#include "tests/server/guest.hpp"

using namespace Qm;

// Measures a request for a page of the latest songs, when one player has shared 5,000 songs.
// Returns the fastest of 50 requests.
BENCH(library_look, "ms") {
  constexpr int kShared = 5000;
  GameServer server;
  Guest reader(server, "Reader"), crowd(server, "Crowd");
  server.Do([&] {
    Kept::Upload upload;
    upload.type = static_cast<int>(MEDIA_TYPE::MEDIA_KTV);
    for (int i = 0; i < kShared; ++i) Server::Uploads::AddBundled(*server.FindPlayer(crowd.usersn), upload);
  });
  const auto look = [&] {
    const auto answer = reader.Ask<CS_PacketGetMediaInfoRes, CS_PacketGetMediaInfoReq>([&](auto& request) {
      request.type = MEDIA_TYPE::MEDIA_KTV;
      request.mode = MEDIA_INFO_MODE::MEDIA_LASTEST;
      request.pageNo = 1;
    });
    if (answer->info.empty()) throw std::runtime_error("the library is empty");
  };
  return SecondsOf(look, 50) * 1000;
}
