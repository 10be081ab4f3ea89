#pragma once

// Decides whether the player may enter the game. On Android he must have accepted the
// privacy policy; in the store's edition he also logs in at every start and after every
// return from the background. Meanwhile the whole game is paused behind a page.

#include <string>

#include "engine/core/files.hpp"
#include "engine/system/plugins.hpp"
#include "ui/kit/widgets.hpp"

namespace tess {

class ScreenFrame;

class ReleaseAccess : public Node {
 public:
  ReleaseAccess();

  Signal<> entry_granted;  // each time, also after a return from the background

  void start();
  bool allowed() const { return allowed_; }

  enum class Reader { SETTINGS, NEW_PLAYER, LOGIN };  // where the policy is opened from
  void show_policy(Reader reader = Reader::SETTINGS);
  bool intercepts_back() const { return bool(page_); }  // a page is shown

 private:
  void ready() override;
  void frame(double) override;
  void notice(Notice notice) override;
  void raw_input(InputEvent& event) override;

  void grant();
  void lock();

  // ---- Consent to the privacy policy
  std::string record_file() const;
  bool read_consent() const;
  FileError write_consent(bool accepted) const;
  void choose(bool accepted);

  // ---- Login at the store
  void begin_login();
  void end_login(bool log_out);
  void show_stage(int stage);
  void take_result(int code);

  // ---- Pages
  Column& open_page(std::string_view title, bool tall = false);
  void close_page();
  void show_login(std::string_view message = {});
  void show_withdrawal();
  void add_status(Node& page, std::string_view text = {});
  void tell(std::string_view text);

  Handle<TessmarkStore> store_;
  bool consent_ = false, allowed_ = false;
  bool logging_in_ = false, was_away_ = false;  // away: a login follows on return
  std::int64_t deadline_ = 0;                   // of the login, by the clock's milliseconds
  Handle<ScreenFrame> page_;
  Handle<Label> status_;
};

}  // namespace tess
