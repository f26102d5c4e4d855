// Tests that a renamed player has the new name also on earlier messages and presents.
#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/blessings.hpp"
#include "client/protocol/messages/chat.hpp"
#include "client/protocol/messages/guilds.hpp"
#include "client/protocol/messages/mail.hpp"
#include "client/protocol/messages/media.hpp"
#include "client/protocol/messages/shop.hpp"
#include "server/couples/couples.hpp"
#include "server/guilds/guilds.hpp"
#include "tests/server/rooms/hall.hpp"
#include "tests/server/uploading.hpp"

using namespace Qm;
using namespace Server;

namespace {

// Collects the server's answers to Ada in encoded form, so that one text search covers all fields
// of an answer, however deeply nested.
struct NewNames : Hall {
  template <class Reply, class Request>
  void RecordList(std::function<void(Request&)> fill = nullptr) {
    // The key is the reply's name, so a second recording after the renaming replaces the first and
    // no old text is left to search.
    lists[Reply::Table().name] = ada.Ask<Reply, Request>(fill)->Encode();
  }
  // Each of these lists must already contain something from Ben when it is first recorded, so a
  // list added here also needs a step in the test that fills it.
  void RecordAllLists() {
    RecordList<CS_PacketMediaRecordRes, CS_PacketMediaRecordReq>([&](auto& request) {
      request.type = MEDIA_RECORD_TYPE::MEDIA_RECORD_COMMENT;
      request.media_id = photo;
    });
    RecordList<CS_PacketBlessInfoRes, CS_PacketBlessInfoReq>();
    RecordList<CS_PacketItemPresentLogRes, CS_PacketItemPresentLogReq>();
    RecordList<CS_PacketNoteListRes, CS_PacketNoteListReq>();
    RecordList<CS_PacketMessageBoxRes, CS_PacketMessageBoxReq>();
    RecordList<CS_PacketLeaveWordRes, CS_PacketLeaveWordReq>();
    RecordList<CS_PacketGuildMyInfoRes, CS_PacketGuildMyInfoReq>();
  }
  // A plain search for part of a text. The messages, couple and guild in the test therefore
  // contain neither of the two nicks.
  static bool ContainsName(const std::string& list, const char* nick) { return list.find(nick) != list.npos; }
  std::map<std::string, std::string> lists;  // name of the answer -> encoded answer
  std::uint64_t photo = 0;
};

}  // namespace

TEST_F(NewNames, ReplaceTheOldNameInEveryList) {
  constexpr int kRose = 25001, kRosesInTheShop = 250011, kNameCard = 100030;
  // Has to be set before AddUpload below, so that the photo is stored in the test's temporary
  // folder.
  server.notes.Of<UploadSettings>().folder = testing::TempDir();
  int couple = 0;
  server.Do([&] {
    Kept::Upload upload;
    upload.type = static_cast<int>(MEDIA_TYPE::MEDIA_PHOTO);
    upload.name = upload.md5 = "photo";
    photo = static_cast<std::uint64_t>(AddUpload(*server.FindPlayer(ada.usersn), upload, "photo"));
    // Prepares Ben for the requests he sends later: a level, gold, a rose to give away and a card
    // for the new name.
    Players::Base(server, ben.usersn).level = 20;
    Wallet::Give(server, ben.usersn, MONEYTYPE::GCASH, 10'000);
    Bag::Give(server, ben.usersn, kRose, 1);
    Bag::Give(server, ben.usersn, kNameCard, 1);
    // The number is kept outside the lambda, because Ben's blessing has to name this couple.
    couple = Couples::Join(server, ada.usersn, cleo.usersn, "Ours");
    const int guild = Guilds::Found(server, ada.usersn, "Ours", "", 0);
    Guilds::AddMember(server, guild, ben.usersn);
    Guilds::AddToLog(*Guilds::Find(server, guild), server, ben.usersn, GUILD_OPER::GUILD_OPER_ENTER, {});
  });
  ben.Send<CS_PacketEvaluateMediaReq>([&](auto& request) {
    request.type = EVALUATE_TYPE::EVALUATE_COMMENT;
    request.mediaid = photo;
    request.content = "Hello";
  });
  ben.Send<CS_PacketBlessReq>([&](auto& request) { request.coupleid = couple, request.content = "Joy!"; });
  // The first of two presents names an item that Ben already has in his bag. The next request buys
  // one in the shop for Ada instead.
  ben.Send<CS_PacketItemSendPresentReq>([&](auto& request) {
    request.targetsn = ada.usersn, request.itemcode = kRose, request.itemcnt = 1, request.price = 0;
  });
  ben.Send<CS_PacketItemShopSendReq>([&](auto& request) {
    request.targetsn = ada.usersn;
    request.shopbatch = std::make_shared<ShopBatch>();
    request.shopbatch->shopid = {kRosesInTheShop};
    request.shopbatch->buycnt = {1};
  });
  ben.Send<CS_PacketChatPrivateReq>(
      [&](auto& request) { request.targetsn = ada.usersn, request.content = "Psst"; });

  RecordAllLists();
  // Shows that each list does carry the sender's name. Without this check, a list that was never
  // filled would not be noticed until after the renaming.
  for (auto& [list, text] : lists) EXPECT_TRUE(ContainsName(text, "Ben")) << list;
  ben.Send<CS_PacketChangeNickReq>([](auto& request) { request.newnick = "Marlo"; });
  RecordAllLists();
  // Both conditions are needed: an answer that has the new nick in one entry and the old one in
  // another still fails.
  for (auto& [list, text] : lists)
    EXPECT_TRUE(ContainsName(text, "Marlo") && !ContainsName(text, "Ben")) << list;
}
