// The words and the named properties of one shape, or of a drawing object as older programs write
// it. A group of shapes says where its members lie.
#pragma once

#include <map>

#include "export/flow/rtf_import/content.h"
#include "export/flow/rtf_import/reading/word_table.h"

namespace rtf_import {

class ShapeReader {
 public:
  // The group that it is a member of outlives it; null without one.
  explicit ShapeReader(const ShapeReader* group) : group_(group) {}

  // False for a word that isn't about shapes.
  bool TakeWord(std::string_view word, Number number);
  void SetProperty(const std::string& name, const std::string& value) { properties_[name] = value; }
  void SetPicture(std::shared_ptr<const Picture> picture) { picture_ = std::move(picture); }
  void SetStory(Story story) { story_ = std::move(story); }

  // The picture, when it has no place of its own and stands in the line; else null.
  std::shared_ptr<const Picture> GetPictureInLine() const;
  std::shared_ptr<Shape> Finish();

 private:
  std::int32_t Get(const std::string& name, std::int32_t usual) const;
  std::int32_t GetLength(const std::string& name, std::int32_t usual) const;
  COLORREF GetColor(const std::string& name, COLORREF usual) const;
  std::vector<std::int32_t> GetList(const std::string& name) const;
  void SetColorPart(const std::string& name, int shift, Number number);
  Shape::Kind GetKind() const;
  Frame GetFrame() const;
  Frame GetFrameInGroup() const;
  qvPen GetPen() const;
  std::vector<qvPointF> GetVertices() const;
  qvPathRef MakePath() const;

  const ShapeReader* group_;
  Frame frame_{.is_placed = false, .across = {}, .down = {}, .wrap = Wrap::None};
  qvRect rect_;
  std::map<std::string, std::string> properties_;
  std::vector<qvPointF> points_;  // those that came as words
  bool is_open_ = false;
  std::shared_ptr<const Picture> picture_;
  Story story_;
};

}  // namespace rtf_import
