#include "pages.hpp"
#include "ui/side_drawing.hpp"

namespace tess {

namespace {

const Page DRAWING{"drawing", "the vehicle drawn behind the main menu", [](Stage& stage) {
                     auto& sheet = stage.add<SideDrawing>();
                     sheet.fill_parent();
                     sheet.set_place({{380, 40}, {1250, 640}});
                   }};

}  // namespace

}  // namespace tess
