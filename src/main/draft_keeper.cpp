#include "main/draft_keeper.hpp"

#include <limits>
#include <mutex>

#include "engine/core/json.hpp"
#include "engine/core/log.hpp"
#include "engine/core/text.hpp"
#include "engine/system/workers.hpp"
#include "sharing/library.hpp"
#include "vehicle/compiler/design.hpp"
#include "vehicle/compiler/storage.hpp"

namespace tess {

namespace {

constexpr int MOST_GAMES = 8;    // at once; more keep no drafts, and say so
constexpr int MOST_TRIES = 2;    // starts with a draft that the game did not survive
constexpr double DELAY = 2;      // s
constexpr double PROBATION = 6;  // s that the workshop must stand with a draft that was taken up
constexpr int LAST = std::numeric_limits<int>::max();

// Also lets go of a vehicle in the archive that was deleted meanwhile, or saved by another game.
bool is_saved(Dict draft) {
  if (Library::holds(draft)) return true;
  const std::optional<Library::Entry> entry = Library::read(int(draft.whole("warehouse_slot")));
  if (!entry || entry->stamp != draft.dict("warehouse").text("stamp")) draft.remove("warehouse_slot");
  return ShareBlueprint::identity(draft) == ShareBlueprint::identity(Design::blank());
}

void give_up(const std::string& path) {
  Log::error("the draft in " + path + " cannot be taken up");
  Files::keep_before_writing(path);
}

std::vector<Dict> unsaved(const Array& drafts, const std::string& path) {
  std::vector<Dict> designs;
  for (const Value& draft : drafts)
    if (const Dict design = Design::decode(draft); design.empty())
      give_up(path);
    else if (!is_saved(design))
      designs.push_back(design);
  return designs;
}

// Such as another user's file, or a folder. It could not be replaced either.
bool is_closed(const std::string& path) {
  return Files::read(path).error == FileError::UNREADABLE;
}

struct Kept {
  Dict draft;                 // empty: none
  std::vector<Dict> earlier;  // that others had replaced, the newest last
  bool left_alone = false;    // the game did not survive the draft

  bool empty() const { return draft.empty() && earlier.empty() && !left_alone; }
};

// A try counts from before anything is made of the draft. On a full disk it cannot be counted: then
// the draft is only offered, as the earlier ones are.
Kept read_kept(const std::string& path) {
  Dict record = Json::load(path).content.dict();
  Kept kept{.draft = {}, .earlier = unsaved(record.array("earlier"), path)};
  if (!record.has("design")) return kept;

  const std::int64_t tries = record.whole("tries");
  kept.left_alone = tries >= MOST_TRIES;
  if (kept.left_alone) return give_up(path), kept;
  record.set("tries", tries + 1);
  const bool counted = Json::save(path, record) == FileError::NONE;
  const Dict draft = Design::decode(record["design"]);
  if (draft.empty()) return give_up(path), kept;
  if (is_saved(draft)) {
    record.remove("design");
    (void)Json::save(path, record);
  } else if (counted) {
    kept.draft = draft;
  } else {
    kept.earlier.push_back(draft);
  }
  return kept;
}

}  // namespace

// Written by workers, the newest last whatever their order.
class DraftKeeper::File {
 public:
  File(std::string path, std::shared_ptr<const void> claim)
      : path_(std::move(path)), claim_(std::move(claim)) {}

  FileError write(int change, const std::string& text) {
    const std::lock_guard lock(guard_);
    if (change <= written_ || text.empty()) return FileError::NONE;
    written_ = change;
    const FileError error = Files::write(path_, text);
    if (error != FileError::NONE) Log::error_once("draft", "the draft cannot be kept");
    return error;
  }

 private:
  const std::string path_;
  const std::shared_ptr<const void> claim_;
  std::mutex guard_;
  int written_ = 0;
};

DraftKeeper::DraftKeeper(const Dict& design, std::shared_ptr<DesignSteps> steps)
    : design_(design), steps_(std::move(steps)), due_(add<Timer>("due")) {
  due_.ended.connect(this, &DraftKeeper::write);
}

DraftKeeper::~DraftKeeper() {
  if (file_ && (changes_ > 0 || !due_.stopped())) file_->write(LAST, text());
}

bool DraftKeeper::take_up() {
  for (int number = 1; number <= MOST_GAMES; ++number) {
    const std::string path = Files::user(Text::format("drafts/%d", number));
    if (is_closed(path + ".json") || (file_ && !Files::exists(path + ".json"))) continue;
    std::shared_ptr<const void> claim = Files::claim(path + ".lock");
    if (!claim) continue;
    const Kept kept = read_kept(path + ".json");
    const bool only_earlier = kept.draft.empty() && !kept.left_alone;
    if (file_ && (kept.empty() || (only_earlier && !steps_->undo.empty()))) continue;
    file_ = std::make_shared<File>(path + ".json", std::move(claim));
    steps_->undo.clear();
    for (const Dict& design : kept.earlier)
      steps_->undo.push_back({design, std::make_shared<DesignSteps::Vehicle>()});
    if (kept.left_alone) left_alone_ = path + ".json";
    if (kept.draft.empty()) continue;
    take(kept.draft);
    return true;
  }
  return false;
}

bool DraftKeeper::take_up_anyway() {
  const Loaded<Value> file = Json::load(left_alone_);
  const Dict draft = file ? Design::decode(file.content.dict()["design"]) : Dict();
  if (draft.empty()) return false;
  take(draft);
  return true;
}

void DraftKeeper::take(const Dict& draft) {
  design_.clear();
  design_.merge(draft);
  steps_->vehicle = std::make_shared<DesignSteps::Vehicle>();
  due_.start(PROBATION);
}

void DraftKeeper::changed() {
  if (due_.stopped()) due_.start(DELAY);
}

void DraftKeeper::notice(Notice notice) {
  if (notice != Notice::APP_PAUSED || !file_ || due_.stopped()) return;
  due_.stop();
  file_->write(++changes_, text());  // a phone may end the game without another word
}

void DraftKeeper::write() {
  if (!file_) return not_kept.emit(FileError::WRITE_FAILED);
  Workers::start(
      this, [file = file_, change = ++changes_, text = text()] { return file->write(change, text); },
      [this](FileError error) {
        if (error != FileError::NONE) not_kept.emit(error);
      });
}

std::string DraftKeeper::text() const {
  Dict record;
  const bool archived = design_.whole("warehouse_slot") > 0;  // another game may have deleted it there
  if (!(archived ? Library::holds(design_) : steps_->vehicle->is_safe(design_)))
    record.set("design", design_);
  Array earlier;
  for (const Dict& design : steps_->replaced()) earlier.push(design);
  if (!earlier.empty()) record.set("earlier", earlier);
  return Json::write(record).value_or("");
}

}  // namespace tess
