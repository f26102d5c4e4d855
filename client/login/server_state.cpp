/*
 * Translates a server's status number into a colour, a word and whether it can be entered, with a
 * default for statuses that are not listed.
 */
#include "client/login/server_state.hpp"

#include "client/core/helper.hpp"

using enum ServerStatus;

Color ServerStateColor(const ServerItem& server, bool onDark) {
  Color color;
  // ReadText writes into color, and the comma then makes color the result, so each case fits on
  // one line.
  auto read = [&](const char* text) { return ReadText(text, color), color; };
  switch (static_cast<ServerStatus>(server.serverStatus)) {
    case ServerStatus_Normal:
      return read(onDark ? "#51d451" : "#2fa04f");
    case ServerStatus_Busy:
      return read(onDark ? "#ffbf2f" : "#d98307");
    case ServerStatus_Hot:
      return read("#e0234a");
    // Maintenance, unopened and closed servers share this colour; only the text tells them apart.
    default:
      return read(onDark ? "#b9a3ad" : "#8a7080");
  }
}

std::string ServerStateText(const ServerItem& server) {
  switch (static_cast<ServerStatus>(server.serverStatus)) {
    case ServerStatus_Maintenance:
      return Helper::GetLanguage("server_repairs");
    case ServerStatus_Normal:
      return Helper::GetLanguage("server_open");
    case ServerStatus_Busy:
      return Helper::GetLanguage("server_busy");
    case ServerStatus_Hot:
      return Helper::GetLanguage("server_full");
    case ServerStatus_Unopen:
      return server.tips;
    default:
      return Helper::GetLanguage("server_closed");
  }
}

bool CanEnterServer(const ServerItem& server) {
  auto status = static_cast<ServerStatus>(server.serverStatus);
  // Lists the statuses that allow entry, so an unknown number counts as not enterable.
  return status == ServerStatus_Normal || status == ServerStatus_Busy || status == ServerStatus_Hot;
}
