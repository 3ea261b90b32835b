// Cuts PDF text into tokens: files, object streams, page contents, CMaps, the appearance text
// of a field. It works on a block of memory, or on a stream whose windows it takes one after
// the other; a token costs neither a virtual call nor memory of its own.
//
// Damaged text never stops the lexer. What makes no sense comes out as a keyword, for the
// caller to pass over.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

class qvIOBasic;
class qvVariant;

enum class PDFToken : int {
  End = -2,
  Keyword = -1,  // an operator, "obj", "true", a stray bracket ...
  Name = 1,
  String = 2,
  DictionaryStart = 3,
  DictionaryEnd = 4,
  ImageData = 5,   // ID: the position is now that of the picture's first byte
  EndOfImage = 6,  // the token after ImageData: all up to EI was passed over
  Integer = 7,
  Real = 8,
  ArrayStart = '[',
  ArrayEnd = ']',
  BraceOpen = '{',
  BraceClose = '}',
};

class qvPDFLexer {
 public:
  // The bytes must outlive the lexer.
  explicit qvPDFLexer(std::span<const std::uint8_t> bytes);
  explicit qvPDFLexer(std::string_view text);
  // From the stream's position on. Nobody else may use the stream until Sync.
  explicit qvPDFLexer(qvIOBasic& stream);

  PDFToken NextToken();

  // ---- The last token ----
  // Its text: a name without slash and escapes, the bytes of a string, a number as written.
  // Valid until the next call.
  std::string_view GetText() const { return text_; }
  bool IsKeyword(std::string_view word) const {
    return token_ == PDFToken::Keyword && text_ == word;
  }
  PDFToken GetToken() const { return token_; }
  // A number beyond 18 digits is held at the limit.
  std::int64_t GetInteger() const;
  double GetRealValue() const;
  // The number as a value that keeps its digits.
  qvVariant GetNumber() const;
  // Where the token began.
  std::int64_t GetTokenPos() const { return token_position_; }

  // ---- Position ----
  // Right behind the last token; white space after it is still to come.
  std::int64_t GetPos() const { return begin_ ? base_ + (next_ - begin_) : StreamPos(); }
  // False, and nothing moved, beyond the data.
  bool SetPos(std::int64_t position);
  // Bytes from here on, without moving; fewer only at the end. At most a few thousand.
  std::string_view Peek(std::size_t count);
  // Moves behind the next place where the word stands; false, and at the end, without one.
  bool SkipPast(std::string_view word);

  static bool IsWhiteSpace(std::uint8_t byte);
  // White space or one of ()<>[]{}/%
  static bool IsDelimiter(std::uint8_t byte);

 protected:
  // Leaves the stream where the lexer stands, for others to use.
  void Sync();

 private:
  // More bytes, with those from `keep` on still before them in one piece. False at the end.
  bool More(const std::uint8_t*& keep);
  bool More() {
    const std::uint8_t* keep = next_;
    return More(keep);
  }
  bool HasByte() { return next_ != end_ || More(); }

  std::int64_t StreamPos() const;
  bool SkipWhiteSpace();
  PDFToken Finish(PDFToken token, const std::uint8_t* start);
  PDFToken ReadName();
  PDFToken ReadLiteralString();
  PDFToken ReadHexString();
  PDFToken ReadBareToken();
  PDFToken SkipImageData();
  bool IsEndOfImage();

  // The bytes at hand; without any, the stream itself knows the position.
  const std::uint8_t* begin_ = nullptr;
  const std::uint8_t* next_ = nullptr;
  const std::uint8_t* end_ = nullptr;
  std::int64_t base_ = 0;  // position of begin_
  qvIOBasic* stream_ = nullptr;
  std::vector<std::uint8_t> joined_;  // where a token runs over the end of a window

  PDFToken token_ = PDFToken::End;
  bool in_image_ = false;
  const std::uint8_t* picture_ = nullptr;  // behind the last BI, in a block of memory
  std::string_view picture_keys_;
  std::int64_t token_position_ = 0;
  std::string_view text_;
  std::string decoded_;  // the text where it differs from the bytes
  std::int64_t digits_ = 0;
  int decimals_ = 0;
};
