/*
 * Keeps a ground plan as an image, darkens it under trees and hands it to a material as a texture
 * together with the area it covers.
 */
#include "world/surface_plan.hpp"

namespace tess {

SurfacePlan::SurfacePlan(const Rect& area, double pixel)
    : SurfacePlan(area, Image(int(std::ceil(area.size().x / pixel)), int(std::ceil(area.size().y / pixel)),
                              Image::Format::RGBA, {0, 0, 0, 1})) {}

SurfacePlan::SurfacePlan(const Rect& area, Image image) : area_(area), image_(std::move(image)) {}

// Full darkness reaches 0.3 of the radius, then fades to nothing at the rim. Overlapping crowns
// don't add up: the darker one counts.
void SurfacePlan::shade(const Vec2& point, double radius, double darkness) {
  paint(Rect{point, point}.grown(radius), [&](const Vec2& there, Color& ground) {
    const double share = distance(there, point) / radius;
    ground.a = std::min(ground.a, 1 - darkness * smoothstep(1, 0.3, share));
  });
}

void SurfacePlan::apply(Material& ground) {
  if (texture_)
    texture_->replace(image_);
  else
    texture_ = std::make_shared<Texture>(image_, Texture::Options{.filter = Texture::Filter::ANISOTROPIC});
  ground.set("surface_plan", TextureRef(texture_));
  ground.set("plan_area", Vec4(area_.low.x, area_.low.y, area_.size().x, area_.size().y));
}

}  // namespace tess
