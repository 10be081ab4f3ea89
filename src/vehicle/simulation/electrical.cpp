#include "vehicle/simulation/electrical.hpp"

#include <algorithm>

#include "vehicle/design/part_kind.hpp"

namespace tess {

namespace {

constexpr double WHOLE = 0.995, FAILS = 0.05;  // health

}  // namespace

const double Electrical::SECONDS_PER_PACK = part_spec(ModuleKind::POWER_MODULE).module.reserve;

void Electrical::install(int module) {
  charges.push_back({module, SECONDS_PER_PACK});
  reserve += SECONDS_PER_PACK;
  ++working;
}

void Electrical::set_health(int module, double health) {
  const auto pack = std::ranges::find(charges, module, &Pack::module);
  if (pack == charges.end()) return;
  if (health < WHOLE)
    damaged.insert(module);
  else
    damaged.erase(module);
  const bool works = health > FAILS;
  if (works == (pack->charge >= 0)) return;
  if (works) {  // repaired: it comes back empty
    pack->charge = 0;
    ++working;
  } else {
    reserve = std::max(0.0, reserve - pack->charge);
    pack->charge = -1;
    --working;
  }
}

void Electrical::step(bool generator, double seconds) {
  if (working == 0) return;
  if (generator) {
    const double limit = working * SECONDS_PER_PACK;
    if (reserve >= limit) return;
    for (Pack& pack : charges) {
      if (pack.charge < 0) continue;
      const double gain = std::min(seconds * CHARGE_RATE, SECONDS_PER_PACK - pack.charge);
      pack.charge += gain;
      reserve = std::min(limit, reserve + gain);
    }
  } else if (has_devices && reserve > 0) {
    double wanted = seconds;
    for (Pack& pack : charges) {
      const double drawn = std::clamp(pack.charge, 0.0, wanted);
      if (pack.charge >= 0) pack.charge -= drawn;
      wanted -= drawn;
      reserve = std::max(0.0, reserve - drawn);
    }
  }
}

}  // namespace tess
