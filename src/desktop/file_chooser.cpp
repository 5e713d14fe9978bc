/*
 * Builds a modal dialogue with a list of folders, a list of files and a name field, and returns
 * the path the user settles on. All events arrive in act, which either enters another folder or
 * passes a candidate to acceptFile. Typed names are first made absolute by resolve and given their
 * extension by fileOf, while a file opened in the list needs only the latter. A path is returned
 * only if isAcceptable agrees; otherwise the dialogue stays open for another try.
 */
#include "desktop/file_chooser.h"

#include <algorithm>
#include <filesystem>
#include <strings.h>
#include <vector>

#include "runtime/files/files.h"
#include "runtime/system/environment.h"
#include "runtime/text/natural_order.h"
#include "uif/uif.h"

namespace kavit {

namespace {

namespace fs = std::filesystem;

constexpr UIFdialogueId_t CHOOSER = -32760;
constexpr int CHOOSER_WIDTH = 560, CHOOSER_HEIGHT = 400;
constexpr size_t FOLDER_LINE_LENGTH = 66;

// Rows of the lists are numbered upwards from FIRST_FOLDER and FIRST_FILE, so an id alone tells
// which list was clicked. The wide gap keeps the two ranges apart however many folders there are.
enum item_id_t : UIFresourceId_t {
  WHOLE = 1,
  FOLDER_LINE,
  FOLDERS_LABEL,
  FOLDER_LIST,
  FOLDER_COLUMN,
  FILES_LABEL,
  FILE_LIST,
  FILE_COLUMN,
  NAME_LABEL,
  NAME_FIELD,
  ACCEPT_BUTTON,
  CANCEL_BUTTON,
  FIRST_FOLDER = 100,
  FIRST_FILE = 1'000'000'000,
};

UIFdlgRes_t item(item_id_t id, UIFitemType_t type, UIFrect_t rect, std::string label = {},
                 uint32_t flags = 0) {
  return {.id = id,
          .type = type,
          .rect = rect,
          .label = std::move(label),
          .colour = -1,
          .flags = flags | UIF_FLAG_ENABLED | UIF_FLAG_VISIBLE};
}

// The column is a child with its own id because fill adds the rows to the column, but clears and
// refreshes the list.
UIFdlgRes_t list(item_id_t id, item_id_t columnId, UIFrect_t rect) {
  UIFdlgRes_t resource = item(id, UIF_ITEM_LIST, rect);
  resource.children = {item(columnId, UIF_ITEM_LIST_COLUMN, rect)};
  return resource;
}

std::string acceptLabel(file_purpose_t purpose) {
  return purpose == file_purpose_t::open ? "Open" : purpose == file_purpose_t::save ? "Save" : "OK";
}

// In these rectangles y grows upwards: the folder line at 391 is near the top of a dialogue 400
// high, the buttons at 39 near its bottom.
UIFdlgRes_t layout(const file_request_t& request) {
  const std::string pattern = request.extension.empty() ? "*" : "*." + request.extension;
  return {.id = WHOLE,
          .rect = UIFcentredDialogueRect(CHOOSER_WIDTH, CHOOSER_HEIGHT),
          .label = request.title,
          .children = {
              item(FOLDER_LINE, UIF_ITEM_TEXT, {{14, 391}, {545, 376}}),
              item(FOLDERS_LABEL, UIF_ITEM_TEXT, {{14, 363}, {220, 348}}, "Folders"),
              list(FOLDER_LIST, FOLDER_COLUMN, {{14, 340}, {220, 96}}),
              item(FILES_LABEL, UIF_ITEM_TEXT, {{234, 363}, {545, 348}},
                   request.filterName + " (" + pattern + ")"),
              list(FILE_LIST, FILE_COLUMN, {{234, 340}, {545, 96}}),
              item(NAME_LABEL, UIF_ITEM_TEXT, {{14, 80}, {94, 65}}, "File name"),
              item(NAME_FIELD, UIF_ITEM_TEXT, {{98, 82}, {547, 56}}, "", UIF_FLAG_EDITABLE),
              item(ACCEPT_BUTTON, UIF_ITEM_PUSH_BUTTON, {{354, 39}, {443, 14}}, acceptLabel(request.purpose),
                   UIF_FLAG_DEFAULT),
              item(CANCEL_BUTTON, UIF_ITEM_PUSH_BUTTON, {{456, 39}, {545, 14}}, "Cancel"),
          }};
}

// A path that cannot be examined counts as no folder; the error code keeps the call from throwing.
bool isFolder(const fs::path& path) {
  std::error_code error;
  return fs::is_directory(path, error);
}

std::string textOf(UIFresourceId_t resId) {
  std::string text;
  UIFgetItemValue(CHOOSER, resId, text);
  return text;
}

void fill(item_id_t listId, item_id_t columnId, UIFresourceId_t firstId,
          const std::vector<std::string>& names) {
  UIFclearList(CHOOSER, listId);
  UIFrefreshList(CHOOSER, listId);  // which scrolls it back
  for (UIFresourceId_t id = firstId; const std::string& name : names)
    UIFaddItemToList(CHOOSER, columnId, id++, name);
  UIFrefreshList(CHOOSER, listId);
}

class file_chooser_t {
 public:
  explicit file_chooser_t(const file_request_t& request) : request_(request) {}

  std::optional<std::string> run() {
    if (UIFcreateDialogueInst(CHOOSER, layout(request_)) != UIF_OK) return std::nullopt;
    std::error_code error;
    // Set before resolve is called, since relative names are joined to folder_.
    folder_ = fs::current_path(error);
    const fs::path initial = resolve(request_.initialName);
    const bool named = !request_.initialName.empty() && !isFolder(initial);
    const fs::path start = named ? initial.parent_path() : initial;
    // A failed enter leaves folder_ alone, so the fallback still finds the current directory in
    // it.
    if (!isFolder(start) || !enter(start)) enter(fs::path(folder_));
    if (named) UIFsetItemValue(CHOOSER, NAME_FIELD, initial.filename().string());

    // The action captures this object, so the dialogue must be freed before run returns.
    UIFsetDialogueItemAction(CHOOSER, WHOLE, [this](int, int resId, int action) {
      act(resId, action);
      return true;
    });
    UIFsetDialogueAction(CHOOSER, UIF_CLOSE, [] { return UIFcloseDialogue(CHOOSER) == UIF_OK; });
    UIFdisplayDialogue(CHOOSER, true, nullptr);
    UIFfreeDialogue(CHOOSER);
    // Still empty unless acceptFile has set it, which is how cancelling and closing give no
    // result.
    return chosen_;
  }

 private:
  // The file range is tested before the folder range, because file ids also lie above
  // FIRST_FOLDER. Selecting a file only copies its name to the field; opening it accepts it at
  // once.
  void act(UIFresourceId_t resId, int action) {
    const bool pressed = action == UIF_ITEM_SELECTED, opened = action == UIF_ITEM_OPENED;
    if (action == UIF_ABORT || (resId == CANCEL_BUTTON && pressed))
      UIFcloseDialogue(CHOOSER);
    else if (resId == ACCEPT_BUTTON && pressed)
      acceptTyped(textOf(NAME_FIELD));
    else if (resId >= FIRST_FILE && pressed)
      UIFsetItemValue(CHOOSER, NAME_FIELD, textOf(resId));
    else if (resId >= FIRST_FILE && opened)
      acceptFile(fileOf(folder_ / textOf(resId)));
    else if (resId >= FIRST_FOLDER && opened)
      enter(normal(folder_ / textOf(resId)));
  }

  // Removes "." and ".." and also the slash that normalizing may leave: "/a/b/.." becomes "/a/"
  // and then "/a". The root stays "/", being its own parent.
  static fs::path normal(const fs::path& path) {
    const fs::path plain = path.lexically_normal();
    return plain.has_filename() ? plain : plain.parent_path();
  }

  // A leading "~" stands for the home folder only when alone or before a slash. An absolute name
  // replaces folder_ when joined to it.
  fs::path resolve(const std::string& name) const {
    if (name == "~" || name.starts_with("~/")) return normal(environmentPath("HOME") + name.substr(1));
    return normal(folder_ / name);
  }

  // Letter case is ignored, so "A.JOB" is listed for the extension "job"; without an extension
  // every file is.
  bool isListed(const fs::path& file) const {
    return request_.extension.empty() ||
           strcasecmp(file.extension().c_str(), ("." + request_.extension).c_str()) == 0;
  }

  // Reads the whole folder before it touches folder_ or the lists, so that after an error the
  // dialogue still shows the previous folder and stays consistent with it.
  bool enter(const fs::path& folder) {
    std::vector<std::string> folders, files;
    std::error_code error;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
      const std::string name = entry->path().filename();
      if (name.starts_with('.')) continue;
      if (isFolder(entry->path()))
        folders.push_back(name);
      else if (isListed(name))
        files.push_back(name);
    }
    if (error) {
      UIFalert(UIF_ERROR_ALERT, "Cannot read the folder " + folder.string() + "\n" + error.message());
      return false;
    }
    for (auto* names : {&folders, &files})
      std::ranges::sort(*names,
                        [](const std::string& a, const std::string& b) { return naturalCompare(a, b) < 0; });
    // Inserted after sorting to stay on top; the root has no relative part and gets no way up.
    if (folder.has_relative_path()) folders.insert(folders.begin(), "..");

    folder_ = folder;
    const std::string path = folder;
    // Keeps the end of a long path, which tells more: of 70 characters the last 63 remain, and the
    // dots make it 66 again.
    UIFsetItemValue(
        CHOOSER, FOLDER_LINE,
        path.size() <= FOLDER_LINE_LENGTH ? path : "..." + path.substr(path.size() - FOLDER_LINE_LENGTH + 3));
    fill(FOLDER_LIST, FOLDER_COLUMN, FIRST_FOLDER, folders);
    fill(FILE_LIST, FILE_COLUMN, FIRST_FILE, files);
    return true;
  }

  // The file that a name stands for. Who saves adds the extension to any other, and what lies beside a design
  // may be given the design's name.
  fs::path fileOf(fs::path path) const {
    const std::string ending = request_.extension.empty() ? "" : "." + request_.extension;
    const bool isSaved = request_.purpose == file_purpose_t::save;
    const bool isAdded = request_.purpose == file_purpose_t::add, isDesign = path.extension() == ".rif";
    // For the extension "job", "board" becomes "board.job" and "board.rif" becomes "board.job",
    // except for adding, where it stays. "board.v2" becomes "board.v2.job" when saving, stays when
    // adding, and when opening stays only if such a file exists.
    if (path.extension() == ending) return path;
    if (isDesign && !isAdded) return path.replace_extension(ending);
    return path.has_extension() && !isSaved && (isAdded || fileExists(path)) ? path : path += ending;
  }

  void acceptTyped(const std::string& name) {
    if (name.empty()) return;
    // The typed name itself is examined for its ending below, since resolve has already removed a
    // final slash or dot from the path.
    const fs::path path = resolve(name), file = fileOf(path);
    // A job and its folder often have one name; a slash at the end says that the folder is meant.
    if (isFolder(path) &&
        (name.ends_with('/') || name.ends_with('.') || isFolder(file) || !fileExists(file))) {
      // The field is cleared only after the folder was entered; if it cannot be read, the user
      // keeps the typed text.
      if (enter(path)) UIFsetItemValue(CHOOSER, NAME_FIELD, "");
    } else {
      acceptFile(file);
    }
  }

  // The only place that sets the result. A refusal returns with the dialogue still open.
  void acceptFile(const fs::path& file) {
    if (!isAcceptable(file)) return;
    chosen_ = file;
    UIFcloseDialogue(CHOOSER);
  }

  // Tells the user why not.
  bool isAcceptable(const fs::path& file) const {
    const auto refuse = [](const std::string& message) {
      UIFalert(UIF_WARNING_ALERT, message);
      return false;
    };
    // The checks run from the folder to the file, so the first message names the outermost
    // obstacle, and the question about overwriting comes last, when nothing else stands in the
    // way.
    if (!isFolder(file.parent_path())) return refuse("There is no folder " + file.parent_path().string());
    if (isFolder(file)) return refuse(file.string() + " is a folder");
    if (request_.purpose == file_purpose_t::open)
      return fileExists(file) || refuse("There is no file " + file.string());
    // Catches an extension typed alone: ".job" counts as a name without extension, fileOf makes it
    // ".job.job", and the stem of that is ".job".
    if (file.stem() == "." + request_.extension)
      return refuse("There is no name before " + file.stem().string());
    return request_.purpose == file_purpose_t::add || mayOverwrite(file);
  }

  // Held by reference, so the request must live until run returns.
  const file_request_t& request_;
  // The folder whose content the lists show; rows hold bare names and are joined to it.
  fs::path folder_;
  std::optional<std::string> chosen_;
};

}  // namespace

bool mayOverwrite(const std::string& file) {
  if (!fileExists(file)) return true;
  // Starts as no button, so that a prompt which sets no answer counts as a refusal.
  UIFresourceId_t answer = UIF_NONE;
  UIFprompt(UIF_WARNING_ICON, file + " exists already.\nOverwrite it?", "Yes", "No", std::nullopt,
            UIF_PROMPT_BUTTON_2, answer);
  return answer == UIF_PROMPT_BUTTON_1;
}

std::optional<std::string> runFileChooser(const file_request_t& request) {
  return file_chooser_t(request).run();
}

}  // namespace kavit
