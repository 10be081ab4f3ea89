#pragma once

// What forms are built of, beside the controls of ui/kit: numbers of a record, the pickers
// over what is installed, the place and attitude of the selected part.

#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/value.hpp"
#include "engine/ui/controls/number_field.hpp"
#include "engine/ui/controls/picker.hpp"
#include "workshop/editor/slider_row.hpp"

namespace tess {

class NumericEntry;

// A number of a record, as a row of a form.
struct FieldSpec {
  std::string_view key, title;
  double low = 0, high = 1, step = 0.01;
  std::string_view unit = "";
  double usual = 0;  // of designs that don't say

  SliderSpec slider(double value) const;  // all but what it does
};

class FormKit {
 public:
  explicit FormKit(Workshop& workshop) : editor_(workshop) {}

  // ---- Numbers

  SliderRow& slider(SliderSpec spec);
  // `paired`: the twin of the selected part follows.
  void fields(Dict data, std::span<const FieldSpec> fields, bool paired = false, Node* parent = nullptr);
  // One of several names, stored by its number; the twin of the selected part follows. With
  // `said` the vehicle is drawn anew at once.
  OptionPicker& choice(Dict data, std::string_view key, std::span<const std::string_view> names,
                       std::string_view said = "", int fallback = 0);
  Switch& toggle(std::string_view title, bool on, std::function<void(bool on)> switched);
  // A number to type or to step, for what is still being prepared: the design stays as it is.
  NumberField& number(const FieldSpec& field, double value, std::function<void(double)> apply,
                      Node* parent = nullptr);
  void open_numeric_value(SliderRow& row);
  bool typing() const;
  void close_numeric_value();

  // ---- The selected part

  void position(Dict part, Node* parent = nullptr);
  void rotation_fields(Dict part, Node* parent = nullptr);
  Button& remove(std::string_view caption);  // a button that does it

  // ---- What is installed

  // Shows these entries of a list and answers the chosen record, which is `selected` from
  // then on; an empty one, and −1, when there is none.
  Dict indexed_list(const Array& items, const std::vector<std::string>& labels,
                    const std::vector<int>& indices);
  Dict list(const Array& items, const std::vector<std::string>& labels);
  // The same for those entries of a list of the design that `label` has a text for.
  Dict part_list(std::string_view list, const std::function<std::string(const Dict& part, int index)>& label);

  // Whether a list of the design can take so many more; else the player is told. With too many
  // a design could not be loaded again.
  bool has_room(std::string_view list, std::size_t more = 1);

  std::vector<std::string> station_labels(std::string_view list) const;  // "turrets" or "guns"
  std::vector<int> turret_ids(bool with_hull) const;
  std::vector<int> gun_ids() const;  // but for machine guns
  struct Stations {
    std::string_view list = "turrets";
    std::vector<int> ids;
    int chosen = 0;
    std::string_view prefix = "";     // before each, with a dot between
    std::string_view zero_text = "";  // for id 0
  };
  OptionPicker& station_picker(Node& parent, const Stations& stations, std::function<void(int id)> action);

  // A row for "确认" and "取消". Who misses one must not hit the other.
  static constexpr double ANSWER_GAP = 14;
  static Row& answers(Node& parent);

  // For catalogues that show a part of their entries at a time; pages count from 0.
  void pager(int page, int pages, std::function<void(int page)> turn, Node* parent = nullptr);
  // A button that marks an entry as a favourite of the player.
  Button& star(Node& parent, std::vector<std::string>& favorites, const std::string& id,
               std::function<void()> changed);

  // A part of the form that can be folded away; it is drawn only while it is `open`, which the form
  // keeps for it. Answers whether it is.
  bool fold(std::string_view title, bool& open, const std::function<void()>& draw);

 private:
  Node& target(Node* parent) const;

  Workshop& editor_;
  Handle<NumericEntry> entry_;
};

}  // namespace tess
