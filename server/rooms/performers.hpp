#pragma once
// Dances for inhabitants: plans reports by their skill, as a client would send them.
#include "client/config/rows/outlines.hpp"
#include "server/core/session.hpp"

namespace Server::Performers {

using TimedReport = std::pair<int, std::shared_ptr<Message>>;  // time in the music (ms), and the message

// All reports of a round with this chart, sorted by time.
std::vector<TimedReport> PlanReports(Session& inhabitant, const Qm::ChartOutline& chart);

}  // namespace Server::Performers
