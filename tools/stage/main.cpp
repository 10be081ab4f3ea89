// Opens a page without a window, does with it what the command line says, and
// saves pictures. For whoever builds or mends a screen.

#include <cstdio>
#include <ctime>
#include <iostream>
#include <map>

#include "engine/core/clock.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/core/text.hpp"
#include "engine/render/preparation.hpp"
#include "engine/system/workers.hpp"
#include "misfits.hpp"
#include "pages.hpp"
#include "settings/graphics.hpp"
#include "support/user_folder.hpp"
#include "ui/kit/skin.hpp"

namespace tess {

namespace {

constexpr const char* HELP = R"(stage PAGE [what to do, in this order]

  --size 1280x720       pixels; before the page is built, as are the next ten
  --font 0|1|2          small, standard or large letters
  --interface 0|1|2     small, standard or large controls
  --tier 0 ... 5        how well 3D is drawn: lowest, low, medium, high, custom, highest
  --flag mobile         a feature of the device: mobile, android, ...
  --cutout 80           a camera at the left edge, so many pixels wide
  --subject NAME        what the page shows, if it can show many things; of vehicles a sample or a file
  --from 1,0.5,-1       and the direction that it is seen from: right, above, ahead is negative
  --inside 1            opens it
  --aim 60,30           raises a vehicle's guns and turns its turrets to the left, degrees
  --times 8             tells which frames cost the processor more than so many ms
  --player FOLDER       keeps settings and vehicles there; else each run is a first one

  --click WHAT          a control by its name or text, or a place: 640,360
  --tap WHAT            the same with a finger
  --hover WHAT          leaves the mouse there
  --hold WHAT           presses the mouse and keeps it down
  --drag FROM>TO        with the mouse, in eight steps
  --swipe FROM>TO       with a finger
  --wheel WHAT          one notch down
  --key Escape          Enter, Tab, Space, Up, Down, Left, Right, Backspace, F1 ... F12 or a letter;
                        ctrl+Z, ctrl+shift+Z
  --down W              holds a key down, until
  --up W
  --type TEXT
  --wait 0.5            seconds
  --skip 60             seconds that nobody watches: quicker, for it shows only controls, and seldom
  --live 5              seconds of this machine, as a player would see them on it
  --out picture.png     what is to be seen now
  --misfits list        texts that are cut off now, or overlap, and buttons that are partly covered;
                        with --flag mobile also what is too small for a finger
  --read -              more of these, a line each without the dashes, from whoever plays

Pages:
)";

// Pages are objects at namespace scope in several files, and the order in which those are built is
// not fixed. A static inside a function is made at its first use, so the list exists for whichever
// page comes first.
std::vector<const Page*>& pages() {
  static std::vector<const Page*> registered;
  return registered;
}

// Two numbers with a comma between them are a place, everything else is looked up on the stage as
// a control. "640,360" gives the point; "Save, then quit" has two parts too, but the first is no
// number, so it stays a text.
Vec2 place(Stage& stage, const std::string& what) {
  const auto parts = Text::split(what, ",");
  const auto x = parts.size() == 2 ? Text::to_real(parts[0]) : std::nullopt,
             y = x ? Text::to_real(parts[1]) : std::nullopt;
  return y ? Vec2(*x, *y) : stage.place(what);
}

KeyCode key(const std::string& name) {
  static const std::map<std::string, KeyCode> KEYS = {
      {"Escape", KeyCode::ESCAPE}, {"Enter", KeyCode::ENTER}, {"Tab", KeyCode::TAB},
      {"Space", KeyCode::SPACE},   {"Up", KeyCode::UP},       {"Down", KeyCode::DOWN},
      {"Left", KeyCode::LEFT},     {"Right", KeyCode::RIGHT}, {"Backspace", KeyCode::BACKSPACE}};
  if (const auto known = KEYS.find(name); known != KEYS.end()) return known->second;
  // Counts on from F1, so the codes of these keys must follow each other: F5 is F1 + 5 - 1. A lone
  // F is too short for this and is taken as a letter below.
  if (name.size() > 1 && name[0] == 'F')
    return KeyCode(int(KeyCode::F1) + int(Text::to_whole(name.substr(1)).value_or(1)) - 1);
  // Setting the bit 0x20 makes a capital small, so W and w are the same key. Names of other
  // lengths become '\0', which is outside a to z and ends as NONE.
  const char letter = name.size() == 1 ? char(name[0] | 0x20) : '\0';
  return letter >= 'a' && letter <= 'z' ? KeyCode(int(KeyCode::A) + letter - 'a') : KeyCode::NONE;
}

// The last word is the key, and ctrl and shift may stand before it in either order: "ctrl+shift+Z"
// is Z with both.
void press(Stage& stage, const std::string& value) {
  const auto words = Text::split(value, "+");
  const std::string last(words.back());
  stage.key(key(last), std::ranges::count(words, "ctrl"), std::ranges::count(words, "shift"));
}

void drag(Stage& stage, const std::string& value, bool by_finger) {
  const auto ends = Text::split(value, ">");
  if (ends.size() != 2) return void(std::puts("a drag wants FROM>TO"));
  // Both ends are looked up before anything is pressed, since the press may move or hide the
  // control that the second one names.
  const Vec2 from = place(stage, std::string(ends[0])), to = place(stage, std::string(ends[1]));
  // The mouse first moves to the place and then presses, so that the control there has been
  // hovered, as with a real mouse.
  by_finger ? stage.touch(0, from) : (stage.mouse(from), stage.mouse_down(from));
  // Moves by eighths of the way: from 0 to 80 it stops at 10, 20 and so on. The last step is
  // exactly the end, so the finger can be lifted without naming a place again.
  for (int step = 1; step <= 8; ++step) {
    const Vec2 at = from + (to - from) * (step / 8.0);
    by_finger ? stage.drag(0, at) : stage.mouse(at);
  }
  by_finger ? stage.lift(0) : stage.mouse_up(to);
}

// What is no number counts as 1, which is the standard size for letters and controls and "yes" for
// --inside.
int choice(const std::string& value) {
  return int(Text::to_whole(value).value_or(1));
}

// What must be known before the stage exists or the page is built. The other settings go straight
// to where they are used: the wish, the graphics tier and the flags.
struct Setting {
  int width = 1280, height = 720, font = 1, interface = 1, cutout = 0;
  std::optional<double> times;
  std::string player;
};

// Tells whether the option is a setting, not whether its value was good: a --size that cannot be
// read prints a complaint and still returns true, so that it is not reported as unknown.
bool take_setting(Setting& setting, const std::string& option, const std::string& value) {
  if (option == "--size") {
    if (std::sscanf(value.c_str(), "%dx%d", &setting.width, &setting.height) != 2)
      std::puts("--size wants WIDTHxHEIGHT");
  } else if (option == "--font") {
    setting.font = choice(value);
  } else if (option == "--interface") {
    setting.interface = choice(value);
  } else if (option == "--cutout") {
    setting.cutout = choice(value);
  } else if (option == "--tier") {
    // Clamped before the cast, so that the number is one of the tiers.
    Graphics::tier = Graphics::Tier(std::clamp(choice(value), 0, Graphics::TIER_COUNT - 1));
  } else if (option == "--player") {
    setting.player = value;
  } else if (option == "--times") {
    setting.times = Text::to_real(value);
  } else if (option == "--flag") {
    RunFacts::set(value, true);
  } else if (option == "--subject") {
    wish.subject = value;
  } else if (option == "--inside") {
    wish.inside = choice(value) != 0;
  } else if (option == "--aim") {
    if (std::sscanf(value.c_str(), "%lf,%lf", &wish.aim.x, &wish.aim.y) != 2)
      std::puts("--aim wants UP,LEFT");
  } else if (option == "--from") {
    Vec3& from = wish.from.emplace();
    if (std::sscanf(value.c_str(), "%lf,%lf,%lf", &from.x, &from.y, &from.z) != 3)
      std::puts("--from wants X,Y,Z");
  } else {
    return false;
  }
  return true;
}

// Slow machines show fewer pictures in the same time.
void run_live(Stage& stage, double seconds) {
  const std::int64_t start = Clock::microseconds();
  std::int64_t last = start;
  while (last - start < 1e6 * seconds) {
    const std::int64_t now = Clock::microseconds();
    // Hands the tree the time that has really passed since the previous round. exchange also moves
    // last forward, and with it the loop comes to its end.
    stage.tree().frame(double(now - std::exchange(last, now)) / 1e6);
    read_window(1, 1);  // waits for the picture, else many of them would queue up
  }
}

// Time that this thread works: other programs don't matter.
double busy_ms() {
  timespec time{};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
}

// Splits a frame in two by the work of this thread: from the end of the previous drawing to
// before_draw, and from there to frame_drawn. With drawn = 100, ready = 112 and now = 115 that is
// 12 ms and 3 ms; a least of 8 reports it because one of the two reaches it.
void tell_times(SceneTree& tree, double least) {
  static const std::int64_t start = Clock::milliseconds();
  static double drawn = busy_ms(), ready = 0;
  tree.before_draw.connect([] { ready = busy_ms(); });
  tree.frame_drawn.connect([least] {
    // Must come before the return below: drawn has to move on for frames that are not reported
    // too, or the next one would be charged with their time.
    const double now = busy_ms(), cost = ready - std::exchange(drawn, now);
    if (std::max(cost, now - ready) < least) return;
    std::printf("%6lld  %7.1f ms, and %7.1f ms to draw it\n", (long long)(Clock::milliseconds() - start),
                cost, now - ready);
  });
}

// Declared ahead because act and obey_lines call each other.
void obey_lines(Stage& stage);

// False means that there is no such option. One that is known but fails, such as a picture that
// cannot be written, still returns true after its message.
bool act(Stage& stage, const std::string& option, const std::string& value) {
  if (option == "--click") {
    stage.click(place(stage, value));
  } else if (option == "--tap") {
    stage.tap(place(stage, value));
  } else if (option == "--hover") {
    stage.mouse(place(stage, value));
  } else if (option == "--hold") {
    stage.mouse_down(place(stage, value));
  } else if (option == "--drag" || option == "--swipe") {
    drag(stage, value, option == "--swipe");
  } else if (option == "--wheel") {
    stage.wheel(place(stage, value), -1);
  } else if (option == "--key") {
    press(stage, value);
  } else if (option == "--down") {
    stage.key_down(key(value));
  } else if (option == "--up") {
    stage.key_up(key(value));
  } else if (option == "--type") {
    stage.type(value);
  } else if (option == "--wait") {
    stage.seconds(Text::to_real(value).value_or(1));
  } else if (option == "--skip") {
    const Preparation hidden(SceneView::main());
    // Six steps of time in a single frame, so a minute takes a sixth of the usual frames.
    constexpr double FRAME = 6 * SceneTree::STEP;
    for (double left = Text::to_real(value).value_or(1); left > 0; left -= FRAME) stage.tree().frame(FRAME);
  } else if (option == "--live") {
    run_live(stage, Text::to_real(value).value_or(1));
  } else if (option == "--out") {
    // Draws first, so that the picture shows what the options before this one have done.
    stage.frames();
    if (!stage.save(value)) std::printf("cannot write %s\n", value.c_str());
  } else if (option == "--misfits") {
    for (const std::string& misfit : misfits(stage.interface())) std::puts(misfit.c_str());
  } else if (option == "--read") {
    obey_lines(stage);
  } else {
    return false;
  }
  return true;
}

void obey_lines(Stage& stage) {
  for (std::string line; std::getline(std::cin, line);) {
    // Only the first space divides, so "type two words" types both words. Without a space the
    // whole line is the option and its value is empty.
    const auto space = line.find(' ');
    const std::string value = space == line.npos ? "" : line.substr(space + 1);
    std::puts(act(stage, "--" + line.substr(0, space), value) ? "done" : "unknown");
    // Whoever reads the answers through a pipe would otherwise wait for them while they sit in the
    // buffer.
    std::fflush(stdout);
  }
}

// Goes through the arguments twice: first for the settings, wherever they stand, since the stage
// and the page are built from them, then for the actions in their order. The page's name is
// argument 0, and pairs of option and value begin at 1.
int run(const Page& page, const std::vector<std::string>& arguments) {
  Setting setting;
  for (std::size_t i = 1; i + 1 < arguments.size(); i += 2)
    take_setting(setting, arguments[i], arguments[i + 1]);

  const UserFolder folder;  // pictures neither depend on the player's own settings nor change them
  // Comes after the folder above, so that this choice is the one that lasts, and before the stage,
  // which may already read from it.
  if (!setting.player.empty()) Files::set_user_folder(setting.player);
  Stage stage(setting.width, setting.height);
  // The scale is set before the standard font size is worked out from it, and both before the page
  // builds its controls.
  UI::apply_scale(std::clamp(setting.font, 0, 2), std::clamp(setting.interface, 0, 2));
  Theme::standard()->common().set(Look::FONT_SIZE, UI::font_size(16));
  if (setting.cutout > 0) {
    const Vec2 size = stage.window().size();
    const double left = setting.cutout, middle = size.y / 2;
    // A cutout of 80 in a window of 1280 x 720 leaves the safe area from x = 80 to the right edge.
    // The camera itself is a square at half the height, from 0,320 to 80,400.
    stage.window().set_safe_area({{left, 0}, size}, {{{0, middle - left / 2}, {left, middle + left / 2}}});
  }
  // Connected before the page is built, so that its first frames are timed as well.
  if (setting.times) tell_times(stage.tree(), *setting.times);
  page.build(stage);
  stage.frames(2);
  for (std::size_t i = 1; i + 1 < arguments.size(); i += 2) {
    Setting seen;
    // Settings are recognised again here but land in a Setting that is thrown away; act sees just
    // what is left. An unknown option ends the run after those before it have been carried out.
    if (take_setting(seen, arguments[i], arguments[i + 1]) || act(stage, arguments[i], arguments[i + 1]))
      continue;
    std::printf("unknown: %s\n%s", arguments[i].c_str(), HELP);
    return 2;
  }
  return 0;
}

}  // namespace

Page::Page(std::string page_name, std::string text, std::function<void(Stage&)> builder)
    : name(std::move(page_name)), about(std::move(text)), build(std::move(builder)) {
  // The list keeps the bare address, so a page must stay where it is for as long as the program
  // runs, as the constants in the page files do.
  pages().push_back(this);
}

const std::vector<const Page*>& Page::all() {
  return pages();
}

}  // namespace tess

int main(int count, char** values) {
  using namespace tess;
  const std::vector<std::string> arguments(values + 1, values + count);
  // The first argument must be a page's full name. Without one, or with an unknown one, the help
  // and the list of pages follow.
  for (const auto* page : Page::all())
    if (!arguments.empty() && page->name == arguments[0]) Workers::leave(run(*page, arguments));
  std::fputs(HELP, stdout);
  for (const auto* page : Page::all()) std::printf("  %-20s  %s\n", page->name.c_str(), page->about.c_str());
  // Asking for help with no arguments is a success; an unknown page gives 2, as an unknown option
  // does in run.
  return arguments.empty() ? 0 : 2;
}
