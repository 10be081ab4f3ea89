/*
 * Turns a text into samples between -1 and 1. Each call of speak sets the voice and its
 * parameters, then waits while take gathers the blocks in the shared list spoken, which is moved
 * out at the end. As there is one list, two calls must not overlap.
 */
#include "sounds/speech.hpp"

#include <espeak-ng/speak_lib.h>

#include "kit/outputs.hpp"

namespace tess {

namespace {

std::vector<double> spoken;

int take(short* samples, int count, espeak_EVENT*) {
  for (int i = 0; samples && i < count; ++i) spoken.push_back(samples[i] / 32768.0);
  return 0;
}

void start() {
  // Static, so the library starts once for all calls. A failed start gives -1, which the
  // comparison below catches too.
  static const int rate = espeak_Initialize(AUDIO_OUTPUT_SYNCHRONOUS, 0, nullptr, espeakINITIALIZE_DONT_EXIT);
  if (rate != SPEECH_RATE) give_up("the speech synthesiser does not start");
  espeak_SetSynthCallback(take);
}

}  // namespace

std::vector<double> speak(const std::string& text, const Speaker& speaker) {
  start();
  spoken.clear();
  if (espeak_SetVoiceByName(speaker.voice) != EE_OK) give_up(std::string("no voice ") + speaker.voice);
  espeak_SetParameter(espeakPITCH, speaker.pitch, 0);
  espeak_SetParameter(espeakRANGE, speaker.range, 0);
  espeak_SetParameter(espeakRATE, speaker.pace, 0);
  // The size counts the closing zero as well.
  espeak_Synth(text.c_str(), text.size() + 1, 0, POS_CHARACTER, 0, espeakCHARS_UTF8, nullptr, nullptr);
  espeak_Synchronize();
  if (spoken.empty()) give_up("nothing was said of: " + text);
  return std::move(spoken);
}

}  // namespace tess
