// Dancing the whole lesson in falling, drum or bubble mode completes a growth task.
#include "client/protocol/messages/quests.hpp"
#include "server/rooms/choices.hpp"
#include "server/tasks/deeds.hpp"

namespace Server {

using namespace Qm;

namespace {

void CountLesson(Room& room, std::vector<std::shared_ptr<PacketRecord>>& records) {
  static const std::map<int, Deed> deeds{
      {kFalling, Deed::LearnFallingNotes}, {kDrum, Deed::LearnDrum}, {kBubble, Deed::LearnBubbles}};
  auto* song = Choices::Song(room.server, room.info.musicid, room.Mode());
  auto deed = deeds.find(room.Mode());
  if (!song || !Choices::IsLesson(*song) || deed == deeds.end()) return;
  for (auto& record : records) Deeds::Count(room.server, record->usersn, deed->second);
}

// Answers clients that close the teacher's guide, even before its end.
void ConfirmGuideClosed(Session&, const CS_PacketIntroReplayReq& request, CS_PacketIntroReplayRes& answer) {
  answer.gamemode = request.gamemode;
}

const RoomListener kTaken{{.roundEnds = CountLesson}};
const Handlers kLessons{Answer(ConfirmGuideClosed)};

}  // namespace

}  // namespace Server
