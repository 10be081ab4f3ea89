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

constexpr int MOST_GAMES = 8;             // at once; more keep no drafts
constexpr int MOST_TRIES = 2;             // starts with a draft that the game did not survive
constexpr double DELAY = 2;               // s
constexpr double PROBATION = 6;           // s that the workshop must stand with a draft that was taken up
constexpr std::size_t LARGEST = 8 << 20;  // bytes
constexpr int LAST = std::numeric_limits<int>::max();

// Also lets go of a vehicle in the archive that was deleted meanwhile, or saved by another game.
bool is_saved(Dict draft) {
  const int slot = int(draft.whole("warehouse_slot"));
  const std::optional<Library::Entry> entry = slot > 0 ? Library::read(slot) : std::nullopt;
  if (entry && entry->stamp == draft.dict("warehouse").text("stamp"))
    return entry->design == draft.without({"warehouse_slot"});
  draft.remove("warehouse_slot");
  return ShareBlueprint::identity(draft) == ShareBlueprint::identity(Design::blank());
}

struct Kept {
  Dict draft;               // empty: none
  bool left_alone = false;  // the game did not survive it
};

Kept give_up(const std::string& path, bool left_alone) {
  Log::error("the draft in " + path + " cannot be taken up");
  Files::keep_before_writing(path);
  return {.draft = {}, .left_alone = left_alone};
}

// A try counts from before anything is made of the draft.
Kept unsaved(const std::string& path) {
  const Loaded<Value> file = Json::load(path, LARGEST);
  if (!file) return {};
  Dict kept = file.content.dict();
  const std::int64_t tries = kept.whole("tries");
  if (tries >= MOST_TRIES) return give_up(path, true);
  kept.set("tries", tries + 1);
  if (Json::save(path, kept) != FileError::NONE) return give_up(path, false);
  const Dict draft = Design::decode(kept["design"]);
  if (draft.empty()) return give_up(path, false);
  if (!is_saved(draft)) return {.draft = draft};
  Files::remove(path);
  return {};
}

}  // namespace

// Written by workers, the newest last whatever their order.
class DraftKeeper::File {
 public:
  File(std::string path, std::shared_ptr<const void> claim)
      : path_(std::move(path)), claim_(std::move(claim)) {}

  void write(int change, const std::string& text) {
    const std::lock_guard lock(guard_);
    if (change <= written_ || text.empty()) return;
    written_ = change;
    if (Files::write(path_, text) != FileError::NONE) Log::error_once("draft", "the draft cannot be kept");
  }

 private:
  const std::string path_;
  const std::shared_ptr<const void> claim_;
  std::mutex guard_;
  int written_ = 0;
};

DraftKeeper::DraftKeeper(const Dict& design) : design_(design), due_(add<Timer>("due")) {
  due_.ended.connect(this, &DraftKeeper::write);
}

DraftKeeper::~DraftKeeper() {
  if (file_ && (changes_ > 0 || !due_.stopped())) file_->write(LAST, text());
}

bool DraftKeeper::take_up() {
  for (int number = 1; number <= MOST_GAMES; ++number) {
    const std::string path = Files::user(Text::format("drafts/%d", number));
    if (file_ && !Files::exists(path + ".json")) continue;
    std::shared_ptr<const void> claim = Files::claim(path + ".lock");
    if (!claim) continue;
    const Kept kept = unsaved(path + ".json");
    if (file_ && kept.draft.empty() && !kept.left_alone) continue;
    file_ = std::make_shared<File>(path + ".json", std::move(claim));
    if (kept.left_alone) left_alone_ = path + ".json";
    if (kept.draft.empty()) continue;
    take(kept.draft);
    return true;
  }
  return false;
}

bool DraftKeeper::take_up_anyway() {
  const Loaded<Value> file = Json::load(left_alone_, LARGEST);
  const Dict draft = file ? Design::decode(file.content.dict()["design"]) : Dict();
  if (draft.empty()) return false;
  take(draft);
  return true;
}

void DraftKeeper::take(const Dict& draft) {
  design_.clear();
  design_.merge(draft);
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
  if (file_) Workers::run([file = file_, change = ++changes_, text = text()] { file->write(change, text); });
}

std::string DraftKeeper::text() const {
  return Json::write(Dict{{"design", design_}}).value_or("");
}

}  // namespace tess
