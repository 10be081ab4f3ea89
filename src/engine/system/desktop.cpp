/*
 * Hands text and addresses to the system through SDL. Copied text is also kept in a string here,
 * which clipboard() returns while SDL's video part is not running. Links and folders end in the
 * same open(), where a replacement set by set_opener() comes before the system.
 */
#include "engine/system/desktop.hpp"

#include <SDL.h>

#include <filesystem>

#include "engine/core/text.hpp"

namespace tess::Desktop {

namespace {

std::string own_clipboard;  // while there is no window system to hold it
std::function<bool(const std::string&)> other_opener;

bool has_window_system() {
  return SDL_WasInit(SDL_INIT_VIDEO) != 0;
}

bool open(const std::string& address) {
  return other_opener ? other_opener(address) : has_window_system() && SDL_OpenURL(address.c_str()) == 0;
}

}  // namespace

void copy(std::string_view text) {
  own_clipboard = text;
  if (has_window_system()) SDL_SetClipboardText(own_clipboard.c_str());
}

std::string clipboard() {
  if (!has_window_system()) return own_clipboard;
  char* text = SDL_GetClipboardText();
  std::string copied = text ? text : "";
  // SDL hands over the memory of the text, so it is freed here once copied; null is allowed.
  SDL_free(text);
  return copied;
}

bool open_link(const std::string& address) {
  // Anything else could name a program or a file.
  if (!address.starts_with("https://") && !address.starts_with("http://")) return false;
  return open(address);
}

bool show_folder(const std::string& path) {
  std::error_code error;
  if (!std::filesystem::is_directory(path, error)) return false;
  std::string address = "file://";
  // Encoded part by part, so that the slashes between them stay as they are.
  for (const std::string_view part : Text::split(path, "/"))
    if (!part.empty()) address += "/" + Text::percent_encoded(part);
  return open(address);
}

void set_opener(std::function<bool(const std::string& address)> opener) {
  other_opener = std::move(opener);
}

}  // namespace tess::Desktop
