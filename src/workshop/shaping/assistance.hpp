#pragma once

// What the workshop suggests by itself, by the player's wish for help.

namespace tess {

class Workshop;

// The wish, and a list of what a vehicle still lacks. `open`: that list is unfolded.
void draw_assistance(Workshop& editor, bool& open);

// For an engine that doesn't fit, by its place in `modules`: two ways to make it fit.
void draw_engine_advice(Workshop& editor, int engine);

}  // namespace tess
