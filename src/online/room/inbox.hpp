#pragma once

// What others have said and nobody has heard yet: as it came, since unpacked it takes far more. They
// speak in turn, so that whoever talks without end keeps none but himself waiting.

#include <deque>
#include <map>
#include <optional>

#include "engine/net/peer_transport.hpp"

namespace tess {

class Inbox {
 public:
  using Event = PeerTransport::Event;

  void add(Event event) {
    Line& line = lines_[event.peer];
    line.size += size_of(event);
    line.events.push_back(std::move(event));
  }
  std::size_t size(int peer) const {  // bytes of memory
    const auto line = lines_.find(peer);
    return line == lines_.end() ? 0 : line->second.size;
  }
  void forget(int peer) { lines_.erase(peer); }

  // Of the next one who may speak; none when nobody is left. `may_speak(peer)`
  template <class MaySpeak>
  std::optional<Event> next(const MaySpeak& may_speak) {
    auto line = lines_.upper_bound(last_);
    for (std::size_t i = 0; i < lines_.size(); ++i, ++line) {
      if (line == lines_.end()) line = lines_.begin();
      if (!may_speak(line->first)) continue;
      last_ = line->first;
      Event event = std::move(line->second.events.front());
      line->second.events.pop_front();
      line->second.size -= size_of(event);
      if (line->second.events.empty()) lines_.erase(line);
      return event;
    }
    return std::nullopt;
  }

 private:
  struct Line {
    std::deque<Event> events;
    std::size_t size = 0;
  };
  static std::size_t size_of(const Event& event) { return event.message.size() + 2 * sizeof(Event); }

  std::map<int, Line> lines_;  // by peer; none is empty
  int last_ = 0;               // who has spoken
};

}  // namespace tess
