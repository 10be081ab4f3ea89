/*
 * Lays liners on the inner walls of a host and edits those installed. A method and, where needed,
 * walls or a region are chosen first; candidates() turns them into liners, stage() resolves these
 * into a preview, and apply() hands the preview to InteriorTools, which installs and selects them.
 * Until then the design is unchanged. staged_, chosen_ and picking_ hold the state between redraws
 * of the form, so callbacks change them first and rebuild after.
 */
#include "workshop/pages/liner_laying.hpp"

#include <algorithm>

#include "engine/core/text.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/weapon_layout.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/pages/interior_tools.hpp"

namespace tess {

using namespace InteriorLayout;

namespace {

// The picker's entry number is stored as method_ as it is, so the order must be that of the method
// constants.
constexpr std::string_view METHODS[]{"手动安装", "单面铺设", "多面铺设", "区域铺设", "整体铺设"};

std::string title(const Site& site) {
  return Text::format("%s · %s", Hull::WALL_NAMES[site.face], site.id);
}

// The host counts too, because walls are looked up for one host at a time and an id alone does not
// tell which.
bool lies_on(const Dict& liner, int host, std::string_view site) {
  return liner.is("surface", site) && liner.whole("host") == host;
}

}  // namespace

void LinerLaying::drop_preview() {
  staged_.clear();
}
// Forgets the chosen walls as well, while drop_preview() keeps them for another try.
void LinerLaying::drop() {
  staged_.clear();
  chosen_.clear();
  picking_ = false;
  status_.clear();
}

// ---- New ones

void LinerLaying::draw() {
  Workshop& editor = tools_.workshop();
  Column& sections = editor.sections();
  UI::options(sections, METHODS, method_, [this](int method) {
    method_ = method;
    // This also empties chosen_, so several walls picked for one method can't be carried into the
    // one that allows a single wall.
    tools_.clear_previews();
    tools_.rebuild();
  });
  if (method_ == BY_HAND) {
    UI::prominent(UI::button(sections, "手动添加衬层", [this] {
      // The empty site makes it a free liner, placed by position and angles.
      tools_.add(liner(tools_.kind(), tools_.host, {}, tools_.middle(tools_.host)));
    }));
    return;
  }
  const Shared<Sites> sites = surfaces(tools_.context(), tools_.host);
  const bool by_site = method_ == ONE_WALL || method_ == WALLS;
  if (by_site && !sites->empty()) draw_sites(*sites);
  if (method_ == REGION && !draw_regions()) return;

  if (staged_.empty()) {
    UI::button(sections, "预览铺设", [this] {
      // Needs walls on this host and, for the two methods that go by wall, at least one chosen.
      stage();
    }).set_disabled(sites->empty() || (by_site && chosen_.empty()));
  } else {
    Row& row = FormKit::answers(sections);
    UI::prominent(UI::button(row, "确认应用", [this] { apply(); }));
    UI::quiet(UI::button(row, "取消预览", [this] {
      // The chosen walls stay, so the preview can be made again at once.
      drop_preview();
      status_.clear();
      tools_.rebuild();
    }));
  }
  if (!status_.empty()) UI::notice(sections, status_, UI::ACCENT);
}

void LinerLaying::draw_sites(const Sites& sites) {
  Workshop& editor = tools_.workshop();
  std::vector<std::string> entries{chosen_.empty()    ? "选择内部参考面"
                                   : method_ == WALLS ? Text::format("已选 %d 个参考面", chosen_.size())
                                                      : "清除选择"};
  // The first entry is a heading or "clear", not a wall. The empty id in front keeps entry numbers
  // and ids in step.
  std::vector<std::string> ids{""};
  int shown = 0;
  for (const auto& [id, site] : sites) {
    const bool chosen = std::ranges::find(chosen_, id) != chosen_.end();
    // With several walls the picker stays on the heading, and picking an entry adds or removes
    // that wall.
    if (chosen && method_ == ONE_WALL) shown = int(ids.size());
    entries.push_back((chosen ? "✓ " : "") + title(site));
    ids.push_back(id);
  }
  UI::options(editor.sections(), entries, shown, [this, ids](int entry) {
    if (entry > 0) return toggle(ids[entry]);
    // Toggling the chosen wall once more removes it. With several walls the heading does nothing.
    if (method_ == ONE_WALL && !chosen_.empty()) toggle(std::string(chosen_.front()));
  }).set_ellipsis(true);
  editor.kit.toggle("点选车身内表面", picking_, [this, &editor](bool on) {
    picking_ = on;
    editor.selection.refresh();
  });
}

// False: there are none.
bool LinerLaying::draw_regions() {
  Column& sections = tools_.workshop().sections();
  std::vector<std::string> names;
  std::vector<int> ids;
  for (const Dict& region : records(items(tools_.workshop().design, REGIONS))) {
    names.push_back(region.text("name"));
    ids.push_back(id_of(region));
  }
  if (ids.empty()) {
    UI::notice(sections, "当前没有规划区域。也可切换为单面、多面或整体铺设。");
    return false;
  }
  auto found = std::ranges::find(ids, region_);
  if (found == ids.end()) found = ids.begin();
  // Stored even if nobody picks an entry, because candidates() reads region_. A region deleted
  // since gives way to the first one.
  region_ = *found;
  UI::options(sections, names, int(found - ids.begin()), [this, ids](int entry) {
    region_ = ids[entry];
    drop_preview();
    tools_.rebuild();
  });
  return true;
}

void LinerLaying::toggle(const std::string& site) {
  const bool chosen = std::ranges::find(chosen_, site) != chosen_.end();
  const std::string id = site;  // it may be one of those that go
  // Whether it was chosen had to be found out before this. With A chosen, B leaves just B, while A
  // again leaves none.
  if (method_ == ONE_WALL) chosen_.clear();
  if (chosen)
    std::erase(chosen_, id);
  else
    chosen_.push_back(id);
  drop_preview();
  status_ = Text::format("已选 %d 个参考面", chosen_.size());
  tools_.rebuild();
}

std::vector<Dict> LinerLaying::candidates(const Sites& sites) const {
  if (method_ == REGION) {
    const Dict region = by_id(tools_.workshop().design, REGIONS, region_);
    // The region may have been deleted since the form was drawn; there is then nothing to lay.
    if (region.empty()) return {};
    return InteriorGeometry::region_linings(tools_.context(), tools_.host, sites, region, tools_.kind());
  }
  std::vector<Dict> whole;
  // One liner for each wall of the host, whatever is chosen; the other methods take the chosen
  // walls.
  if (method_ == ALL)
    for (const auto& [id, site] : sites) whole.push_back(liner(tools_.kind(), tools_.host, id));
  else
    for (const std::string& id : chosen_) whole.push_back(liner(tools_.kind(), tools_.host, id));
  return whole;
}

void LinerLaying::stage() {
  drop_preview();
  const Shared<Sites> sites = surfaces(tools_.context(), tools_.host);
  const Array installed = items(tools_.workshop().design, LINERS);
  int same = 0, overlapping = 0;
  double area = 0;
  for (const Dict& candidate : candidates(*sites)) {
    bool repeated = false, covered = false;
    for (const Dict& known : records(installed)) {
      if (!lies_on(known, tools_.host, candidate.text("surface"))) continue;
      covered = true;
      // Same wall, same share of it and no twist: that is a repeat, even if the kind differs. A
      // twisted one lies differently, so it counts as a possible overlap instead.
      repeated |= known["uv"] == candidate["uv"] && known.real("twist") == 0;
    }
    if (repeated) {
      ++same;
      continue;
    }
    if (covered) ++overlapping;
    // It goes on instead of stopping, so that repeats and overlaps are still counted for the
    // status. With a limit of 12 and 10 installed, two are staged and the rest are just counted.
    if (int(installed.size() + staged_.size()) >= MAX_LINERS) continue;
    std::optional<Fitting> fitting = resolve(tools_.context(), LINERS, candidate);
    // What can't be resolved is left out of the preview, its number of pieces and its area.
    if (!fitting) continue;
    area += fitting->area;
    staged_.push_back(std::move(*fitting));
  }
  status_ = Text::format("%s · 预览 %d 片 · %.2f m²\n已跳过 %d 片相同铺设 · %d 面可能重叠",
                         WeaponLayout::label(tools_.workshop().design, "turrets", tools_.host),
                         staged_.size(), area, same, overlapping);
  tools_.rebuild();
}

void LinerLaying::apply() {
  std::vector<Dict> liners;
  for (const Fitting& fitting : staged_) liners.push_back(fitting.part);
  // The parts are already taken out above. The preview must be empty before install(), which
  // rebuilds the form: otherwise the buttons to confirm and cancel would still be there.
  staged_.clear();
  picking_ = false;
  status_ = Text::format("已铺设 %d 片衬层", liners.size());
  tools_.install(liners);
}

// ---- An installed one

void LinerLaying::draw_liner(Dict liner) {
  Workshop& editor = tools_.workshop();
  Column& sections = editor.sections();
  const std::int64_t kind = std::ranges::find(LINER_IDS, liner.text("kind")) - LINER_IDS.begin();
  UI::options(sections, LINER_NAMES, int(kind), [this, liner](int entry) mutable {
    liner.set("kind", LINER_IDS[entry]);
    tools_.changed();
  });
  Row& finish = UI::row(sections);
  UI::label(finish, "内构颜色").expand();
  tools_.color_picker(finish, liner, "finish");

  const Shared<Sites> sites = surfaces(tools_.context(), int(liner.whole("host")));
  draw_surface(liner, *sites);
  // The fields below set a share of a wall, which a free liner doesn't have.
  if (liner.text("surface").empty()) return;

  struct Share {
    std::string_view title;
    double low, high;
  };
  // The order is that of the numbers in "uv", as the loop uses one index for both.
  constexpr Share SHARES[]{{"覆盖横向中心", -0.5, 1.5},
                           {"覆盖纵向中心", -0.5, 1.5},
                           {"覆盖宽度比例", 0.03, 1.5},
                           {"覆盖高度比例", 0.03, 1.5}};
  for (std::size_t i = 0; i < 4; ++i) {
    editor.kit.slider({.title = std::string(SHARES[i].title),
                       .value = liner.array("uv").real(i),
                       .low = SHARES[i].low,
                       .high = SHARES[i].high,
                       .apply = [liner, i](double value) { liner.array("uv").set(i, value); },
                       .on_change = [this] { tools_.changed(); }});
  }
  editor.kit.slider({.title = "沿面旋转",
                     .value = liner.real("twist"),
                     .low = -180,
                     .high = 180,
                     .step = 0.1,
                     .unit = "°",
                     .apply = [liner](double value) mutable { liner.set("twist", value); },
                     .on_change = [this] { tools_.changed(); }});
  UI::quiet(UI::button(sections, "删除此面所有衬层", [this, liner] {
    // Both are copied out first, because the liner they come from is among those removed. Its id
    // stays selected until draw() finds it gone and takes the last liner.
    const std::string site = liner.text("surface");
    const int host = int(liner.whole("host"));
    remove_records(items(tools_.workshop().design, LINERS),
                   [&](const Dict& other) { return lies_on(other, host, site); });
    tools_.changed();
    tools_.rebuild();
  }));
}

void LinerLaying::draw_surface(const Dict& liner, const Sites& sites) {
  Column& sections = tools_.workshop().sections();
  const std::string surface = liner.text("surface");
  // The liner keeps the id of the lost wall until another is chosen; meanwhile the picker shows
  // the entry for free placement.
  if (!surface.empty() && !sites.contains(surface))
    UI::notice(sections, "参考面已移除。选择当前结构上的新参考面即可重新贴合。", UI::ACCENT);
  std::vector<std::string> entries{"独立放置"}, ids{""};
  int shown = 0;
  for (const auto& [id, site] : sites) {
    if (id == surface) shown = int(ids.size());
    entries.push_back(title(site));
    ids.push_back(id);
  }
  UI::options(sections, entries, shown, [this, liner, ids](int entry) {
    Dict moved = liner;
    // Looked up again, because the walls may have changed since the form was drawn and its list is
    // gone by the time of the click.
    const Shared<Sites> walls = surfaces(tools_.context(), int(liner.whole("host")));
    const auto before = walls->find(liner.text("surface"));
    // Leaving a wall turns its center and direction into position and angles. If the wall no
    // longer exists, the liner's stored values are used as they are. The old surface has to be
    // found before it is overwritten below.
    if (entry == 0 && before != walls->end()) {  // it stays where it was
      const Angles turned = angles_of(before->second.basis);
      moved.set("p", numbers(before->second.center));
      moved.set("angles", numbers(Vec3(turned.tilt, turned.yaw, turned.roll)));
    }
    moved.set("surface", ids[entry]);
    tools_.changed();
    tools_.rebuild();
  }).set_ellipsis(true);
}

// ---- The picture

void LinerLaying::draw_walls() {
  tools_.view.previews(staged_, true);
  const DesignContext& context = tools_.context();
  const Transform pose = WeaponLayout::host_pose(context, tools_.host);
  const Shared<Sites> sites = surfaces(context, tools_.host);
  for (const std::string& id : chosen_) {
    const auto site = sites->find(id);
    // A chosen wall may vanish when the structure changes; it is then not drawn, but stays in
    // chosen_.
    if (site == sites->end()) continue;
    const std::vector<Vec3>& corners = site->second.triangles;
    std::vector<Vec3> lines;
    for (std::size_t i = 0; i < corners.size(); ++i) {
      // Three corners in a row make a triangle, and its last one joins back to its first: 0-1,
      // 1-2, 2-0, then 3-4, 4-5, 5-3. Corners are in host space, so the pose is applied to both
      // ends.
      const std::size_t next = i % 3 == 2 ? i - 2 : i + 1;
      lines.push_back(pose * corners[i]);
      lines.push_back(pose * corners[next]);
    }
    tools_.view.wire(lines, InteriorView::COLORS[InteriorView::ALIGNED], true);
  }
}

}  // namespace tess
