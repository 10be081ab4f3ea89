#pragma once

// The archive as the player sees it: his vehicles as cards, and what he can do with them.
// The workshop opens it over itself and does what the signals ask for.
//
//   auto& warehouse = add<Warehouse>("warehouse");
//   warehouse.thumbnails = thumbnails;
//   warehouse.selected = int(design.whole("warehouse_slot"));
//   warehouse.dismissed.connect(this, &Workshop::close_warehouse);
//   warehouse.receive_share();

#include <map>
#include <vector>

#include "engine/ui/controls/button.hpp"
#include "engine/ui/controls/containers.hpp"
#include "engine/ui/controls/dialog.hpp"
#include "engine/ui/controls/label.hpp"
#include "engine/ui/controls/simple.hpp"
#include "sharing/library.hpp"
#include "ui/pages/screens.hpp"

namespace tess {

class ShareCenter;

class Warehouse : public Node {
 public:
  // To be set before it comes into the tree
  Handle<Thumbnails> thumbnails;
  int selected = 0;                               // chosen at first; 0: none
  Vec3 camera_angle = Thumbnails::FRONT_QUARTER;  // of the workshop's view, from the vehicle to the camera

  Signal<> dismissed;
  Signal<> presets_requested;
  Signal<const Library::Entry&> edit_requested;
  Signal<const Shared<Blueprint>&> test_requested;
  Signal<int> record_changed;  // this vehicle has another name or mark, or is gone

  void dismiss();        // one step back: closes what is open on it, else asks to leave
  void receive_share();  // imports a file that another app has sent, if there is one

 private:
  using Entry = Library::Entry;

  void ready() override;
  void late_input(InputEvent& event) override;

  // ---- The page
  void add_header(Node& parent);
  void add_filters(Node& parent);
  void add_footer(Node& parent);
  void add_action(Node& row, const char* text, const char* icon, void (Warehouse::*act)(const Entry& entry));

  // ---- What is listed
  void reload(int preferred = 0);  // 0: the first one is chosen
  void choose_filter(int filter);
  void apply_filter(int preferred = 0);
  void turn_page(int pages);
  int pages() const;
  void fill_page(int preferred = 0);
  void add_card(Node& row, Entry& entry);
  void take_picture(int id, const TextureRef& picture);
  void choose(int id);
  const Entry* chosen() const;         // null without one
  std::optional<Entry> take_chosen();  // the whole; none when another game has changed it since

  // ---- What can be done
  void toggle_favorite(const Entry& entry);
  void share(const Entry& entry);
  void edit(const Entry& entry) { edit_requested.emit(entry); }
  void test(const Entry& entry);
  void duplicate(const Entry& entry);
  void rename(const Entry& entry);
  void erase(const Entry& entry);
  void finish(int id, int preferred, FileError error, const char* done, const std::string& failed);

  ShareCenter& open_share_center(const Entry& entry, bool received);
  void close_share_center();
  void show_import(int id, const std::string& name);

  int filter_ = 0, page_ = 0, chosen_ = 0;
  std::vector<Entry> entries_;   // highest id first; without their designs
  std::vector<Entry*> records_;  // of them, as filtered and ordered

  struct Card {
    Button* button;
    PictureBox* picture;
  };
  std::map<int, Card> cards_;  // on this page, by id
  Label *count_ = nullptr, *notice_ = nullptr, *page_label_ = nullptr;
  std::vector<Button*> filters_, actions_;
  Button *back_ = nullptr, *forward_ = nullptr, *favorite_ = nullptr;
  Column* list_ = nullptr;
  Handle<Dialog> dialog_;
  Handle<ShareCenter> share_center_;
};

}  // namespace tess
