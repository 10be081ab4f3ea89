#pragma once

#include "workshop/editor/profile_view.hpp"
#include "workshop/shaping/structure_form.hpp"

namespace tess {

class Label;

// "车体塑形": the hull by numbers and by the handles of its profile.
class HullForm : public StructureForm {
 public:
  using StructureForm::StructureForm;

  void draw() override;
  void refresh() override;
  void opened(const ScenePick& pick) override;
  void begin_anew(bool by_template) override;

 private:
  void draw_free(const Dict& hull);  // one without parameters
  void draw_volume();
  void draw_sections();
  void draw_profile(const Dict& hull, bool editable);
  void drag_profile(int handle, const Vec2& meters);
  void body_fields(Dict hull);
  void end_taper(Dict hull, const char* key, const char* title);
  void center_width(const Dict& hull, bool upper, const char* title);

  ProfileView::Section section_ = ProfileView::MIDDLE;
  bool outline_ = false;  // the hull seen from above is edited
  bool guide_ = false;    // the list of what is still to be done is open
  Dict start_;            // as it was when a handle was taken
  Handle<Label> volume_;
  Handle<ProfileView> profile_;
};

}  // namespace tess
