// A job for the tools that route by hand: round pads of radius 300, vias of 200, and 100 for grid, width and
// spacing.
#pragma once

#include "checks/clearance_check.h"
#include "design/interaction/selection.h"
#include "tools/routing_text.h"
#include "workspace/open_job.h"

namespace kavit {

using points_t = std::vector<point_t>;

// Parts: T is one surface pad, H one through all layers, R a row of four surface pads that are left upwards.
// The net A can be 300 wide, and has G for its shield.
inline std::string handJob(const std::string& layers = "1 X 2 Y", int lastLayer = 2,
                           const std::string& vias = "P") {
  const auto round = [](int last, int radius) {
    const std::string shape = " 1 " + std::to_string(last) + " 1 -" + std::to_string(radius) + " 0 " +
                              std::to_string(radius) + " 0 32766";
    return shape + " S" + shape;
  };
  return boardText(layers, "0 0 0 0 " + vias + " 1 100") +
         R"(.net "A" U S 100 U 300 V "V" .net "B" U S 100 V "V" .net "C" U S 100 V "V"
      .net "G" U S 100 V "V" .pad "V" 100)" +
         round(lastLayer, 200) + R"( .pad "P" 0)" + round(1, 300) + R"( .pad "Q" 100)" +
         round(lastLayer, 300) + R"(
      .sym "S" 1 "a" 0 0 .sym "ROW" 4 "a" 0 0 1000 0 2000 0 3000 0
      .pak "K" "S" 1 "a" "P" 15 .pak "KH" "S" 1 "a" "Q" 15 .pak "KR" "ROW" 4 "a" "P" 8 "P" 8 "P" 8 "P" 8
      .par "T" "K" 0 .par "H" "KH" 0 .par "R" "KR" 0 )";
}

// Four layers, and vias that join only neighbours.
inline std::string steppedViasJob() {
  return handJob("1 X 2 Y 3 X 4 Y", 4, "B A 1 2 2 3 3 4 N");
}

// The second of three layers is a plane of the net A.
inline std::string planeJob() {
  std::string text = handJob("1 X 2 P 3 Y", 3);
  return text.insert(text.find(".pad "), R"(.pop "A" 2 1 1000 25000 49000 25000 32766 )");
}

// The components and the connection of a net whose pads stand at these places.
inline std::string padsOf(const std::string& net, const points_t& places, const std::string& part = "T") {
  std::string components, connection = ".con \"" + net + "\"";
  for (size_t i = 0; i < places.size(); ++i) {
    const std::string name = " \"" + net + std::to_string(i + 1) + "\" ";
    components += ".com" + name + '"' + part + "\" \"a\" " + std::to_string(places[i].x) + " " +
                  std::to_string(places[i].y) + " 0 0 ";
    connection += name + "1";
  }
  return components + connection + " ";
}

// On the inner one of three layers the pad A1 has no copper yet, and B has taken its room.
inline std::string crowdedInnerPadJob() {
  std::string text = handJob("1 X 2 Y 3 X", 3);
  return text.replace(text.find("0 0 0 0 P"), 7, "0 0 1 1") +
         padsOf("A", {{10000, 10000}, {20000, 10000}}, "H") + R"(.rou "B" 2 100 U 8000 10350 12000 10350)";
}

struct hand_job_t : open_job_t, board_view_t {
  tool_options_t& options = design.options;
  std::vector<int> messages;
  std::string lastText;
  point_t centre;

  void showMessage(message_kind_t, int number, std::string_view text) override {
    messages.push_back(number);
    lastText = text;
  }
  coord_t pickTolerance(const design_t&) const override { return 100; }
  void centreOn(point_t point) override { centre = point; }

  // A file has its components before all connections, which padsOf mixes.
  void open(std::string text) {
    for (size_t late; (late = text.find(".com ", text.find(".con "))) != std::string::npos;) {
      const std::string component = text.substr(late, text.find('.', late + 1) - late);
      text.erase(late, component.size()).insert(text.find(".con "), component);
    }
    open_job_t::open(text);
    design.view = this;
    setCurLayer(design, 1);
  }
  void TearDown() override {
    open_job_t::TearDown();
    design.view = &viewWithoutDisplay();
  }

  void useSpiralVias() {
    options.spiralVias = true;
    options.spiralSeparation = 600;
    options.spiralAngleStep = 90;
  }

  std::string routingOf(std::string_view name) { return routing(net(name)); }
  points_t viasOf(std::string_view name) {
    points_t places;
    for (const item_t* item : itemsOf(net(name)))
      if (item->kind == item_kind_t::via) places.push_back(asPad(*item).position);
    std::ranges::sort(places, {}, [](point_t p) { return std::pair(p.x, p.y); });
    return places;
  }
  bool isClear(std::string_view name) { return itemsAreClear(design, itemsOf(net(name))); }
  pad_item_t& padOf(std::string_view component, size_t pin = 0) {
    return *findComponent(design, component)->pins[pin].pad;
  }
};

}  // namespace kavit
