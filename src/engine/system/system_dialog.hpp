#pragma once

// The desktop's own dialog for opening or saving a file, where it has one. It runs
// beside the game, which goes on meanwhile and has dialogs of its own. tell() is for
// players to whom the game itself can show nothing.

#include <string>
#include <vector>

#include "engine/scene/node.hpp"

namespace tess {

class SystemDialog : public Node {
 public:
  struct Filter {
    std::string label, pattern;  // "车辆蓝图", "*.tmk"
  };
  struct Request {
    bool save = false;
    std::string title;
    std::string folder;  // where it starts; absolute
    std::string name;    // suggested for saving
    std::vector<Filter> filters;
  };

  SystemDialog();
  ~SystemDialog() override;

  Signal<const std::string&> chosen;  // an absolute path
  Signal<> cancelled;                 // also when the dialog could not be shown

  static bool available();
  bool open(const Request& request);  // false: it cannot be shown, or one is open already
  void close();                       // without an answer
  bool is_open() const { return process_ > 0; }

  static void tell(const std::string& title, const std::string& text);  // until it is closed

 private:
  void frame(double seconds) override;
  void kind_leaving() override { close(); }

  int process_ = 0, output_ = -1;
  std::string answer_;
};

}  // namespace tess
