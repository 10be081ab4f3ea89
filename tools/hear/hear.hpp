#pragma once

#include <string>
#include <vector>

#include "engine/audio/clip.hpp"
#include "engine/render/image.hpp"

namespace tess {

struct Heard {
  std::string name;
  std::vector<double> samples;  // the first channel
  int rate = 0;
  bool loop = false;
};

Heard listen_to(const std::string& path);  // ends the program when it is no sound

// Rows of levels in decibels, or what an engine's notes are.
void print_levels(const std::vector<Heard>& sounds);
// The power at each whole multiple of a note and beside it.
void print_notes(const Heard& sound, double hz);

// Time runs to the right, notes upwards in octaves from 40 Hz, 70 dB from dark to light.
Image spectrogram(const Heard& sound, double seconds, int width, int height);

// What a scene on the field sounds like: left, right, left, … Empty when there is no such scene.
std::vector<float> play_scene(const std::string& name);
void print_heard(const char* what, const std::vector<float>& both);

}  // namespace tess
