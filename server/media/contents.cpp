/*
 * Tries to read uploaded bytes as the kind of media their upload claims, and refuses them if that
 * fails. CheckContent lets external shares and voices pass unread, and sends the rest to a check
 * for pictures or one for recordings. Those checks report trouble by throwing.
 */
#include "server/media/contents.hpp"

#include "client/model/records/moments.hpp"
#include "client/model/records/recording_limits.hpp"
#include "client/model/records/recordings.hpp"
#include "client/protocol/strangers.hpp"
#include "engine/base/stream.hpp"
#include "engine/graphics/picture_head.hpp"
#include "server/media/uploads.hpp"

namespace Server {

using namespace Qm;

namespace {

// Reads the file's parts in the order they are stored; each Get moves on, so even parts of no
// interest must be read.
void RequireSmallRecording(std::string_view bytes) {
  constexpr int kFirstWithTexts = 2;
  ByteReader file(bytes);
  const auto version = file.Get<std::int32_t>();
  file.GetText();  // skips the game's version
  const StrictReading strict({.mostEntries = RecordingLimits::kEntries});
  const auto round = Message::Read<RoomInfoRecord>(file.GetText());
  if (!round->roominfo || round->players.size() > RecordingLimits::kPlayers)
    throw std::runtime_error("the recording has no room");
  // Version 1 has neither chart nor lyrics; reading them there would swallow the results that
  // follow.
  if (version >= kFirstWithTexts) {
    if (file.GetText().size() > RecordingLimits::kChartBytes)
      throw std::runtime_error("the recording has too many notes");
    file.GetText();  // skips the lyrics
  }
  if (round->roominfo->gamemode == GAMEMODE::SINGLE_GAMEMODE_KSONG)
    Message::Read<KTVGameRecord>(file.GetText());
  else
    Moments::RequirePlausibleRates(*Message::Read<DanceGameBaseRecord>(file.GetText()));
}

}  // namespace

void Uploads::CheckContent(const Kept::Upload& upload, std::string_view bytes) {
  if (IsExternalShare(upload) || IsVoice(upload)) return;
  try {
    if (upload.type <= static_cast<int>(MEDIA_TYPE::MEDIA_PHOTO))
      RequireSmallPicture(bytes);
    else
      RequireSmallRecording(bytes);
  } catch (const std::exception&) {
    // Whatever went wrong, the player gets the same text.
    throw Refused("server_media_form");
  }
}

}  // namespace Server
