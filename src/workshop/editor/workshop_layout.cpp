// How the workshop's screen is laid out, and what its buttons show.

#include "engine/ui/interface.hpp"
#include "ui/kit/screen_root.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/running/road_layout.hpp"
#include "workshop/editor/workshop.hpp"

namespace tess {

namespace {

// Such a button flips its own state when pressed, whether or not the action achieves anything.
// Where an action can be refused, refresh_buttons() or show_actions() has to set the true state
// afterwards.
Button& toggle(Node& parent, std::string_view text, UI::Action action, std::string_view icon = {}) {
  Button& button = UI::button(parent, text, std::move(action));
  if (!icon.empty()) UI::with_icon(button, icon);
  button.set_toggles(true);
  return button;
}

}  // namespace

void Workshop::build_ui() {
  // refresh_buttons() takes a set frame_ as the sign that all buttons exist, so nothing called
  // while the screen is being built may lead there.
  frame_ = &UI::root(*this);
  Column& page = UI::column(*frame_);
  build_header(page);
  // Rail, catalog, picture column and drawer are added to this row in that order. The row and the
  // picture column are remembered because open_analysis() hands them to the analysis.
  Row& body = UI::row(page);
  body.expand(true, true);
  dock_ = &body;
  rail_ = &navigation.build_rail(body);
  navigation.build_catalog(body);
  Column& center = UI::column(body);
  center.expand(true, true);
  center_ = &center;
  build_tools(center);
  build_stage(center);
  navigation.build_drawer(body);
}

void Workshop::build_header(Node& parent) {
  Column& bar = UI::column(UI::panel(parent));
  Row& head = UI::row(bar);
  const auto action = [&](std::string_view text, std::string_view icon, UI::Action act) -> Button& {
    return UI::with_icon(UI::button(head, text, std::move(act)), icon);
  };
  UI::quiet(action("返回", "back", [this] { go_back(); }));
  drafts.build_title(head);
  action("保存", "save", [this] { drafts.save(); });
  action("仓库", "store", [this] { drafts.open_warehouse(); });
  undo_ = &action("撤销", "undo", [this] { history.undo(); });
  redo_ = &action("重做", "redo", [this] { history.redo(); });
  inside_ = &toggle(
      head, "内构",
      [this] {
        // Only the opening is switched; the choice between all, turrets and hull is kept for the
        // next time.
        show_interior(!interior_open, interior_view);
        refresh_preview();
      },
      "inspect");
  compile_ = &UI::button(head, "生成车辆", [this] { production.generate(); });
  compile_->set_name("CompileButton");
  test_ = &UI::button(head, "进入试车", [this] {
    // Settling can change the design and thereby outdate the blueprint, so it comes first and the
    // blueprint is looked up only afterwards.
    settle();
    if (production.blueprint()) test_requested.emit(production.blueprint());
  });
  test_->set_name("TestButton");

  Flow& actions = bar.add<Flow>();
  const auto second = [&](std::string_view text, UI::Action act) -> Button& {
    return UI::button(actions, text, std::move(act));
  };
  UI::with_icon(second("新建车体", [this] { drafts.open_hull_picker(); }), "hull");
  UI::with_icon(second("选择样车", [this] { drafts.open_sample_picker(); }), "parts");
  second("车辆改名", [this] { drafts.rename_vehicle(); });
  second("另存为", [this] { drafts.save_as(); });
  analyse_ = &toggle(
      actions, "工程分析", [this] { navigation.toggle_engineering_analysis(); }, "inspect");
  UI::quiet(second("车辆概况", [this] { navigation.show_vehicle_summary(); }));
  UI::quiet(second("建造说明", [this] { navigation.show_workshop_help(); }));
}

void Workshop::build_tools(Node& parent) {
  Flow& tools = parent.add<Flow>("BuildTools");
  tools_ = &tools;
  build_modes_[0] = &toggle(tools, "快捷建造", [this] { set_build_level(0); });
  build_modes_[1] = &toggle(tools, "精细建造", [this] { set_build_level(precise_level); });
  mirror_ = &toggle(
      tools, "左右镜像", [this] { toggle_mirror(); }, "mirror");
  Button& snap = toggle(
      tools, "吸附",
      [this] {
        snap_enabled = !snap_enabled;
        gestures.forget_guide();
      },
      "snap");
  // Set only at the start: each press flips both the button and snap_enabled, so the two stay in
  // step as long as nothing else writes the field.
  snap.set_on(snap_enabled);
  show_hidden_ = &UI::button(tools, "恢复外部防护显示", [this] {
    space_->set_external_hidden("all", false);
    selection.refresh();
    refresh_buttons();
  });

  Row& views = UI::row(tools);
  view_row_ = &views;
  // The order is that of interior_view: the index is stored as the view, and refresh_buttons()
  // compares against it.
  constexpr std::string_view VIEWS[]{"全部", "炮塔", "车体"};
  for (int i = 0; i < 3; ++i) {
    views_[i] = &toggle(views, VIEWS[i], [this, i] {
      show_interior(interior_open, i);
      refresh_preview();
    });
  }
  Row& zoom = UI::row(tools);
  zoom_ = &zoom;
  // The two factors are almost reciprocal, 1.13 × 0.885 = 1.00005, so one press on each button
  // brings the view practically back.
  UI::button(zoom, "−", [this] { space_->camera.zoom(1.13); }).set_minimum_size({44, 44});
  UI::button(zoom, "+", [this] { space_->camera.zoom(0.885); }).set_minimum_size({44, 44});
  UI::button(zoom, "重置视角", [this] { space_->camera.reset_view(); });

  Row& modes = UI::row(tools);
  pick_row_ = &modes;
  // Must keep the order of PickMode, because the index is cast to it here and compared with it in
  // show_actions().
  constexpr std::string_view MODES[]{"部件", "结构面", "顶点"};
  for (int i = 0; i < 3; ++i) {
    pick_modes_[i] = &toggle(modes, MODES[i], [this, i] { selection.set_pick_mode(PickMode(i)); });
  }
  Row& selected = UI::row(tools);
  part_tools_ = &selected;
  move_ = &toggle(selected, "移动", [this] { selection.select_transform(false); });
  rotate_ = &toggle(selected, "旋转", [this] { selection.select_transform(true); });
  UI::button(selected, "聚焦", [this] {
    const Component component = selection.component();
    // The point is given in the space of the vehicle, while the camera needs it in the world.
    // Without a built model there is no such transform, and nothing happens.
    if (component && space_->model())
      space_->camera.focus_part(space_->model()->body().world() * component.point);
  });
  UI::button(selected, "属性", [this] { navigation.open_properties(); });
  remove_ = &UI::button(selected, "拆除", [this] { selection.delete_component(); });
}

void Workshop::build_stage(Node& parent) {
  Control& stage = parent.add<Control>("Stage");
  // The stage spans the whole picture and would otherwise take the touches that are meant for the
  // vehicle behind it.
  stage.set_touch(Touch::IGNORE);
  stage.expand(true, true);
  stage.placed.connect(this, &Workshop::frame_vehicle);
  stage_ = &stage;
  gizmo_ = &stage.add<Gizmo>("Gizmo");
  gizmo_->fill_parent();
  gizmo_->set_clip(true);  // the vehicle reaches below the pages beside the picture
  // Over the picture's lower left corner, as large as what it says.
  Column& status = UI::column(stage);
  status.place({0, 1, 1, 1}, {0, 0, 0, 0});
  status.set_growth(Align::END, Align::BEGIN);
  status_ = &status;
  // The status panel grows with its text, without the stage being placed anew, so it has to
  // trigger the framing as well.
  status.placed.connect(this, &Workshop::frame_vehicle);
  production.build_status(status);
}

// It leaves room for reports and lists of what is wrong, and always for the tools of a selected part, so
// that nothing moves when the player taps on one.
void Workshop::frame_vehicle() {
  Rect free = stage_->screen_rect();
  if (tools_->visible()) {
    const Rect last = zoom_->screen_rect();
    // Decides whether the part tools fit on the line of the zoom buttons. If these end at x = 600
    // and the tools need 300, they fit within a right edge of 1000, and the picture begins below
    // the zoom row. With an edge of 850 they wrap, and one more row is kept free: a zoom row 44
    // high that ends at y = 120 gives 164.
    const bool beside = last.high.x + part_tools_->minimum_size().x < tools_->screen_rect().high.x;
    free.low.y = last.high.y + (beside ? 0 : last.size().y);
  }
  constexpr double TALL = 70;  // a report, not a message
  const Rect said = status_->screen_rect();
  // Screen y grows downwards, so the lower limit of the free area moves up to the top edge of the
  // status panel. Short messages may cover the picture, which keeps the vehicle from jumping each
  // time one appears.
  if (status_->visible() && (production.shows_list() || said.size().y > TALL)) free.high.y = said.low.y;
  space_->camera.set_framing(free);
}

std::vector<Control*> Workshop::building_controls() {
  return {rail_, tools_, &*gizmo_, status_, inside_, &navigation.drawer(), &navigation.catalog()};
}

Node& Workshop::overlay_layer() {
  // While the start card is there, dialogs have to go onto it to be topmost; otherwise the layer
  // of the frame serves.
  Node* card = drafts.start_card();
  return card ? *card : frame_->layer();
}

bool Workshop::on_stage(const Vec2& screen) const {
  return stage_ && stage_->covers(screen);
}

// Takes the line of sight into vehicle space and solves for the distance at which its y equals the
// height. From y = 5 with a direction of y = -0.5, a height of 1 lies at (1 - 5) / -0.5 = 8. The
// result is empty without a model, or when the height is met at or behind the start of the line.
std::optional<Vec3> Workshop::on_level(const Vec2& screen, double height) const {
  if (!space_->model()) return {};
  const Transform vehicle = space_->model()->body().world();
  const Sightline line = space_->camera.ray(screen);
  const Transform inside = vehicle.rigid_inverse();
  const Vec3 from = inside * line.origin, way = inside.direction(line.direction);
  // A line that runs almost level would divide by nearly zero and meet the height absurdly far
  // away, or nowhere.
  if (std::abs(way.y) < 1e-6) return {};
  const double distance = (height - from.y) / way.y;
  if (distance <= 0) return {};
  return from + way * distance;
}

// ---- What buttons show

void Workshop::refresh_buttons() {
  if (!frame_) return;
  undo_->set_disabled(!history.can_undo());
  redo_->set_disabled(!history.can_redo());
  const bool ready = production.blueprint() != nullptr;
  test_->set_disabled(!ready);
  // Only the one that leads on stands out.
  test_->set_variation(ready && !proposal ? "PrimaryAction" : "");
  // With a blueprint the test button stands out, without one the compile button. An open proposal
  // takes the emphasis from both, since it has to be answered first.
  compile_->set_variation(ready || proposal ? "" : "PrimaryAction");
  inside_->set_on(interior_open);
  view_row_->set_visible(interior_open);
  for (int i = 0; i < 3; ++i) views_[i]->set_on(interior_view == i);
  build_modes_[0]->set_on(build_level == 0);
  build_modes_[1]->set_on(build_level > 0);
  // Must make the same distinction as toggle_mirror(), or the button would show a different switch
  // from the one it flips.
  mirror_->set_on(page == "running" && RoadLayout::active(design) ? design.dict("road").flag("mirror")
                                                                  : mirror_enabled);
  show_hidden_->set_visible(!space_->external_hidden().empty());
  analyse_->set_on(navigation.analyzing());
}

void Workshop::show_actions(const Actions& actions) {
  pick_row_->set_visible(actions.modes);
  for (int i = 0; i < 3; ++i) pick_modes_[i]->set_on(int(selection.mode()) == i);
  // The player's wish to rotate stays in selection even when this part cannot be turned, so it
  // applies again to the next one that can.
  gizmo_->rotating = selection.rotating && actions.rotate;
  move_->set_on(!gizmo_->rotating);
  rotate_->set_on(gizmo_->rotating);
  part_tools_->set_visible(actions.transform);
  if (actions.transform) {  // hidden, they keep the room that they will need
    move_->set_visible(actions.move);
    // Shown along with moving rather than by its own flag: for a part that cannot be turned it is
    // only disabled, so the buttons beside it keep their places.
    rotate_->set_visible(actions.move);
    rotate_->set_disabled(!actions.rotate);
    remove_->set_text(actions.remove);
  }
  show_hidden_->set_visible(!space_->external_hidden().empty());
}

}  // namespace tess
