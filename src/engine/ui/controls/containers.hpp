#pragma once

// Controls that give their children places. Invisible children take no room.

#include "engine/ui/control.hpp"

namespace tess {

// Side by side. The gap is the theme's (Look::GAP).
class Row : public Control {
 public:
  Row() { set_touch(Touch::IGNORE); }
  void set_align(Align align);  // of the whole, when nothing in it expands

 protected:
  std::span<const std::string_view> kinds() const override;
  double content_width() const override;
  double content_height(double width) const override;
  void arrange() override;

 private:
  Align align_ = Align::BEGIN;
};

// One below the other.
class Column : public Control {
 public:
  Column() { set_touch(Touch::IGNORE); }

 protected:
  std::span<const std::string_view> kinds() const override;
  double content_width() const override;
  double content_height(double width) const override;
  void arrange() override;
};

// A row that goes on in the next line when it is full.
class Flow : public Control {
 public:
  Flow() { set_touch(Touch::IGNORE); }

 protected:
  std::span<const std::string_view> kinds() const override;
  double content_width() const override;
  double content_height(double width) const override;
  void arrange() override;

 private:
  double walk(double width, bool place) const;
};

// Filled row by row; a column is as wide as its widest child.
class Grid : public Control {
 public:
  explicit Grid(int columns = 2) : columns_(columns) { set_touch(Touch::IGNORE); }

 protected:
  std::span<const std::string_view> kinds() const override;
  double content_width() const override;
  double content_height(double width) const override;
  void arrange() override;

 private:
  std::vector<double> widths(const std::vector<Control*>& cells, double width) const;
  std::vector<double> heights(const std::vector<Control*>& cells, const std::vector<double>& widths) const;
  int columns_;
};

// All children fill the room inside the margins, one over the other.
class Margins : public Control {
 public:
  Margins() { set_touch(Touch::IGNORE); }
  void set_margins(const Sides& margins);

 protected:
  std::span<const std::string_view> kinds() const override;
  virtual Sides inset() const { return margins_; }
  double content_width() const override;
  double content_height(double width) const override;
  void arrange() override;

 private:
  Sides margins_;
};

// The same inside a themed box; the margins are the box's own.
class Panel : public Margins {
 public:
  Panel() { set_touch(Touch::TAKE); }

 protected:
  std::span<const std::string_view> kinds() const override;
  Sides inset() const override { return look(Look::BOX).margins; }
  void draw(Canvas& canvas) override { canvas.box(bounds(), look(Look::BOX)); }
};

// Children in the middle, no larger than they need to be.
class Center : public Margins {
 protected:
  void arrange() override;
};

}  // namespace tess
