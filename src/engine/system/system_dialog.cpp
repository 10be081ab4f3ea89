/*
 * Runs zenity, or else kdialog, as a child process that writes the chosen path into a pipe. open()
 * starts it, frame() polls without blocking and emits chosen or cancelled after its end, and
 * close() kills it with no signal emitted. While process_ is above 0, output_ is a descriptor that
 * must be closed. tell() shares none of this state and blocks its caller.
 */
#include "engine/system/system_dialog.hpp"

#include <SDL.h>
#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstdlib>

#include "engine/core/text.hpp"
#include "engine/system/window.hpp"

extern char** environ;

namespace tess {

namespace {

using Arguments = std::vector<std::string>;

// For opening it ends in a slash, "/home/me/", which names the folder itself; for saving the name
// follows, "/home/me/car.tmk".
std::string start_path(const SystemDialog::Request& request) {
  return request.folder + "/" + (request.save ? request.name : "");
}

Arguments zenity(const SystemDialog::Request& request) {
  Arguments arguments = {"zenity", "--file-selection", "--title=" + request.title,
                         "--filename=" + start_path(request)};
  if (request.save) arguments.insert(arguments.end(), {"--save", "--confirm-overwrite"});
  for (const auto& [label, pattern] : request.filters)
    arguments.push_back("--file-filter=" + label + " | " + pattern);
  return arguments;
}

Arguments kdialog(const SystemDialog::Request& request) {
  std::vector<std::string> filters;
  // All filters go into one argument, a line each, such as "Cars (*.tmk)"; zenity takes an
  // argument for each.
  for (const auto& [label, pattern] : request.filters) filters.push_back(label + " (" + pattern + ")");
  return {"kdialog",           "--title",
          request.title,       request.save ? "--getsavefilename" : "--getopenfilename",
          start_path(request), Text::join(filters, "\n")};
}

bool installed(const std::string& program) {
  const char* path = std::getenv("PATH");
  for (const std::string_view folder : Text::split(path ? path : "", ":"))
    if (!folder.empty() && access((std::string(folder) + "/" + program).c_str(), X_OK) == 0) return true;
  return false;
}

// The running program's number, 0 when it could not be started.
int start(Arguments arguments, int output) {
  posix_spawn_file_actions_t actions;
  posix_spawn_file_actions_init(&actions);
  // This comes before the next action because tell() passes STDERR_FILENO: swapped, the child's
  // standard output would land in /dev/null too.
  posix_spawn_file_actions_adddup2(&actions, output, STDOUT_FILENO);
  posix_spawn_file_actions_addopen(&actions, STDERR_FILENO, "/dev/null", O_WRONLY, 0);
  std::vector<char*> pointers;
  // These point into the strings of arguments, which must stay unchanged until the spawn.
  for (std::string& argument : arguments) pointers.push_back(argument.data());
  pointers.push_back(nullptr);
  pid_t process = 0;
  const int error = posix_spawnp(&process, pointers[0], &actions, nullptr, pointers.data(), environ);
  posix_spawn_file_actions_destroy(&actions);
  return error == 0 ? process : 0;
}

}  // namespace

SystemDialog::SystemDialog() {
  set_mode(Mode::ALWAYS);
}

SystemDialog::~SystemDialog() {
  close();
}

bool SystemDialog::available() {
  const Window* window = Window::current();
  return window && window->on_screen() && (installed("zenity") || installed("kdialog"));
}

bool SystemDialog::open(const Request& request) {
  int ends[2];
  if (is_open() || pipe2(ends, O_CLOEXEC) != 0) return false;
  fcntl(ends[0], F_SETFL, O_NONBLOCK);
  // The parent's write end is closed right after this; left open, it would keep read() in frame()
  // from ever reporting the end of the output.
  process_ = start(installed("zenity") ? zenity(request) : kdialog(request), ends[1]);
  ::close(ends[1]);
  output_ = ends[0];
  answer_.clear();
  if (is_open()) return true;
  ::close(output_);
  return false;
}

void SystemDialog::close() {
  if (!is_open()) return;
  kill(process_, SIGKILL);
  // Collects the killed child, which would otherwise remain as a zombie.
  waitpid(process_, nullptr, 0);
  ::close(output_);
  process_ = 0;
}

void SystemDialog::tell(const std::string& title, const std::string& text) {
  constexpr int CLOSED = 1;  // 0: confirmed; above: it could not be shown
  int process = 0, status = -1;
  if (installed("zenity")) {
    process =
        start({"zenity", "--error", "--no-markup", "--title=" + title, "--text=" + text}, STDERR_FILENO);
  } else if (installed("kdialog")) {
    process = start({"kdialog", "--title", title, "--error", text}, STDERR_FILENO);
  }
  // Exit codes 0 and 1 mean that the player saw the text. With neither program, a failed start, a
  // higher code or a death by signal, SDL's own box shows it.
  if (process > 0 && waitpid(process, &status, 0) == process && WIFEXITED(status) &&
      WEXITSTATUS(status) <= CLOSED)
    return;
  SDL_ShowSimpleMessageBox(SDL_MESSAGEBOX_ERROR, title.c_str(), text.c_str(), nullptr);
}

void SystemDialog::frame(double) {
  if (!is_open()) return;
  char part[4096];
  ssize_t got = 0;
  while ((got = read(output_, part, sizeof part)) > 0) answer_.append(part, std::size_t(got));
  int status = 0;
  // Below 0 the pipe is merely empty for now. At 0 the output is complete, and only then is the
  // child asked for; if it has not ended yet, the next frame asks again.
  if (got < 0 || waitpid(process_, &status, WNOHANG) == 0) return;  // still open

  ::close(output_);
  // Reset before the signals, so that a handler may call open() again; chosen gets a copy because
  // open() clears answer_.
  process_ = 0;
  while (answer_.ends_with('\n')) answer_.pop_back();
  if (status == 0 && answer_.starts_with('/'))
    chosen.emit(std::string(answer_));
  else
    cancelled.emit();
}

}  // namespace tess
