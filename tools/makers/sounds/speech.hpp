#pragma once

// Speaks texts, with the speech synthesiser of the system.

#include <string>
#include <vector>

namespace tess {

inline constexpr int SPEECH_RATE = 22050;  // samples a second

struct Speaker {
  const char* voice;  // "en+m3": a language and a timbre
  int pitch, pace;    // 0 … 100; words a minute
  int range;          // 0 … 100: how much the pitch moves
};

std::vector<double> speak(const std::string& text, const Speaker& speaker);

}  // namespace tess
