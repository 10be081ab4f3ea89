#pragma once

// What the tools of StructureOperations have in common.

#include <span>

#include "vehicle/structure/structure_operations.hpp"

namespace tess::StructureOperations {

inline Edit refused(std::string_view why) {
  return {.mesh = {}, .error = std::string(why)};
}
inline constexpr std::string_view BROKEN = "这次切削会留下无效结构，原结构已保留。";

double area(std::span<const Vec3> polygon);  // m²

int opposite(const Free::Mesh& mesh, const Vec3& point);  // the vertex on the other side, −1 without one

// The axes of a feature on a face: z outward, turned about it.
Basis feature_frame(const Vec3& normal, double degrees);
std::vector<Vec3> feature_outline(const Patch& patch, const Command& command);

void add_ancestors(std::vector<int>& lineage, std::span<const int> ids);  // keeps the newest
Free::Face descendant(const Free::Face& face);  // what a new face takes over from the one it is made on

// A face without what lies in a convex volume.
struct Cutout {
  Free::Shapes rest;
  std::vector<std::vector<Vec3>> inside;  // empty: the volume misses the face
};
Cutout cut_out(const Free::Face& face, std::span<const std::vector<Vec3>> fragments,
               std::span<const Plane> volume);

// The closed outlines in which a plane cuts convex faces.
std::vector<std::vector<Vec3>> section_loops(std::span<const std::vector<Vec3>> faces, const Plane& plane);

// Joins the faces that a cut leaves to a mesh, or refuses when they don't close.
Edit finish_cut(const Free::Mesh& before, Free::Shapes shapes, int next);

// The last step of every edit: refuses what a design could not hold.
Edit if_storable(Edit result);

// Takes a convex volume out of the whole structure and closes it with faces like `source`.
Edit carve(const Free::Mesh& mesh, std::span<const Plane> volume, const Free::Face& source);

Edit cut_feature(const Free::Mesh& mesh, const Command& command);
Edit bevel(const Free::Mesh& mesh, const Command& command);

}  // namespace tess::StructureOperations
