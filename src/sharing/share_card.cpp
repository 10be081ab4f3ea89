/*
 * Works out the figures for a vehicle's card and draws the card as an image. metrics() compiles
 * the design and puts the results into labelled slots. render() has the views that shots() lists
 * photographed, hands them with figures and byline to a CardFace inside a temporary PictureView,
 * and returns what that view shows. Sizes in FORMS are card units, which `scale` turns into
 * pixels.
 */
#include "sharing/share_card.hpp"

#include <cmath>

#include "engine/core/text.hpp"
#include "engine/ui/picture_view.hpp"
#include "sharing/card_face.hpp"
#include "sharing/share_png.hpp"
#include "ui/kit/skin.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "vehicle/interior/interior_layout.hpp"
#include "vehicle/running/road_layout.hpp"

namespace tess::ShareCard {

namespace {

using Shot = Thumbnails::Shot;

constexpr double QR_SIDE = 290;  // card units, at most
constexpr int LEAST_PITCH = 2;   // pixels a module

}  // namespace

// settings.form indexes this table, and shots() and render() treat some positions specially, so
// the order must not change without them. A form without `second` has an empty rectangle there and
// gets a single photograph.
const std::array<Form, 6> FORMS = std::to_array<Form>({
    {.name = "标准车辆档案",
     .size = {1280, 720},
     .backdrop = 0,
     .base = rgb(0x1c221f),
     .panel = rgb(0x2a322e),
     .accent = rgb(0xdec18c),
     .main = Rect::at({36, 107}, {730, 494})},
    {.name = "工程蓝图档案",
     .size = {1280, 720},
     .backdrop = 1,
     .base = rgb(0x142531),
     .panel = rgb(0x203642),
     .accent = rgb(0xacd4e0),
     .main = Rect::at({36, 136}, {746, 392}),
     .second = Rect::at({804, 136}, {440, 302})},
    {.name = "车辆摄影海报",
     .size = {1280, 720},
     .backdrop = 3,
     .base = rgb(0x171815),
     .panel = rgb(0x282b24),
     .accent = rgb(0xe5c489),
     .main = Rect::at({0, 0}, {1280, 720})},
    {.name = "社区分享卡",
     .size = {960, 1200},
     .backdrop = 0,
     .base = rgb(0x202722),
     .panel = rgb(0x2d3730),
     .accent = rgb(0xe4c387),
     .main = Rect::at({38, 192}, {884, 555})},
    {.name = "内部结构档案",
     .size = {1280, 720},
     .backdrop = 0,
     .base = rgb(0x1b2828),
     .panel = rgb(0x253737),
     .accent = rgb(0xa6cfc4),
     .main = Rect::at({36, 126}, {479, 406}),
     .second = Rect::at({537, 126}, {707, 406})},
    {.name = "极简车辆名片",
     .size = {900, 900},
     .backdrop = 2,
     .base = rgb(0x252923),
     .panel = rgb(0x34392f),
     .accent = rgb(0xe0c493),
     .main = Rect::at({36, 100}, {828, 582})},
});

// ---- Figures

std::string vehicle_class(const Dict& design) {
  const Array tracks = design.array("tracks");
  // One of the two tracks is enough to count as tracked.
  const bool tracked = tracks.flag(0) || tracks.flag(1);
  if (RoadLayout::active(design)) return tracked ? "轮履混合载具" : "轮式载具";
  return tracked ? "履带载具" : "车体设计";
}

CardMetrics metrics(const Dict& design) {
  const Blueprint blueprint = Compiler::compile(design, {.draft_report = true});
  static const Report NOTHING;
  // Without a report the figures are read from an empty one. It is static, so the reference
  // remains valid.
  const Report& report = blueprint.report ? *blueprint.report : NOTHING;
  CardMetrics metrics{.category = vehicle_class(design), .ready = blueprint.errors.empty()};
  // Each figure has a fixed slot given by its enumerator. Figures that are not noted leave their
  // slot as it was initialised, so the order of calls below does not matter.
  const auto note = [&](CardFigure figure, const char* label, std::string value) {
    metrics.figures[std::size_t(figure)] = {label, std::move(value)};
  };
  const auto count = [&](CardFigure figure, const char* label, const Array& items) {
    note(figure, label, Text::format("%d", items.size()));
  };
  // Mass is in kilograms: 42500 is shown as "42.5 t". With 735 kW that gives 17.3 kW/t. The tests
  // for more than zero also keep the division from having a zero divisor.
  if (report.mass > 0) note(CardFigure::WEIGHT, "设计重量", Text::format("%.1f t", report.mass / 1000));
  if (report.power > 0) {
    note(CardFigure::ENGINE, "额定功率", Text::format("%.0f kW", report.power));
    if (report.mass > 0)
      note(CardFigure::SPECIFIC, "功重比", Text::format("%.1f kW/t", report.power / (report.mass / 1000)));
    // The speed is left out for a design with errors, although its weight and power are still
    // shown.
    if (metrics.ready) note(CardFigure::SPEED, "理论极速", Text::format("%.0f km/h", report.estimated_kph));
  }
  const Dict hull = design.dict("hull");
  note(CardFigure::CREW, "车组", Text::format("%d 人", report.crew));
  note(CardFigure::SIZE, "车体长 × 宽 × 高",
       Text::format("%.2f × %.2f × %.2f m", hull.real("length"), hull.real("width"), hull.real("height")));
  count(CardFigure::WEAPONS, "武器数量", design.array("guns"));
  count(CardFigure::ROOMS, "规划区域", InteriorLayout::items(design, InteriorLayout::REGIONS));
  count(CardFigure::BULKHEADS, "内部隔板", InteriorLayout::items(design, InteriorLayout::BOARDS));
  count(CardFigure::LINERS, "防崩落衬层", InteriorLayout::items(design, InteriorLayout::LINERS));
  return metrics;
}

// ---- Rendering

namespace {

ImageSize pixels(const Vec2& size, double scale) {
  // Fractions are cut off: a width of 479 at scale 1.5 gives 718 pixels, not 718.5.
  return {int(size.x * scale), int(size.y * scale)};
}

std::vector<Shot> shots(const CardSettings& settings, double scale) {
  constexpr int BLUEPRINT = 1, POSTER = 2;
  const Form& form = FORMS[settings.form];
  Vec3 angle = settings.angle;
  // A zero vector means that no angle was chosen, so the form's usual one is used.
  if (angle == Vec3(0.0)) angle = ANGLES[settings.form == BLUEPRINT ? 2 : 0];
  // The main view always comes first; render() depends on that. A clean picture takes the size of
  // the whole card, since no panel surrounds it.
  std::vector<Shot> shots{{.size = pixels(settings.clean ? form.size : form.main.size(), scale),
                           .angle = angle,
                           .margin = settings.form == POSTER && !settings.clean ? 1.28 : 1.16}};
  // A clean picture needs no second view, even if the form has room for one.
  if (settings.clean || form.second.size() == Vec2(0.0)) return shots;
  if (settings.form == BLUEPRINT)
    shots.push_back({.size = pixels(form.second.size(), scale), .angle = ANGLES[4]});
  else
    shots.push_back({.size = pixels(form.second.size(), scale),
                     .angle = {0.47, 1.0, -0.6},
                     .cutaway = true,
                     .regions = settings.regions});
  return shots;
}

Image enlarged_qr(const Image& qr, double scale) {
  const int modules = qr.width() / SharePng::PIXELS_PER_MODULE;
  // The pitch is a whole number of pixels, so all modules come out equally wide. At scale 1 a code
  // of 57 modules gets 5 pixels each and is 285 wide. From 146 modules on the pitch would fall to
  // 1, and the result is an empty image instead.
  const int pitch = modules > 0 ? int(QR_SIDE * scale / modules) : 0;
  return pitch >= LEAST_PITCH ? qr.resized(modules * pitch, modules * pitch) : Image();
}

}  // namespace

// Everything but the host is taken by value, because the coroutine pauses while the views are
// taken and the caller's objects may be gone by then. The host must outlive the call, as the view
// is added to it afterwards.
TaskOf<Image> render(Node& host, Handle<Thumbnails> thumbnails, Dict design, CardMetrics metrics,
                     ShareMeta byline, CardSettings settings, double scale, Image qr) {
  const Form& form = FORMS[settings.form];
  const int backdrop = settings.backdrop < 0 ? form.backdrop : settings.backdrop;
  if (!thumbnails) co_return Image();
  std::optional<std::vector<Image>> taken =
      co_await thumbnails->capture_views(design, shots(settings, scale), backdrop);
  // Only the main photograph is indispensable; without it there is no card.
  if (!taken || taken->empty() || taken->front().empty()) co_return Image();
  if (settings.clean) co_return std::move(taken->front());

  const ImageSize size = pixels(form.size, scale);
  PictureView& view = host.add<PictureView>();
  view.set_size(size.width, size.height);
  // The factor comes from the rounded width, not from `scale`, so that the card's units span the
  // surface exactly.
  view.surface().set_pixels({size.width, size.height}, size.width / form.size.x);
  CardFace::Content content{.metrics = std::move(metrics),
                            .byline = std::move(byline),
                            .settings = settings,
                            .blueprint_grid = backdrop == 1};
  // The order is that of shots(): main view, then the second one if the form has it.
  for (Image& photograph : *taken) content.photographs.push_back(Texture::make(std::move(photograph)));
  // Only this form shows a QR code. Nearest filtering keeps the edges of its modules sharp;
  // blending would blur them.
  if (settings.form == COMMUNITY)
    if (Image code = enlarged_qr(qr, scale); !code.empty())
      content.qr = Texture::make(std::move(code), {.filter = Texture::Filter::NEAREST});
  view.add<CardFace>({}, form, std::move(content)).fill_parent();
  // The image has to be taken before the view is freed, and the view freed so that it does not
  // stay in the host.
  Image card = view.shoot();
  view.free();
  co_return card;
}

}  // namespace tess::ShareCard
