// The cloth of flags. Only this one asks for the time: whatever does is drawn anew in every picture.

#define CLOTH
float seconds() { return frame.camera.w; }
#include "vehicle/model/paint/decoration_motion"
