/*
 * Walks the seven groups of decorations and saves two models for each entry, one in full detail
 * and one for far away. A fresh Form is built, filled to the catalogue's size and shaded before it
 * is saved, in that order.
 */
#include "models/decorations/decorations.hpp"

#include "kit/model_file.hpp"
#include "models/models.hpp"
#include "vehicle/outside/addon_catalog.hpp"

namespace tess {

namespace {

void make(const Decoration& one) {
  // Numbers count from 1: decoration 23 is kinds()[22].
  const std::string_view kind = Decor::kinds()[one.number - 1];
  for (const Detail detail : {Detail::FULL, Detail::FAR}) {
    Form form(detail);
    one.build(form);
    form.fill(Addons::spec(kind)->size);
    form.shade();
    save_model(Decor::model_file(kind, detail == Detail::FAR), form);
  }
}

}  // namespace

void make_decorations() {
  for (auto* group : {classic_decorations, war_decorations, cold_war_decorations, modern_decorations,
                      engineering_decorations, camouflage_decorations, personal_decorations})
    for (const Decoration& one : group()) make(one);
}

}  // namespace tess
