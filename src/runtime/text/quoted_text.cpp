#include "runtime/text/quoted_text.h"

#include "runtime/files/token_file.h"

namespace kavit {

namespace {

void appendOctal(std::string& output, unsigned char c) {
  output += '\\';
  for (int shift : {6, 3, 0}) output += static_cast<char>('0' + ((c >> shift) & 7));
}

std::string quoted(std::string_view text, bool escapeHighBytes) {
  std::string output = "\"";
  for (char c : text) {
    const auto byte = static_cast<unsigned char>(c);
    switch (c) {
      case '\t':
        output += "\\t";
        continue;
      case '\n':
        output += "\\n";
        continue;
      case '\r':
        output += "\\r";
        continue;
      case '"':
      case '\\':
        output += '\\';
        break;
      default:
        break;
    }
    const bool plain = byte >= 128 ? !escapeHighBytes : byte >= ' ' && byte < 127;
    if (plain)
      output += c;
    else
      appendOctal(output, byte);
  }
  return output += '"';
}

// Decodes the escape after a backslash and returns the place after it.
size_t decodeEscape(std::string_view text, size_t at, std::string& output) {
  auto isOctal = [&](size_t i) { return i < text.size() && text[i] >= '0' && text[i] <= '7'; };
  if (isOctal(at)) {
    int value = 0;
    for (size_t end = at + 3; at < end && isOctal(at); ++at) value = value * 8 + (text[at] - '0');
    output += static_cast<char>(value);
    return at;
  }
  char c = text[at];
  output += c == 'n' ? '\n' : c == 'r' ? '\r' : c == 't' ? '\t' : c;
  return at + 1;
}

}  // namespace

// Letters beyond ASCII take four characters each when escaped. A reader that stops at the longest plain
// token still takes many names when those letters stand for themselves.
std::string tfQuote(std::string_view text) {
  std::string output = quoted(text, true);
  return output.size() > MAX_TOKEN_LENGTH ? quoted(text, false) : output;
}

std::string tfUnquote(std::string_view token) {
  if (token.size() >= 2 && token.front() == '"' && token.back() == '"')
    token = token.substr(1, token.size() - 2);
  std::string text;
  text.reserve(token.size());
  for (size_t at = 0; at < token.size();) {
    if (token[at] == '\\' && at + 1 < token.size())
      at = decodeEscape(token, at + 1, text);
    else
      text += token[at++];
  }
  return text;
}

}  // namespace kavit
