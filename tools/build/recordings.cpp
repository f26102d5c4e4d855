// Publishes the recordings that inhabitants share (made by tools/recordings), with a list for the server.
#include "client/model/records/game_recorder.hpp"
#include "engine/data/checksum.hpp"
#include "tools/build/build.hpp"

static void ReleaseRecordings(Build& build) {
  const auto recordings = build.Files("recordings", ".replay");
  // One stamp covers all recordings, because the list has to name every one of them: a single
  // change rebuilds it whole.
  if (!build.Changed("recordings", recordings, "")) return;
  std::string list;
  for (auto& file : recordings) {
    const std::string bytes = Build::Read(file), name = file.filename().string();
    const Bytes all(bytes);
    ByteReader stream(all);
    // The blocks have to be read in the order they were written; these two values are read just to
    // reach the room information.
    stream.Get<std::int32_t>();  // format version
    stream.GetText();            // game version
    const auto info = GameRecorder::ReadBlock<Qm::RoomInfoRecord>(stream);
    // One line for each recording, with fields separated by spaces: its file name, the checksum of
    // the whole file, then details from the room information.
    list += Format("{0} {1} {2} {3} {4} {5}\n", name, Md5(bytes), info->self, info->roominfo->musicid,
                   static_cast<int>(info->roominfo->gamemode), info->hotdegree);
    build.Release("recordings/" + name, bytes);
  }
  build.Release("recordings/list.txt", list);
}
static const bool added = Build::AddStep(Build::Stage::Assets, "recordings", ReleaseRecordings);
