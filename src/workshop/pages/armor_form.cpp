/*
 * Lets the user pick the hull or a turret and one of its faces, then change that face's thickness,
 * material and joint, or take its panel out and put it back. draw() builds the page from
 * editor.selection and the structure's record, and the callbacks write to one of these before they
 * rebuild or refresh. A picked panel of a free structure is edited through Plan by panel id, while
 * other structures are edited through Armor by face number. refresh() only renews the figures and
 * the thickness colours, in labels that draw() has made.
 */
#include "workshop/pages/armor_form.hpp"

#include <algorithm>
#include <cmath>

#include "engine/core/text.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/cast.hpp"
#include "vehicle/structure/free.hpp"
#include "vehicle/structure/structure_operations.hpp"
#include "vehicle/weapons/weapon_layout.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/pages/armor_choices.hpp"
#include "workshop/planning/shape_operations.hpp"

namespace tess {

namespace {

constexpr int PLAIN_PROFILE = 8;  // planes of a structure without an outline of its own

// Planes 0 and 1 get no number and plane 2 starts at 01, so a structure with profile 12 shows
// plane_index 4 as "03". At a profile of 8 or less, or on a cast turret, no numbers are added.
std::string caption(const ArmorPanel& panel, std::string_view name, bool fitted, bool cast) {
  std::string text(name);
  if (panel.segment > 0 && panel.face >= Armor::FRONT && panel.face <= Armor::LOWER_REAR)
    text += panel.segment == 1 ? " · 下段" : " · 上段";
  if (!cast && panel.profile > PLAIN_PROFILE && panel.plane_index >= 2)
    text += Text::format(" · %02d", panel.plane_index - 1);
  return fitted ? text : text + " · 已拆除";
}

}  // namespace

bool ArmorForm::is_turret() const {
  return editor.selection.armor_host != 0;
}

Dict ArmorForm::structure() const {
  return editor.context().structure(editor.selection.armor_host);
}

// Tells whether face and face + 1 are edited as one plane. Front and rear of a turret always are;
// those of the hull only while both the upper and the lower value at that end are exactly 0.
bool ArmorForm::coplanar(int face) const {
  if (face != Armor::FRONT && face != Armor::REAR) return false;
  if (is_turret()) return true;
  const Dict hull = structure();
  const char* end = face == Armor::FRONT ? "front" : "rear";
  return hull.real(std::string(end) + "_upper") == 0 && hull.real(std::string(end) + "_lower") == 0;
}

std::string_view ArmorForm::face_name(int face) const {
  return Armor::names(is_turret(), face, coplanar(face));
}

ArmorPanels ArmorForm::outer_panels() const {
  ArmorPanels found;
  // Missing pieces are asked for so that a removed panel stays in the list and can be put back.
  // Ports are left out unless they are also structural_open.
  for (StructuralArmor::Piece& piece : StructuralArmor::pieces(editor.context(), {.include_missing = true})) {
    const bool opening = piece.panel.port && !piece.panel.structural_open;
    if (piece.host == editor.selection.armor_host && !opening) found.push_back(std::move(piece.panel));
  }
  return found;
}

// ---- The page

void ArmorForm::draw() {
  Column& page = editor.sections();
  Selection& selection = editor.selection;
  scale_ = draw_thickness_switch(editor);
  if (structure().empty()) selection.forget_all();  // that turret is gone

  std::vector<std::string> names;
  const std::vector<int> hosts = editor.kit.turret_ids(true);
  for (const int host : hosts)
    names.push_back("基础装甲 · " + WeaponLayout::label(editor.design, "turrets", host));
  // Entries of names and hosts share their index. The callback takes hosts by copy because it runs
  // after draw() has returned.
  UI::options(page, names, int(std::ranges::find(hosts, selection.armor_host) - hosts.begin()),
              [this, hosts](int entry) {
                // A picked face or panel belongs to the former host, so the selection is emptied
                // before the new host is stored.
                editor.selection.forget_all();
                editor.selection.armor_host = hosts[entry];
                editor.rebuild_form();
                refresh();
              });

  Dict structure = this->structure();
  if (Free::active(structure)) {
    UI::notice(page, "自由装甲以外表面作为几何基准，厚度向内计算。");
  } else {
    UI::options(page, Armor::DIRECTIONS, int(structure.whole("growth")),
                [this, structure](int entry) mutable {
                  structure.set("growth", double(entry));
                  editor.changed(false);
                });
  }
  readout_ = &UI::notice(page, "", UI::ACCENT);
  editor.kit.slider({.title = "统一基础厚度",
                     .value = structure.real("armor"),
                     .low = Armor::MIN_MM,
                     .high = Armor::MAX_MM,
                     .step = 1,
                     .unit = " mm",
                     .apply = [structure](double mm) { Armor::set_uniform(structure, mm); }});
  // Applies the base thickness already on record, without the slider having to move. The rebuild
  // lets the face slider below show its new value.
  UI::button(page, "应用统一厚度", [this, structure] {
    Armor::set_uniform(structure, structure.real("armor"));
    editor.changed();
    editor.rebuild_form();
  });
  draw_faces();
  // Must follow the creation of readout_ and the scale label, which start out empty and get their
  // text here.
  refresh();
}

void ArmorForm::draw_faces() {
  Column& page = editor.sections();
  const Selection& selection = editor.selection;
  const Dict structure = this->structure();
  const bool free = Free::active(structure), cast = is_turret() && Cast::uses(structure);

  struct Choice {
    int face, panel;
  };
  // choices and names are filled in step, so one list index serves both. Entry 0 stands for no
  // pick and stores -1 for face and panel.
  std::vector<Choice> choices{{-1, -1}};
  std::vector<std::string> names{"点选结构面"};
  int active = 0;
  for (const ArmorPanel& panel : outer_panels()) {
    const bool known =
        std::ranges::any_of(choices, [&](const Choice& choice) { return choice.panel == panel.panel; });
    if (known && (free || cast)) continue;  // a plate of many pieces
    // Read before push_back, so the size is the index this entry is about to get: 1 for the first
    // panel, behind the placeholder. Testing for 0 keeps the first match where several pieces
    // share a panel id.
    if (panel.panel == selection.armor_panel && active == 0) active = int(choices.size());
    const bool fitted = Armor::present(structure, panel.panel) && !panel.structural_open;
    choices.push_back({panel.face, panel.panel});
    names.push_back(caption(panel, face_name(panel.face), fitted, cast));
  }
  UI::options(page, names, active, [this, choices](int entry) {
    editor.selection.armor_face = choices[entry].face;
    editor.selection.armor_panel = choices[entry].panel;
    editor.rebuild_form();
    editor.selection.refresh();
    refresh();
  });
  // A pick may name a face without a panel. It then goes to draw_plane_face(), even in a free
  // structure, because draw_free_face() needs a panel id to find its piece.
  if (selection.armor_face < 0)
    UI::notice(page, "点选装甲面可单独更改厚度、材料和连接。");
  else if (free && selection.armor_panel >= 0)
    draw_free_face(selection.armor_face, selection.armor_panel);
  else
    draw_plane_face(selection.armor_face, selection.armor_panel);
}

// Its plates have armour of their own.
void ArmorForm::draw_free_face(int face, int panel) {
  const Dict structure = this->structure();
  const ArmorPanels pieces = Plan::pieces(structure, editor.selection.armor_host);
  // The first piece with this id supplies the values shown. If the picked id is no longer among
  // the pieces, no controls are drawn for it.
  const auto found = std::ranges::find(pieces, panel, &ArmorPanel::panel);
  if (found == pieces.end()) return;
  const bool fitted = Armor::present(structure, panel) && !found->port && !found->structural_open;
  UI::button(editor.sections(), (fitted ? "拆除 · " : "装回 · ") + std::string(face_name(face)),
             [this, panel] { toggle_panel(panel); });
  // A plate that is out offers only the button to put it back.
  if (!fitted) return;
  editor.kit.slider({.title = Text::format("%s厚度", face_name(face)),
                     .value = Armor::piece_mm(structure, *found),
                     .low = Armor::MIN_MM,
                     .high = Armor::MAX_MM,
                     .step = 1,
                     .unit = " mm",
                     .apply = [structure, panel, face](double mm) {
                       Plan::set_armor(structure, panel, face, Armor::THICKNESS, mm);
                     }});
  draw_armor_choices(editor, Armor::piece_material(structure, *found), Armor::piece_joint(structure, *found),
                     [this, structure, panel, face](Armor::Column column, int value) {
                       Plan::set_armor(structure, panel, face, column, value);
                       editor.changed();
                     });
}

void ArmorForm::draw_plane_face(int face, int panel) {
  const Dict structure = this->structure();
  // With no panel picked there is nothing to take out, but the face's values can still be edited
  // below.
  if (panel >= 0) {
    const bool fitted = Armor::present(structure, panel);
    UI::button(editor.sections(), (fitted ? "拆除 · " : "装回 · ") + std::string(face_name(face)),
               [this, panel] { toggle_panel(panel); });
    if (!fitted) return;
  }
  // coplanar() counts as 0 or 1 here. For the front of a turret last is FRONT + 1, so both loops
  // below write two faces and keep them equal; the values shown are read from the first.
  const int last = face + coplanar(face);
  editor.kit.slider({.title = Text::format("%s厚度", face_name(face)),
                     .value = Armor::thickness(structure, face),
                     .low = Armor::MIN_MM,
                     .high = Armor::MAX_MM,
                     .step = 1,
                     .unit = " mm",
                     .apply = [structure, face, last](double mm) {
                       for (int i = face; i <= last; ++i) Armor::set_plate(structure, i, mm);
                     }});
  draw_armor_choices(editor, Armor::material_at(structure, face), Armor::joint_at(structure, face),
                     [this, structure, face, last](Armor::Column column, int value) {
                       for (int i = face; i <= last; ++i) Armor::set_property(structure, i, column, value);
                       editor.changed();
                     });
}

// ---- Panels come and go

bool ArmorForm::remove() {
  // The result says only that a panel was picked. toggle_panel() also puts back a panel that is
  // already out, and reports a failed edit by its own message.
  if (editor.selection.armor_panel < 0) return false;
  toggle_panel(editor.selection.armor_panel);
  return true;
}

// Works in two ways: a free structure gets a changed mesh that is only presented as a proposal,
// while any other has its present flag flipped at once.
void ArmorForm::toggle_panel(int panel) {
  const Dict structure = this->structure();
  const int host = editor.selection.armor_host;
  if (Free::active(structure)) {
    const Free::Mesh mesh = Plan::edit_mesh(structure, host);
    const auto face = std::ranges::find(mesh.faces, panel, &Free::Mesh::Loop::id);
    if (face == mesh.faces.end()) return;
    using enum StructureOperations::Command::Kind;
    // The face's present state picks the command: an open face is restored, a closed one removed.
    // On an error no proposal is staged.
    const StructureOperations::Edit made =
        StructureOperations::edit(mesh, {.kind = face->open ? RESTORE : REMOVE, .ids = {panel}});
    if (!made) return editor.message(made.error);
    editor.proposal.present(Plan::stage(editor.context(), host, Plan::free_shape(structure, made.mesh)));
    return;
  }
  // Read before the flip, so the message below can tell which way the panel went.
  const bool fitted = Armor::present(structure, panel);
  Armor::set_present(structure, panel, !fitted);
  editor.selection.direct = true;
  if (fitted)
    editor.installed("已拆除结构面。可在结构面列表中装回。", "remove");
  else
    editor.installed("已装回结构面。", "mount");
}

// ---- Figures

void ArmorForm::refresh() {
  // Comes before the test of readout_, so the vehicle's colours follow the switch even when there
  // is no label for the figures.
  show_thickness(editor, scale_ ? &*scale_ : nullptr);
  if (!readout_) return;
  const Selection& selection = editor.selection;
  const StructuralArmor::Figures figures = StructuralArmor::figures(editor.context(), selection.armor_host);
  // Mass is turned from kilograms into tonnes, so 12500 reads as 12.50 t. Without a positive
  // volume the waiting text takes the place of both figures.
  std::string text = figures.volume > 0 ? Text::format("壳体质量 %.2f t · 内舱 %.2f m³", figures.mass * 0.001,
                                                       figures.volume)
                                        : std::string("等待安装或校验舱室。");
  const Dict structure = this->structure();
  const bool free = Free::active(structure);
  double mass = 0, mm = 0, slope = 0;
  // Mass adds up over the matching pieces, while mm and slope keep the values of the last one. A
  // free structure counts only the picked panel, others every fitted piece of the face. If none
  // matches, the three figures stay 0.
  for (const ArmorPanel& panel : outer_panels()) {
    if (panel.face != selection.armor_face || !Armor::present(structure, panel.panel) ||
        panel.structural_open)
      continue;
    if (free && panel.panel != selection.armor_panel) continue;
    mm = Armor::piece_mm(structure, panel);
    // The height part of a unit normal is the sine of the slope: 0 gives 0° for an upright plate
    // and 0.5 gives 30°. The cap at 1 keeps a rounding excess from making asin return NaN.
    slope = degrees(std::asin(std::min(1.0, std::abs(panel.normal.y))));
    // Square metres times millimetres times 0.001 gives cubic metres: 2 m² at 50 mm is 0.1 m³, or
    // 785 kg at a density of 7850.
    mass += Armor::area_center(panel.points, panel.triangles).area * mm * 0.001 *
            Armor::DENSITY[Armor::piece_material(structure, panel)];
  }
  if (selection.armor_face >= 0)
    text += Text::format("\n%.0f mm · 估重 %.0f kg · 倾角 %.0f°", mm, mass, slope);
  readout_->set_text(text);
}

}  // namespace tess
