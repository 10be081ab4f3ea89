/*
 * Holds the game behind a page until entry is granted. `start` checks the conditions in order: off
 * Android it grants at once, otherwise it needs a stored consent and, in the store's edition, a
 * login; accepting the policy leads back into it. `lock` and `grant` take and give access by
 * pausing and resuming the tree. A login ends by an answer, the deadline or the cancel button, and
 * `logging_in_` tells an expected answer from a late one.
 */
#include "ui/shell/release_access.hpp"

#include "engine/core/clock.hpp"
#include "engine/core/json.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/core/text.hpp"
#include "engine/system/desktop.hpp"
#include "engine/system/main_loop.hpp"
#include "engine/ui/controls/long_text.hpp"
#include "engine/ui/interface.hpp"
#include "ui/kit/screen_root.hpp"
#include "ui/kit/unwritten.hpp"

namespace tess {

namespace {

constexpr const char* POLICY = "assets/legal/privacy.txt";
// Raising it makes `read_consent` turn down older records, so that players are asked again.
constexpr const char* REVISION = "2026-11-22.3";  // that a consent must name
constexpr std::int64_t LOGIN_MS = 90'000;

// What the store answers to a login.
constexpr int ENTER = 500, OTHER_ACCOUNT = 1001, NO_SERVICE = 1200, CANCELLED = 9002;
// ENTER has no entry because it leads to `grant` and shows no message; unlisted codes get the
// general text below.
constexpr std::pair<int, const char*> AUTH_MESSAGES[] = {
    {1000, "认证已结束，请重新登录。"},
    {OTHER_ACCOUNT, "请切换账号后重新认证。"},
    {1030, "当前时段不可游玩。"},
    {1050, "可玩时长已用完。"},
    {1100, "当前账号未达到可玩年龄。"},
    {NO_SERVICE, "认证服务不可用，请检查网络后重试。"},
    {CANCELLED, "已取消登录或实名，可重新开始。"},
    {9003, "这是联调包。《Tessmark》尚未配置商店应用，当前无法登录或进入游戏。"},
};

const char* auth_message(int code) {
  for (const auto& [known, message] : AUTH_MESSAGES)
    if (known == code) return message;
  return "认证未完成，请重试。";
}

bool tap_channel() {  // the store's edition
  return RunFacts::has("tessmark_store");
}

// A finger that misses one of them must not give the opposite answer.
Row& answers(Column& page) {
  Row& row = UI::row(page);
  row.set(Look::GAP, 44);
  return row;
}

}  // namespace

ReleaseAccess::ReleaseAccess() {
  // `lock` pauses the tree, and this node has to go on working then: its pages take input and the
  // login has a deadline to watch.
  set_mode(Mode::ALWAYS);
  listen(FRAME, false);
}

void ReleaseAccess::ready() {
  if (tap_channel()) store_ = plugin<TessmarkStore>();
  if (store_) {
    store_->access_result.connect(this, &ReleaseAccess::take_result);
    store_->auth_stage.connect(this, &ReleaseAccess::show_stage);
  }
  // Read after the store is found, since `read_consent` prefers the store's record to the file.
  consent_ = RunFacts::has("android") && read_consent();
}

void ReleaseAccess::start() {
  if (!RunFacts::has("android")) return grant();
  if (!consent_) return show_policy(Reader::NEW_PLAYER);
  if (tap_channel()) return show_login();
  grant();
}

void ReleaseAccess::grant() {
  allowed_ = true;
  was_away_ = false;
  tree()->set_paused(false);
  // The page goes before the signal, so listeners find `intercepts_back` no longer claiming the
  // back key for it.
  close_page();
  entry_granted.emit();
}

void ReleaseAccess::lock() {
  allowed_ = false;
  tree()->set_paused(true);
}

// ---- Consent to the privacy policy

std::string ReleaseAccess::record_file() const {
  return Files::user(Text::format("privacy-%s.json", tap_channel() ? "store" : "standalone"));
}

bool ReleaseAccess::read_consent() const {
  const std::optional<Value> stored =
      store_ ? Json::parse(store_->read_policy_record()) : std::optional(Json::load(record_file()).content);
  // A record that cannot be parsed becomes an empty one, which counts as no consent.
  const Dict record = stored ? stored->dict() : Dict();
  return record.is("version", REVISION) && record.flag("accepted");
}

FileError ReleaseAccess::write_consent(bool accepted) const {
  const Dict record{{"version", REVISION}, {"accepted", accepted}, {"time", Clock::unix_seconds()}};
  if (!store_) return Json::save(record_file(), record);
  return store_->write_policy_record(Json::write(record).value()) ? FileError::NONE : FileError::WRITE_FAILED;
}

void ReleaseAccess::choose(bool accepted) {
  // The choice takes effect only once it is written. On failure `consent_` and the page stay as
  // they were, with a message; otherwise a withdrawal could be forgotten at the next start.
  if (const FileError error = write_consent(accepted); error != FileError::NONE)
    return tell(UI::unwritten(error, "无法保存隐私选择，请重试。"));
  consent_ = accepted;
  if (accepted) return start();
  end_login(true);
  show_policy(Reader::NEW_PLAYER);
}

// ---- Login at the store

void ReleaseAccess::begin_login() {
  // Also reached by a deferred call after a return from the background, when consent may be gone
  // or a login already running.
  if (!consent_ || logging_in_) return;
  lock();
  logging_in_ = true;
  deadline_ = Clock::milliseconds() + LOGIN_MS;
  listen(FRAME, true);

  // The page has to be up before the store is asked: without a store, `take_result` replaces it
  // within this very call, and opening it later would cover the login page.
  Column& page = open_page("正在验证游戏权限");
  status_ = UI::notice(page, "等待商店登录和实名认证结果。");
  UI::button(UI::row(page), "取消", [this] {
    end_login(false);
    show_login(auth_message(CANCELLED));
  }).grab_focus();
  if (store_)
    store_->authenticate(consent_);
  else
    take_result(NO_SERVICE);
}

void ReleaseAccess::end_login(bool log_out) {
  // Clearing `was_away_` as well keeps a later return from starting a login by itself.
  logging_in_ = was_away_ = false;
  listen(FRAME, false);
  if (store_) store_->end_session(log_out);
}

void ReleaseAccess::frame(double) {
  // Frames are listened to only during a login, so no other check is needed. The store's session
  // is ended before the page changes, and an answer that comes after that is dropped.
  if (Clock::milliseconds() < deadline_) return;
  end_login(false);
  show_login("验证超时，请重试。");
}

void ReleaseAccess::show_stage(int stage) {
  if (!logging_in_) return;
  tell(stage == 10   ? "正在初始化商店服务……"
       : stage == 20 ? "正在登录商店账号……"
       : stage == 30 ? "正在检查实名认证与防沉迷状态……"
                     : "正在验证……");
}

void ReleaseAccess::take_result(int code) {
  if (code == ENTER) {
    // After a cancel or a timeout `logging_in_` is false, so a late success cannot open the game.
    if (!logging_in_ || !consent_) return;
    logging_in_ = false;
    listen(FRAME, false);
    return grant();
  }
  // Other codes count outside a login too, while the player is in the game or away from it. A 1050
  // during play, for example, ends the session, and `show_login` locks the game with the matching
  // message.
  if (!logging_in_ && !allowed_ && !was_away_) return;
  end_login(code == OTHER_ACCOUNT);
  show_login(auth_message(code));
}

void ReleaseAccess::notice(Notice notice) {
  if (!tap_channel()) return;
  // Only a player who was inside is marked as away. A pause during a login leaves that login
  // running, so the return does not start a second one.
  if (notice == Notice::APP_PAUSED && allowed_) {
    was_away_ = true;
    lock();
  }
  if (notice == Notice::APP_RESUMED && std::exchange(was_away_, false))
    call_later(this, &ReleaseAccess::begin_login);
}

// ---- Pages

Column& ReleaseAccess::open_page(std::string_view title, bool tall) {
  // One page at a time: whatever opens a page replaces the one before.
  close_page();
  ScreenFrame& frame = UI::root(*this, UI::GATE, 20);
  UI::shade(frame, 0.97);
  page_ = frame;

  Column& page = tall ? UI::large_card(frame, {920, INF}) : UI::centered_card(frame, 640);
  UI::label(page, title, 30);
  UI::line(page, UI::ACCENT, 2);
  return page;
}

void ReleaseAccess::close_page() {
  if (page_) page_->layer().free();
}

void ReleaseAccess::add_status(Node& page, std::string_view text) {
  status_ = UI::notice(page, text, UI::WARN);
}

void ReleaseAccess::tell(std::string_view text) {
  // Does nothing when no status line is there to take the text.
  if (status_) status_->set_text(text);
}

void ReleaseAccess::show_login(std::string_view message) {
  lock();
  Column& page = open_page("商店登录与实名认证");
  UI::notice(page, "登录并通过实名认证及防沉迷检查后，即可进入车间和试车场。");
  add_status(page, message);
  Row& row = answers(page);
  UI::prominent(UI::button(row, "使用商店账号登录", [this] { begin_login(); })).grab_focus();
  UI::button(row, "隐私政策", [this] { show_policy(Reader::LOGIN); });
  UI::button(row, "退出", &MainLoop::quit);
}

void ReleaseAccess::show_policy(Reader reader) {
  // From the settings the policy is only read, so the game's state is left alone; from the login
  // page it is locked already.
  if (reader == Reader::NEW_PLAYER) lock();
  Column& page = open_page("《Tessmark》隐私政策", true);
  LongText& text = page.add<LongText>("policy");
  text.set_text(Files::read_text(Files::data(POLICY)).content);
  text.set_drag_slack(12);
  UI::fill(text);
  add_status(page);

  Row& row = answers(page);
  if (reader == Reader::NEW_PLAYER) {
    UI::prominent(UI::button(row, "同意并继续", [this] { choose(true); }));
    // The focus starts on the refusal, so a key pressed too early cannot give consent.
    UI::button(row, "不同意并退出", &MainLoop::quit).grab_focus();
  } else if (reader == Reader::LOGIN) {
    UI::button(row, "返回登录", [this] { show_login(); }).grab_focus();
  } else {
    UI::button(row, "返回设置", [this] { close_page(); }).grab_focus();
    if (RunFacts::has("android")) UI::button(row, "撤回隐私同意", [this] { show_withdrawal(); });
    if (tap_channel() && allowed_)
      UI::button(row, "退出商店登录", [this] {
        end_login(true);
        show_login();
      });
  }
  const std::string terms = RunFacts::setting("store/privacy_terms").text();
  // The link is captured by value, because the button is pressed long after this function has
  // returned.
  if (tap_channel() && !terms.empty())
    UI::button(row, "商店 SDK 隐私政策", [terms] { Desktop::open_link(terms); });
}

void ReleaseAccess::show_withdrawal() {
  Column& page = open_page("撤回隐私同意");
  UI::notice(page, "撤回后将结束当前游戏访问。已保存的车辆设计会保留，再次访问时需重新同意。");
  add_status(page);
  Row& row = answers(page);
  UI::button(row, "保留同意", [this] { show_policy(); }).grab_focus();
  // Goes through `choose`, so the refusal is stored before the session ends and the policy is
  // shown again.
  UI::button(row, "确认撤回", [this] { choose(false); });
}

// What lies behind a page must not close over it.
void ReleaseAccess::raw_input(InputEvent& event) {
  if (page_ && event.struck(KeyCode::ESCAPE)) event.handled = true;
}

}  // namespace tess
