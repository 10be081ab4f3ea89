#pragma once

// Digests of what everybody in a room must have alike; made when the game is built.

namespace tess::ContentSignature {

extern const char* const PARTS;  // of vehicles
extern const char* const MAPS;
extern const char* const RULES;  // of battle

}  // namespace tess::ContentSignature
