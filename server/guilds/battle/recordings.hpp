#pragma once
// A recorded run, in the form of the client's saved rounds. It holds one dancer, and only what others need to
// dance against him.
#include "client/model/records/recordings.hpp"
#include "server/rooms/performers.hpp"

namespace Server::BattleRecordings {

// The server's own word on who danced, where, and with which result.
struct Frame {
  std::shared_ptr<Qm::PacketRoomInfo> room;
  std::shared_ptr<Qm::PacketSlotUserInfo> dancer;
  std::shared_ptr<Qm::PacketRecord> result;
};

// Of what a client has sent, packed. Takes nothing but the dancer's scores and moves from it; refuses with
// the code what is damaged, or what claims another score.
Bytes Checked(GameServer& server, const std::string& packed, const Frame& frame,
              Qm::ret_error_code otherwise);

// What an inhabitant's client would have recorded. Fills the frame's result.
Bytes Of(const std::vector<Performers::Report>& performance, const Qm::ChartOutline& chart,
         const Frame& frame);

}  // namespace Server::BattleRecordings
