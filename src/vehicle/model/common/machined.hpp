#pragma once

// Machined parts, of which weapons and their drives are put together: blocks and bars
// with broken edges, rings and gears. Equal ones share a mesh.

#include <array>
#include <span>
#include <string_view>

#include "shapes/geometry.hpp"

namespace tess {

// What a weapon is made of.
struct Metals {
  MaterialRef steel;  // structure
  MaterialRef edge;   // machined accents
  MaterialRef dark;   // tubes and recesses
};

}  // namespace tess

namespace tess::Machined {

enum class Along { X, Y, Z };

// Adds the form alone: no pictures, colours or coarser forms of its own.
void put(MeshSurface& to, MeshSurface part, const Transform& pose);

// Their meshes alone, the bar along z.
MeshRef block(const Vec3& size);
MeshRef bar(double radius, double length, int sides = 14);

// As nodes. Every part has its middle at `at`.
MeshNode& block(Node& parent, std::string_view name, const Vec3& size, const Vec3& at,
                const MaterialRef& paint);
MeshNode& bar(Node& parent, std::string_view name, double radius, double length, Along axis, const Vec3& at,
              const MaterialRef& paint, int sides = 14);

struct Ring {
  double outer = 0, inner = 0, length = 0;  // m
  int teeth = 0;                            // on its rim
};
MeshNode& ring(Node& parent, std::string_view name, const Ring& shape, Along axis, const Vec3& at,
               const MaterialRef& paint);

// A length of barrel: a cut cone between two distances ahead (towards −z) of the parent.
struct Segment {
  double start = 0, end = 0;  // m ahead
  double root = 0, tip = 0;   // radii
  double x = 0;               // to the side
  bool open = false;          // its ends go into something else
};
MeshNode& segment(Node& parent, std::string_view name, const Segment& shape, const MaterialRef& paint);

// A prism along z with cut corners that narrows towards the front. `taper`: its front by its rear.
MeshNode& loft(Node& parent, std::string_view name, const Vec3& size, double taper, const Vec3& at,
               const MaterialRef& paint);

// Around the z axis, from the rear to the front; see Geometry::lathe(). Radius and z of each station.
MeshRef turned(std::span<const Vec2> profile, int sides);
// An outline in the xy plane, counter-clockwise and convex, drawn out along z.
MeshRef drawn_out(std::span<const Vec2> outline, double length);

}  // namespace tess::Machined
