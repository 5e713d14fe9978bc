/*
 * Writes readable snapshots of a net's ratsnest to the file named by the environment variable
 * mincon_ascii_out; without a path a write returns at once. A snapshot has a head and tables of
 * nodes, groups and connections, whose rows refer to each other by hexadecimal numbers. One object
 * keeps the path and whether writing has begun, so a run collects its snapshots in one file, which
 * is opened and closed for each of them.
 */
#include "design/ratsnest/dump.h"

#include <algorithm>
#include <cstdio>
#include <memory>

#include "design/design.h"
#include "geometry/coordinate.h"
#include "runtime/files/files.h"
#include "runtime/program/log.h"
#include "runtime/system/environment.h"

namespace kavit {

namespace {

// Indexed by the value of the mode, which starts at 1; a new mode needs its name at the same
// place.
const char* modeName(ratsnest_mode_t mode) {
  static constexpr const char* NAMES[] = {"NONE", "RECON", "MINCON", "DAISY"};
  return NAMES[static_cast<int>(mode)];
}

// Records are named by their places, from 1; 0 stands for none.
unsigned number(int place) {
  // Adding one also covers a missing index without a test: -1 becomes 0, and place 0 becomes 1.
  return static_cast<unsigned>(place + 1);
}

// The net is found by its address among those the design owns; one that is not there gets 0.
unsigned numberOf(const design_t& design, const net_t& net) {
  const auto found = std::ranges::find(design.nets, &net, [](const auto& owned) { return owned.get(); });
  return found == design.nets.end() ? 0u : number(static_cast<int>(found - design.nets.begin()));
}

double totalLength(const ratsnest_t& ratsnest, const std::vector<ratsnest_link_t>& links) {
  double length = 0;
  const auto add = [&](ratsnest_link_t link) {
    // A link with an unset end has no position to measure from and adds nothing.
    if (link.a >= 0 && link.b >= 0)
      length += pointDistance(ratsnest[link.a].position, ratsnest[link.b].position);
  };
  std::ranges::for_each(ratsnest.routes, add);
  std::ranges::for_each(links, add);
  for (const open_connection_t& connection : ratsnest.connections) add(connection.link);
  return length;
}

void writeHead(std::FILE* file, const design_t& design, const ratsnest_t& ratsnest, double length) {
  const design_type_t type = design.description.board.designType;
  std::fprintf(file, "board type      %s\n",
               type == design_type_t::hybrid ? "HYBRID" : (type == design_type_t::mcm ? "MCM" : "PCB"));
  std::fprintf(file, "net type        %08x\n", numberOf(design, *ratsnest.net));
  std::fprintf(file, "tree root       %08x\n", ratsnest.groups.empty() ? 0u : number(0));
  std::fprintf(file, "net type        %s\n", ratsnest.net->ordered ? "HSL" : "OTHER");
  std::fprintf(file, "recon type      %s\n", modeName(ratsnest.mode));
  // These values are fixed text, the same for every net.
  std::fprintf(file, "area type       <all>\npower           NONE\nmemory          NONE\n");
  std::fprintf(file, "negated tree    %08x\nvalid           1\nlength          %.1f\n", 0u, length);
}

void writeNodes(std::FILE* file, const ratsnest_t& ratsnest) {
  // The table has one column for a node's route: the one that starts there, the last of them if
  // there are several, and 0 if there is none.
  std::vector<int> links(ratsnest.nodes.size(), -1);
  for (const ratsnest_link_t route : ratsnest.routes) links[static_cast<size_t>(route.a)] = route.b;
  std::fprintf(file,
               "\nnode      connection         position                       "
               "start  end    fix  inv    wb    up    down  tree\n");
  for (int i = 0; i < ratsnest.size(); ++i) {
    const ratsnest_node_t& node = ratsnest[i];
    // Under fix, inv, up and down stand links, through, onward and back; start and end are the
    // entry and exit costs.
    std::fprintf(file, "%08x  %08x  (%d,%d)  %d  %d  %d  %d  %d  %d  %d  %08x\n", number(i),
                 number(links[static_cast<size_t>(i)]), node.position.x, node.position.y, node.entryCost,
                 node.exitCost, node.links, node.through, node.bondWires, node.onward, node.back,
                 number(node.group));
  }
}

// Gives the next later group with the same parent, so that following it from the first child
// visits the children in order. With parents -1, 0, 0, group 1 leads to group 2, and group 2 to
// none.
int siblingOf(const ratsnest_t& ratsnest, int group) {
  for (size_t i = static_cast<size_t>(group) + 1; i < ratsnest.groups.size(); ++i)
    if (ratsnest.groups[i].parent == ratsnest.groups[static_cast<size_t>(group)].parent)
      return static_cast<int>(i);
  return -1;
}

// Nets without a pin order are computed without groups: all of their pins are in one.
ratsnest_t withGroups(ratsnest_t ratsnest) {
  // Works on its own copy, so the computed ratsnest is not changed by being dumped. Without nodes
  // no group is added, because writeGroups reads the first node of each.
  if (!ratsnest.groups.empty() || ratsnest.nodes.empty()) return ratsnest;
  pin_group_t& all = ratsnest.groups.emplace_back();
  for (int i = 0; i < ratsnest.size(); ++i) all.nodes.push_back(i);
  return ratsnest;
}

// What the pins of a group have in common.
std::string attributeOf(const pin_info_t* info) {
  // A branch A with order 3 gives "BRANCH A ORDER 3", the order alone "ORDER 3".
  std::string text = info && !info->branch.empty() ? "BRANCH " + info->branch : "";
  if (info && !info->order.empty()) text += (text.empty() ? "ORDER " : " ORDER ") + info->order;
  return text.empty() ? "NONE" : text;
}

void writeGroups(std::FILE* file, const ratsnest_t& ratsnest) {
  std::fprintf(file,
               "\ntree      attrib          trees     parent    sibling   "
               "start     end       level  up  down  type    processed\n");
  // An ordered net is chained whatever its mode, so its groups show DAISY.
  const char* method = modeName(ratsnest.net->ordered ? ratsnest_mode_t::daisy : ratsnest.mode);
  for (int i = 0; i < static_cast<int>(ratsnest.groups.size()); ++i) {
    const pin_group_t& group = ratsnest.groups[static_cast<size_t>(i)];
    const pin_info_t* info = ratsnest[group.nodes.front()].pinInfo;
    int level = 1, onward = 0, back = 0;
    // A group without a parent has level 1, and each step up adds one. The parents must not form a
    // ring, or this would not end.
    for (int above = group.parent; above >= 0; above = ratsnest.groups[static_cast<size_t>(above)].parent)
      ++level;
    for (const int node : group.nodes) {
      onward += ratsnest[node].onward;
      back += ratsnest[node].back;
    }
    std::fprintf(file, "%08x  %-14s  %08x  %08x  %08x  %08x  %08x  %d  %d  %d  %s  %d\n", number(i),
                 attributeOf(info).c_str(), number(group.children.empty() ? -1 : group.children.front()),
                 number(group.parent), number(siblingOf(ratsnest, i)), number(group.entry),
                 number(group.exit), level, onward, back, group.nodes.size() > 1 ? method : "NONE",
                 group.entry >= 0);
  }
}

void writeConnections(std::FILE* file, const ratsnest_t& ratsnest,
                      const std::vector<ratsnest_link_t>& links) {
  std::fprintf(file, "\nconn      node      host      start     end      layer\n");
  int count = 0;
  // The count runs on from the connections found to the links wanted, so numbers are unique in the
  // table. The layer is that of the start node alone.
  const auto write = [&](ratsnest_link_t link, const char* state) {
    const int layer = link.a < 0 ? 0 : ratsnest[link.a].item->layers.low;
    const point_t start = link.a < 0 ? point_t{} : ratsnest[link.a].position;
    const point_t end = link.b < 0 ? point_t{} : ratsnest[link.b].position;
    std::fprintf(file, "%08x  %08x  %08x  (%d,%d)  (%d,%d)  %d  %s\n", number(count++), number(link.a),
                 number(link.b), start.x, start.y, end.x, end.y, layer, state);
  };
  for (const open_connection_t& connection : ratsnest.connections) write(connection.link, "as found");
  for (const ratsnest_link_t link : links) write(link, "wanted");
}

}  // namespace

void ratsnest_dump_t::write(const design_t& design, const ratsnest_t& computed,
                            const std::vector<ratsnest_link_t>& links, std::string_view title) {
  if (path_.empty()) return;
  // The first snapshot replaces a file left by an earlier run, later ones are appended. Closing
  // after each one means that finished snapshots are in the file even if the program stops later.
  const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(portFopen(path_, isBegun_ ? "a" : "w"),
                                                             std::fclose);
  if (!file) {
    logPrintf("Cannot access mincon output file %s\n", path_.c_str());
    // Without a path later writes return at once, so the message appears once.
    path_.clear();
    return;
  }
  if (!isBegun_) std::fprintf(file.get(), "QZE MINCON DATA STRUCTURE DUMP\n");
  isBegun_ = true;
  std::fprintf(file.get(), "\n---------------------------------------------------\n\n`%.*s'\n\n",
               static_cast<int>(title.size()), title.data());
  const ratsnest_t ratsnest = withGroups(computed);
  writeHead(file.get(), design, ratsnest, totalLength(ratsnest, links));
  writeNodes(file.get(), ratsnest);
  writeGroups(file.get(), ratsnest);
  writeConnections(file.get(), ratsnest, links);
}

ratsnest_dump_t& ratsnestDump() {
  // The environment is read at the first call only; changing the variable afterwards has no
  // effect.
  static ratsnest_dump_t dump(environmentVariable("mincon_ascii_out").value_or(""));
  return dump;
}

}  // namespace kavit
