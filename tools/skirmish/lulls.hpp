#pragma once

// How long battles go on without anybody being lost, and what everybody does meanwhile.

#include "shot_log.hpp"

namespace tess {

class LullReport {
 public:
  void watch(const LoggedBattle& battle);  // prints after a minute, and then from time to time

 private:
  double told_ = 0;  // s of the battle
};

// Over many battles.
class Liveliness {
 public:
  void add(const LoggedBattle& battle);  // that is over
  void print() const;

 private:
  struct Record {
    int kills = 0, losses = 0;
  };
  std::vector<double> lulls_;              // s, the longest of each battle
  std::map<std::string, Record> records_;  // of all vehicles of that name
  int timeouts_ = 0;
  double seconds_ = 0;
};

}  // namespace tess
