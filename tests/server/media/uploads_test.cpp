#include "server/media/uploads.hpp"

#include <future>

#include "client/protocol/messages/media.hpp"
#include "engine/data/json.hpp"
#include "engine/device/device.hpp"
#include "engine/device/files.hpp"
#include "engine/http/http.hpp"
#include "server/http/media_service.hpp"
#include "tests/server/full_disk.hpp"
#include "tests/server/guest.hpp"

using namespace Qm;

namespace {

struct Arriving : testing::Test {
  Arriving() {
    ServeMedia(web, server, folder);
    address = ada.Ask<CS_PacketGetPhpSvrInfoRes, CS_PacketGetPhpSvrInfoReq>()->phpname;
  }
  // Whether it was taken.
  bool Send(const std::string& bytes) {
    const auto scrambled = [](int number) {
      return MediaForm::Scrambled(std::to_string(number), MediaForm::kUsualKey);
    };
    auto request = HttpRequest::Post(web.Url() + address, {{"usersn", scrambled(ada.usersn)},
                                                           {"type", scrambled(kDance)},
                                                           {"name", "Quiet Stairs"},
                                                           {"goals", scrambled(1)},
                                                           {"gamemode", scrambled(1)}});
    request.file = {"upfile", "dance", "image/jpg", bytes};
    const std::string reply = HttpStream(std::move(request)).ReadAll();
    return SameText(Json::Parse(MediaForm::Scrambled(reply, MediaForm::kUsualKey))["errorno"].Text(), "true");
  }
  static constexpr int kDance = static_cast<int>(MEDIA_TYPE::MEDIA_DANCE);
  const std::string folder = Device::persistentPath + "/uploads", database = folder + ".db";
  GameServer server{{.database = database}};
  HttpServer web;
  Guest ada{server, "Ada"};
  std::string address;
};

TEST_F(Arriving, TheGameGoesOnWhileAFileIsWritten) {
  auto sent = std::async(std::launch::async, [&] { return Send(std::string(16 << 20, 'x')); });
  bool goesOn = false;
  int last = 0;
  server.Do([&] { last = server.store.Get<Kept::UploadCount>().last; });
  while (sent.wait_for(std::chrono::seconds(0)) != std::future_status::ready)
    server.Do([&] {
      goesOn |= server.store.Get<Kept::UploadCount>().last == last && !Files::List(folder).empty();
    });
  EXPECT_TRUE(sent.get());
  EXPECT_TRUE(goesOn);
}

TEST_F(Arriving, WhatCannotBeKeptLeavesNoFile) {
  ExpectErrors("disk I/O error");
  {
    const FullDisk full(database + "-wal");
    EXPECT_FALSE(Send("a dance"));
    EXPECT_TRUE(Files::List(folder).empty());
  }
  EXPECT_TRUE(Send("a dance"));
  EXPECT_EQ(Files::List(folder).size(), 1u);
}

}  // namespace
