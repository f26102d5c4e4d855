// Device position and nearby players.
#include <numbers>

#include "client/model/friends/social_system_mgr.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/protocol/distance.hpp"
#include "client/protocol/messages/chat_skins.hpp"
#include "client/protocol/messages/friends.hpp"
#include "engine/device/device.hpp"

using namespace Qm;

namespace {
// Both values go to the device; kWorthTelling below is also in metres but decides when the server
// hears of a move.
constexpr float kAccuracy = 10, kUpdateDistance = 10;  // metres
constexpr double kWorthTelling = 1000;
constexpr int kStartSeconds = 20;
constexpr float kAfterFix = 10, kBetweenTries = 100;
}  // namespace

// NaN marks an unknown coordinate, since 0 is a real longitude. The fallback affects readers of
// the position, while SendSetPosReq tests the raw field and so does not send the town's centre.
float SocialSystemMgr::Posx() const { return std::isnan(posx) ? kTownCentre.x : posx; }
float SocialSystemMgr::Posy() const { return std::isnan(posy) ? kTownCentre.y : posy; }

// Each round checks the service once a second for up to 20 seconds while it initialises. A good
// fix makes the round's pause 10 + 100 = 110 seconds, any other outcome 100, so turning the
// location service on later is noticed in a later round.
Routine SocialSystemMgr::StartGPS() {
  SCRIPTED_ROUTINE(SocialSystemMgr, StartGPS);
  for (;;) {
    if (!Device::location.enabled) {
      gps_info = "isEnabledByUser value is:False Please turn on the GPS";
    } else {
      Device::StartLocation(kAccuracy, kUpdateDistance);
      int left = kStartSeconds;
      for (; Device::location.status == LocationStatus::Initializing && left >= 1; --left)
        co_await Seconds(1);
      if (left < 1)
        gps_info = "Init GPS service time out";
      else if (ReadDeviceLocation())
        co_await Seconds(kAfterFix);
    }
    co_await Seconds(kBetweenTries);
  }
}

bool SocialSystemMgr::ReadDeviceLocation() {
  const auto& fix = Device::location;
  // A failed fix leaves posx and posy as they were, so the last known position stays in use.
  if (fix.status == LocationStatus::Failed) {
    gps_info = "Unable to determine device location";
    return false;
  }
  gps_info = Format("N:{0} E:{1} Time:{2}", fix.latitude, fix.longitude, fix.time);
  posx = fix.longitude;
  posy = fix.latitude;
  if (isentergame) SendSetPosReq();
  positionRefresh.Run("a new position");
  return true;
}

void SocialSystemMgr::SendSetPosReq() {
  SCRIPTED(SocialSystemMgr, SendSetPosReq);
  if (std::isnan(posx) || std::isnan(posy)) return;
  const bool toldBefore = !std::isnan(sendPosX) && !std::isnan(sendPosY);
  // The distance is measured from the last position sent, not from the last fix, so small moves
  // add up: after two fixes 600 m apart in one direction, the first is skipped and the second, at
  // 1200 m, is sent.
  if (toldBefore && CalcDistanceByPos({sendPosX, sendPosY}, {posx, posy}) <= kWorthTelling) return;
  Client::Send<CS_PacketSetPosReq>([&](auto& request) { request.pos_x = posx, request.pos_y = posy; });
  sendPosX = posx;
  sendPosY = posy;
}

double SocialSystemMgr::CalcDistanceByPos(Vector2 a, Vector2 b) {
  SCRIPTED_STATIC(SocialSystemMgr, CalcDistanceByPos, a, b);
  return MetresBetween(a, b);
}

double SocialSystemMgr::rad(float degrees) {
  SCRIPTED_STATIC(SocialSystemMgr, rad, degrees);
  return degrees * std::numbers::pi / 180;
}

void SocialSystemMgr::AddPositionRefrashHandle(MethodCallback1 callback) {
  SCRIPTED(SocialSystemMgr, AddPositionRefrashHandle, callback);
  positionRefresh.Add(callback);
}

void SocialSystemMgr::DelPositionRefrashHandle(MethodCallback1 callback) {
  SCRIPTED(SocialSystemMgr, DelPositionRefrashHandle, callback);
  positionRefresh.Remove(callback);
}

void SocialSystemMgr::SendNearByListReq(int page) {
  SCRIPTED(SocialSystemMgr, SendNearByListReq, page);
  Client::Send<CS_PacketNearbyListReq>([&](auto& request) { request.pageNo = page; });
}

void SocialSystemMgr::onNearByListRes(const Bytes& stream) {
  SCRIPTED(SocialSystemMgr, onNearByListRes, stream);
  ParsePacketNearByList(Message::Read<CS_PacketNearbyListRes>(stream)->info);
}

// Replaces the former page instead of adding to it. The own player is dropped here, blocked
// players when NearByList is read.
void SocialSystemMgr::ParsePacketNearByList(List list) {
  SCRIPTED(SocialSystemMgr, ParsePacketNearByList, list);
  std::erase_if(list, [](auto& each) { return each->usersn == RoleManager::Instance().UID(); });
  nearByList = std::move(list);
}
