#pragma once

// Keeps the workshop's draft on the disk while it is built, so that what was not saved is there
// again at the next start, however the game has ended. So do designs that others had replaced:
// steps back lead to them.
//
//   DraftKeeper& keeper = add<DraftKeeper>("drafts", design, steps);  // the live record and its steps
//   if (keeper.take_up()) …                                           // it holds what was left unsaved
//   workshop->design_changed.connect(&keeper, &DraftKeeper::changed);
//
// Several games may run at once: each has a file of its own in the folder "drafts", and takes up
// what no running one holds.

#include "engine/core/files.hpp"
#include "engine/scene/timer.hpp"
#include "ui/pages/design_steps.hpp"

namespace tess {

class DraftKeeper : public Node {
 public:
  DraftKeeper(const Dict& design, std::shared_ptr<DesignSteps> steps);
  ~DraftKeeper() override;

  // Once, before the workshop is first shown. A draft with which the game keeps ending right
  // after that is left alone.
  bool take_up();
  // If it found nothing else: the file of one that was left alone, else empty. The player may insist.
  const std::string& left_alone() const { return left_alone_; }
  bool take_up_anyway();
  void changed();  // written a little later, beside the game
  Signal<FileError> not_kept;

 private:
  class File;

  void notice(Notice notice) override;
  void take(const Dict& draft);
  void write();
  std::string text() const;

  Dict design_;
  std::shared_ptr<DesignSteps> steps_;
  std::shared_ptr<File> file_;  // null before take_up(), or when there is none to be had
  std::string left_alone_;
  Timer& due_;
  int changes_ = 0;
};

}  // namespace tess
