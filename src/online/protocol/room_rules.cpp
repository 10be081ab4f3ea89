/*
 * Lists a room's rules under the same text keys that carry() uses in protocol.cpp, with no entry
 * for the password.
 */
#include "online/protocol/room_rules.hpp"

namespace tess {

Dict RoomRules::published() const {
  return {{"name", name},
          {"public", is_public},
          {"mode", mode},
          {"map", map},
          {"weather", weather},
          {"moment", moment},
          {"allow_observers", allow_observers},
          {"points", points},
          {"seconds", seconds},
          {"respawns", respawns},
          {"start", start}};
}

}  // namespace tess
