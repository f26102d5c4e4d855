// Helper functions that need the managers.
#include "client/core/helper.hpp"

#include "client/config/client_configs.hpp"
#include "client/model/items/item.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room_texts.hpp"
#include "client/model/songs/music_manager.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/ui/ui_manager.hpp"

// Runs `callback` only for items that are not worn. For avatar parts, pets, mounts and avatar pets
// it hands the item to RoleManager instead and the callback is dropped, so a caller must not rely
// on it being run.
void Helper::OpenRoleDressing(std::shared_ptr<Item> item, MethodCallback1 callback) {
  SCRIPTED_STATIC(Helper, OpenRoleDressing, item, callback);
  using enum Qm::BIGTYPE;
  auto type = static_cast<Qm::BIGTYPE>(item->Type);
  bool isWorn =
      type == BIGTYPE_AVATAR || type == BIGTYPE_PET || type == BIGTYPE_QICHONG || type == BIGTYPE_AVPET;
  if (isWorn)
    RoleManager::Instance().OpenRoleDressing(item);
  else
    callback();
}

// Words the number by the item's BagType: a counted item gives the bare number, a timed one the
// text for days with the number filled in, or the text for forever if it is -1. Other bag types
// give an empty string.
std::string Helper::GetItemNumStr(std::shared_ptr<Item> item, int num) {
  SCRIPTED_STATIC(Helper, GetItemNumStr, item, num);
  constexpr int kDaysText = 10001, kForeverText = 10002;
  const auto type = static_cast<BagType>(item->BagType);
  if (type == BagType::NUM) return std::to_string(num);
  if (type != BagType::TIME) return {};
  return num == -1 ? GetLanguage(kForeverText) : Format(GetLanguage(kDaysText), num);
}

void Helper::CreateDanceRoomByType(int mode) {
  SCRIPTED_STATIC(Helper, CreateDanceRoomByType, mode);
  Qm::UIManager::OpenWindow("EmptyWindow");
  Client::Send<Qm::CS_PacketRoomCreateReq>([&](auto& request) {
    request.roomname = GetLanguage(Texts::kComeAndDance);
    request.gamemode = static_cast<Qm::GAMEMODE>(mode);
    request.randstage = request.randmusic = true;
    request.musicdiff = 1;
    // Must follow the lines that set the mode and difficulty, since the song is picked from those
    // two fields of the request.
    request.musicid = MusicManager::Instance().RandDanceSong(request.gamemode, request.musicdiff);
  });
}

bool Helper::IsSdkForeignSdk() {
  SCRIPTED_STATIC(Helper, IsSdkForeignSdk);
  // Any tag other than exactly "cn" counts as foreign, an empty one too.
  return ClientConfigs::Instance().versionTag != "cn";
}
