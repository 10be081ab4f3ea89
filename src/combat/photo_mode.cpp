/*
 * Clears the screen down to the battlefield picture, frees the camera and later puts the old view
 * back. enter() saves the camera and the lookout before it changes them, hides the other nodes and
 * opens an overlay whose callback ends in leave(). leave() works from that saved state and from
 * the list of hidden nodes.
 */
#include "combat/photo_mode.hpp"

#include "audio/game_audio.hpp"
#include "combat/combat_screen.hpp"
#include "combat/hud.hpp"
#include "engine/scene/tree.hpp"
#include "ui/kit/widgets.hpp"

namespace tess {

bool PhotoMode::active() const {
  return screen_.overlays.is_open(Overlays::PHOTO);
}

void PhotoMode::hide(Node& node) {
  // A node that was invisible before is not recorded, or leave() would show it.
  if (!node.visible()) return;
  node.set_visible(false);
  hidden_.emplace_back(&node);
}

void PhotoMode::enter() {
  if (!screen_.driven() || screen_.overlays.any()) return;
  camera_ = CameraPlace::of(screen_);
  lookout_ = screen_.lookout.place();
  if (screen_.hud()) screen_.hud()->hits().clear();
  screen_.reset_gestures();
  screen_.gun_sight.close();
  screen_.lookout.leave();
  screen_.camera().free_look = true;
  GameAudio::get().set_cabin(false);

  // These go before the frame below is built, so the layer with the exit button is not hidden
  // along with them.
  for (Layer* layer : screen_.below<Layer>()) hide(*layer);
  for (Node* counter : screen_.tree()->group("game_fps_overlay")) hide(*counter);
  if (const Handle<TextNode>& marker = screen_.battlefield().objective_marker) hide(*marker);

  ScreenFrame& frame = UI::root(screen_, UI::PHOTO_MODE);
  layer_ = &frame.layer();
  Button& way_out = UI::button(frame, "退出拍照模式", [this] { leave(); });
  way_out.set_fit(Fit::END, Fit::BEGIN);
  screen_.overlays.open(Overlays::PHOTO, {[this] { leave(); },
                                          [this](InputEvent& event) {
                                            if (event.struck(KeyCode::F6)) return leave();
                                            if (event.is_pointer())
                                              event.handled = screen_.camera().handle(event, true);
                                          }});
}

void PhotoMode::leave() {
  if (!active()) return;
  screen_.overlays.closed(Overlays::PHOTO);
  if (layer_) layer_->free();
  // A handle can have lost its node in the meantime, so it is tested first.
  for (const Handle<Node>& node : hidden_)
    if (node) node->set_visible(true);
  hidden_.clear();
  screen_.reset_gestures();
  camera_.restore(screen_);
  if (lookout_) screen_.lookout.return_to(*lookout_);
}

}  // namespace tess
