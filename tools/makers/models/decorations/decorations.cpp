#include "models/decorations/decorations.hpp"

#include "engine/core/text.hpp"
#include "kit/model_file.hpp"
#include "models/models.hpp"
#include "vehicle/design/decoration_catalog.hpp"

namespace tess {

namespace {

std::span<const Decoration> list(int group) {
  static constexpr std::span<const Decoration> (*ALL[])() = {
      classic_decorations,     war_decorations,        cold_war_decorations, modern_decorations,
      engineering_decorations, camouflage_decorations, personal_decorations};
  return ALL[group]();
}

void make(std::string_view group, const Decoration& kind) {
  const Vec3 size = kind.number <= int(Decor::LEGACY.size()) ? kind.size : Decor::NEW[kind.number - 13].size;
  for (const Detail detail : {Detail::FULL, Detail::FAR}) {
    Form form(detail);
    kind.build(form);
    form.fill(size);
    form.shade();
    save_model(Text::format("assets/decorations/%s/dec%03d%s.glb", group, kind.number,
                            detail == Detail::FULL ? "" : "_lod1"),
               form);
  }
}

}  // namespace

void make_decorations() {
  for (int group = 0; group < int(Decor::GROUPS.size()); ++group)
    for (const Decoration& kind : list(group)) make(Decor::GROUPS[group], kind);
}

}  // namespace tess
