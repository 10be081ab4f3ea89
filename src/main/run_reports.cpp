/*
 * Passes startup stages and one-line state records to the stability plugin. Stages sent directly
 * are marked as not usable; a stage that waits for drawn frames carries the caller's flag.
 */
#include "main/run_reports.hpp"

#include "engine/core/run_facts.hpp"
#include "engine/core/text.hpp"
#include "engine/render/gpu.hpp"
#include "settings/graphics.hpp"

namespace tess {

void RunReports::stage(const std::string& phase, const std::string& renderer) {
  plugin_.startup_stage(phase, renderer, false);
}

Task RunReports::stage_when_drawn(Handle<Node> view, std::string phase, bool usable, int frames) {
  co_await drawn_frames(frames);
  // The view is tested after the wait because it may be freed or leave the tree meanwhile.
  if (view && view->in_tree()) plugin_.startup_stage(phase, "", usable);
}

void RunReports::state(const std::string& scene) {
  const int tier = Graphics::safe_mode ? Graphics::ULTRA_LOW : Graphics::tier;
  plugin_.record_process_state(Text::format("%s %s %s q=%d gpu=%dMiB n=%d", RunFacts::version(), scene,
                                            Graphics::renderer(), tier, Gpu::memory() >> 20, Node::living()));
}

}  // namespace tess
