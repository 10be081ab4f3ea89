/*
 * Places decorations on the vehicle and edits the selected one. A kind from the catalogue either
 * replaces that of the selected decoration, finds a free site by itself, or waits for a tap; a tap
 * becomes a seat on a plate, gun or container, or goes to the general placement. bind() ties a
 * part to its carrier, and finish() closes every placing: it updates the hosts, ends the waiting
 * and selects the part. Later edits change the record and then synchronise the component.
 */
#include "workshop/pages/decoration_form.hpp"

#include <algorithm>

#include "engine/core/text.hpp"
#include "engine/ui/controls/color_button.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/compiler/mounts.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/design/track_wheel_catalog.hpp"
#include "vehicle/design/tracks.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/hall/aids.hpp"
#include "workshop/planning/edit.hpp"

namespace tess {

namespace {

// Factors of the base size, applied to each axis.
constexpr double LEAST_STRETCH = 0.15, MOST_STRETCH = 5;
constexpr std::string_view SPARE_WHEEL = "spare_wheel", FIRST_WHEEL = "RW01";
// Kinds whose size is given as a length and two diameters instead of width, height and length.
constexpr std::string_view CYLINDERS[]{"log", "dec023", "canvas", "dec026", "dec042"};
// Open holders: things stand on their floor and not on top, see seat_in().
constexpr std::string_view BASKETS[]{"dec033", "dec034"};
constexpr std::string_view FLAGS[]{"dec070", "dec071"};

template <std::size_t N>
bool among(std::string_view kind, const std::string_view (&kinds)[N]) {
  return std::ranges::find(kinds, kind) != std::end(kinds);
}

// The base rests on a face; unless it follows it, it stays level.
Basis standing(const Vec3& normal, bool follows) {
  return follows ? standing_on(normal) : Basis(1.0);
}

}  // namespace

DecorationForm::DecorationForm(Workshop& workshop)
    : Form(workshop), catalog_(workshop), placement_(workshop) {
  catalog_.chosen = [this](const std::string& kind) { choose(kind); };
}

// Other things share the "accessories" array, so a part counts only if the catalogue knows its
// type.
Dict DecorationForm::selected() const {
  const Dict part = editor.selection.part("accessories");
  return Decor::has(part.text("type")) ? part : Dict();
}

// open_ is left alone, so the catalogue stays open or closed as the player had it.
void DecorationForm::reset() {
  placement_.cancel();
  exchange_ = false;
}

// ---- The page

void DecorationForm::draw() {
  // While a tap is awaited, its instructions and answers take the place of the whole page.
  if (waits_for_tap()) return draw_waiting();
  Column& page = editor.sections();
  const bool decorated = std::ranges::any_of(records(editor.design, "accessories"),
                                             [](const Dict& part) { return Decor::has(part.text("type")); });
  if (decorated) {
    UI::button(page, open_ ? "收起装饰目录" : "装饰目录", [this] {
      open_ = !open_;
      exchange_ = false;
      editor.rebuild_form(true);
    });
  }
  if (open_ || !decorated) {
    // With nothing to edit the catalogue is shown even when closed, and an old selection is
    // dropped.
    if (!decorated) editor.selected = -1;
    if (exchange_) UI::notice(page, "选择新母胚 · 保留安装位置", UI::ACCENT);
    return catalog_.draw();
  }
  const Dict part = editor.kit.part_list("accessories", [](const Dict& each, int) {
    const std::string kind = each.text("type");
    return std::string(Decor::has(kind) ? Addons::spec(kind)->name : "");
  });
  if (!part.empty()) draw_details(part);
}

void DecorationForm::draw_waiting() {
  Column& page = editor.sections();
  UI::notice(page, Text::format("%s · 点选安装面", Addons::spec(placement_.kind())->name), UI::ACCENT);
  // With snapping on, a new decoration comes to this page only after place_by_itself() has failed,
  // hence the other text.
  UI::notice(page, editor.snap_enabled && placement_.moving() < 0
                       ? "未找到合适的空位。点选车体、炮塔、炮管或储物篮。"
                       : "点击车体、炮塔、炮管或储物篮。");
  Row& row = FormKit::answers(page);
  UI::button(row, "自由放置", [this] { place_free(); }).expand();
  UI::quiet(UI::button(row, "取消", [this] { editor.stop_waiting(); })).expand();
}

// ---- A kind from the catalogue

void DecorationForm::choose(const std::string& kind) {
  // A swap adds no part, so it comes before the question whether there is room.
  if (exchange_ && !selected().empty()) return exchange(kind);
  if (!editor.kit.has_room("accessories")) return;
  open_ = false;
  // With snapping, a free site is tried first; the wait for a tap is the fallback.
  if (editor.snap_enabled && place_by_itself(kind)) return;
  placement_.start(kind);
}

void DecorationForm::exchange(const std::string& kind) {
  Dict part = selected();
  // Must happen while the part still has its old type: if the new kind cannot hold anything, what
  // stands in the old one is released first.
  if (!Decor::support(kind)) Addons::release_contents(editor.design, part, *Plate::frames(editor.context()));
  part.set("type", kind);
  // Options of the former kind; left in the record they would apply to a kind that they were not
  // chosen for.
  for (const char* key :
       {"decor_wheel", "decor_dual", "decor_links", "decor_track", "decor_track_long", "decor_flag"})
    part.remove(key);
  if (kind == SPARE_WHEEL) part.set("decor_wheel", FIRST_WHEEL);
  exchange_ = open_ = false;
  DecorationCatalog::used(kind);
  editor.selection.sync_component();
  editor.installed("已更换装饰母胚", "mount");
}

// Tries to put the kind on a free site without a tap. False means that nothing was added and the
// caller has to wait for one.
bool DecorationForm::place_by_itself(const std::string& kind) {
  editor.look_from_outside();
  // The obstacles are read from the scene, so there must be a model.
  if (!editor.space().model()) return false;
  const Obstacles taken = decoration_obstacles(editor.space());
  const Shared<MountFrames> frames = Plate::frames(editor.context());
  const auto free_site = [&](std::span<const Box> occupied) {
    return Mounts::decoration_site(kind, *frames, occupied, taken.turrets);
  };
  std::optional<MountSpot> site;
  if (editor.mirror_enabled) {  // its twin needs room, too
    std::vector<Box> both = taken.occupied;
    for (const Box& box : taken.occupied) {
      // Mirroring can swap the lower and the upper end of an axis: 0.2 to 0.5 becomes -0.5 to
      // -0.2. Both corners are therefore added to an empty box, which sorts them again.
      both.emplace_back().add(mirrored(box.low));
      both.back().add(mirrored(box.high));
    }
    site = free_site(both);
  }
  // If no site has room for the twin as well, one that is free on its own side will do.
  if (!site) site = free_site(taken.occupied);
  if (!site || !Mounts::add_accessory(editor.design, kind, site)) return false;
  // The new part was added at the end of the array.
  editor.selected = int(editor.design.array("accessories").size()) - 1;
  finish(Text::format("已吸附到%s的空位，可继续微调",
                      WeaponLayout::label(editor.design, "turrets", site->frame->host)));
  return true;
}

void DecorationForm::place_free() {
  // Copied, because finish() cancels the placement that holds it.
  const std::string kind = placement_.kind();
  if (placement_.moving() >= 0) {
    editor.selected = placement_.moving();
    const Dict part = selected();
    // The pose is worked out while the part is still bound, so it stays at the same spot once it
    // is free.
    Addons::unbind(part, Addons::pose(part, *Plate::frames(editor.context()), editor.context()));
    return finish();
  }
  if (!Mounts::add_accessory(editor.design, kind)) return;
  editor.selected = int(editor.design.array("accessories").size()) - 1;
  finish(placed_text(selected()));
}

// The end of every way of placing. It expects editor.selected to be the placed part, and callers
// must have read kind() and moving() from placement_ before, as it cancels that.
void DecorationForm::finish(std::string_view said) {
  Dict part = selected();
  const std::string kind = part.text("type");
  if (kind == SPARE_WHEEL && !part.has("decor_wheel")) part.set("decor_wheel", FIRST_WHEEL);
  // Comes after the binding and before the selection, so that the component is made from
  // up-to-date hosts.
  Addons::update_decoration_hosts(editor.design);
  DecorationCatalog::used(kind);
  open_ = false;
  placement_.cancel();
  editor.selection.select(editor.selected);
  editor.selection.sync_component();
  editor.installed(said, "mount");
}

// ---- Where a tap puts it

bool DecorationForm::tap(const Vec2& at) {
  if (!waits_for_tap()) return false;
  const ScenePick hit = pick_part(editor.space(), at);
  Array accessories = editor.design.make_array("accessories");
  // A decoration that moves may not go onto another accessory that it cannot follow. The tap is
  // used up and the waiting goes on.
  if (hit.kind == ScenePick::Kind::PART && hit.collection == "accessories" && placement_.moving() >= 0 &&
      hit.index != placement_.moving() &&
      !Addons::can_follow(editor.design, accessories.dict(std::size_t(placement_.moving())),
                          accessories.dict(std::size_t(hit.index)))) {
    editor.message("请选择另一处安装面。");
    return true;
  }
  if (const std::optional<Seat> seat = seat_on(hit, at)) {
    if (placement_.moving() >= 0) {
      editor.selected = placement_.moving();
    } else {
      // Just a type and a position; the carrier and the pose are added by bind() below.
      accessories.push(Dict{{"type", placement_.kind()}, {"p", numbers(seat->pose.origin)}});
      editor.selected = int(accessories.size()) - 1;
    }
    bind(selected(), *seat);
    finish();
    return true;
  }

  const std::optional<int> placed = placement_.place(at);
  // Nothing was hit that could carry it: the form goes on waiting and still uses up the tap.
  if (!placed) return true;
  editor.selected = *placed;
  // Without snapping the part keeps the point that place() found but takes the axes of its host
  // instead of the slope of the face.
  if (!editor.snap_enabled) {  // it stands level
    const Dict part = selected();
    const Vec3 point = Addons::pose(part, *Plate::frames(editor.context()), editor.context()).origin;
    const int host = Addons::host(part);
    bind(part, {.host = host, .pose = {WeaponLayout::host_pose(editor.context(), host).basis, point}});
  }
  finish();
  return true;
}

// Finds a seat on added armour, on a gun or in a holder. For everything else it returns nothing,
// and tap() goes on to the general placement.
std::optional<DecorationForm::Seat> DecorationForm::seat_on(const ScenePick& hit, const Vec2& at) {
  const Dict& design = editor.design;
  const bool follows = editor.snap_enabled;
  if (hit.kind == ScenePick::Kind::ADD_ON) {
    // For a hit on added armour, face is the index of the plate in "armor".
    const Dict plate = design.array("armor").dict(std::size_t(hit.face));
    return Seat{.host = mount_host(plate), .pose = {standing(hit.normal, follows), hit.point}};
  }
  if (hit.kind != ScenePick::Kind::PART) return {};
  const Dict part = design.array(hit.collection).dict(std::size_t(std::max(0, hit.index)));
  // Machine guns carry no decorations: they drop through to the test for accessories and are
  // turned down there.
  if (hit.collection == "guns" && !is_machine_gun(part)) {
    return Seat{.carrier = Addons::Carrier::GUN,
                .target = id_of(part),
                .host = host_of(part),
                .pose = {standing(hit.normal, follows), hit.point}};
  }
  // A decoration that moves cannot become its own carrier.
  if (hit.collection != "accessories" || hit.index == placement_.moving()) return {};
  return Decor::support(part.text("type")) ? seat_in(part, at) : std::nullopt;
}

// On the floor of a basket, or on a container's lid.
std::optional<DecorationForm::Seat> DecorationForm::seat_in(const Dict& holder, const Vec2& at) {
  const Transform frame = Addons::pose(holder, *Plate::frames(editor.context()), editor.context());
  const Vec3 size = Addons::base_size(holder) * Addons::stretch(holder);
  // Measured from the base. A basket stretched to twice its height has its floor at 0.11 m; a
  // container is used at its full height.
  double height = among(holder.text("type"), BASKETS) ? 0.055 * Addons::stretch(holder).y : size.y;
  // Holders that do not stand on their origin have it at half height, so a lid 0.4 m above the
  // base lies at 0.2.
  if (!Addons::stands(holder)) height -= size.y / 2;

  Vec3 point(0, height, 0);
  // Takes the tap's ray from the world into the holder's own axes, where the floor or lid is a
  // plane of constant height.
  const Transform inside = (editor.space().model()->body().world() * frame).rigid_inverse();
  const Sightline line = editor.space().camera.ray(at);
  const Vec3 from = inside * line.origin, way = inside.direction(line.direction);
  // Cuts the ray with that plane: from a height of 2.0 and with a slope of -0.8, a lid at 0.4 is
  // reached after 2 units. A ray nearly level with the plane would meet it far away, so the middle
  // is kept.
  if (std::abs(way.y) > 0.01) point = from + way * ((height - from.y) / way.y);
  // Keeps a margin to the rim: on a holder 1 m wide the seat stays within 0.43 m of the middle.
  point.x = std::clamp(point.x, -0.43 * size.x, 0.43 * size.x);
  point.z = std::clamp(point.z, -0.38 * size.z, 0.38 * size.z);
  return Seat{.carrier = Addons::Carrier::STORAGE,
              .target = Addons::identify(editor.design, holder),
              .host = Addons::host(holder),
              .pose = {editor.snap_enabled ? frame.basis : Basis(1.0), frame * point}};
}

void DecorationForm::bind(Dict part, const Seat& seat) {
  // The carrier's own place is asked of the part, once it belongs to it.
  const Dict probe{{"type", part["type"]},
                   {"decor_carrier", Addons::CARRIERS[seat.carrier]},
                   {"decor_target", seat.target},
                   {"decor_host", seat.host},
                   {"decor_local", numbers(Vec3(0.0))}};
  const Transform carrier = Addons::carrier(probe, editor.context(), *Plate::frames(editor.context()));
  // The pose is given in the vehicle's axes; the carrier's place is passed along so that the part
  // can be held relative to it.
  Addons::bind(part, seat.carrier, seat.target, seat.host, carrier, seat.pose);
}

// ---- The selected one

std::string DecorationForm::carrier_name(const Dict& part) const {
  if (part.is("decor_carrier", "gun"))
    return WeaponLayout::label(editor.design, "guns", int(part.whole("decor_target")));
  // If the holder no longer exists, the name of the host below is used instead.
  if (part.is("decor_carrier", "storage")) {
    const Dict holder = Addons::decoration_by_id(editor.design, int(part.whole("decor_target")));
    if (!holder.empty()) return std::string(Addons::spec(holder.text("type"))->name);
  }
  return WeaponLayout::label(editor.design, "turrets", Addons::host(part));
}

void DecorationForm::draw_details(const Dict& part) {
  Column& page = editor.sections();
  UI::notice(page, Text::format("%s · %.1f kg", carrier_name(part), Addons::mass(part)));
  draw_carrier(part);
  Row& row = UI::row(page);
  UI::button(row, "换母胚", [this] {
    exchange_ = open_ = true;
    editor.rebuild_form(true);
  }).expand();
  UI::button(row, "换安装面", [this, part] {
    // Passing the index makes this a move of the existing part; choose() starts without one for a
    // new part.
    placement_.start(part.text("type"), editor.selected);
  }).expand();
  UI::button(row, "复制", [this] { placement_.copy_selected("已复制装饰"); }).expand();
  draw_color(part);
  draw_options(part);
  draw_size(part);
  editor.kit.position(part);
  editor.kit.rotation_fields(part);
  editor.kit.remove("拆除选中装饰");
}

void DecorationForm::draw_carrier(const Dict& part) {
  using enum Addons::Carrier;
  // seats and names run in step; the first entry, a default Seat, is the hull.
  std::vector<Seat> seats{{}};
  std::vector<std::string> names{"车体"};
  for (const int turret : editor.kit.turret_ids(false)) {
    seats.push_back({.host = turret});
    names.push_back(WeaponLayout::label(editor.design, "turrets", turret));
  }
  for (const Dict& gun : records(editor.design, "guns")) {
    if (is_machine_gun(gun)) continue;
    seats.push_back({.carrier = GUN, .target = id_of(gun), .host = host_of(gun)});
    names.push_back("随动 · " + WeaponLayout::label(editor.design, "guns", id_of(gun)));
  }
  const Addons::Carrier now = part.is("decor_carrier", "gun")       ? GUN
                              : part.is("decor_carrier", "storage") ? STORAGE
                                                                    : BODY;
  // All three must agree, as a gun and its turret have the same host.
  auto active = std::ranges::find_if(seats, [&](const Seat& seat) {
    return seat.carrier == now && seat.target == part.whole("decor_target") &&
           seat.host == Addons::host(part);
  });
  const int chosen = int(active - seats.begin());
  // Containers are not offered here, so a part in one gets an extra entry behind the seats. With
  // hull, one turret and one gun it has index 3.
  if (active == seats.end()) names.emplace_back("随动 · 当前储物件");
  UI::options(editor.sections(), names, chosen, [this, part, seats](int entry) {
    // The extra entry has no seat: choosing it leaves the binding as it is.
    if (std::size_t(entry) >= seats.size()) return;
    Seat seat = seats[entry];
    seat.pose = Addons::pose(part, *Plate::frames(editor.context()), editor.context());  // it stays there
    bind(part, seat);
    Addons::update_decoration_hosts(editor.design);
    editor.selection.sync_component();
    editor.installed("已更新装饰跟随组件");
  });
}

void DecorationForm::draw_color(Dict part) {
  const std::string kind = part.text("type");
  const bool original = std::ranges::find(Decor::ORIGINAL_MODELS, kind) != Decor::ORIGINAL_MODELS.end();
  // These kinds are not given a colour of their own here.
  if (Decor::track_stowage(kind) || kind == SPARE_WHEEL || original) return;
  Row& row = UI::row(editor.sections());
  UI::label(row, "主体颜色").expand();
  ColorButton& button = row.add<ColorButton>("DecorationColor");
  button.set_minimum_size({76, 44});
  // White stands for a decoration without a stored colour.
  button.set_color(part["decor_color"].color({1, 1, 1}));
  // Opening and closing the picker bracket the edit, so the many changes made while a colour is
  // dragged become one step in the history.
  button.opened.connect([this] { editor.history.begin_edit(); });
  button.changed.connect([this, part](const Color& color) mutable {
    part.set("decor_color", color.hex());
    editor.selection.sync_component();
    editor.changed();
  });
  button.closed.connect([this] { editor.history.finish_edit(); });
}

void DecorationForm::draw_options(Dict part) {
  const std::string kind = part.text("type");
  const bool antenna = kind == "antenna";
  if (antenna) {
    editor.kit.slider({.title = "天线杆长度",
                       .value = part.real("length", 1.28),
                       .low = 0.45,
                       .high = 2.45,
                       .unit = " m",
                       .apply = [this, part](double value) mutable {
                         part.set("length", value);
                         editor.selection.sync_component();
                       }});
  }
  if (antenna || Decor::flexible(kind)) {
    editor.kit.slider({.title = "弹性摆动强度",
                       .value = part.real("antenna_strength", 1) * 100,
                       .low = 0,
                       .high = 200,
                       .step = 1,
                       .unit = "%",
                       .apply = [this, part](double value) mutable {
                         // Stored as a factor: 150% on the slider is 1.5.
                         part.set("antenna_strength", value * 0.01);
                         editor.selection.sync_component();
                       }});
  }
  if (kind == SPARE_WHEEL) draw_spare_wheel(part);
  if (Decor::track_stowage(kind)) draw_track_links(part);
  static constexpr std::string_view PATTERNS[]{"经典配色", "单色", "菱形图案"};
  if (among(kind, FLAGS)) editor.kit.choice(part, "decor_flag", PATTERNS);
}

void DecorationForm::draw_either(Dict part, const char* key, const std::vector<std::string>& names) {
  // The flag serves as the index: false is the first name, true the second.
  UI::options(editor.sections(), names, part.flag(key), [this, part, key](int entry) mutable {
    part.set(key, entry == 1);
    editor.selection.sync_component();
    editor.changed();
  });
}

void DecorationForm::draw_spare_wheel(Dict part) {
  std::vector<std::string> ids{""}, names{"经典轮组"};
  for (const TrackWheelCatalog::Model& model : TrackWheelCatalog::MODELS) {
    // The catalogue also holds wheels for other places on the track; only road wheels are offered
    // as spares.
    if (!model.id.starts_with(TrackWheelCatalog::PREFIXES[TrackWheelCatalog::Role::ROAD])) continue;
    ids.emplace_back(model.id);
    names.emplace_back(model.name);
  }
  const auto found = std::ranges::find(ids, part.text("decor_wheel"));
  UI::options(editor.sections(), names, int(found - ids.begin()), [this, part, ids](int entry) mutable {
    // The classic set is expressed by the absence of a wheel, so the single or double choice goes
    // with it.
    if (entry == 0) {
      part.remove("decor_wheel");
      part.remove("decor_dual");
    } else {
      part.set("decor_wheel", ids[entry]);
    }
    editor.selection.sync_component();
    editor.changed();
    // The choice between single and double depends on whether a wheel is set.
    editor.rebuild_form();
  });
  if (part.has("decor_wheel")) draw_either(part, "decor_dual", {"单轮", "双轮"});
}

void DecorationForm::draw_track_links(Dict part) {
  const bool classic = part.is("type", "spare");
  // The profile that a part without an entry of its own starts with depends on its kind.
  editor.kit.choice(part, "decor_track", UI::names(Tracks::PROFILES), "", classic ? 0 : 1);

  std::vector<std::string> links;
  for (int count = 1; count <= 12; ++count) links.push_back(Text::format("%d 节", count));
  // Entry 0 means one link, so counts and entries differ by one: the classic default of 5 links is
  // entry 4.
  UI::options(editor.sections(), links, int(part.whole("decor_links", classic ? 5 : 7)) - 1,
              [this, part](int entry) mutable {
                part.set("decor_links", double(entry + 1));
                editor.selection.sync_component();
                editor.changed();
              });
  draw_either(part, "decor_track_long", {"横向排列", "纵向排列"});
}

void DecorationForm::draw_size(Dict part) {
  const std::string kind = part.text("type");
  // One slider for the size. It shows metres or a factor, and stretched() turns its value into
  // factors for all three axes. A base of 0.8 m gives a range from 0.12 to 4 m.
  const auto row = [&](const char* title, double value, double base, double step, const char* unit,
                       std::function<Vec3(double)> stretched) {
    editor.kit.slider({.title = title,
                       .value = value,
                       .low = base * LEAST_STRETCH,
                       .high = base * MOST_STRETCH,
                       .step = step,
                       .unit = unit,
                       .apply =
                           [this, part, stretched = std::move(stretched)](double next) mutable {
                             const Vec3 factors =
                                 glm::clamp(stretched(next), Vec3(LEAST_STRETCH), Vec3(MOST_STRETCH));
                             part.set("stretch", numbers(factors));
                             // The stretch now holds the whole size, so an older single factor
                             // must not remain beside it.
                             part.remove("scale");
                             editor.selection.sync_component();
                           },
                       .after_edit = [this] { editor.rebuild_form(); }});
  };
  const Vec3 stretch = Addons::stretch(part), size = Addons::base_size(part);
  // Shows the factor of the first axis. Moving it sets all three alike, which gives up any uneven
  // stretch.
  row("等比例缩放", stretch.x, 1, 0.01, "×", [](double value) { return Vec3(value); });
  // Its rod length has a slider of its own in draw_options().
  if (kind == "antenna") return;
  constexpr const char* BOX[]{"宽度", "高度", "长度"};
  constexpr const char* CYLINDER[]{"轴向长度", "垂直直径", "横向直径"};
  for (int axis = 0; axis < 3; ++axis) {
    const double base = size[axis];
    row((among(kind, CYLINDERS) ? CYLINDER : BOX)[axis], base * stretch[axis], base, 0.001, " m",
        [part, axis, base](double value) {
          // Reads the present stretch at each step, so the other two axes keep theirs. With a base
          // of 0.8 m, a value of 1.2 m sets this axis to 1.5.
          Vec3 factors = Addons::stretch(part);
          factors[axis] = value / base;
          return factors;
        });
  }
}

}  // namespace tess
