// The colour of everything that is drawn, by what it is, its layer, and the pattern that its net falls under.
// Colour 0 is not drawn. The drawing asks, the colour dialogue edits, the settings file keeps them.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace kavit {
struct design_t;
struct item_t;
}  // namespace kavit

namespace kavit::editor {

// Within a pass over a layer, items are drawn in this order.
enum class colour_item_t : uint8_t {
  track,
  fixed_track,
  pad,
  preroute_track,
  via,
  fixed_via,
  copper,
  preroute_via,
  power_plane,
  no_via_area,
  no_track_area,
  text,
  routing_area,
  board_outline,
  profile,
  error_item,
  layer_connection,
  error_letter,
  grid,
  highlight,
  expansion,
  connection,
};
constexpr int COLOUR_ITEMS = 22;

using colour_t = uint8_t;
constexpr colour_t NOT_DRAWN = 0, RED = 1, BLUE = 3, CYAN = 4, YELLOW = 5, WHITE = 7, BLACK = 63,
                   LAST_COLOUR = 63;

// Not for junctions.
colour_item_t colourItemOf(const design_t& design, const item_t& item);
int colourMapIndexOf(const item_t& item);
// The one layer on which both its ends lie; 0 when there is none.
int commonLayerOf(const item_t& connection);

class colour_maps_t {
 public:
  static constexpr int ALL_NETS = 0;  // the map of "*", which is always there

  // Only "*", with the defaults for the layers of the design.
  explicit colour_maps_t(design_t& design);

  int count() const { return static_cast<int>(maps_.size()); }
  const std::string& pattern(int map) const { return maps_[map].pattern; }
  colour_t colourMapEntry(colour_item_t code, int layer, int map) const;
  void setColourMapEntry(colour_item_t code, int layer, int map, colour_t colour);

  std::optional<int> findColourPattern(std::string_view pattern) const;
  // Behind that map, with the colours of "*". An empty pattern and one that is there are refused.
  bool addColourPattern(std::string_view pattern, int position);
  bool deleteColourPattern(std::string_view pattern);
  // Each net gets the last map whose pattern finds it.
  void assignNetColourMaps() const;

  // Nothing is drawn on a layer that is not displayed.
  colour_t layerColour(colour_item_t code, int layer, int map = ALL_NETS) const;
  colour_t objectColour(const item_t& item, int layer) const;
  colour_t connectionColour(const item_t& connection) const;

 private:
  static constexpr int LAYERS = 256;
  struct signal_colour_map_t {
    std::string pattern;
    std::array<std::array<colour_t, COLOUR_ITEMS>, LAYERS> colours{};
  };

  design_t* design_;
  std::vector<signal_colour_map_t> maps_;
};

// The layers that have colours, from the lowest.
std::vector<int> presentLayers(const design_t& design);

}  // namespace kavit::editor
