#include "client/game/rhythm/dance_game.hpp"
#include "client/model/media/museum_mgr.hpp"
#include "client/model/media/web_file_operate.hpp"
#include "client/model/records/game_record_manager.hpp"
#include "client/model/room/room.hpp"
#include "client/protocol/messages/media.hpp"
#include "tests/client/playing.hpp"

using namespace Qm;

namespace {

struct Library : Playing {
  // What a client sees that is not this one.
  std::vector<std::shared_ptr<MEDIA_INFO>> Shared(MEDIA_TYPE type) {
    if (!ada) ada.emplace(server, "Ada");
    return ada
        ->Ask<CS_PacketGetMediaInfoRes, CS_PacketGetMediaInfoReq>([&](auto& request) {
          request.type = type;
          request.mode = MEDIA_INFO_MODE::MEDIA_ALL;
        })
        ->info;
  }
  std::optional<Guest> ada;
};

}  // namespace

TEST_F(Library, SharedSongsAndDancesPlay) {
  auto& library = MuseumMgr::Instance();
  auto& records = GameRecordManager::Instance();
  Until("the media service", [] { return !WebFileOperate::Instance().addurl.empty(); });
  for (auto type : {MEDIA_TYPE::MEDIA_DANCE, MEDIA_TYPE::MEDIA_KTV}) {
    const auto info = Shared(type).at(0);
    library.PlayRecord(info);
    Until("the playback", [&] { return records.IsReplay(); });
    EXPECT_EQ(records.CurRecorder()->roomInfo->self, info->usersn);
    if (type == MEDIA_TYPE::MEDIA_DANCE)
      Until("the round", [] { return Room::Replay->Game && Room::Replay->Game->m_IsStart; }, 60);
    else
      WaitFor("SingGameWindow/Container/LyricController", 60);
    Seconds(12);
    Shot("shared");
    Lua("Playback.End()");
    Until("the list", [&] { return Reaches("RecordingsWindow/TopLeft/Back"); }, 60);
    EXPECT_EQ(Shared(type).at(0)->plays, info->plays + 1);
  }
}
