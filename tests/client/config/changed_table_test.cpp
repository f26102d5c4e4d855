/*
 * Checks that a table edited on disk while the server runs reaches the client's loaded tables.
 * Server and client share this process and talk over a local connection. After the guest login the
 * client asks for the table versions, ServerTables requests the files by number, and once it has
 * finished the named tables are loaded. A later edit makes the server send a notice, which the
 * client answers by asking for versions again, so the same path runs twice.
 */
#include <gtest/gtest.h>

#include "client/config/data_manager.hpp"
#include "client/core/timer_manager.hpp"
#include "client/model/session/server_tables.hpp"
#include "client/net/client.hpp"
#include "engine/device/device.hpp"
#include "engine/objects/world.hpp"
#include "server/game_server.hpp"
#include "tests/client/game_scripts.hpp"
#include "tools/build/build.hpp"
#include "tools/tables/table_text.hpp"

using namespace Qm;

namespace {

// Runs the frames and the network itself, since nothing else does so here, for up to 5000 rounds.
// The final call also counts a success from the last round.
template <class F>
bool Soon(F test) {
  for (int i = 0; i < 5000 && !test(); ++i) {
    World::Frame(0.001);
    Client::Instance().Update(0.001f);
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  return test();
}

// Listens before it sends, so the answer cannot slip by. Returns null if none comes in time.
template <class Answer, class Request>
std::shared_ptr<Answer> Ask(std::function<void(Request&)> fill = nullptr) {
  std::shared_ptr<Answer> answer;
  MsgListening listening(Client::Dispatcher(), Answer::kFamily, Answer::kMessage,
                         [&](const Bytes& stream) { answer = Message::Read<Answer>(stream); });
  Client::Send<Request>(fill);
  Soon([&] { return answer != nullptr; });
  return answer;
}

void EnterAsGuest(int port) {
  bool connected = false;
  Client::Instance().tcpClient->Connect("127.0.0.1", port, [&](bool success) { connected = success; });
  ASSERT_TRUE(Soon([&] { return connected; }));
  Bytes key;
  auto reply = Ask<CS_PacketLoginKeyRes, CS_PacketLoginKeyReq>();
  for (int byte : reply->key) key += static_cast<char>(byte);
  // The key from the first reply must be on the channel before the registration and the login go
  // out.
  Client::Channel().SetKey(key);
  auto guest = Ask<CS_PacketLoginRegisterRes, CS_PacketLoginAutoRegisterReq>(
      [](auto& request) { request.mac = "0123456789abcdef"; });
  Ask<CS_PacketLoginLoginRes, CS_PacketLoginLoginReq>([&](auto& request) {
    request.username = guest->username;
    request.passwd = guest->passwd;
  });
  Ask<CS_PacketEnterGameRes, CS_PacketEnterGameReq>([](auto& request) { request.gsid = 1; });
}

}  // namespace

// An author changes a line of a table; the server notices, and the game that runs has it.
TEST(ChangedTable, ReachesTheRunningGame) {
  const auto folder = std::filesystem::temp_directory_path() / Format("changed_table_{0}", getpid());
  // Each call replaces the whole table with a single row of id 1, which is why the check below
  // expects a count of 1.
  auto write = [&](const std::string& name) {
    auto rows = TableText::Read("table Qm.SceneInfo by id\nid  name\n1  " + name, "scene.table").Encode();
    Build::Write(folder / "scene.bytes", rows);
  };
  // The first version has to exist before the server starts.
  write("Pier");
  {
    GameScripts scripts;
    GameServer server({.tables = folder.string()});
    ServerTables check;
    check.ask = [](int number) {
      Client::Send<CS_PacketBinFileReq>([&](auto& ask) { ask.configtype = number; });
    };
    check.finished = [&] {
      for (auto& [number, name] : check.names) DataManager::Instance().LoadServerTable(name);
    };
    auto& messages = Client::Dispatcher();
    messages.Register<CS_PacketBinFileVerRes>(
        [&](const Bytes& stream) { check.Check(*Message::Read<CS_PacketBinFileVerRes>(stream)); });
    messages.Register<CS_PacketBinFileRes>(
        [&](const Bytes& stream) { check.Take(*Message::Read<CS_PacketBinFileRes>(stream)); });
    messages.Register<CS_PacketBinFileUpdateRes>(
        [](const Bytes&) { Client::Send<CS_PacketBinFileVerReq>(); });

    // Looks the row up anew on each try, because loading the table again replaces it.
    auto shows = [](const std::string& name) {
      auto& scenes = *DataManager::Instance()._sceneDatas;
      return Soon([&] { return scenes.Count() == 1 && scenes[1]->name == name; });
    };
    EnterAsGuest(server.Port());
    Client::Send<CS_PacketBinFileVerReq>();
    EXPECT_TRUE(shows("Pier"));
    write("Pier at Night");
    EXPECT_TRUE(shows("Pier at Night"));
    // The client's singletons go while the scripts and the server still exist. The folder is
    // deleted only after the block, when the server that reads it is gone.
    Singletons::Clear();
  }
  std::filesystem::remove_all(folder);
}
