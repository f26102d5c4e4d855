// Tests that bad table edits by an operator cause refusals, but never harm the town.
#include "client/config/rows/catalogue.hpp"
#include "client/config/rows/events.hpp"
#include "client/config/rows/presentation.hpp"
#include "client/config/rows/rankings.hpp"
#include "client/config/rows/shops.hpp"
#include "client/config/rows/songs.hpp"
#include "client/protocol/messages/claw_machine.hpp"
#include "client/protocol/messages/guilds.hpp"
#include "client/protocol/messages/rewards.hpp"
#include "server/claw/claw_kept.hpp"
#include "server/couples/couples.hpp"
#include "server/guilds/guilds.hpp"
#include "tests/editable_content.hpp"
#include "tests/server/rooms/hall.hpp"

using namespace Qm;
using enum ret_error_code;

namespace {

// The id of the waiting place that MakeBadlyEditedContent adds, and the jurisdiction it gives to
// scene 2, where all the accepted rooms below end up dancing.
constexpr int kNewPlace = 3, kForEverybody = 99;

// Applies one change to each row of a table. The static_cast checks nothing, so Row must be the
// type that the named table really holds.
template <class Row>
void EditRows(const std::string& content, const char* name, const std::function<void(Row&)>& change) {
  EditTable(content, name, [&](auto& rows) {
    for (auto& row : rows) change(static_cast<Row&>(*row));
  });
}

// Returns the built content with the worst edits that the content builder accepts.
std::string MakeBadlyEditedContent() {
  const std::string content = CopyContentForEdits();
  // These files stay but lose their content, so whatever picks a song or a present from them finds
  // no rows.
  for (const char* name : {"ksong", "RedBag", "petlevellist", "popularlevellist"})
    Files::Write(content + "/tables/" + name + ".bytes", "");
  EditRows<WawaRewardInfo>(content, "wawarewardinfo", [](auto& row) { row.malerewardid = 0; });
  EditRows<HeartGift>(content, "heartgift", [](auto& row) { row.count = 0; });
  // The reward names an item but gives 0 of it. A level gained must then bring no gift, while the
  // rest of the round's pay still arrives.
  EditRows<PlayerLevelInfo>(content, "playerlevellist",
                            [](auto& row) { row.itemcode = 25001, row.itemcnt = 0; });
  // Only the row with id 1 is empty; the others give 5, so the sign-in test can see that one bad
  // day does not stop the days after it.
  EditRows<SignInfo>(content, "dailysign", [](auto& row) { row.cnt = row.id == 1 ? 0 : 5; });
  // Scene 1 becomes restricted and scene 2 open. Since clients send stage 1 for "any stage", the
  // server has to find another scene for them.
  EditRows<SceneInfo>(content, "scene", [](auto& row) {
    if (row.id == 1) row.jurisdiction = 5;
    if (row.id == 2) row.jurisdiction = kForEverybody;
  });
  EditTable(content, "SceneWaiting", [](auto& rows) {
    // Copies the first row into a new object. Pushing the same pointer again would change the id
    // of the existing place as well.
    auto place = std::make_shared<SceneWaiting>(static_cast<SceneWaiting&>(*rows.front()));
    place->id = kNewPlace;
    rows.push_back(place);
  });
  // The catalogue is one message and not a list of rows, so it is decoded, changed and encoded
  // here without EditTable.
  auto catalogue = Message::Read<Catalogue>(*Files::Read(content + "/catalogue.bytes"));
  for (auto& value : catalogue->values)
    if (value->name == "FAMILY_EXPAND_NUM" || value->name == "LEISURE_ROOM_TIME_CD") value->value = 0;
  Files::Write(content + "/catalogue.bytes", catalogue->Encode());
  return content;
}

// A Hall whose server runs on the badly edited content. The tests share Ada, Ben and the room
// number with the helpers of Hall.
struct EditedTables : Hall {
  EditedTables() : Hall({}, MakeBadlyEditedContent()) {}

  // Asks for a room as Ada and keeps the outcome in `result` and `number`, which the next call
  // overwrites. A refusal brings no roominfo and leaves number at 0, so callers can test it before
  // they look at the room. Stage 1 goes out with randstage set, other stages without it.
  int OpenRoom(ROOMKIND kind, int waiting = 0, int stage = 1) {
    auto answer = ada.Ask<CS_PacketRoomCreateRes, CS_PacketRoomCreateReq>([&](auto& request) {
      request.roomname = "Ours";
      request.roomkind = kind;
      request.stage = stage, request.randstage = stage == 1;
      request.wutai = waiting;
      request.price = -1;
    });
    result = answer->res;
    return number = answer->roominfo ? answer->roominfo->roomno : 0;
  }
  ret_error_code result{};
};

}  // namespace

TEST_F(EditedTables, AFailingRequestIsRefusedAndTheServerContinues) {
  ExpectErrors("there is no", "FAMILY_EXPAND_NUM");
  // Gives Ada what both requests need: money spent on the machine, the gender whose reward id was
  // edited to 0, and a guild to enlarge.
  server.Do([&] {
    server.store.Get<Kept::ClawMachine>(ada.usersn).spent = 1000;
    Server::Players::Base(server, ada.usersn).gender = GENDER::GENDER_MALE;
    Server::Guilds::Found(server, ada.usersn, "Ours", "", 0);
  });
  // Asked twice, because a failure must neither stop the server nor count as a reward already
  // fetched. The empty rewards at the end confirm the latter.
  for (int i = 0; i < 2; ++i)
    EXPECT_EQ((ada.Ask<CS_PacketWawaRewardGetRes, CS_PacketWawaRewardGetReq>(
                      [](auto& request) { request.getid = 100; })
                   ->res),
              ERROR_OPERATE_FAILED);
  EXPECT_EQ((ada.Ask<CS_PacketGuildEnlargeRes, CS_PacketGuildEnlargeReq>()->res), ERROR_OPERATE_FAILED);
  server.Do([&] { EXPECT_TRUE(server.store.Get<Kept::ClawMachine>(ada.usersn).rewards.empty()); });
}

TEST_F(EditedTables, InhabitantsCopeWithoutSongsAndPresents) {
  ExpectErrors("nothing to draw from");
  OpenRoom(ROOMKIND::ROOMKIND_KTV);
  Seconds(90);
  Leave(ada);
  // Sets the couple's status directly, so that a wedding room can open without the steps that
  // normally lead there.
  server.Do([&] {
    const int couple = Server::Couples::Join(server, ada.usersn, ben.usersn, "Ours");
    Server::Couples::Get(server, couple).status = COUPLE_STATUS::COUPLE_STATUS_WEDDING;
    Server::Players::Base(server, ada.usersn).gcash = 5000;
  });
  OpenRoom(ROOMKIND::ROOMKIND_WEDDING);
  Seconds(120);
  EXPECT_GT(Slots(ada).size(), 0u) << "the party goes on";
  Leave(ada);
  OpenRoom(ROOMKIND::ROOMKIND_SNS);
  Seconds(5);
}

TEST_F(EditedTables, AMissingRewardDoesNotBlockOthers) {
  Create(ada);
  // INT32_MAX / 2 is 1,073,741,823, which leaves as much room again before the experience of a
  // round could overflow.
  server.Do([&] { Server::Players::Base(server, ada.usersn).exp = INT32_MAX / 2; });  // Ada levels up soon
  auto gold = [&] {
    int gold = 0;
    server.Do([&] { gold = Server::Players::Base(server, ada.usersn).gcash; });
    return gold;
  };
  const int before = gold();
  Start(ada);
  // Plays the round by messages alone: a sync, a report with 100 PERFECT judgements, then the end
  // with its score, whose answer carries the record.
  SendRequest<CS_PacketGameSyncReq>(ada);
  SendRequest<CS_PacketGameInGameReq>(ada, [](auto& request) {
    (request.echo = std::make_shared<PacketInGameEcho>())->panding.assign(100, PANJUNG::PERFECT);
  });
  SendRequest<CS_PacketGameEndReq>(ada, [](auto& request) { request.score = 100; });
  const auto record = ada.Heard<CS_PacketGameEndRes>().at(0)->record.at(0);
  EXPECT_TRUE(record->giftid.empty());
  EXPECT_GT(record->base_gcash, 0);
  // At least, not exactly, since the round may bring more gold than the base amount.
  EXPECT_GE(gold(), before + record->base_gcash);
  for (int day = 0; day < 3; ++day, Time::Turn(24 * 60 * 60))
    EXPECT_EQ((ada.Ask<CS_PacketSignGetRes, CS_PacketSignGetReq>()->res), ERROR_NONE) << day;
}

TEST_F(EditedTables, RoomsOpenInNewPlacesAndWithoutTheFirstStage) {
  // Each case holds the request, the expected result, and the place and scene that the room then
  // reports. Unknown ids do not fail: 77 and 77 become place 1 and scene 2. The refused case has
  // no room to look at, so its two zeros are not compared.
  const struct {
    int waiting, stage;
    ret_error_code result;
    int waitsIn, dancesIn;
  } kCases[] = {
      {kNewPlace, 1, ERROR_NONE, kNewPlace, 2},  // clients send stage 1 for "any stage"
      {0, 2, ERROR_NONE, 2, 2},
      {77, 77, ERROR_NONE, 1, 2},  // no place and no stage has this id
      {1, 101, ERROR_OPERATE_FAILED, 0, 0},
  };
  for (auto& each : kCases) {
    OpenRoom(ROOMKIND::ROOMKIND_NORMAL, each.waiting, each.stage);
    EXPECT_EQ(result, each.result) << each.stage;
    if (number) {
      EXPECT_EQ(std::pair(Info().wutai, Info().stageid), std::pair(each.waitsIn, each.dancesIn));
      Leave(ada);
    }
  }
  // Ada has left each of her rooms by now, so the list can only be filled by others.
  Seconds(60);
  EXPECT_GT(List(ada).size(), 4u) << "the town's people open theirs, too";
}
