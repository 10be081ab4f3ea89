#pragma once

#include "engine/scene/node.hpp"

namespace tess {

// The crew of one vehicle, who say what they see and do. They have no lines yet.
class CrewVoice : public Node {
 public:
  // One folder a language: lines.json and a clip "<id>.ogg" for each line.
  static constexpr const char* ROOT = "assets/audio/crew/";

  void bind(Node* vehicle) { vehicle_ = vehicle; }  // null: nobody's crew
  Node* vehicle() const { return vehicle_.get(); }
  bool has_urgent_call() const { return false; }  // one that the music gives way to
  void settings_changed() {}                      // language, volume or whether they are heard at all

 private:
  Handle<Node> vehicle_;
};

}  // namespace tess
