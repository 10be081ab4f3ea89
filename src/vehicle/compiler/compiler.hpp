#pragma once

// The compiler: turns a design into a blueprint. The design is not changed.

#include "vehicle/compiler/blueprint.hpp"

namespace tess::Compiler {

struct Options {
  bool draft_report = false;    // a report even with blocking issues
  bool mass_breakdown = false;  // Report::mass_breakdown
};
Blueprint compile(const Dict& design, const Options& options = {});

// What lists of vehicles show: {`mass`, `turrets`, `guns`, `caliber`, `weapon`, `ready`}.
Dict summary(const Dict& design);

Dict record(const Issue& issue);
Dict record(const Blueprint& blueprint);  // findings and figures as a value tree, to print

}  // namespace tess::Compiler
