#pragma once

// Everything the player can set, but for the graphics tier, which Graphics keeps:
//
//   camera.kick(strength * Preferences::live.camera_shake);
//
// A screen that edits works on a copy, assigns it and saves. Both tier and custom
// levels are in the same file.

#include <array>
#include <string>
#include <vector>

#include "engine/core/files.hpp"
#include "engine/core/kind_table.hpp"
#include "engine/core/math.hpp"
#include "engine/core/value.hpp"

namespace tess {

// What is set where it counts, and not on the pages of the settings.
struct SetElsewhere {
  bool scope_round = false;  // the gun sight's picture
  int workshop_rail = 0;     // names of its categories: 0 where there is room, 1 shown, 2 hidden
  Dict combat_layout;        // see CombatLayout; copies share it

  std::string quality_invitation;  // to a graphics test: the last that was shown
  Dict quality_result;             // the last test's record; copies share it

  // Kinds and ids in the garage.
  std::vector<std::string> decor_favorites, decor_recent, livery_favorites, livery_recent;

  bool operator==(const SetElsewhere&) const = default;
};

struct Preferences : SetElsewhere {
  static Preferences live;

  // ---- Sound

  enum Channel { MUSIC, VEHICLE, WEAPONS, ENVIRONMENT, UI, CREW_VOICE, RADIO_VOICE };
  static constexpr int CHANNEL_COUNT = count_kinds<Channel>();
  // In the file, and of the mixer's buses.
  static constexpr PerKind<Channel, const char*> CHANNEL_NAMES{
      {"Music", "Vehicle", "Weapons", "Environment", "UI", "CrewVoice", "RadioVoice"}};
  using Volumes = std::array<double, CHANNEL_COUNT>;
  static constexpr Volumes AUDIO_DEFAULTS = std::to_array({1.0, 0.9, 0.93, 0.72, 0.78, 0.92, 0.86});
  static constexpr double CREW_VOLUME_MAX = 1.3;
  static constexpr double channel_volume_max(int channel) {
    return channel == CREW_VOICE ? CREW_VOLUME_MAX : 1;
  }

  double volume = 0.85;               // of everything, 0 … 1
  Volumes channels = AUDIO_DEFAULTS;  // 0 … channel_volume_max()
  bool crew_enabled = true;           // crew voices are heard
  std::string crew_language = "en";
  bool crew_explicit = false;  // coarse language too

  // ---- Controls

  static constexpr double MIN_SENSITIVITY = 0.45, MAX_SENSITIVITY = 1.8;

  double sensitivity = 1;        // of dragging the cameras
  double scope_sensitivity = 1;  // … while looking through the gun sight
  bool invert_x = false, invert_y = false;
  double camera_shake = 0.75;      // 0 … 1
  bool direction_buttons = false;  // four keys instead of the round stick

  // ---- Interface

  static constexpr const char* SCALE_NAMES[] = {"小", "标准", "大"};
  static constexpr int STANDARD_SCALE = 1;

  int font_size_index = STANDARD_SCALE, ui_size_index = STANDARD_SCALE;
  double hud_opacity = 0.88;         // of the instruments' backgrounds, 0.4 … 1
  bool detailed_hud = false;         // damage details start unfolded
  bool show_touch_controls = false;  // on a desktop too
  bool show_fps = false;
  int engineering_assist = 0;  // 0 full, 1 hints, 2 off

  // ---- Frame rate

  static constexpr int FRAME_LIMITS[] = {0, 30, 45, 60, 90, 120};  // 0: none
  static constexpr const char* FRAME_LIMIT_NAMES[] = {"系统默认", "30 FPS", "45 FPS",
                                                      "60 FPS",   "90 FPS", "120 FPS"};

  int frame_limit = 0;

  bool operator==(const Preferences&) const = default;

  // ---- The file. Loading applies sound and frame rate, saving applies nothing.

  // What the device is like counts only while the player has chosen nothing himself.
  static void load_values(bool low_memory_start = false, bool no_graphics_card = false);
  static FileError save_values();
  static FileError reset_graphics();  // in the file, for the next load

  static void apply_frame_limit();
  static void apply_audio();
  static Vec2 orient_camera_drag(const Vec2& delta);
};

}  // namespace tess
