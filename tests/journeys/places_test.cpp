// Tests that two clients agree on all positions, though connections are slow and break.
#include "tests/client/rooms/in_room.hpp"
#include "tools/live/second_game.hpp"

namespace {

// Juno plays in the test's own client and Remi in a SecondGame. Each step hands both of them Lua
// code, and afterwards one and the same script asks each client where it believes the two are.
struct Positions : InRoom {
  // Returns Lua code that finds Juno's and Remi's places: a point, or the kind and number of a seat.
  std::string PositionsScript() const {
    // A seat becomes 1000 * (1 + spot) and its point, so spot 0 with point 2 reads "1000 2", while
    // a role standing at x 1, z -9 reads "1.00 -9.00". The added 1 keeps spot 0 apart from places
    // near the origin, so sitting on one client never matches standing nearby on the other.
    return Format(R"(
      local room, places = Room.CurrentRoom(), {}
      for _, id in ipairs { {0}, {1} } do
        local role
        if room then role = room:GetRole(id) else role = RoleManager.Instance:GetRole(id) end
        local seat, at = role and role.seat, role and role:GetPosition()
        places[#places + 1] = seat and ('%d %d'):format(1000 * (1 + seat.spot), seat.point)
          or at and ('%.2f %.2f'):format(at.x, at.z) or 'nowhere'
      end
      return table.concat(places, ' '))",
                  usersn, remi.usersn);
  }
  void ExpectTheSamePlaces() {
    std::istringstream hers(Lua(PositionsScript()).To<std::string>()), his(remi.Lua(PositionsScript()));
    constexpr float kStep = 0.3f;
    for (const char* what : {"Juno's x", "Juno's z", "Remi's x", "Remi's z"}) {
      // Text such as "nowhere" makes the stream fail, and later reads leave NAN, which EXPECT_NEAR
      // rejects. A role missing on both clients therefore does not pass as agreement.
      float one = NAN, other = NAN;
      hers >> one, his >> other;
      EXPECT_NEAR(one, other, kStep) << what << ": " << hers.str() << " for her, " << his.str() << " for him";
    }
  }

  // Used as bits: kHers is 1, kHis is 2 and kBoth is 3, their sum. A new value in between would
  // break the test with & in RunSteps.
  enum Cut { kNone, kHers, kHis, kBoth };
  struct Step {
    const char *what, *hers, *his;  // `hers`, `his`: Lua code for each client
    Cut cut = kNone;                // connection to cut during the step
  };
  void RunSteps(std::initializer_list<Step> steps) {
    constexpr double kUntilALineIsBack = 14, kWalk = 6;
    for (auto& step : steps) {
      SCOPED_TRACE(step.what);
      Lua(step.hers);
      remi.Lua(step.his);
      // The line is cut only after the commands have begun to run, so a walk is interrupted on its
      // way.
      Seconds(0.5);
      server.Do([&] {
        for (auto [whose, id] : {std::pair(kHers, usersn), {kHis, remi.usersn}})
          if (step.cut & whose) server.FindPlayer(id)->Close();
      });
      // After a cut the client has to connect again by itself. The longer wait also matters to the
      // next step, which may need FindPlayer to find the same player.
      Seconds(step.cut ? kUntilALineIsBack : kWalk);
      ExpectTheSamePlaces();
    }
  }

  // Seats Juno on a chair, then uses a ride from her bag, for which she leaves the chair.
  void RideAwayFromASeat(const std::string& bag) {
    Lua("FindSeat(Qm.SOCIAL_ROOM_POS.POS_CHAIR, 2).node:GetComponent('SceneSeat'):Use()");
    // The bag is opened only once she sits, as otherwise the ride would not start from a seat.
    Until("her seat", [] { return Lua("return RoleManager.Instance:Self().seat ~= nil").To<bool>(); });
    Tap(bag);
    Tap("BagWindow/Right/Page/Rides");
    Tap("BagWindow/Right/Page/Things/View/Grid/Choice1");
    Until("her ride", [] { return Lua("return RoleManager.Instance:Self():MountID() ~= 0").To<bool>(); });
    Tap("BagWindow/TopLeft/Back");
    RunSteps({{"she rides", "", ""}});
    // Gives the angle about y in whole degrees: 0 when facing along z, 90 when facing along x.
    // Rounding lets the two clients be compared as text.
    const std::string facing = Format(
        "local way = RoleManager.Instance:GetRole({0}).node:Forward() return "
        "('%.0f'):format(math.deg(math.atan(way.x, way.z)))",
        usersn);
    EXPECT_EQ(Lua(facing).Text(), remi.Lua(facing));
  }

  // Made after the InRoom base and destroyed before it, so the fixture it refers to outlives it.
  SecondGame remi{*this, "Remi"};
};

}  // namespace

TEST_F(Positions, MatchOnBothClientsOnTheSquare) {
  const std::string sit = "FindSeat(Qm.SOCIAL_ROOM_POS.POS_DECK, 0).node:GetComponent('SceneSeat'):Use()";
  // Each step starts where the one before left both players, so their order matters.
  RunSteps({{"they arrive", "", ""},
            {"both walk", "WalkToPoint(Vector3(1, 0, -9))", "WalkToPoint(Vector3(6, 0, -8))"},
            {"he walks on without a line", "", "WalkToPoint(Vector3(-3, 0, -8))", kHis},
            {"she does not see him walk", "", "WalkToPoint(Vector3(6, 0, -9))", kHers},
            {"he sits down without a line", "", sit.c_str(), kHis},
            {"he gets up", "WalkToPoint(Vector3(3, 0, -9))", "WalkToPoint(Vector3(0, 0, -9))", kBoth}});
  RideAwayFromASeat("CommunityWindow/BottomRight/BagWindow");
}

TEST_F(Positions, MatchOnBothClientsInRooms) {
  const char* swing = "RoomSpots.Use(Room.CurrentRoom(), FindSeat(Qm.SOCIAL_ROOM_POS.POS_SWING, 0))";
  for (auto kind : {Qm::ROOMKIND::ROOMKIND_SNS, Qm::ROOMKIND::ROOMKIND_NORMAL}) {
    Create({.kind = kind, .password = "sesame"});
    remi.Lua(Format("GameNetHandler.EnterRoomReq({0}, 'sesame')", room().RoomInfo->roomno));
    remi.Until("the room", "Room.CurrentRoom() ~= nil and Room.CurrentRoom():GetMyRole() ~= nil");
    RunSteps({{"they meet", "", ""}, {"her line drops", "", "", kHers}, {"both lines drop", "", "", kBoth}});
    // Walking and seats are tried in the social room alone; the normal room gets only the meeting
    // and the cuts.
    if (kind == Qm::ROOMKIND::ROOMKIND_SNS) {
      RunSteps({{"both walk", "WalkToPoint(Vector3(1, 0, -7))", "WalkToPoint(Vector3(4, 0, -7))"},
                {"she does not see him walk", "", "WalkToPoint(Vector3(3, 0, -8))", kHers},
                {"he walks on without a line", "", "WalkToPoint(Vector3(0, 0, -8))", kHis},
                {"he takes a swing", "", swing, kHers},
                {"he swings", "", "", kBoth},
                {"he gets up", "", "RoomSpots.Leave(Room.CurrentRoom())", kHers}});
      RideAwayFromASeat("SocialRoomWindow/Container/BottomRight/Grid/Item");
    }
    // Both have to be back on the square before the next kind of room is created.
    Room::LeaveRoomReq();
    remi.Lua("Room.LeaveRoomReq(nil)");
    Until("the square", [] { return !Room::CurrentRoom(); });
    remi.Until("the square", "not Room.CurrentRoom()");
  }
}
