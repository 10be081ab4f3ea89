#pragma once

#include "vehicle/outside/addons.hpp"
#include "workshop/editor/form.hpp"
#include "workshop/hall/picking.hpp"
#include "workshop/pages/decoration_catalog.hpp"
#include "workshop/pages/surface_placement.hpp"

namespace tess {

// "车辆装饰": stowage and personal things, on surfaces, on guns and in one another.
class DecorationForm : public Form {
 public:
  explicit DecorationForm(Workshop& workshop);

  void draw() override;
  void reset() override;
  void opened(const ScenePick&) override { open_ = false; }
  bool shows_part() const override { return !open_; }
  bool waits_for_tap() const override { return placement_.waits(); }
  bool tap(const Vec2& at) override;
  Component component(const Component& usual) override { return selected().empty() ? Component() : usual; }

 private:
  // What a decoration hangs on, and where.
  struct Seat {
    Addons::Carrier carrier = Addons::Carrier::BODY;
    int target = 0, host = 0;  // ids
    Transform pose;            // of the decoration's base, vehicle space
  };

  Dict selected() const;
  void choose(const std::string& kind);
  void exchange(const std::string& kind);  // the model of the selected one
  bool place_by_itself(const std::string& kind);
  void place_free();
  void finish(std::string_view said = "已安装装饰，可继续微调");

  std::optional<Seat> seat_on(const ScenePick& hit, const Vec2& at);
  std::optional<Seat> seat_in(const Dict& holder, const Vec2& at);
  void bind(Dict part, const Seat& seat);

  void draw_waiting();
  void draw_details(const Dict& part);
  void draw_carrier(const Dict& part);
  void draw_color(Dict part);
  void draw_options(Dict part);
  void draw_spare_wheel(Dict part);
  void draw_track_links(Dict part);
  void draw_either(Dict part, const char* key, const std::vector<std::string>& names);  // off, on
  void draw_size(Dict part);
  std::string carrier_name(const Dict& part) const;

  DecorationCatalog catalog_;
  SurfacePlacement placement_;
  bool open_ = true;       // the catalogue
  bool exchange_ = false;  // its next choice replaces the selected one
};

}  // namespace tess
