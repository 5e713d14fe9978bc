/*
 * Paints one area of the design from the bottom up: grid, layers, clearance rims, pin labels,
 * connections and the router's path. The cache supplies segments and single items near the area;
 * these, the floating items and the search regions become strokes, which are sorted by layer and
 * pass before they are drawn. Segments are filled without a colour, so the colour is chosen here
 * at each redraw, and other colours need no new segments.
 */
#include "editor/view/scene.h"

#include <algorithm>
#include <optional>
#include <tuple>
#include <variant>

#include "checks/item_classes.h"
#include "design/connectivity/net_walk.h"
#include "design/design.h"
#include "design/records/component_pads.h"
#include "design/settings/option_setters.h"
#include "display/display.h"
#include "editor/view/shapes.h"
#include "geometry/coordinate.h"
#include "geometry/grown_box.h"

namespace kavit::editor {

namespace {

// Something to draw in the layers, and when.
struct stroke_t {
  int rank;  // of its layer in the order of drawing
  draw_pass_t pass;
  colour_item_t code;
  colour_t colour;
  // Points to what the design, the scene or the cache owns, so a stroke must not outlive the
  // painting.
  std::variant<seg_id, const item_part_t*, const box_t*> what;

  // Packs four keys into one number, the layer weighing most. Rank 2, pass tracks (2), code 5 and
  // colour 7 give 0x02020507. Pass, code and colour must each stay below 256, or they would spill
  // into the key above.
  uint32_t turn() const {
    return rank << 24 | static_cast<int>(pass) << 16 | static_cast<int>(code) << 8 | colour;
  }
};

// Lives for one redraw and remembers the colour last set, to spare the display repeated calls. The
// search in the cache happens during construction, so the segments of the area are filled before
// the first thing is drawn.
class painter_t {
 public:
  painter_t(const scene_t& scene, const lens_t& lens, const box_t& area)
      : scene_(scene),
        design_(scene.design),
        colours_(scene.colours),
        lens_(lens),
        shapeArea_(grownWithinRange(area, lens.shapeReach())),
        found_(scene.cache.find(shapeArea_, grownWithinRange(area, lens.signReach()))) {}

  void paint() {
    drawGrid();
    drawLayers();
    drawClearances();
    drawHighlightLabels();
    drawConnections();
    drawRouterDebugPath();
  }

 private:
  // False for the colour that is not drawn.
  bool use(colour_t colour) {
    // The colour that is not drawn leaves the remembered one alone, as the display has not been
    // told of it. This works only while all colour changes in the painter come through here.
    if (colour != NOT_DRAWN && std::exchange(colour_, colour) != colour) dspColor(colour);
    return colour != NOT_DRAWN;
  }

  // What spans several layers is drawn once, on the topmost of them on which it shows.
  std::optional<stroke_t> strokeOf(const drawn_as_t& as, decltype(stroke_t::what) what) const {
    const std::vector<layer_t>& order = design_.layers.order;
    for (int rank = static_cast<int>(order.size()) - 1; rank >= 0; --rank) {
      if (!as.layers.contains(order[rank])) continue;
      // Colour 0 sends the search one layer down: a part on ranks 0 to 3 that has colour 0 on rank
      // 3 is drawn on rank 2, if it has a colour there. With none on any rank there is no stroke.
      if (const colour_t colour = colours_.layerColour(as.code, order[rank], as.map))
        return stroke_t{rank, as.pass, as.code, colour, what};
    }
    return std::nullopt;
  }

  std::vector<stroke_t> strokesInOrder() const {
    std::vector<stroke_t> strokes;
    const auto add = [&](const drawn_as_t& as, auto what) {
      if (const std::optional<stroke_t> stroke = strokeOf(as, what)) strokes.push_back(*stroke);
    };
    const auto addPart = [&](const item_part_t& part) { add(drawnAs(design_, part), &part); };
    for (const cached_segment_t& segment : found_.segments) add(segment.as, segment.id);
    for (const item_t* letter : lettersInOrder()) addPart(*letter);
    // These are drawn part by part, not from segments. A handle that finds no item is passed over.
    for (const item_handle_t handle : scene_.overlay.floating)
      if (const item_t* item = design_.store.find(handle)) forEachDrawnPart(*item, addPart);
    for (const auto& [box, layer] : scene_.search.regions)
      if (boxesOverlap(box, shapeArea_))
        add({colour_item_t::expansion, spanOf(layer, layer), draw_pass_t::flood, colour_maps_t::ALL_NETS},
            &box);
    // Stable, so strokes with equal turns keep the order in which they were added; that preserves
    // the order of the letters.
    std::ranges::stable_sort(strokes, {}, &stroke_t::turn);
    return strokes;
  }

  // Their rims cover each other, so the order must not depend on the part of the picture that is painted.
  std::vector<const item_t*> lettersInOrder() const {
    std::vector<const item_t*> letters = found_.letters;
    std::ranges::sort(letters, {}, [](const item_t* letter) {
      return std::tuple(letter->box.ll.x, letter->box.ll.y, asError(*letter).errorClass);
    });
    return letters;
  }

  void draw(const stroke_t& stroke) {
    const auto* part = std::get_if<const item_part_t*>(&stroke.what);
    // Letters go first because drawLetter sets its own colours, rim before face.
    if (part && (*part)->kind == item_kind_t::error_letter) return drawLetter(**part, stroke.colour);
    use(stroke.colour);
    std::visit([](auto what) { draw(what); }, stroke.what);
  }
  static void draw(seg_id segment) { dspISeg(segment); }
  static void draw(const box_t* region) {
    dspWidth(0);
    dspRfill(region->ll, region->ur);
  }
  static void draw(const item_part_t* part) { drawObjectPart(*part); }

  // A letter stands on the copper that it marks, of whatever colour, so it has a dark rim. One that is
  // selected, as by a search, stands out from its neighbours on a disc.
  void drawLetter(const item_part_t& part, colour_t colour) {
    // In pixels, so a letter's disc keeps its size on the screen at any magnification. With a
    // pixel of 100 the disc has radius 1000, its dark rim reaches 1200, and the centre lies 500
    // above the letter's base.
    constexpr coord_t DISC = 10, ABOVE_BASE = 5;
    const std::string letter(1, drcClassLetter(asError(*part.item).errorClass));
    const point_t at = part.box.ll;
    const auto draw = [&](int x, int y) { dspStr({at.x + x * lens_.pixel, at.y + y * lens_.pixel}, letter); };
    dspWidth(0);
    use(BLACK);
    if (part.item->selected && design_.selection.highlight) {
      const point_t centre{at.x, at.y + ABOVE_BASE * lens_.pixel};
      dspCfill(centre, (DISC + 2) * lens_.pixel);
      use(colour);
      dspCfill(centre, DISC * lens_.pixel);
      use(BLACK);
      return draw(0, 0);
    }
    // Nine dark copies, shifted by up to one pixel each way, leave a rim once the coloured letter
    // covers the middle.
    for (const int x : {-1, 0, 1})
      for (const int y : {-1, 0, 1}) draw(x, y);
    use(colour);
    draw(0, 0);
  }

  void drawLayers() {
    for (const stroke_t& stroke : strokesInOrder()) draw(stroke);
  }

  // Always of the whole view, so that each dot rounds to the same pixel.
  void drawGrid() {
    const coord_t step = screenGrid(design_);
    // A step of 0 or less means no grid, and the colour is then not touched.
    if (step > 0 && use(colours_.layerColour(colour_item_t::grid, design_.layers.current())))
      dspRGrid(step, step, {0, 0}, lens_.view.ll, lens_.view.ur);
  }

  // The item in its own colour, inside a rim as wide as the clearance.
  void drawClearances() {
    // All rims are drawn before any item, so the rim of one cannot cover its neighbour. The second
    // round also leaves the oversize at 0 for what is drawn later.
    for (const bool rim : {true, false}) {
      for (const auto& [handle, clearance] : scene_.overlay.clearances) {
        const item_t* item = design_.store.find(handle);
        if (!item || !item->indexed) continue;
        dspSetOversize(rim ? clearance : 0);
        forEachDrawnPart(*item, [&](const item_part_t& part) {
          drawn_as_t as = drawnAs(design_, part);
          // Only the code changes, so the rim takes the highlight colour but the layers stay those
          // of the part. It may thus show on another layer than the item itself, or not at all.
          if (rim) as.code = colour_item_t::highlight;
          const std::optional<stroke_t> stroke = strokeOf(as, &part);
          if (!stroke) return;
          draw(*stroke);
          if (rim) drawGrownEdge(part);
        });
      }
    }
  }

  void drawHighlightLabels() {
    dspWidth(0);
    for (const pin_label_t& label : scene_.labels)
      if (use(colours_.layerColour(colour_item_t::highlight, design_.layers.current())))
        dspStr(label.at, label.text);
  }

  // By colour, so that the same one is on top wherever two cross.
  void drawConnections() {
    std::vector<std::pair<colour_t, line_t>> lines;
    const item_t* asRubberBand = design_.store.find(scene_.overlay.rubberConnection);
    for (const item_t* connection : found_.connections) {
      const line_t line = itemEndPoints(*connection);
      // The connection that is being dragged is left to the rubber bands. A line with both ends
      // outside the view is left out even if it crosses it: in a view from 0 to 100, one from -50
      // to 150 does not appear.
      if (connection != asRubberBand &&
          (pointInBox(line.start, lens_.view) || pointInBox(line.end, lens_.view)))
        lines.emplace_back(colours_.connectionColour(*connection), line);
    }
    std::ranges::sort(lines, {}, [](const auto& each) { return each.first; });
    for (const auto& [colour, line] : lines)
      if (use(colour)) drawConnectionLine(line, lens_.pixel, markerSizeFor(lens_.view));
  }

  void drawRouterDebugPath() {
    const std::vector<path_point_t>& path = scene_.search.path;
    for (size_t i = 0; i < path.size(); ++i) {
      const bool isLast = i + 1 == path.size();
      // Set anew for each point, since the line to the next one has changed the colour. A point
      // followed by one on another layer gets the via radius.
      use(WHITE);
      dspCfill(path[i].at,
               !isLast && path[i + 1].layer != path[i].layer ? PATH_VIA_RADIUS : PATH_POINT_RADIUS);
      if (isLast || !use(colours_.layerColour(colour_item_t::track, path[i].layer, scene_.search.colourMap)))
        continue;
      // Ends with this turn of the loop, so the dots are not dashed.
      const dashed_lines_t dashed;
      dspDraw(path[i + 1].at);
    }
  }

  const scene_t& scene_;
  const design_t& design_;
  const colour_maps_t& colours_;
  const lens_t& lens_;
  // Must stay declared before found_, whose initializer reads it; fields are initialized in the
  // order of their declaration.
  const box_t shapeArea_;
  const found_in_cache_t found_;
  colour_t colour_ = NOT_DRAWN;
};

}  // namespace

// What lies just outside an area can still colour pixels in it, so the search goes this much
// further. With a pixel of 50 that is 200.
coord_t lens_t::shapeReach() const {
  constexpr int PIXELS = 4;
  return PIXELS * pixel;
}

// Includes the reach of shapes, so the box for signs contains the other, as the cache's find
// needs. With a pixel of 50 and markers of 1500 it is the larger of 1000 and 1500, plus 200, so
// 1700.
coord_t lens_t::signReach() const {
  constexpr int PIXELS_OF_LETTER = 20;
  return std::max(PIXELS_OF_LETTER * pixel, markerSizeFor(view)) + shapeReach();
}

// Gives nothing unless highlighting and at least one of the two options are on, and then only pads
// with pin data on selected nets that are ordered.
std::vector<pin_label_t> highlightLabels(const design_t& design) {
  const display_options_t& options = design.options.display;
  std::vector<pin_label_t> labels;
  if (!design.selection.highlight || !(options.pinOrder || options.pinBranch)) return labels;
  for (const net_t* net : design.selection.nets) {
    if (!net->ordered) continue;
    for (const item_t* item : itemsOf(*net)) {
      const pin_info_t* pin = item->kind == item_kind_t::pad ? pinInfoOf(*item) : nullptr;
      if (!pin) continue;
      // Order "2" and branch "A" give "2(A)" with both options on, and "(A)" with the branch
      // alone. If nothing is left to write, the pad gets no label.
      std::string text = options.pinOrder ? pin->order : "";
      if (options.pinBranch && !pin->branch.empty()) text += "(" + pin->branch + ")";
      if (!text.empty()) labels.push_back({{item->box.ll.x, item->box.ur.y}, std::move(text)});
    }
  }
  return labels;
}

// The news must have been taken from the cache before this, since the painter's search may fill
// tiles. The area is not cleared here; that is up to the caller.
void redrawLayers(const scene_t& scene, const lens_t& lens, const box_t& area) {
  painter_t(scene, lens, area).paint();
}

}  // namespace kavit::editor
