// Small random boards with much of what makes routing hard: parts that are turned, on either side or open on
// few sides, inner pads that get copper only for a track, up to eight layers with vias in steps and split
// planes, routing areas, keep-outs and copper of the board and of parts, dies with wire bonds, orders of
// pins, rows of pins with differential pairs, and tracks and arcs that lie anywhere, some of them fixed. Some
// boards have rules for single layers, nets or pairs of nets, limits for stubs, delays and noise, pads of any
// shape, pins off the grid or on top of each other, or too many nets for their size; few have one of
// thousands of pins.
#pragma once

#include <algorithm>
#include <random>
#include <sstream>
#include <string>
#include <vector>

#include "design/items/layer_span.h"
#include "geometry/edge.h"
#include "geometry/nearest_point.h"
#include "geometry/point_in_outline.h"

namespace kavit {

class random_board_t {
 public:
  static constexpr coord_t GRID = 10000, SIZE = 2000000;
  static constexpr int ARRAY_COLUMNS = 30;

  explicit random_board_t(std::mt19937& random) : random_(random) {}

  std::string text() {
    for (bool& has : has_) has = below(5) == 0;
    hasBonds_ = below(5) == 0;
    layers_ = hasBonds_ ? 3 + below(2) : below(3) == 0 ? 3 + below(6) : 2;
    if (layers_ > 2 && !hasBonds_ && below(3) == 0) choosePlanes();
    outline_ = anyOutline();
    if (below(100) == 0) addArray();
    for (int net = below(has_[CROWDED] ? 16 : 4); net >= 0; --net)
      addNet({'"', static_cast<char>('A' + net), '"'});
    if (below(3) == 0) addBus();
    for (int areas = below(2) * below(4); areas > 0; --areas) addKeepOut();
    return header() + nets_.str() + areas_.str() + library() + components_.str() + connections_.str() +
           bondPads_.str() + tracks_.str();
  }

 private:
  int below(size_t count) { return static_cast<int>(random_() % count); }
  // On the board, though copper around it may reach over the edge.
  point_t anyPlace() {
    const auto coordinate = [&] {
      return GRID * (10 + below(has_[CROWDED] ? 70 : 180)) + (has_[OFF_GRID] ? below(GRID) : 0);
    };
    for (;;)
      if (const point_t at{coordinate(), coordinate()}; pointInsideEdges(at, outline_)) return at;
  }
  point_t freePlace(coord_t radius = 60000) {
    for (int tries = has_[STACKED] && below(3) == 0 ? 0 : 1000;; --tries) {
      const point_t at = anyPlace();
      const auto isNear = [&](const auto& taken) {
        return pointDistance(taken.first, at) < taken.second + radius;
      };
      if (tries > 0 && std::ranges::any_of(places_, isNear)) continue;
      places_.emplace_back(at, radius);
      return at;
    }
  }
  int anyLayer() { return 1 + below(static_cast<size_t>(layers_)); }

  static outline_t polygon(const std::vector<point_t>& corners) {
    outline_t outline;
    for (size_t i = 0; i < corners.size(); ++i)
      outline.push_back(lineSegment(corners[i], corners[(i + 1) % corners.size()]));
    return outline;
  }
  static std::string textOf(const outline_t& outline) {
    std::ostringstream text;
    text << ' ' << outline.size();
    for (const edge_t& edge : outline)
      text << ' ' << edge.start.x << ' ' << edge.start.y << ' ' << edge.end.x << ' ' << edge.end.y << ' '
           << edge.blg;
    return text.str() + '\n';
  }
  static std::string rectangle(coord_t left, coord_t low, coord_t right, coord_t high) {
    return textOf(polygon({{left, low}, {right, low}, {right, high}, {left, high}}));
  }
  // Of the board: round, slanted, like an L, or a square.
  outline_t anyOutline() {
    constexpr coord_t HALF = SIZE / 2;
    switch (below(8)) {
      case 0:
        return {circleEdge({HALF, HALF}, HALF)};
      case 1:
        return polygon({{0, HALF / 3}, {SIZE, 0}, {SIZE - HALF / 4, SIZE}, {HALF / 5, HALF}});
      case 2:
        return polygon({{0, 0}, {SIZE, 0}, {SIZE, HALF}, {HALF, HALF}, {HALF, SIZE}, {0, SIZE}});
      default:
        return polygon({{0, 0}, {SIZE, 0}, {SIZE, SIZE}, {0, SIZE}});
    }
  }
  // Of a pad: oval, with slanted sides, off its place, or round.
  outline_t anyPad(coord_t radius) {
    const coord_t half = radius / 2;
    switch (has_[PADS] ? below(4) : 3) {
      case 0:
        return {{{-half, -half}, {half, -half}, 0},
                {{half, -half}, {half, half}, FULL_CIRCLE / 2},
                {{half, half}, {-half, half}, 0},
                {{-half, half}, {-half, -half}, FULL_CIRCLE / 2}};
      case 1:
        return polygon({{-radius, -radius}, {radius, -half}, {radius, half}, {-half, radius}});
      case 2:
        return {circleEdge({half, 0}, radius)};
      default:
        return {circleEdge({0, 0}, radius)};
    }
  }

  std::string header() {
    std::ostringstream text;
    text << ".rif 5 .btp 0 0 " << (below(2) ? "1 1 " : "0 0 ");
    const int vias = below(3);
    if (layers_ < 4 || vias == 0) text << "P ";
    if (layers_ >= 4 && vias == 1) text << "B U N ";
    if (layers_ >= 4 && vias == 2) {
      text << "B A ";
      for (int layer = 1; layer < layers_; ++layer) text << layer << ' ' << layer + 1 << ' ';
      text << (below(2) ? "N " : "Y ");
    }
    text << GRID << ' ' << GRID << (below(2) ? " DESTYPE hybrid" : "") << " .rol";
    for (int layer = 1; layer <= layers_; ++layer)
      text << ' ' << layer << ' ' << (hasBonds_ && layer == 1 ? 'B' : isPlane(layer) ? 'P' : "UXY"[below(3)]);
    text << " .spc";
    const bool rulesDiffer = below(2);
    for (const char* rule :
         {"T-P", "T-V", "T-T", "T-C", "T-R", "V-P", "V-V", "V-C", "V-R", "P-P", "P-C", "P-R"})
      text << ' ' << rule << ' ' << (rulesDiffer ? 10000 + 5000 * below(5) : 20000)
           << onLayer(LAYER_SPACINGS, 10000 + 10000 * below(4));
    text << " .boa" << textOf(outline_);
    if (below(8) == 0) text << " C" << smallRectangle();
    if (below(5) == 0) text << ".rar \"LEFT\" D" << rectangle(0, 0, SIZE / 2, SIZE);
    if (has_[SIGNALS]) text << signalRules();
    for (int layer = 1; has_[SPACING_CLASSES] && layer <= layers_; ++layer)
      text << " .scl \"A\" \"B\" " << layer << " 50000 .scl \"A\" \"A\" " << layer << ' ' << 10000 * below(5);
    return text.str() + '\n';
  }

  // The rules that only some boards have, and there about half of what they may apply to.
  enum rule_t {
    LAYER_SPACINGS,
    LAYER_WIDTHS,
    VIAS,
    GUARDS,
    SPACING_CLASSES,
    SIGNALS,
    FIXED,
    KINDS,
    PADS,
    OFF_GRID,
    STACKED,
    CROWDED,
    RULES
  };
  bool applies(rule_t rule) { return has_[rule] && below(2); }
  std::string onLayer(rule_t rule, int value) {
    return applies(rule) ? ' ' + std::to_string(anyLayer()) + ' ' + std::to_string(value) : "";
  }
  // For stubs, delays and noise. Tracks that lie beside each other disturb each other on all layers.
  std::string signalRules() {
    std::ostringstream text, noise;
    text << ".cla \"C\" " << 100000 * below(4) << " SPO \"1\" DL";
    for (int layer = 1; layer <= layers_; ++layer) {
      text << ' ' << layer << " 6e-5";
      noise << " victim_layer " << layer << " victim_width 20000 0 0 0 0 inducer_layer " << layer
            << " inducer_width 20000 inducer_sep 100000 0.01 0 0 0 inducer_sep 40000 0.2 0 0 0";
    }
    return text.str() + " VA 1000 RT 1000 .mlc" + noise.str();
  }
  void addRules(const std::string& net, int width, bool isOrdered) {
    const char* const vias[] = {" \"V\"", " \"SMALL\"", " \"LARGE\""};
    nets_ << ".net " << net << (applies(FIXED) ? " F" : " U") << (applies(KINDS) ? " P" : " S") << " 20000"
          << onLayer(LAYER_WIDTHS, 10000 * (1 + below(4))) << " U " << width
          << onLayer(LAYER_WIDTHS, 10000 * (1 + below(6))) << " V" << vias[applies(VIAS) ? below(3) : 0];
    if (applies(VIAS)) {
      const int low = 1 + below(static_cast<size_t>(layers_ - 1));
      nets_ << " VE " << low << ' ' << low + 1 + below(static_cast<size_t>(layers_ - low)) << vias[below(3)];
    }
    if (applies(GUARDS)) nets_ << " G " << 10000 * (1 + below(2));
    const bool hasSignalRules = applies(SIGNALS);
    if (hasSignalRules) nets_ << " C \"C\"";
    if (has_[SPACING_CLASSES]) nets_ << (below(2) ? " S \"A\"" : " S \"B\"");
    if (isOrdered) nets_ << " D";
    if (applies(SIGNALS)) nets_ << " MAXSTUB " << 50000 * below(6);
    if (hasSignalRules) nets_ << " MAXNOISE 10";
    nets_ << '\n';
  }

  std::string smallRectangle() {
    const point_t low = anyPlace();
    return rectangle(low.x, low.y, low.x + GRID * (5 + below(30)), low.y + GRID * (5 + below(30)));
  }
  void addKeepOut() {
    const int layer = anyLayer();
    areas_ << (below(2) ? ".trn " : ".vin ") << layer << ' ' << (below(2) ? layer : layers_)
           << smallRectangle();
  }

  bool isPlane(int layer) const { return layer > 1 && layer <= lastPlane_; }
  bool hasPlanes() const { return lastPlane_ > 0; }
  // Behind the first layer, each of them whole or split.
  void choosePlanes() {
    lastPlane_ = 2 + below(static_cast<size_t>(std::min(layers_ - 2, 2)));
    for (int layer = 2; layer <= lastPlane_; ++layer) {
      const coord_t gap = 3 * GRID, width = (SIZE - gap) / (1 + below(3));
      for (coord_t left = gap; left < SIZE - gap; left += width)
        planes_.push_back(std::to_string(layer) + rectangle(left, gap, left + width - gap, SIZE - gap));
    }
  }
  // A part that fills half of the board, with all its pins on one net.
  void addArray() {
    has_[CROWDED] = true;  // all else stands in the other half
    arrayPins_ = ARRAY_COLUMNS * 50;
    addRules("\"GND\"", 20000, false);
    components_ << ".com \"J3\" \"ARRAY\" \"a\" " << SIZE / 2 << ' ' << SIZE / 8 << " 0 0\n";
    connections_ << ".con \"GND\"";
    for (int pin = 1; pin <= arrayPins_; ++pin) connections_ << " \"J3\" " << pin;
    connections_ << '\n';
  }

  // Nets from one row of pins to another, the first two often a differential pair.
  void addBus() {
    const int pins = 2 + below(3);
    const bool hasPair = below(2) == 0;
    for (const char* row : {"\"J1\"", "\"J2\""}) {
      const point_t at = freePlace(60000 * pins);
      components_ << ".com " << row << " \"R" << pins << "\" \"a\" " << at.x << ' ' << at.y << ' '
                  << 45 * below(8) << ' ' << below(2) << '\n';
    }
    for (int pin = 1; pin <= pins; ++pin) {
      addRules("\"P" + std::to_string(pin) + '"', 20000, false);
      connections_ << ".con \"P" << pin << '"';
      for (const char* row : {" \"J1\" ", " \"J2\" "})
        connections_ << row << pin << (hasPair && pin <= 2 ? " PAIR \"D\"" : "");
      connections_ << '\n';
    }
  }

  void addNet(const std::string& name) {
    const int width = 20000 * (1 + below(4) / 2 * 2);
    const bool isOrdered = below(has_[SIGNALS] ? 2 : 6) == 0;
    addRules(name, width, isOrdered);
    for (int planes = 1 + below(2); planes > 0 && !planes_.empty(); --planes) {
      areas_ << ".pop " << name << ' ' << planes_.back();
      planes_.pop_back();
    }
    connections_ << ".con " << name;
    const int pins = below(5) == 0 ? 1 : 2 + below(4);
    for (int pin = 1; pin <= pins; ++pin) {
      const point_t at = freePlace();
      const std::string part = "\"U" + std::to_string(places_.size()) + "\" ";
      const int angle = below(6) == 0 ? 15 * below(24) : 90 * below(4);
      const char kind = hasBonds_ && below(2) ? 'D' : "TMKC"[below(below(3) ? 2 : 4)];
      components_ << ".com " << part << '"' << kind << (below(3) == 0 ? 1 + below(15) : 15) << "\" \"a\" "
                  << at.x << ' ' << at.y << ' ' << angle << ' ' << (hasBonds_ ? 0 : below(2));
      if (kind == 'D' && angle % 90 == 0 && below(2)) addBondPad(name, at, angle);
      components_ << '\n';
      connections_ << ' ' << part << '1';
      if (isOrdered) connections_ << " O \"" << pin << '"';
      if (isOrdered && has_[SIGNALS] && pin > 1 && below(2)) {
        const int least = 50 * pin * below(3);
        connections_ << " MIN " << least << " MAX " << least + 50;
      }
      ends_.push_back(at);
    }
    connections_ << '\n';
    for (int runs = below(4); runs > 0; --runs) addRun(name);
    if (!hasPlanes() && below(3) == 0) addCopper(name);
    if (hasBonds_) addWire(name);
    ends_.clear();
  }

  // Some tracks one after the other, often from a pin or to one.
  void addRun(const std::string& net) {
    point_t at = below(3) == 0 ? anyPlace() : ends_[random_() % ends_.size()];
    const char letter = "UUUFR"[below(5)];
    const int width = below(2) ? 20000 : 10000 * (1 + below(4));
    const int first = hasBonds_ ? 2 : 1;
    int layer = first + below(static_cast<size_t>(layers_ - first + 1));
    if (isPlane(layer)) layer = 1;
    tracks_ << ".rou " << net;
    for (int tracks = 1 + below(3); tracks > 0; --tracks) {
      point_t to = below(3) == 0 ? ends_[random_() % ends_.size()] : anyPlace();
      (below(2) ? to.x : to.y) = below(2) ? at.x : at.y;
      tracks_ << ' ' << layer << ' ' << width << ' ' << letter << ' ' << at.x << ' ' << at.y << ' ' << to.x
              << ' ' << to.y;
      if (below(10) == 0 && to != at) tracks_ << " A " << 1000 * (below(21) - 10) + 500;
      at = to;
    }
    tracks_ << '\n';
  }
  // An area around a pin or anywhere.
  void addCopper(const std::string& net) {
    const point_t at = below(2) ? ends_[random_() % ends_.size()] : anyPlace();
    areas_ << ".cop " << net << ' ' << (hasBonds_ ? 2 : 1) + below(2)
           << rectangle(at.x - GRID * (3 + below(5)), at.y - GRID * (3 + below(5)),
                        at.x + GRID * (5 + below(30)), at.y + GRID * (5 + below(30)));
  }
  // One of the part itself, with its wire.
  void addBondPad(const std::string& net, point_t pin, int angle) {
    point_t offset{80000, GRID * below(5)};
    components_ << " bpd 1 " << offset.x << ' ' << offset.y << ' ' << 45 * below(4);
    for (int turned = 0; turned < angle; turned += 90) offset = {-offset.y, offset.x};
    tracks_ << ".rou " << net << " 1 5000 U " << pin.x << ' ' << pin.y << ' ' << pin.x + offset.x << ' '
            << pin.y + offset.y << '\n';
  }
  void addWire(const std::string& net) {
    const point_t from = ends_.front(), to{from.x + 80000, from.y + GRID * below(5)};
    bondPads_ << ".bpd " << net << " \"B\" " << to.x << ' ' << to.y << " 1 " << layers_ << " 0 U\n";
    tracks_ << ".rou " << net << " 1 5000 U " << from.x << ' ' << from.y << ' ' << to.x << ' ' << to.y
            << '\n';
  }

  // Parts are called by what they are and the sides on which their pad is open: T goes through, K does too
  // and keeps tracks and vias away on one side, M is mounted on a surface, C is too and has copper beside its
  // pin, D is a die. R are rows of pins.
  std::string library() {
    std::ostringstream text;
    const int top = hasBonds_ ? 2 : 1;
    const auto addPad = [&](const char* name, int drill, layer_span_t layers, layer_span_t mirrored,
                            const outline_t& shape) {
      text << ".pad \"" << name << "\" " << drill;
      for (const auto& [side, span] : {std::pair{" ", layers}, {" S ", mirrored}})
        text << side << int{span.low} << ' ' << int{span.high} << textOf(shape);
    };
    const layer_span_t all = spanOf(1, layers_);
    for (const auto& [name, radius] : {std::pair{"SMALL", 20000}, {"LARGE", 50000}})
      addPad(name, 0, all, all, {circleEdge({0, 0}, radius)});
    addPad("V", 20000, all, all, {circleEdge({0, 0}, 30000)});
    addPad("T", 20000, all, all, anyPad(30000));
    addPad("M", 0, spanOf(top, top), spanOf(layers_, layers_), anyPad(30000));
    addPad("B", 0, spanOf(1, 2), spanOf(1, 2), {circleEdge({0, 0}, 30000)});
    std::ostringstream symbols, packages, parts;
    const auto addPart = [&](const std::string& name, const std::string& symbol, int pins) {
      packages << " .pak \"" << name << "\" \"" << symbol << "\" " << pins << " \"a\"";
      parts << " .par \"" << name << "\" \"" << name << "\" 0";
    };
    symbols << " .sym \"S\" 1 \"a\" 0 0 .sym \"SC\" 1 \"a\" 0 0";
    for (const auto& [side, layer] : {std::pair{" U cop ", top}, {" S cop ", layers_}})
      symbols << side << layer << ' ' << layer << rectangle(0, -20000, 90000, 20000);
    symbols << " .sym \"SK\" 1 \"a\" 0 0";
    for (const char* side : {" U", " S"})
      symbols << side << " trn " << top << ' ' << top << rectangle(50000, -40000, 70000, 40000) << " vin "
              << top << ' ' << layers_ << rectangle(50000, -60000, 100000, 60000);
    struct kind_t {
      char letter;
      const char *symbol, *pad;
    };
    for (const kind_t& kind :
         {kind_t{'T', "S", "T"}, {'K', "SK", "T"}, {'C', "SC", "M"}, {'M', "S", "M"}, {'D', "S", "B"}})
      for (int sides = 1; sides <= 15; ++sides) {
        addPart(kind.letter + std::to_string(sides), kind.symbol, 1);
        packages << " \"" << kind.pad << "\" " << sides << (kind.letter == 'D' ? " B" : "");
      }
    // Whichever side a row is on, its pins are far enough apart.
    const int pitch = has_[LAYER_SPACINGS] || has_[GUARDS] || has_[SPACING_CLASSES] ? 140000 : 90000;
    for (int pins = 2; pins <= 4; ++pins) {
      const std::string name = "R" + std::to_string(pins);
      symbols << " .sym \"" << name << "\" " << pins << " \"a\"";
      addPart(name, name, pins);
      for (int pin = 0; pin < pins; ++pin) {
        symbols << ' ' << pitch * pin - pitch / 2 * (pins - 1) << " 0";
        packages << " \"M\" " << (below(3) == 0 ? 10 : 15);
      }
    }
    if (arrayPins_ > 0) {
      symbols << " .sym \"ARRAY\" " << arrayPins_ << " \"a\"";
      addPart("ARRAY", "ARRAY", arrayPins_);
      for (int pin = 0; pin < arrayPins_; ++pin) {
        symbols << ' ' << 3 * GRID * (pin % ARRAY_COLUMNS) << ' ' << 3 * GRID * (pin / ARRAY_COLUMNS);
        packages << " \"SMALL\" 15";
      }
    }
    return text.str() + symbols.str() + packages.str() + parts.str() + '\n';
  }

  std::mt19937& random_;
  int layers_ = 2;
  bool has_[RULES] = {};
  bool hasBonds_ = false;
  int lastPlane_ = 0;
  std::vector<std::string> planes_;  // without a net yet: layers with outlines
  int arrayPins_ = 0;
  outline_t outline_;
  std::ostringstream nets_, areas_, components_, connections_, bondPads_, tracks_;
  std::vector<std::pair<point_t, coord_t>> places_;  // with the radius that is taken
  std::vector<point_t> ends_;
};

}  // namespace kavit
