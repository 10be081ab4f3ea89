#pragma once

#include "workshop/editor/form.hpp"
#include "workshop/editor/profile_view.hpp"

namespace tess {

class Label;

// "车体塑形": the parametric hull, by numbers and by the handles of its profile.
class HullForm : public Form {
 public:
  using Form::Form;

  void draw() override;
  void refresh() override;
  void opened(const ScenePick& pick) override;

 private:
  void draw_sections();
  void draw_profile(const Dict& hull);
  void drag_profile(int handle, const Vec2& meters);
  void end_taper(const Dict& hull, const char* key, const char* title);
  void center_width(const Dict& hull, bool upper, const char* title);

  ProfileView::Section section_ = ProfileView::MIDDLE;
  bool outline_ = false;  // the hull seen from above is edited
  Dict start_;            // as it was when a handle was taken
  Handle<Label> volume_;
  Handle<ProfileView> profile_;
};

}  // namespace tess
