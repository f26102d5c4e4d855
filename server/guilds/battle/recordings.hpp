#pragma once
// A recorded run, in the client's file format. It holds one dancer, and only what rivals need.
#include "client/model/records/recordings.hpp"
#include "server/rooms/performers.hpp"

namespace Server::BattleRecordings {

// The parts that the server adds to a recording.
struct RunDetails {
  std::shared_ptr<Qm::PacketRoomInfo> room;
  std::shared_ptr<Qm::PacketSlotUserInfo> dancer;
  std::shared_ptr<Qm::PacketRecord> result;
};

// Validates a client's compressed recording, and keeps only the dancer's scores and moves. Refuses with
// `otherwise` if damaged, or if it claims a higher score.
Bytes Validate(GameServer& server, const std::string& packed, const RunDetails& frame,
               Qm::ret_error_code otherwise);

// Simulates an inhabitant's recording. Fills the frame's result.
Bytes Simulate(const std::vector<Performers::TimedReport>& performance, const Qm::ChartOutline& chart,
               const RunDetails& frame);

}  // namespace Server::BattleRecordings
