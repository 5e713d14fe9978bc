/*
 * Converts file names between a bracket style, NODE::DEV:[A.B]NAME.TYP;3, and a slash style,
 * //NODE/DEV/A/B/NAME.TYP, and takes slash paths apart. A translation parses the name into
 * name_parts_t, the form that both styles share, and then writes the parts in the other style.
 * Characters that the target style cannot hold are replaced, so a translation there and back need
 * not give the first name again. The path functions at the end work on the text alone and do not
 * look at the file system.
 */
#include "runtime/files/file_names.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "runtime/text/characters.h"

namespace kavit {

namespace {

constexpr size_t LONGEST_BRACKET_PART = 39;

// Parent directories are held as "..", whichever style they came from. An absent node or device
// differs from an empty one: slashName writes slashes for an empty one, bracketName leaves it out.
struct name_parts_t {
  std::optional<std::string> node;
  std::optional<std::string> device;
  std::vector<std::string> directories;
  std::string name;
  std::string type;
  bool relative = false;
};

// Takes the text before a separator, and the separator, off the front.
std::string_view takeUntil(std::string_view& text, std::string_view separators) {
  // Without a separator the whole text is taken and nothing is left, so callers can loop until the
  // text is empty.
  const size_t end = std::min(text.find_first_of(separators), text.size());
  const std::string_view part = text.substr(0, end);
  text.remove_prefix(std::min(end + 1, text.size()));
  return part;
}

name_parts_t parseBracketName(std::string_view text) {
  name_parts_t parts;
  const size_t colon = text.find(':');
  // The double colon of a node must be tested first, or its first colon would be taken for the end
  // of a device.
  if (colon != text.npos && text.substr(colon, 2) == "::") {
    parts.node = text.substr(0, colon);
    text.remove_prefix(colon + 2);
  }
  if (text.find(':') != text.npos) parts.device = takeUntil(text, ":");

  if (text.starts_with('[')) {
    text.remove_prefix(1);
    std::string_view inside = takeUntil(text, "]");
    // [.A] and [-.A] are relative, [A] is absolute. The empty element before a leading point is
    // skipped below, so the flag is what keeps the difference.
    parts.relative = inside.starts_with('.');
    while (!inside.empty()) {
      const std::string_view element = takeUntil(inside, ".");
      if (element.starts_with('-')) parts.relative = true;
      if (!element.empty()) parts.directories.emplace_back(element == "-" ? ".." : element);
    }
  } else {
    // Without brackets a name is relative only if it stands alone: N.T is relative, but D:N.T
    // becomes /D/N.T.
    parts.relative = !parts.node && !parts.device;
  }
  parts.name = takeUntil(text, ".");
  // The type ends at a point or semicolon, and what follows is dropped: N.T;3 gives type T.
  parts.type = takeUntil(text, ".;");
  return parts;
}

name_parts_t parseSlashName(std::string_view text) {
  name_parts_t parts;
  if (text.starts_with("//")) {
    const size_t end = std::min(text.find('/', 2), text.size());
    parts.node = text.substr(2, end - 2);
    text.remove_prefix(end);
  }
  if (text.starts_with('/') && text.substr(1, 1) != "/") {
    const size_t end = text.find('/', 1);
    // The first element after the slash is a device only if another slash follows. /d/n.t has
    // device d, while /n.t has none and becomes []n.t.
    if (end != text.npos) {
      parts.device = text.substr(1, end - 1);
      text.remove_prefix(end);
    }
  }
  parts.relative = !text.empty() && text.front() != '/';
  while (!text.empty()) {
    const std::string_view element = takeUntil(text, "/");
    if (!element.empty()) parts.directories.emplace_back(element);
  }
  if (!parts.directories.empty()) {
    // The last element is the file name, even before a trailing slash: a/b/ gives directory a and
    // name b. It is copied because pop_back destroys the string that the view would point into.
    const std::string last = parts.directories.back();
    parts.directories.pop_back();
    std::string_view rest = last;
    parts.name = takeUntil(rest, ".");
    // Only the first point separates name and type: n.tar.gz gives n and tar.gz.
    parts.type = rest;
  }
  return parts;
}

std::string cleaned(std::string text, std::string_view allowed) {
  for (size_t i = 0; i < text.size(); ++i) {
    const bool plain = isLetter(text[i]) || isDigit(text[i]) || allowed.find(text[i]) != allowed.npos;
    if (!plain) text[i] = 'X';
  }
  return text;
}

// Cuts a part to 39 characters and replaces what is not allowed, so _a b becomes XaXb. Different
// long names can become equal in this way.
std::string cleanedPart(std::string text) {
  text = cleaned(text.substr(0, LONGEST_BRACKET_PART), "$-*;_");
  if (text.starts_with('_')) text[0] = 'X';
  return text;
}

std::string bracketDirectory(const std::string& element) {
  if (element == "..") return "-";
  if (element == ".") return "";
  return cleanedPart(element);
}

std::string bracketName(const name_parts_t& parts) {
  std::string result;
  if (parts.node && !parts.node->empty()) result += cleanedPart(*parts.node) + "::";
  if (parts.device && !parts.device->empty()) result += cleaned(*parts.device, "$_") + ":";
  if (!parts.directories.empty()) {
    result += parts.relative ? "[." : "[";
    for (size_t i = 0; i < parts.directories.size(); ++i)
      result += (i ? "." : "") + bracketDirectory(parts.directories[i]);
    result += "]";
  } else if (!parts.relative) {
    // Empty brackets mark an absolute name without directories; without them parseBracketName
    // would read a bare name as relative.
    result += "[]";
  }
  result += cleanedPart(parts.name);
  if (!parts.type.empty()) {
    std::string type = parts.type.substr(0, LONGEST_BRACKET_PART);
    // The first point within the type becomes a semicolon, so n.t.3 gives n.t;3. This must come
    // before the cleaning, which turns the remaining points into X.
    if (const size_t point = type.find('.'); point != type.npos) type[point] = ';';
    result += "." + cleanedPart(type);
  }
  return result;
}

// A slash inside a part would add a directory level, so [A/B]N.T becomes /A?B/N.T.
std::string withoutSlashes(std::string text) {
  std::replace(text.begin(), text.end(), '/', '?');
  return text;
}

std::string slashName(const name_parts_t& parts) {
  std::string result;
  if (parts.node) result += "//" + withoutSlashes(*parts.node);
  if (parts.device) result += "/" + withoutSlashes(*parts.device);
  // After a node or device even a relative directory needs a slash to part it from them: D:[.A]N.T
  // becomes /D/A/N.T.
  const bool leadingSlash = !parts.relative || parts.node || parts.device;
  if (!parts.directories.empty()) {
    for (size_t i = 0; i < parts.directories.size(); ++i)
      result += (i || leadingSlash ? "/" : "") + withoutSlashes(parts.directories[i]);
    // A directory alone gets no slash at its end: [A] becomes /A.
    if (!parts.name.empty() || !parts.type.empty()) result += "/";
  } else if (!parts.relative) {
    result += "/";
  }
  result += withoutSlashes(parts.name);
  if (!parts.type.empty()) result += "." + withoutSlashes(parts.type);
  return result;
}

// Where the last part of a path begins.
size_t lastPartStart(std::string_view path) {
  const size_t slash = path.rfind('/');
  return slash == path.npos ? 0 : slash + 1;
}

// Keeps the last remaining slash, so that the root stays / and does not become empty.
std::string_view withoutTrailingSlashes(std::string_view path) {
  while (path.size() > 1 && path.ends_with('/')) path.remove_suffix(1);
  return path;
}

}  // namespace

std::string backslashToSlash(std::string_view path) {
  std::string result(path);
  std::replace(result.begin(), result.end(), '\\', '/');
  return result;
}

std::string slashToBackslash(std::string_view path) {
  std::string converted(path);
  std::ranges::replace(converted, '/', '\\');
  return converted;
}

// Leading blanks are dropped only when the style changes; with equal styles the name comes back
// untouched.
std::string translateFileName(std::string_view name, file_name_style_t from, file_name_style_t to) {
  if (from == to) return std::string(name);
  name.remove_prefix(std::min(name.find_first_not_of(" \t"), name.size()));
  return from == file_name_style_t::bracket ? slashName(parseBracketName(name))
                                            : bracketName(parseSlashName(name));
}

std::string baseName(std::string_view path, std::string_view suffix) {
  if (path.empty()) return ".";
  path = withoutTrailingSlashes(path);
  if (path == "/") return "/";
  path.remove_prefix(lastPartStart(path));
  // A suffix that is the whole name stays: .c without .c is still .c, while a/b.c gives b.
  if (suffix.size() < path.size() && path.ends_with(suffix)) path.remove_suffix(suffix.size());
  return std::string(path);
}

// a/b/ gives a, /a gives /, and a name without a slash gives a point, as does an empty path.
std::string directoryName(std::string_view path) {
  path = withoutTrailingSlashes(path);
  const size_t start = lastPartStart(path);
  return start == 0 ? "." : std::string(withoutTrailingSlashes(path.substr(0, start)));
}

std::string withoutExtension(std::string_view path) {
  const size_t point = path.rfind('.');
  // A point in a directory does not count: a.d/b stays as it is, and a/b.tar.gz loses only .gz.
  return std::string(point == path.npos || point < lastPartStart(path) ? path : path.substr(0, point));
}

}  // namespace kavit
