/*
 * Sends files to the media web server as a game client does and checks what it accepts, stores and
 * cleans up. `MakeRecording` builds a file, `UploadFile` posts it with a scrambled form and reads
 * the scrambled reply, and the tests then count the files in the upload folder. The web server and
 * the game server share that folder and the store, so several tests look at what happens between
 * them: a slow write, a full disk, a killed server or a busy one.
 */
#include "server/media/uploads.hpp"

#include <future>

#include "client/model/records/recordings.hpp"
#include "client/protocol/messages/media.hpp"
#include "engine/base/stream.hpp"
#include "engine/data/json.hpp"
#include "engine/device/device.hpp"
#include "engine/device/files.hpp"
#include "engine/http/http.hpp"
#include "server/http/media_service.hpp"
#include "tests/server/full_disk.hpp"
#include "tests/server/guest.hpp"
#include "tests/server/heavy_files.hpp"

using namespace Qm;

namespace {

struct UploadsTest : testing::Test {
  UploadsTest() {
    ServeMedia(web, server, folder);
    // The game server tells the client where to upload; the test asks it instead of using a fixed
    // path.
    address = ada.Ask<CS_PacketGetPhpSvrInfoRes, CS_PacketGetPhpSvrInfoReq>()->phpname;
  }
  // Uploads a file; true if the server accepts it.
  bool UploadFile(const std::string& bytes, MEDIA_TYPE type = MEDIA_TYPE::MEDIA_DANCE,
                  const std::string& name = "Quiet Stairs") {
    // Numbers are scrambled with the key that client and server share, while the name goes as
    // plain text.
    const auto scrambled = [](int number) {
      return MediaForm::Scrambled(std::to_string(number), MediaForm::kUsualKey);
    };
    auto request = HttpRequest::Post(web.Url() + address, {{"usersn", scrambled(ada.usersn)},
                                                           {"type", scrambled(static_cast<int>(type))},
                                                           {"name", name},
                                                           {"goals", scrambled(1)},
                                                           {"gamemode", scrambled(1)}});
    request.file = {"upfile", "dance", "image/jpg", bytes};
    const std::string reply = HttpStream(std::move(request)).ReadAll();
    // Scrambling the reply once more makes it readable. An `errorno` of "true" means success.
    return SameText(Json::Parse(MediaForm::Scrambled(reply, MediaForm::kUsualKey))["errorno"].Text(), "true");
  }
  static std::string MakeRecording(std::size_t chart = 0, std::size_t lyrics = 0, int judgements = 0,
                                   int atOnce = 10) {
    RoomInfoRecord room;
    room.roominfo = std::make_shared<PacketRoomInfo>();
    DanceGameBaseRecord dance;
    // Spreads the judgements over moments of `atOnce` each: 5000 with 10 at once give 500 moments,
    // 0.2 seconds apart.
    for (int i = 0; i < judgements; i += atOnce) {
      auto& moment = *dance.selfRate.emplace_back(std::make_shared<DanceIntRecords>());
      moment.time = static_cast<float>(i) / 50;
      moment.values.resize(static_cast<std::size_t>(atOnce));
    }
    ByteWriter file;
    file.Add<std::int32_t>(3);
    for (auto& part :
         {std::string("1"), room.Encode(), std::string(chart, 'x'), std::string(lyrics, 'x'), dance.Encode()})
      file.AddText(part);
    return file.bytes;
  }
  // The database lies beside the folder, not in it, so counting the folder's files counts uploads
  // alone.
  const std::string folder = Device::persistentPath + "/uploads", database = folder + ".db";
  GameServer server{{.database = database}};
  HttpServer web;
  Guest ada{server, "Ada"};
  std::string address;
};

TEST_F(UploadsTest, TheGameServerContinuesWhileAFileIsWritten) {
  // 15 MiB take long enough to write for the loop below to look in meanwhile.
  auto sent = std::async(std::launch::async, [&] { return UploadFile(MakeRecording(0, 15 << 20)); });
  bool goesOn = false;
  int last = 0;
  server.Do([&] { last = server.store.Get<Kept::UploadCount>().last; });
  while (sent.wait_for(std::chrono::seconds(0)) != std::future_status::ready)
    server.Do([&] {
      // True once the game server answers while a file is already in the folder but not yet
      // counted as an upload.
      goesOn |= server.store.Get<Kept::UploadCount>().last == last && !Files::List(folder).empty();
    });
  EXPECT_TRUE(sent.get());
  EXPECT_TRUE(goesOn);
}

// A client sends a photo again when the connection broke before the server's confirmation.
TEST_F(UploadsTest, APhotoSentTwiceIsInTheAlbumOnce) {
  // The repeated photo is reported as accepted too, or the client would go on sending it. Three
  // successes leave two photos and two files.
  for (const auto& photo : {Picture(8, 8).Png(), Picture(8, 8).Png(), Picture(9, 8).Png()})
    EXPECT_TRUE(UploadFile(photo, MEDIA_TYPE::MEDIA_PHOTO, "photo"));
  const auto album = ada.Ask<CS_PacketGetMediaInfoRes, CS_PacketGetMediaInfoReq>([&](auto& request) {
    request.usersn = ada.usersn;
    request.type = MEDIA_TYPE::MEDIA_PHOTO;
  });
  EXPECT_EQ(album->info.size(), 2u);
  EXPECT_EQ(Files::List(folder).size(), 2u);
}

TEST_F(UploadsTest, AnUploadThatCannotBeSavedLeavesNoFile) {
  ExpectErrors("disk I/O error");
  {
    // Makes writing to the database's log fail until the end of the block. The file may have been
    // written by then, but without its entry it has to go.
    const FullDisk full(database + "-wal");
    EXPECT_FALSE(UploadFile(MakeRecording()));
    EXPECT_TRUE(Files::List(folder).empty());
  }
  EXPECT_TRUE(UploadFile(MakeRecording()));
  EXPECT_EQ(Files::List(folder).size(), 1u);
}

TEST_F(UploadsTest, LeftoversOfAKilledServerAreDeletedAtTheNextStart) {
  EXPECT_TRUE(UploadFile(MakeRecording()));
  const auto kept = Files::List(folder);
  // Names that unfinished uploads have. Serving the folder again must remove them and keep the
  // finished recording.
  for (auto* left : {"7f.arriving", "7f.arriving.new"}) Files::Write(Files::Join(folder, left), "a part");
  HttpServer next;
  ServeMedia(next, server, folder);
  EXPECT_EQ(Files::List(folder), kept);
}

TEST_F(UploadsTest, FilesThatAreExpensiveToDecodeAreRefused) {
  using enum MEDIA_TYPE;
  EXPECT_TRUE(UploadFile(Picture(40, 40).Jpeg(), MEDIA_HEADICON));
  // Each of these pictures has to be refused both as a head icon and as a photo.
  for (auto& [what, bytes] : HeavyPictures())
    for (auto type : {MEDIA_HEADICON, MEDIA_PHOTO}) EXPECT_FALSE(UploadFile(bytes, type)) << what;
  EXPECT_TRUE(UploadFile(MakeRecording(50'000, 0, 5000)));
  EXPECT_FALSE(UploadFile("no recording"));
  EXPECT_FALSE(UploadFile(MakeRecording(2'000'000))) << "a million notes";
  EXPECT_FALSE(UploadFile(MakeRecording(0, 0, 1'000'000)));
  // As many judgements as in the accepted recording above, but all in a single moment.
  EXPECT_FALSE(UploadFile(MakeRecording(0, 0, 5000, 5000))) << "all in one moment";
  // The head icon and the one accepted recording; refused files leave nothing behind.
  EXPECT_EQ(Files::List(folder).size(), 2u);
}

TEST_F(UploadsTest, ALongNameIsRefusedWhileTheGameServerIsBusy) {
  // Declared outside `Do` because the future of `std::async` waits in its destructor. Inside, it
  // could hold up the very server that the upload might be waiting for.
  std::future<bool> sent;
  server.Do([&] {  // sends the file while the game server is busy
    sent = std::async(std::launch::async, [&] {
      return UploadFile(MakeRecording(), MEDIA_TYPE::MEDIA_DANCE, std::string(500'000, 'x'));
    });
    // `Do` keeps the game server busy, so an answer within five seconds shows that the web server
    // refused the name without it.
    EXPECT_EQ(sent.wait_for(std::chrono::seconds(5)), std::future_status::ready);
  });
  EXPECT_FALSE(sent.get());
}

}  // namespace
