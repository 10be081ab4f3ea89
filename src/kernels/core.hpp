#pragma once

// The numeric kernels: plain functions over numbers, without state. Lengths in metres,
// time in seconds, forces in newtons, masses in kilograms.
//
//   mass_report.hpp  the mass and speed of a design
//   armor.hpp        cutting, closing and measuring armour; shots through it
//   closed_solid.hpp what a closed surface encloses
//   track.hpp        a track's way round its wheels, and its links
//   driving.hpp      ground contact, traction, brakes, tyres, engines, steering
//   ballistics.hpp   aiming
//   smoke_cloud.hpp  smoke screens
//   workshop.hpp     the workshop's camera
//   qr.hpp           QR codes

namespace tess::Kernels {

// Whether this build has the kernels. Ours always do; the compiler tells the player of one without them,
// instead of letting him drive what nobody has weighed. Tests turn them off to see that.
bool core_available();

class WithoutCore {  // for as long as it lives
 public:
  WithoutCore();
  ~WithoutCore();
  WithoutCore(const WithoutCore&) = delete;
  WithoutCore& operator=(const WithoutCore&) = delete;
};

}  // namespace tess::Kernels
