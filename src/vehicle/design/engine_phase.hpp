#pragma once

namespace tess {

// What an engine is doing. The numbers travel in messages.
enum class EnginePhase {
  OFF,
  STARTING,
  SPOOLING,
  IDLE,
  DRIVE,
  HIGH_LOAD,
  DECELERATING,
  SHUTTING_DOWN,
  FAULT
};

}  // namespace tess
