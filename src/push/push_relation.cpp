/*
 * Finds out how a neighbour stands to an item that is to move. Kinds and nets first select a rule,
 * and only if there is one are the boxes of both fetched and compared in the push frame. Different
 * nets go by the clearance rule, while items of one net have rules for pads with closed sides, for
 * planes and for tracks that run past, some of which fall back on clearance. Classifying, and
 * looking up the ends of a track, read the direction from the running operation, so the axis has
 * to be set before.
 */
#include "push/push_relation.h"

#include "design/connectivity/contacts.h"
#include "design/items/item_geometry.h"

namespace kavit {

namespace {

using kind_t = push_relation_kind_t;

// Whether the copper attached to a via lies on layers that are routed or hold planes. What is on others is
// not the router's to change.
bool onlyRoutedLayers(const design_t& design, const item_t& via) {
  // The search ends at the first contact that shares with the via a layer which is present but
  // carries no nets; a single one is enough to keep the via where it is. Connections do not count.
  return !forEachContact(via, [&](const item_t& other, contact_side_t) {
    if (other.kind == item_kind_t::connection) return false;
    const layer_span_t common = other.layers.clippedTo(via.layers);
    for (int layer = common.low; layer <= common.high; ++layer) {
      const layer_info_t& info = design.layers[layer];
      if (info.present && !info.carriesNets()) return true;
    }
    return false;
  });
}

// Lives for one pair and one question. It keeps references to the engine, the frame and both
// records, so these must outlive it, and its boxes hold only for the direction in which it was
// made.
class neighbour_relation_t {
 public:
  neighbour_relation_t(const push_engine_t& push, const item_part_t& item, const item_part_t& other)
      : push_(push),
        frame_(push.operation().frame),
        item_(item),
        other_(other),
        a_(partPushExtent(push, item)),
        b_(partPushExtent(push, other)),
        coreA_(itemPushExtent(push, item)),
        coreB_(itemPushExtent(push, other)) {}

  // By kinds and nets, which is all that most pairs need; null when the two are of no concern to each other.
  using rule_t = push_relation_t (neighbour_relation_t::*)() const;
  static rule_t ruleFor(const push_frame_t& frame, const item_part_t& item, const item_part_t& other);

 private:
  push_relation_t byClearance() const;
  push_relation_t sideBranch() const;
  push_relation_t trackAtPad() const;
  push_relation_t padAtTrack() const;
  push_relation_t viaAtPlane() const;
  bool isCovered(int nearSide) const;

  const push_engine_t& push_;
  const push_frame_t& frame_;
  const item_part_t &item_, &other_;
  // Spacing is measured between the extents; which of the two lies ahead is mostly decided by the
  // cores.
  const frame_box_t a_, b_, coreA_, coreB_;
};

neighbour_relation_t::rule_t neighbour_relation_t::ruleFor(const push_frame_t& frame, const item_part_t& item,
                                                           const item_part_t& other) {
  if (sameMasterItem(item, other)) return nullptr;
  // The clearance rule comes before the look at the kinds, so those below matter only within one
  // net.
  if (item.item->net() != other.item->net()) return &neighbour_relation_t::byClearance;
  const item_kind_t a = item.kind, b = other.kind;
  const bool trackB = b == item_kind_t::x_track || b == item_kind_t::y_track;
  switch (a) {
    case item_kind_t::pad:
      if (b == item_kind_t::bond_pad || b == item_kind_t::via) return &neighbour_relation_t::byClearance;
      return trackB ? &neighbour_relation_t::padAtTrack : nullptr;
    case item_kind_t::bond_pad:
    case item_kind_t::via:
      if (isPadKind(b)) return &neighbour_relation_t::byClearance;
      if (a == item_kind_t::via && b == item_kind_t::power_plane) return &neighbour_relation_t::viaAtPlane;
      break;
    case item_kind_t::x_track:
    case item_kind_t::y_track:
      if (b == item_kind_t::pad) return &neighbour_relation_t::trackAtPad;
      break;
    default:
      return nullptr;
  }
  // Reached by bond pads, vias and straight tracks whose neighbour of the same net found no rule
  // above: only a track along the push can still matter, as a shield.
  return frame.runsAlongPush(b) ? &neighbour_relation_t::sideBranch : nullptr;
}

// Whether something attached to the near end of the neighbour, a track along the push, lies before its whole
// width: then that is in the way, not the track.
bool neighbour_relation_t::isCovered(int nearSide) const {
  const item_t& track = *other_.item;
  // The end counts only if it lies between the moving item and the track, shares a layer with it
  // and spans its whole width. For a track from 4 to 8 across the push, an extent of 3 to 9 covers
  // it and one of 5 to 9 does not. Behind a junction the same test goes to each item attached
  // there.
  const auto covers = [&](const item_t& end) {
    if (&end == &track || isCopperArea(end.kind) || !end.layers.meets(track.layers)) return false;
    const frame_box_t core = itemPushExtent(push_, end);
    if (nearSide == BACK ? core.back <= coreA_.front || core.front > coreB_.back
                         : core.front >= coreA_.back || core.back < coreB_.front)
      return false;
    const frame_box_t extent = partPushExtent(push_, end);
    return extent.low <= b_.low && b_.high <= extent.high;
  };
  const item_t* end = nearSide == BACK ? findaft(push_, track) : findfore(push_, track);
  if (!end) return false;
  return covers(*end) ||
         (end->kind == item_kind_t::junction &&
          forEachContact(*end, [&](const item_t& next, contact_side_t) { return covers(next); }));
}

push_relation_t neighbour_relation_t::byClearance() const {
  const coord_t spacing = pushSpacing(push_.design(), item_, other_);
  if (spacing < 0) return {};
  // Being apart by the full spacing across the push is enough: the two can then pass each other at
  // any distance along it.
  if (a_.low >= b_.high + spacing || b_.low - spacing >= a_.high) return {};
  const bool beside = b_.back < a_.front && (a_.low >= b_.high || b_.low >= a_.high);

  push_relation_t relation;
  // An area may lie on both sides, wherever its middle is. What stands wholly in it, as parked components do
  // beside the board, has passed its border.
  const bool isWithin = b_.low <= a_.low && a_.high <= b_.high;
  // Such an area counts as ahead although it has begun behind the item. With an area from 0 to 100
  // and a core at 40, the item is treated as standing before it.
  const bool goesPast = isArea(other_.kind) && !isWithin && b_.back < coreA_.back && coreA_.front < b_.front;
  const bool ahead = goesPast || coreA_.front < coreB_.back, behind = coreB_.front < coreA_.back;
  if (ahead || behind) {
    const int side = ahead ? FRONT : BACK;
    bool pushable = itemPushable(push_.design(), *other_.item);
    if (pushable && frame_.runsAlongPush(other_.kind)) {
      // A covered track is dropped altogether, since what covers it is classified as a neighbour
      // of its own. An uncovered one is pushable only if its back end can be drawn forward.
      if (isCovered(ahead ? BACK : FRONT)) return {};
      pushable = widthBehind(push_, *other_.item).has_value();
    }
    relation = {beside ? kind_t::beside : kind_t::obstacle, side, false, pushable};
  } else {
    // Here the cores overlap along the push, so the neighbour is neither ahead nor behind. Apart
    // across the push, it limits both ways.
    relation = beside ? push_relation_t{kind_t::beside, FRONT | BACK} : sideBranch();
  }
  // Across the push they are already known to be too near, so only the distance along it is left
  // to test. With a spacing of 8, a front at 10 violates a back at 15 but not one at 18.
  relation.violates = b_.front + spacing > a_.back && a_.front > b_.back - spacing;
  return relation;
}

push_relation_t neighbour_relation_t::sideBranch() const {
  // The track shields only if it runs along the item's full length. An item from 0 to 10 across
  // the push with a track from 6 to 12 has it on the high side. An item that reaches beyond the
  // track on both sides gets no relation.
  if (a_.front > b_.front || b_.back > a_.back) return {};
  if (a_.low < b_.low && a_.high <= b_.high) return {kind_t::sideBranch, CROSS_HIGH};
  if (b_.high < a_.high && b_.low <= a_.low) return {kind_t::sideBranch, CROSS_LOW};
  return {};
}

// A track may run into a pad of its net through the sides that are open.
push_relation_t neighbour_relation_t::trackAtPad() const {
  // The pad's sides are turned into the push frame first, so that front and back below mean the
  // same as in the boxes.
  int open = frame_.sideMaskToPushFrame(entrySides(other_));
  if (open == ALL_SIDES) return {};
  if (open == 0) return byClearance();
  // Where the track does not reach beyond the pad's centre, that side need not be open.
  if (coreB_.low <= coreA_.low) open |= CROSS_LOW;
  if (open == CROSS_LOW) return byClearance();
  if (coreA_.high <= coreB_.high) open |= CROSS_HIGH;
  if (open == CROSS_HIGH) return byClearance();
  if (open == ALL_SIDES) return {};

  const coord_t spacing = itemPairSpacing(push_.design(), other_, item_);
  if (spacing < 0 || b_.high + spacing < a_.low || a_.high < b_.low - spacing) return {};
  // A closed side matters only where the track's copper comes within the spacing of that edge of
  // the pad.
  const bool lowClosed = !(open & CROSS_LOW) && a_.low - spacing <= b_.low;
  const bool highClosed = !(open & CROSS_HIGH) && b_.high <= a_.high + spacing;

  // The track still lies wholly behind the pad. Through an open back it may come near, unless it
  // would also brush along a closed side; before a closed back the spacing has to be kept as
  // between strangers.
  if (coreA_.front <= b_.back) {
    const bool tooClose = b_.back - spacing < a_.front;
    const bool violates = open & BACK ? ((lowClosed || highClosed) && tooClose) ||
                                            (!(open & FRONT) && coreB_.front < coreA_.front)
                                      : tooClose;
    return {kind_t::obstacle, FRONT, violates};
  }
  if (b_.front <= coreA_.back) {
    const bool tooClose = a_.back < b_.front + spacing;
    const bool violates = open & FRONT ? ((lowClosed || highClosed) && tooClose) ||
                                             (!(open & BACK) && coreA_.back < coreB_.back)
                                       : tooClose;
    return {kind_t::obstacle, BACK, violates};
  }
  const bool lowFits = (open & CROSS_LOW) || coreB_.low <= coreA_.low;
  const bool highFits = (open & CROSS_HIGH) || coreA_.high <= coreB_.high;
  // From here on the track's core lies within the pad's length. If it also reaches out over a
  // closed side, moving along the push cannot cure that, so all sides are reported.
  if (!lowFits || !highFits) return {kind_t::enclosed, ALL_SIDES, true};
  push_relation_t relation;
  // At least one of front and back is closed here, as a pad open on all sides has returned above.
  // The track may move up to the pad's centre on the closed side, and it violates once it is
  // beyond.
  if (!(open & FRONT)) {
    relation = {kind_t::obstacle, FRONT, coreB_.front < coreA_.front};
  }
  if (!(open & BACK)) {
    relation.kind = kind_t::obstacle;
    relation.sides |= BACK;
    relation.violates |= coreA_.back < coreB_.back;
  }
  return relation;
}

push_relation_t neighbour_relation_t::padAtTrack() const {
  const int open = frame_.sideMaskToPushFrame(entrySides(item_));
  if (open == ALL_SIDES) return {};
  // The track is followed from the pad's centre outwards: it passes a closed side when its core
  // reaches beyond the centre in that direction.
  const bool throughClosed = (!(open & CROSS_LOW) && coreB_.low < coreA_.low) ||
                             (!(open & CROSS_HIGH) && coreA_.high < coreB_.high) ||
                             (!(open & FRONT) && coreA_.front < coreB_.front) ||
                             (!(open & BACK) && coreB_.back < coreA_.back);
  if (open != 0 && !throughClosed) return {};
  push_relation_t relation = byClearance();
  // Only the kind is cleared. The sides and `violates` keep what the clearance rule found.
  if (open != 0 && frame_.runsAlongPush(other_.kind) && other_.fixState == fix_state_t::unfixed)
    relation.kind = kind_t::none;
  return relation;
}

push_relation_t neighbour_relation_t::viaAtPlane() const {
  if (coreA_.low < b_.low || b_.high < coreA_.low) return {};
  // Over the plane both sides are set, and the via is bound both ways. With a plane from 0 to 100,
  // a via at 40 gets both, while one at 120 gets only the back, where the copper lies.
  int sides = 0;
  if (coreA_.front <= b_.front) sides |= FRONT;
  if (b_.back <= coreA_.back) sides |= BACK;
  return {kind_t::plane, sides};
}

}  // namespace

std::optional<coord_t> widthBehind(const push_engine_t& push, const item_t& track) {
  const item_t* end = findaft(push, track);
  if (!end) return std::nullopt;
  const coord_t own = asTrack(track).width;
  if (isTrack(end->kind))
    return asTrack(*end).width < own ? std::optional(asTrack(*end).width) : std::nullopt;
  if (end->kind != item_kind_t::junction || isFixedOrHeld(*end)) return std::nullopt;
  coord_t widest = 0;
  // One contact that is no track, or a track at least as wide, makes the end stay. For a track of
  // width 10, others of 6 and 8 at the junction give 8, and a junction with nothing but
  // connections gives 0.
  const bool stays = forEachContact(*end, [&](const item_t& other, contact_side_t) {
    if (&other == &track || other.kind == item_kind_t::connection) return false;
    if (!isTrack(other.kind) || asTrack(other).width >= own) return true;
    widest = std::max(widest, asTrack(other).width);
    return false;
  });
  return stays ? std::nullopt : std::optional(widest);
}

namespace {

item_t* contactAtBack(const push_engine_t& push, const item_t& track, bool back) {
  // A reversed frame swaps the two ends, and so does a track whose direction is 2; both together
  // cancel out. For the back in a reversed frame, `storedStart` is false, and a direction of 2
  // makes it the start again. The result is null where nothing is attached.
  const bool storedStart = back != push.operation().frame.reversed;
  const bool atStart = (trackDirection(track) == 2) != storedStart;
  return (atStart ? track.start : track.end).first();
}

}  // namespace

item_t* findaft(const push_engine_t& push, const item_t& track) {
  return contactAtBack(push, track, true);
}
item_t* findfore(const push_engine_t& push, const item_t& track) {
  return contactAtBack(push, track, false);
}

coord_t pushSpacing(const design_t& design, const item_part_t& item, const item_part_t& other) {
  // The tracks at a via come along with it.
  if (item.kind == item_kind_t::via && other.kind == item_kind_t::no_track_area) {
    // Only tracks on a layer of the area count. With one of them the via must stay out of it,
    // though without any distance; otherwise the two never meet.
    const bool hasTracks = forEachContact(*item.item, [&](const item_t& track, contact_side_t) {
      return isTrack(track.kind) && other.layers.contains(track.layers.low) &&
             item.layers.meets(track.layers);
    });
    return hasTracks ? 0 : NEVER_INTERACT;
  }
  return itemPairSpacing(design, item, other);
}

push_relation_t classifyNeighbour(const push_engine_t& push, const item_part_t& item,
                                  const item_part_t& neighbour) {
  const neighbour_relation_t::rule_t rule =
      neighbour_relation_t::ruleFor(push.operation().frame, item, neighbour);
  // Without a rule the boxes are never computed, which keeps the many unrelated pairs cheap.
  return rule ? (neighbour_relation_t(push, item, neighbour).*rule)() : push_relation_t{};
}

bool itemPushable(const design_t& design, const item_t& item) {
  if (isFixedOrHeld(item)) return false;
  // An item without a net is not held back by this; one whose net is not free is.
  if (const net_t* net = item.net(); net && net->fixState != net_fix_t::free) return false;
  if (item.kind == item_kind_t::via) return onlyRoutedLayers(design, item);
  if (item.kind != item_kind_t::x_track && item.kind != item_kind_t::y_track) return false;
  return design.layers[item.layers.low].carriesNets();
}

}  // namespace kavit
