#pragma once

// What the device is and how it is doing, as records that go into reports.

#include "engine/core/value.hpp"

namespace tess {

class DeviceCapabilities {
 public:
  // What the stability plugin said at the start; empty without it.
  static inline Dict android_startup;

  Dict capture(const Vec2& viewport_size);

  // `power_saver`, `thermal` (0 none … 6 shutting down) and `pss_kib`, as far as the
  // system tells; empty until a capture found a phone's services.
  Dict sample_system() const;

 private:
  void capture_android(Dict& record);
  int sdk_level_ = 0;
};

}  // namespace tess
