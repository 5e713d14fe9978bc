// Small random boards with much of what makes routing hard: parts that are turned, on either side or open on
// few sides, inner pads that get copper only for a track, vias in steps, planes, routing areas, keep-outs of
// the board and of parts, copper areas, dies with wire bonds, orders of pins, rows of pins with differential
// pairs, and tracks and arcs that lie anywhere, some of them fixed. Some boards have rules for single layers,
// nets or pairs of nets.
#pragma once

#include <algorithm>
#include <random>
#include <sstream>
#include <string>
#include <vector>

#include "geometry/nearest_point.h"

namespace kavit {

class random_board_t {
 public:
  static constexpr coord_t GRID = 10000, SIZE = 2000000;

  explicit random_board_t(std::mt19937& random) : random_(random) {}

  std::string text() {
    for (bool& has : has_) has = below(5) == 0;
    hasBonds_ = below(5) == 0;
    layers_ = hasBonds_ ? 3 + below(2) : below(3) == 0 ? 3 + below(2) : 2;
    hasPlane_ = layers_ > 2 && !hasBonds_ && below(3) == 0;
    for (int net = below(4); net >= 0; --net) addNet({'"', static_cast<char>('A' + net), '"'});
    if (below(3) == 0) addBus();
    for (int areas = below(2) * below(4); areas > 0; --areas) addKeepOut();
    return header() + nets_.str() + areas_.str() + library() + components_.str() + connections_.str() +
           bondPads_.str() + tracks_.str();
  }

 private:
  int below(size_t count) { return static_cast<int>(random_() % count); }
  point_t anyPlace() { return {GRID * (10 + below(180)), GRID * (10 + below(180))}; }
  point_t freePlace(coord_t radius = 60000) {
    for (;;) {
      const point_t at = anyPlace();
      const auto isNear = [&](const auto& taken) {
        return pointDistance(taken.first, at) < taken.second + radius;
      };
      if (std::ranges::any_of(places_, isNear)) continue;
      places_.emplace_back(at, radius);
      return at;
    }
  }
  int anyLayer() { return 1 + below(static_cast<size_t>(layers_)); }
  static std::string rectangle(coord_t left, coord_t low, coord_t right, coord_t high) {
    const point_t corners[] = {{left, low}, {right, low}, {right, high}, {left, high}, {left, low}};
    std::ostringstream text;
    text << " 4";
    for (int i = 0; i < 4; ++i)
      text << ' ' << corners[i].x << ' ' << corners[i].y << ' ' << corners[i + 1].x << ' ' << corners[i + 1].y
           << " 0";
    return text.str() + '\n';
  }

  std::string header() {
    std::ostringstream text;
    text << ".rif 5 .btp 0 0 " << (below(2) ? "1 1 " : "0 0 ");
    const int vias = below(3);
    if (layers_ < 4 || vias == 0) text << "P ";
    if (layers_ == 4 && vias == 1) text << "B U N ";
    if (layers_ == 4 && vias == 2) text << "B A 1 2 2 3 3 4 " << (below(2) ? "N " : "Y ");
    text << GRID << ' ' << GRID << (below(2) ? " DESTYPE hybrid" : "") << " .rol";
    for (int layer = 1; layer <= layers_; ++layer)
      text << ' ' << layer << ' '
           << (hasBonds_ && layer == 1   ? 'B'
               : hasPlane_ && layer == 2 ? 'P'
                                         : "UXY"[below(3)]);
    text << " .spc";
    const bool rulesDiffer = below(2);
    for (const char* rule :
         {"T-P", "T-V", "T-T", "T-C", "T-R", "V-P", "V-V", "V-C", "V-R", "P-P", "P-C", "P-R"})
      text << ' ' << rule << ' ' << (rulesDiffer ? 10000 + 5000 * below(5) : 20000)
           << onLayer(LAYER_SPACINGS, 10000 + 10000 * below(4));
    text << " .boa" << rectangle(0, 0, SIZE, SIZE);
    if (below(8) == 0) text << " C" << smallRectangle();
    if (below(5) == 0) text << ".rar \"LEFT\" D" << rectangle(0, 0, SIZE / 2, SIZE);
    if (has_[STUBS]) text << ".cla \"C\" " << 100000 * below(4);
    for (int layer = 1; has_[SPACING_CLASSES] && layer <= layers_; ++layer)
      text << " .scl \"A\" \"B\" " << layer << " 50000 .scl \"A\" \"A\" " << layer << ' ' << 10000 * below(5);
    return text.str() + '\n';
  }

  // The rules that only some boards have, and there about half of what they may apply to.
  enum rule_t { LAYER_SPACINGS, LAYER_WIDTHS, VIAS, GUARDS, SPACING_CLASSES, STUBS, FIXED, KINDS, RULES };
  bool applies(rule_t rule) { return has_[rule] && below(2); }
  std::string onLayer(rule_t rule, int value) {
    return applies(rule) ? ' ' + std::to_string(anyLayer()) + ' ' + std::to_string(value) : "";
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
    if (applies(STUBS)) nets_ << " C \"C\"";
    if (has_[SPACING_CLASSES]) nets_ << (below(2) ? " S \"A\"" : " S \"B\"");
    if (isOrdered) nets_ << " D";
    if (applies(STUBS)) nets_ << " MAXSTUB " << 50000 * below(6);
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
    const bool isOrdered = below(has_[STUBS] ? 2 : 6) == 0;
    addRules(name, width, isOrdered);
    if (hasPlane_ && areas_.str().empty())
      areas_ << ".pop " << name << " 2" << rectangle(3 * GRID, 3 * GRID, SIZE - 3 * GRID, SIZE - 3 * GRID);
    connections_ << ".con " << name;
    const int pins = below(5) == 0 ? 1 : 2 + below(4);
    for (int pin = 1; pin <= pins; ++pin) {
      const point_t at = freePlace();
      const std::string part = "\"U" + std::to_string(places_.size()) + "\" ";
      const int angle = below(6) == 0 ? 15 * below(24) : 90 * below(4);
      const char kind = hasBonds_ && below(2) ? 'D' : "TMK"[below(below(3) ? 2 : 3)];
      components_ << ".com " << part << '"' << kind << (below(3) == 0 ? 1 + below(15) : 15) << "\" \"a\" "
                  << at.x << ' ' << at.y << ' ' << angle << ' ' << (hasBonds_ ? 0 : below(2));
      if (kind == 'D' && angle % 90 == 0 && below(2)) addBondPad(name, at, angle);
      components_ << '\n';
      connections_ << ' ' << part << '1';
      if (isOrdered) connections_ << " O \"" << pin << '"';
      ends_.push_back(at);
    }
    connections_ << '\n';
    for (int runs = below(4); runs > 0; --runs) addRun(name);
    if (!hasPlane_ && below(3) == 0) addCopper(name);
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
    if (hasPlane_ && layer == 2) layer = 1;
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
  // and keeps tracks and vias away on one side, M is mounted on a surface, D is a die. R are rows of pins.
  std::string library() {
    const auto disc = [](int low, int high, int radius = 30000) {
      std::ostringstream shape;
      shape << ' ' << low << ' ' << high << " 1 " << -radius << " 0 " << radius << " 0 32766";
      return shape.str();
    };
    std::ostringstream text;
    const int top = hasBonds_ ? 2 : 1;
    // Whichever side a part is on, its pins are far enough apart.
    const int pitch = has_[LAYER_SPACINGS] || has_[GUARDS] || has_[SPACING_CLASSES] ? 140000 : 90000;
    text << ".pad \"SMALL\" 0" << disc(1, layers_, 20000) << " S" << disc(1, layers_, 20000)
         << " .pad \"LARGE\" 0" << disc(1, layers_, 50000) << " S" << disc(1, layers_, 50000)
         << " .pad \"V\" 20000" << disc(1, layers_) << " S" << disc(1, layers_) << " .pad \"M\" 0"
         << disc(top, top) << " S" << disc(layers_, layers_) << " .pad \"B\" 0" << disc(1, 2) << " S"
         << disc(1, 2) << " .sym \"S\" 1 \"a\" 0 0 .sym \"SK\" 1 \"a\" 0 0";
    for (const char* side : {" U", " S"})
      text << side << " trn " << top << ' ' << top << rectangle(50000, -40000, 70000, 40000) << " vin " << top
           << ' ' << layers_ << rectangle(50000, -60000, 100000, 60000);
    for (int pins = 2; pins <= 4; ++pins) {
      text << " .sym \"R" << pins << "\" " << pins << " \"a\"";
      for (int pin = 0; pin < pins; ++pin) text << ' ' << pitch * pin - pitch / 2 * (pins - 1) << " 0";
    }
    for (int pins = 2; pins <= 4; ++pins) {
      text << " .pak \"R" << pins << "\" \"R" << pins << "\" " << pins << " \"a\"";
      for (int pin = 0; pin < pins; ++pin) text << " \"M\" " << (below(3) == 0 ? 10 : 15);
    }
    text << '\n';
    for (const char kind : {'T', 'K', 'M', 'D'})
      for (int sides = 1; sides <= 15; ++sides)
        text << " .pak \"" << kind << sides << (kind == 'K' ? "\" \"SK\" 1 \"a\" \"" : "\" \"S\" 1 \"a\" \"")
             << (kind == 'T' || kind == 'K' ? 'V'
                 : kind == 'M'              ? 'M'
                                            : 'B')
             << "\" " << sides << (kind == 'D' ? " B" : "");
    for (int pins = 2; pins <= 4; ++pins) text << " .par \"R" << pins << "\" \"R" << pins << "\" 0";
    for (const char kind : {'T', 'K', 'M', 'D'})
      for (int sides = 1; sides <= 15; ++sides)
        text << " .par \"" << kind << sides << "\" \"" << kind << sides << "\" 0";
    return text.str() + '\n';
  }

  std::mt19937& random_;
  int layers_ = 2;
  bool has_[RULES] = {};
  bool hasBonds_ = false, hasPlane_ = false;
  std::ostringstream nets_, areas_, components_, connections_, bondPads_, tracks_;
  std::vector<std::pair<point_t, coord_t>> places_;  // with the radius that is taken
  std::vector<point_t> ends_;
};

}  // namespace kavit
