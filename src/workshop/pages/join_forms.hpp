#pragma once

namespace tess {

void join_forms();  // lets the workshop know its pages

}  // namespace tess
