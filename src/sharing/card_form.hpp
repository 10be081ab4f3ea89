/*
 * Holds the player's choices for a share card and tells through changed when one of them moves.
 * Owners read the result through the accessors.
 */
#pragma once

#include "engine/ui/controls/button.hpp"
#include "engine/ui/controls/containers.hpp"
#include "engine/ui/controls/picker.hpp"
#include "sharing/share_card.hpp"

namespace tess {

// What the player wants his share card to look like.
class CardForm : public Column {
 public:
  explicit CardForm(const Vec3& workshop_angle);

  Signal<> changed;

  const CardSettings& settings() const { return settings_; }
  bool wants_qr() const;
  // Refers to an entry of the shared table, so a reference taken earlier does not follow a later
  // choice.
  const ShareCard::Form& form() const { return ShareCard::FORMS[settings_.form]; }
  double scale() const { return ShareCard::SCALES[quality_]; }  // of the exported card
  void set_embedded(bool embedded);

  static CheckBox& add_box(Node& parent, std::string_view text, bool on,
                           std::function<void(bool on)> changed);

 private:
  void add_choice(const char* caption, const std::vector<std::string>& entries, int active,
                  std::function<void(int index)> chosen);
  void show_boxes();

  const Vec3 workshop_angle_;
  CardSettings settings_;
  // An index into SCALES; it starts at the middle one of three entries.
  int quality_ = 1;
  bool wants_qr_ = false;
  // Set in the constructor; the boxes belong to the node tree.
  CheckBox *regions_ = nullptr, *qr_ = nullptr;
};

}  // namespace tess
