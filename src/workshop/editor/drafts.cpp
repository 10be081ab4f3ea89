/*
 * Ties the workshop's draft to its entry in the vehicle library and puts other designs in its
 * place. The design itself carries the link, as "warehouse_slot" and the notes under "warehouse";
 * saving compares their stamp and name with the stored entry to choose between writing over it and
 * adding a new one. Archived vehicles, samples, basic hulls and the blank design go through
 * replace(), while the larger hull templates are first presented as a proposal. Each overlay is
 * kept in a handle that also tells whether it is open.
 */
#include "workshop/editor/drafts.hpp"

#include "audio/game_audio.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/core/text.hpp"
#include "sharing/library.hpp"
#include "sharing/warehouse.hpp"
#include "ui/kit/screen_root.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/compiler/design.hpp"
#include "workshop/editor/hull_picker.hpp"
#include "workshop/editor/sample_picker.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/planning/hull_templates.hpp"

namespace tess {

// ---- Name

void Drafts::build_title(Node& parent) {
  // refresh_title() writes through title_, so this has to run before anything that saves, renames
  // or replaces the draft.
  title_ = &UI::label(parent, "", 20);
  title_->set_ellipsis(true);
  title_->expand();
  refresh_title();
}

// Empty for a draft without a name, unlike title(). save() relies on that to fall back on the
// stored name.
std::string Drafts::name() const {
  return editor_.design.dict("warehouse").text("name");
}

std::string Drafts::title(const Dict& design) {
  const std::string name = design.dict("warehouse").text("name");
  return name.empty() ? "未归档设计" : name;
}

void Drafts::refresh_title() {
  const std::string shown = title(editor_.design);
  title_->set_text(shown);
  title_->set_tooltip(shown);
}

void Drafts::rename_vehicle() {
  if (rename_dialog_) rename_dialog_->cancel();
  rename_dialog_ =
      &UI::vehicle_name_dialog(editor_.overlay_layer(), name(), [this](const std::string& chosen) {
        // The slot stays as it is. If it has an entry, the next save finds a name that differs
        // from the stored one and adds a new vehicle instead of renaming the old.
        editor_.design.make_dict("warehouse").set("name", chosen);
        editor_.history.remember();
        refresh_title();
        editor_.production.amend(
            [&](Dict design) { design.set("warehouse", editor_.design["warehouse"].copy()); });
        editor_.message(Text::format("当前设计已改名为「%s」。保存后将生成同名存档。", chosen));
      });
}

// ---- Saving

void Drafts::save(bool as_copy, const std::string& requested_name) {
  if (editor_.refuses_unconfirmed()) return;
  const int slot = int(editor_.design.whole("warehouse_slot"));
  const std::string opened = editor_.design.dict("warehouse").text("stamp");
  // Also empty when the slot can't be read any more; the draft is then saved as a new entry.
  const std::optional<Library::Entry> previous = slot > 0 ? Library::read(slot) : std::nullopt;
  std::string caption = requested_name.empty() ? name() : requested_name;
  const bool renamed = previous && !caption.empty() && caption != previous->name;
  // Another game has saved there since: both are kept.
  const bool taken = previous && !as_copy && !renamed && previous->stamp != opened;
  // Only an entry that still exists, with the same name and the stamp the draft was opened with,
  // is written over. If the draft holds stamp A and its slot now holds B, taken is true and the
  // draft goes to an entry of its own under a free name.
  const bool fresh = as_copy || !previous || renamed || taken;
  // Only after the comparison above, so that a missing name does not count as a renaming.
  if (caption.empty() && previous) caption = previous->name;
  if (taken) caption = Library::available_name(caption);

  // The stamp read above goes along with the write, so that a change made since then can be
  // answered with TAKEN.
  const auto [id, error] =
      fresh ? Library::add(editor_.design, caption)
            : Library::Added{slot, Library::save(slot, editor_.design, caption, previous->stamp)};
  // Starts again from the reading of the slot. A changed stamp now makes the draft taken, and a
  // vanished entry makes it fresh, so the second pass adds an entry instead of writing over the
  // other one.
  if (error == FileError::TAKEN && !fresh) return save(as_copy, requested_name);  // in this very moment
  // Read back both to see that the entry can be opened again and to get its name and notes as
  // stored. Up to here the draft is untouched, so after a failure it keeps its old slot and notes.
  const std::optional<Library::Entry> stored = error == FileError::NONE ? Library::read(id) : std::nullopt;
  if (!stored) {
    GameAudio::get().ui("error");
    return editor_.message(
        error == FileError::INVALID ? "当前方案的参数超出可保存范围。请检查结构或部件尺寸。"
        : error == FileError::NONE ? "已写入设计，但当前参数超出可读取范围。请检查结构或部件尺寸。"
                                   : Text::format("保存失败（%s）。", Library::reason(error)));
  }

  caption = stored->name;
  const Value record = stored->design["warehouse"];
  editor_.design.set("warehouse_slot", id);
  editor_.design.set("warehouse", record.copy());
  editor_.production.amend([&](Dict design) { design.set("warehouse", record.copy()); });
  // In both cases previous is set. Undo steps with the same slot, stamp and name take over the new
  // notes; with the old stamp, a save after stepping back would look like a change made elsewhere.
  // After a renaming or a copy the earlier steps keep pointing to the old entry.
  if (!fresh || taken) {  // who steps back and saves again writes over his own
    editor_.history.amend([&](Dict design) {
      const Dict notes = design.dict("warehouse");
      const std::string name = notes.text("name", previous->name);
      if (design.whole("warehouse_slot") != slot || notes.text("stamp") != opened || name != previous->name)
        return;
      design.set("warehouse_slot", id);
      design.set("warehouse", record.copy());
    });
  }
  // Copied only now, so that it holds the new slot and notes.
  editor_.steps->vehicle->safe = editor_.design.copy();
  editor_.history.rebase();
  refresh_title();
  if (editor_.thumbnails) editor_.thumbnails->request(*stored);
  GameAudio::get().ui("save");
  editor_.message(
      taken
          ? Text::format("仓库中的「%s」已在别处改动，没有覆盖。当前设计另存为「%s」。", previous->name,
                         caption)
          : Text::format(fresh && previous ? "「%s」已存为独立车辆。" : "「%s」已保存到车辆仓库。", caption));
}

void Drafts::save_as() {
  if (editor_.refuses_unconfirmed()) return;
  if (rename_dialog_) rename_dialog_->cancel();
  // A draft without a name suggests nothing, rather than a bare suffix.
  const std::string suggested = name().empty() ? "" : std::string(Text::first(name(), 21)) + " 副本";
  rename_dialog_ = &UI::vehicle_name_dialog(editor_.overlay_layer(), suggested,
                                            [this](const std::string& chosen) { save(true, chosen); },
                                            {.title = "另存为新车辆"});
}

// ---- The archive

void Drafts::open_warehouse() {
  if (warehouse_) return;
  auto made = std::make_unique<Warehouse>();
  made->thumbnails = editor_.thumbnails;
  made->selected = int(editor_.design.whole("warehouse_slot"));
  made->camera_angle = editor_.space().camera.world().basis[2];
  made->dismissed.connect(&editor_, [this] {
    close_warehouse();
    if (editor_.offers_start) open_start();
  });
  made->presets_requested.connect(&editor_, [this] {
    close_warehouse();
    open_sample_picker();
  });
  made->record_changed.connect(&editor_, [this](int slot) { update_record(slot); });
  // The entry comes by reference and may belong to the archive screen, so its design and name are
  // copied before that screen is closed.
  made->edit_requested.connect(&editor_, [this](const Library::Entry& entry) {
    Dict next = entry.design.copy();
    next.set("warehouse_slot", entry.id);
    const std::string said = Text::format("已打开「%s」。", entry.name);
    close_warehouse();
    finish_start();
    replace(next, said);
    GameAudio::get().ui("choose");
  });
  made->test_requested.connect(
      &editor_, [this](const Shared<Blueprint>& blueprint) { editor_.test_requested.emit(blueprint); });
  // Hidden for as long as the archive is open; close_warehouse() shows it again.
  editor_.space().set_visible(false);
  warehouse_ = &editor_.add(std::move(made));
  warehouse_->receive_share();
}

void Drafts::close_warehouse() {
  if (warehouse_) warehouse_->free();
  // Cleared at once, so that open_warehouse() is not turned away by the screen just closed.
  warehouse_ = nullptr;
  editor_.space().set_visible(true);
}

void Drafts::receive_shared_vehicle() {
  if (hulls_ || samples_) return;  // it waits
  if (warehouse_)
    warehouse_->receive_share();
  else
    open_warehouse();
}

// The archive has renamed, marked or deleted a vehicle. Undo may lead back to it from any other
// draft. The number of a deleted one may be given out again, by another game too.
void Drafts::update_record(int slot) {
  const std::optional<Library::Entry> entry = Library::read(slot);
  // Runs over the draft and the undo steps alike. Those with another slot, or with a stamp other
  // than the entry's, are left alone. After a deletion the slot goes and only a name stays, so
  // that the next save adds an entry instead of writing to a number that may belong to another
  // vehicle by then.
  const auto follow = [&](Dict design) {
    if (design.whole("warehouse_slot") != slot) return;
    if (entry && entry->stamp != design.dict("warehouse").text("stamp")) return;
    if (!entry) design.remove("warehouse_slot");
    design.set("warehouse", entry ? entry->design["warehouse"].copy() : Dict{{"name", title(design)}});
  };
  // Asked before follow() takes the slot out of the draft; afterwards the condition would no
  // longer hold.
  if (!entry && editor_.design.whole("warehouse_slot") == slot) editor_.steps->vehicle->safe = {};
  follow(editor_.design);
  editor_.history.amend(follow);
  editor_.history.rebase();
  refresh_title();
}

// ---- Other designs

void Drafts::replace(const Dict& next, std::string_view said, bool by_template) {
  // What is proposed, tried on or begun belongs to the old design, so it is brought to an end
  // before the content changes.
  editor_.proposal.drop();
  editor_.settle();
  editor_.reset_forms();
  for (const std::unique_ptr<Form>& form : editor_.forms()) form->begin_anew(by_template);
  const Dict content = next.copy();  // it may be the draft's own
  // Emptied and refilled in place, so that whoever holds this Dict goes on seeing the draft.
  editor_.design.clear();
  editor_.design.merge(content);
  editor_.space().set_external_hidden("all", false);
  editor_.selection.forget_all();
  editor_.side = 0;
  refresh_title();
  // The history is told before changed(), which makes the undo step.
  editor_.history.expect_other();
  editor_.changed();  // before anything asks about the new design
  editor_.navigation.select_page("hull");
  editor_.message(said);
}

void Drafts::open_hull_picker() {
  if (hulls_) return;
  hulls_ = &editor_.add<HullPicker>("HullPicker");
  hulls_->dismissed.connect(&editor_, [this] { hulls_->free(); });
  hulls_->picked.connect(&editor_, [this](int index) {
    hulls_->free();
    pick_hull(index);
  });
}

void Drafts::pick_hull(int index) {
  // The picker counts through two lists in a row, the basic hulls and then the templates. With 5
  // basic hulls, index 7 would be template 2. A basic hull replaces the draft at once, a template
  // only after confirmation.
  const int basic = int(Design::HULL_NAMES.size());
  if (index < basic) {
    return replace(Design::hull_template(index),
                   Text::format("已选用%s母胚，可继续调整结构和部件。", Design::HULL_NAMES[index]));
  }
  const int chosen = index - basic;
  const Dict design = Plan::hull_template(chosen);
  const Plan::Stats before = Plan::stats(editor_.design, 0), after = Plan::stats(design, 0);
  EngineeringPlan plan;
  plan.design = design;
  // The plan carries differences from the present draft, not totals: from 12 to 15 gives 3.
  plan.mass = after.mass - before.mass;
  plan.volume = after.volume - before.volume;
  plan.new_draft = Plan::TEMPLATE_NAMES[chosen];
  plan.affected = {std::string(Plan::TEMPLATE_NOTES[chosen])};
  editor_.proposal.present(std::move(plan), "确认后使用此结构作为新草稿。当前草稿可以撤销恢复。");
}

void Drafts::open_sample_picker() {
  if (samples_) return;
  auto made = std::make_unique<SamplePicker>();
  made->thumbnails = editor_.thumbnails;
  made->dismissed.connect(&editor_, [this] {
    samples_->free();
    if (editor_.offers_start) open_start();
  });
  made->picked.connect(&editor_, [this](const StoredVehicle& sample) { pick_sample(sample); });
  samples_ = &editor_.add(std::move(made));
}

void Drafts::pick_sample(const StoredVehicle& sample) {
  // The sample may belong to the picker, so it is copied before the picker is freed.
  const StoredVehicle chosen = sample;
  samples_->free();
  finish_start();
  replace(chosen.design, Text::format("已载入%s，可继续修改或另存。", chosen.name));
}

// ---- The first choice

void Drafts::open_start() {
  if (start_) return;
  ScreenFrame& frame = UI::root(editor_, UI::WORKSHOP_START);
  start_ = &frame.layer();
  UI::shade(frame, 0.89);
  Column& card = UI::centered_card(frame, 430);
  UI::label(card, "开始建造", 26, UI::ACCENT);
  UI::notice(card, std::string(RunFacts::has("mobile") ? "单指旋转，双指缩放。" : "拖动旋转，滚轮缩放。") +
                       " 点按部件编辑。");
  // The design of the earlier visit lies one undo step back, which is why the button only has to
  // call undo().
  if (editor_.history.can_undo()) {  // of an earlier visit
    UI::button(card, "继续未保存的设计", [this] {
      start_->free();
      finish_start();
      editor_.history.undo();
      editor_.message("已恢复未保存的设计。");
    }).set_minimum_size({0, 52});
  }
  Button& presets = UI::prominent(UI::button(card, "选择预设", [this] {
    start_->free();
    open_sample_picker();
  }));
  presets.set_minimum_size({0, 52});
  if (!Library::ids().empty()) {
    UI::button(card, "打开我的车辆", [this] {
      start_->free();
      open_warehouse();
    }).set_minimum_size({0, 52});
  }
  UI::quiet(UI::button(card, "建造说明", [this] { editor_.navigation.show_workshop_help(); }));
  Button& blank = UI::button(card, "从零开始", [this] {
    start_->free();
    finish_start();
    replace(Design::blank(), "已创建空白底盘。可以开始塑形和安装部件。");
  });
  blank.set_minimum_size({0, 52});
}

void Drafts::finish_start() {
  // The flag falls with the first call, so start_chosen goes out once for each offer. Opening a
  // sample or an archived vehicle later on passes through here without effect.
  if (!std::exchange(editor_.offers_start, false)) return;
  editor_.start_chosen.emit();
}

// ---- The way back

bool Drafts::overlay_open() const {
  // The name dialog is not counted; naming() tells of it.
  return start_ || hulls_ || samples_ || warehouse_;
}

// Closes one thing at a time, the name dialog first. Dismissing the archive or the samples brings
// the start card back while the first choice is still open. The start card itself is closed too,
// but the answer is false, so the caller goes on with its own way back.
bool Drafts::go_back() {
  if (rename_dialog_) {
    rename_dialog_->cancel();
  } else if (warehouse_) {
    warehouse_->dismiss();
  } else if (hulls_) {
    hulls_->dismissed.emit();
  } else if (samples_) {
    samples_->dismissed.emit();
  } else {
    if (start_) start_->free();
    return false;
  }
  return true;
}

}  // namespace tess
