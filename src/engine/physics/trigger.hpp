#pragma once

// A volume (a sensor) that notices which bodies are in it and stops none of them.

#include "engine/physics/body.hpp"

namespace tess {

class Trigger : public Body {
 public:
  explicit Trigger(std::string_view name = {});  // on no layer, watches layer 1 until told otherwise

  // Those that its mask names, frozen ones too, as the last step left them.
  const std::vector<Handle<Body>>& inside() const { return inside_; }
  bool holds(const Body& body) const;

  bool watching() const { return watching_; }
  void set_watching(bool watching);  // empty while it does not

 protected:
  void kind_entered() override;
  void kind_leaving() override;
  void kind_moved() override {}

 private:
  friend class World;
  std::vector<Handle<Body>> inside_;
  bool watching_ = true;
};

}  // namespace tess
