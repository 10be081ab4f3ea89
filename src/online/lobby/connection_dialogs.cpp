/*
 * Three dialogs around joining a room: one asks for its password, one takes a typed address or
 * shared text, one makes such text for others. Each builds its widgets in ready and keeps pointers
 * to those that its later handlers read. The two that connect close on success; on failure they
 * stay open and show the session's notice.
 */
#include "online/lobby/connection_dialogs.hpp"

#include <algorithm>

#include "engine/core/text.hpp"
#include "engine/net/address.hpp"
#include "engine/system/desktop.hpp"

namespace tess {

namespace {

constexpr int LONGEST_LINK = 2048, LONGEST_ADDRESS = 253, HIGHEST_PORT = 65535;
constexpr const char* THIS_MACHINE = "127.0.0.1";

}  // namespace

// ---- A password

void PasswordQuestion::ready() {
  Column& card = add_card(Text::format("加入「%s」", room_.name), {440, 228});
  password_ = &LobbyForm::password_field(card, "房间密码");
  password_->keep_editing(true);
  // Submitting the field does the same as the button below.
  password_->submitted.connect(this, [this](const std::string&) { join(); });
  hint_ = &UI::notice(card, "", UI::WARN);
  UI::prominent(UI::button(card, "加入房间", [this] { join(); }));
  if (takes_focus()) password_->grab_focus();
}

void PasswordQuestion::join() {
  const std::string password = password_->text();
  // An empty password is turned away here, without trying to connect.
  if (password.empty()) return hint_->set_text("请输入房间密码。");
  if (!browser_.connect(room_, password)) return hint_->set_text(session_.notice());
  dismissed.emit();
}

// ---- An address or a link

void DirectConnection::ready() {
  Column& card = add_card("直接连接", {475, 374});
  Column& form = add_form(card);
  address_ = &LobbyForm::text_field(form, "IP、主机名或分享信息", lobby_.typed_address, LONGEST_LINK);
  port_ = &LobbyForm::number_field(form, "UDP 端口", lobby_.typed_port, 1, HIGHEST_PORT);
  password_ = &LobbyForm::password_field(form, "房间密码（可选）");
  for (TextField* field : {address_, password_}) {
    field->keep_editing(true);
    field->submitted.connect(this, [this](const std::string&) { connect(); });
  }
  hint_ = &UI::notice(form, "", UI::WARN);

  Row& row = UI::row(card);
  // Pasted text is trimmed first and then cut, so blanks around it do not use up the allowed
  // length.
  UI::button(row, "粘贴",
             [this] { address_->set_text(Text::first(Text::trim(Desktop::clipboard()), LONGEST_LINK)); });
  Button& lead = UI::prominent(UI::button(row, "连接", [this] { connect(); }));
  lead.expand(true, false);
  if (takes_focus()) address_->grab_focus();
}

// Shared text is tried first and brings its own room entry. Otherwise the text is read as an
// endpoint together with the port field, and if that fails too an empty entry comes back.
RoomEntry DirectConnection::target() const {
  if (std::optional<RoomEntry> shared = OnlineProtocol::read_share(address_->text())) {
    shared->source = RoomSource::SHARED;
    return *shared;
  }
  const std::optional<OnlineProtocol::Endpoint> place =
      OnlineProtocol::typed_endpoint(address_->text(), int(port_->value()));
  return place ? RoomEntry{.address = place->address, .port = place->port} : RoomEntry();
}

void DirectConnection::connect() {
  // Stored before the attempt, so that what was typed is there again after a failure. The password
  // is not stored.
  lobby_.typed_address = address_->text();
  lobby_.typed_port = int(port_->value());
  if (!browser_.connect(target(), password_->text())) return hint_->set_text(lobby_.session->notice());
  dismissed.emit();
}

// ---- A link for others

std::vector<std::string> ShareConnection::addresses() {
  std::vector<std::string> found = local_addresses();
  // Loopback and link-local addresses are dropped, as friends elsewhere could not reach this
  // machine by them.
  std::erase_if(found, [](const std::string& address) {
    return address == "::1" || address.starts_with("127.") || address.starts_with("fe80:");
  });
  // Addresses without a colon, that is IPv4, move to the front; within both groups the order
  // stays.
  std::ranges::stable_partition(
      found, [](const std::string& address) { return address.find(':') == std::string::npos; });
  // The result is never empty, so its front can be taken.
  if (found.empty()) found.emplace_back(THIS_MACHINE);
  return found;
}

void ShareConnection::ready() {
  Column& card = add_card("分享房间连接", {555, 340});
  Column& form = add_form(card);
  const std::string first = address_.empty() ? found_.front() : address_;
  const auto known = std::ranges::find(found_, first);
  // An address typed by hand may not be in the list. The choice then stands at the first entry
  // while the text field keeps the typed one.
  const int active = known == found_.end() ? 0 : int(known - found_.begin());
  // The handler uses typed_ and link_, which are set further down, so it must not run before ready
  // is through.
  LobbyForm::choice(form, "本机地址", found_, active, [this](int index) {
    typed_->set_text(found_[index]);
    show_link();
  });
  typed_ = &LobbyForm::text_field(form, "分享所用的 IP 或主机名", first, LONGEST_ADDRESS);
  typed_->changed.connect(this, &ShareConnection::show_link);
  link_ = &LobbyForm::text_field(form, "连接信息", "", LONGEST_LINK);
  link_->set_read_only(true);
  show_link();
  UI::notice(form, "选择朋友能访问的地址。房间密码需另外告知。");
  UI::prominent(UI::button(card, "复制连接信息", [this] { copy(); }));
}

void ShareConnection::show_link() {
  link_->set_text(OnlineProtocol::share(session_.summary(), typed_->text()));
}

void ShareConnection::copy() {
  // Without a link nothing is copied and the dialog stays open.
  if (link_->text().empty()) return;
  address_ = typed_->text();
  Desktop::copy(link_->text());
  session_.info("已复制房间连接信息。");
  dismissed.emit();
}

}  // namespace tess
