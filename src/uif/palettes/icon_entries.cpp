// The entries of uif/icons.h.
#include <utility>

#include "device/viewports/view_control.h"
#include "uif/core/call_frame.h"
#include "uif/core/viewport_records.h"
#include "uif/icons.h"
#include "uif/palettes/icon_resources.h"
#include "uif/palettes/palette_pane.h"
#include "uif/resources/resource_file.h"

namespace kavit {

using namespace uif;

namespace {

// Separates two failures: an id that belongs to a plain icon gives UIF_BAD_OP, an id with no
// instance at all gives UIF_NOT_FOUND. Otherwise the result is that of the work.
template <class Work>
int withPalette(UIFpaletteId_t paletteId, Work work) {
  if (palette_t* palette = findPalette(paletteId)) return work(*palette);
  return uifFindIconInst(paletteId) ? UIF_BAD_OP : UIF_NOT_FOUND;
}

// For work that cannot fail once the icon is found. The id of a group or of the palette itself
// gives UIF_NOT_FOUND here, because uifFindPaletteIcon then returns a place without an icon.
template <class Work>
int withIcon(UIFpaletteId_t paletteId, UIFresourceId_t resId, Work work) {
  return withPalette(paletteId, [&](palette_t& palette) {
    const palette_place_t place = uifFindPaletteIcon(palette, resId);
    if (!place.icon) return UIF_NOT_FOUND;
    work(palette, place);
    return UIF_OK;
  });
}

template <class Work>
int withActions(UIFpaletteId_t paletteId, UIFresourceId_t resId, Work work) {
  return withPalette(paletteId, [&](palette_t& palette) {
    const auto [group, icon] = uifFindPaletteIcon(palette, resId);
    // A place without a group has two causes, the palette's own id or an id it does not contain;
    // only the second is an error.
    if (!group && resId != palette.resId) return UIF_NOT_FOUND;
    // The narrowest match gives the stack. With an icon both pointers are set, so the icon has to
    // be tested before the group.
    work(icon ? icon->actions : group ? group->actions : palette.actions);
    return UIF_OK;
  });
}

}  // namespace

int UIFsetIconResourceFile(std::string_view filename) {
  return traced("UIFsetIconResourceFile", {{"filename", filename}},
                [&] { return uifOpenResourceFile(filename, resource_kind_t::icons); });
}

// Plain icons and palettes share one range of instance ids, so an id used by either gives
// UIF_ITEM_EXISTS.
int UIFcreateIconInst(UIFiconId_t iconId, UIFresourceId_t resId) {
  return traced("UIFcreateIconInst", {{"iconId", iconId}, {"resId", resId}},
                [&] { return createIconInstance(iconId, resId); });
}

int UIFfreeIcon(UIFiconId_t iconId) {
  return traced("UIFfreeIcon", {{"iconId", iconId}}, [&] {
    const auto isMeant = [&](const auto& each) { return iconId == UIF_NONE || each.first == iconId; };
    // Panes have to close before the instances are erased: the number of the pane is stored in the
    // palette and would be lost with it, leaving the viewport open.
    for (auto& each : iconInstances())
      if (palette_t* palette = std::get_if<palette_t>(&each.second); palette && isMeant(each))
        closePalettePane(*palette);
    // UIF_NONE means all of them, and succeeds even if there were none. A particular id has to
    // have existed.
    return std::erase_if(iconInstances(), isMeant) || iconId == UIF_NONE ? UIF_OK : UIF_NOT_FOUND;
  });
}

// Instances made earlier are not affected, as they hold their own copies of sizes, states and
// bitmap numbers. The next request for the resource reads the file again.
int UIFfreeIconResource(UIFresourceId_t resId) {
  return traced("UIFfreeIconResource", {{"resId", resId}},
                [&] { return freeIconResource(resId) || resId == UIF_NONE ? UIF_OK : UIF_NOT_FOUND; });
}

int UIFshowPalette(UIFwindowId_t windowId, UIFpaletteId_t paletteId, int position) {
  return traced("UIFshowPalette", {{"windowId", windowId}, {"paletteId", paletteId}, {"position", position}},
                [&] {
                  return withPalette(paletteId, [&](const palette_t& palette) {
                    // A palette has a single pane, so it can be shown in one window at a time.
                    // This is tested before the window is looked up, so a shown palette gives this
                    // code even with an unknown window.
                    if (palette.pane) return UIF_ALREADY_DISPLAYED;
                    UIFwindow_t* window = UIFfindWindow(windowId);
                    if (!window) return UIF_NOT_FOUND;
                    return openPalettePane(paletteId, *window, position) ? UIF_OK : UIF_NOT_OPENED;
                  });
                });
}

int UIFhidePalette(UIFwindowId_t windowId, UIFpaletteId_t paletteId) {
  return traced("UIFhidePalette", {{"windowId", windowId}, {"paletteId", paletteId}}, [&] {
    return withPalette(paletteId, [&](palette_t& palette) {
      if (!UIFfindWindow(windowId)) return UIF_NOT_FOUND;
      // Hiding a palette that is not shown succeeds as well, since closePalettePane returns at
      // once without a pane.
      closePalettePane(palette);
      return UIF_OK;
    });
  });
}

int UIFrefreshIconPalette(UIFpaletteId_t id) {
  return traced("UIFrefreshIconPalette", {{"id", id}}, [&] {
    return withPalette(id, [](const palette_t& palette) {
      if (palette.pane) UIFrequestRedraw(palette.pane);
      return UIF_OK;
    });
  });
}

int UIFisIconVisibleInPalette(UIFwindowId_t windowId, UIFpaletteId_t paletteId, UIFresourceId_t resId,
                              int position, bool& visible) {
  // Works from the present size of the window, and the palette need not be shown. An icon that the
  // palette lacks gives visible = false with UIF_OK; on an error code visible is left as it was.
  const auto test = [&](const palette_t& palette) {
    const UIFwindow_t* window = UIFfindWindow(windowId);
    if (!window || !window->viewport) return UIF_NOT_OPENED;
    pixel_size_t size;
    vgetWindowSize(window->viewport, size.width, size.height);
    visible = iconFits(palette, resId, position, size);
    return UIF_OK;
  };
  return traced("UIFisIconVisibleInPalette",
                {{"windowId", windowId},
                 {"paletteId", paletteId},
                 {"resId", resId},
                 {"position", position},
                 out("&visible", visible)},
                [&] { return withPalette(paletteId, test); });
}

int UIFsetIconEnabled(UIFpaletteId_t paletteId, UIFresourceId_t resId, bool enabled) {
  return traced("UIFsetIconEnabled", {{"paletteId", paletteId}, {"resId", resId}, {"enabled", enabled}}, [&] {
    return withIcon(paletteId, resId, [&](const palette_t& palette, palette_place_t place) {
      // The exchange stores the new value and yields the old one, so nothing is redrawn when they
      // agree. For a hidden palette the flag is still kept, and addIcons uses it when the pane
      // opens.
      if (std::exchange(place.icon->enabled, enabled) != enabled) showIconStates(palette, {place.icon});
    });
  });
}

int UIFgetIconEnabled(UIFpaletteId_t paletteId, UIFresourceId_t resId, bool& enabled) {
  return traced(
      "UIFgetIconEnabled", {{"paletteId", paletteId}, {"resId", resId}, out("&enabled", enabled)}, [&] {
        return withIcon(paletteId, resId,
                        [&](const palette_t&, palette_place_t place) { enabled = place.icon->enabled; });
      });
}

int UIFsetIconSelected(UIFpaletteId_t paletteId, UIFresourceId_t resId, bool selected) {
  return traced(
      "UIFsetIconSelected", {{"paletteId", paletteId}, {"resId", resId}, {"selected", selected}}, [&] {
        return withIcon(paletteId, resId, [&](const palette_t& palette, palette_place_t place) {
          // Deselecting leaves the others alone; selecting clears them unless the group allows
          // several. With A selected, selecting B in a single-choice group changes A and B, in a
          // multiple-choice group only B.
          showIconStates(palette, selectIcon(place, selected, !selected || place.group->multiSelect));
        });
      });
}

int UIFgetIconSelected(UIFpaletteId_t paletteId, UIFresourceId_t resId, bool& selected) {
  return traced(
      "UIFgetIconSelected", {{"paletteId", paletteId}, {"resId", resId}, out("&selected", selected)}, [&] {
        return withIcon(paletteId, resId,
                        [&](const palette_t&, palette_place_t place) { selected = place.icon->selected; });
      });
}

// The id may be that of an icon, a group or the palette. At a press callIconActions uses only the
// narrowest stack that is not empty, so an action on an icon hides those of its group and palette.
int UIFsetPaletteAction(UIFpaletteId_t paletteId, UIFresourceId_t resId, UIFaction_t actionFtn) {
  return traced("UIFsetPaletteAction",
                {{"paletteId", paletteId}, {"resId", resId}, callback("actionFtn", actionFtn)}, [&] {
                  return withActions(paletteId, resId,
                                     [&](action_stack_t& actions) { actions.push(actionFtn); });
                });
}

// Pops from the same stack that UIFsetPaletteAction pushes on for this id. Once an icon's stack is
// empty, its presses go to the group's actions, or else to the palette's.
int UIFdeletePaletteAction(UIFpaletteId_t paletteId, UIFresourceId_t resId) {
  return traced("UIFdeletePaletteAction", {{"paletteId", paletteId}, {"resId", resId}}, [&] {
    return withActions(paletteId, resId, [](action_stack_t& actions) { actions.pop(); });
  });
}

}  // namespace kavit
