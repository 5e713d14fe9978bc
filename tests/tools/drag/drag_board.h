// A small board with a session that drags items on it.
#pragma once

#include "design/board_fixture.h"
#include "design/net_faults.h"
#include "router/router.h"
#include "tools/drag/drag_session.h"
#include "tools/routing_text.h"
#include "undo/undo_brackets.h"

namespace kavit {

struct drag_board_t : board_fixture_t {
  push_engine_t push{design};
  router_t router{design, push};
  undo_store_t undo{design};
  undo_brackets_t brackets{undo};
  drag_session_t session{router, brackets};

  using board_fixture_t::board_fixture_t;

  void connect() {
    board_fixture_t::connect();
    setUpRouterTables(router);
  }
  // Presses the mouse at the first point and moves it to each of the others.
  move_start_t drag(std::initializer_list<point_t> points) {
    move_start_t started = move_start_t::nothingThere;
    for (const point_t& point : points)
      if (&point == points.begin())
        started = session.startMoveSegment(point, GRID / 2);
      else
        session.doMoveSegment(point);
    return started;
  }
};

}  // namespace kavit
