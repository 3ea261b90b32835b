/*
 * Keeps two states of the document, each told by its undo levels and by the number of changes that
 * no level takes back. Changed counts into the innermost Change, which at its end passes the count
 * outward, drops it as told by a level, or adds it to untold_. Replayed compares both numbers to
 * see whether undo or redo has led back.
 */
#include "report/document/as_its_file_says.h"

#include <algorithm>
#include <utility>

void qvAsItsFileSays::Changed() {
  opened_.is_reached = saved_.is_reached = false;
  ++(change_ ? change_->count_ : untold_);
}

void qvAsItsFileSays::LevelAdded(std::size_t levels) {
  for (Place* const place : {&opened_, &saved_})
    place->is_known &= place->levels < levels;  // otherwise redo led there
  levels_ = levels;
}

void qvAsItsFileSays::LevelsJoined(std::size_t levels) {
  // When 5 levels become 3, a place at 5 moves to 3, while one at 4 now lies inside a level and is
  // lost.
  for (Place* const place : {&opened_, &saved_}) {
    if (place->levels == levels_)
      place->levels = levels;
    else
      place->is_known &= place->levels < levels;
  }
  levels_ = levels;
}

void qvAsItsFileSays::Replayed(std::size_t levels) {
  levels_ = levels;
  for (Place* const place : {&opened_, &saved_})
    place->is_reached |= IsHere(*place);
}

void qvAsItsFileSays::LevelsForgotten(std::size_t levels) {
  levels_ = levels;
  for (Place* const place : {&opened_, &saved_})
    *place = place->is_reached ? Here() : Place();
}

qvAsItsFileSays::Change::Change(qvAsItsFileSays* file) : file_(file) {
  if (!file_) return;
  outer_ = std::exchange(file_->change_, this);
  levels_ = file_->levels_;
}

qvAsItsFileSays::Change::~Change() {
  if (!file_) return;
  file_->change_ = outer_;
  const bool is_told = leaves_file_ || file_->levels_ > levels_;
  if (outer_ && !lacks_level_)
    outer_->count_ += leaves_file_ ? 0 : count_;
  else if (lacks_level_ || !is_told)
    file_->untold_ += count_;
}

void qvAsItsFileSays::Change::NeedLevel() {
  lacks_level_ = file_ && file_->levels_ <= levels_;
}

void qvAsItsFileSays::Change::JoinNewestLevel() {
  // One less makes the newest level look grown since the start; 0 stays 0.
  levels_ -= std::min<std::size_t>(levels_, 1);
}

qvAsItsFileSays::Unasked::Unasked(qvAsItsFileSays& file)
    : file_(file),
      was_as_opened_(file.IsAsOpened()),
      was_as_saved_(file.IsAsSaved()),
      change_(&file) {
  change_.LeaveFile();
}

qvAsItsFileSays::Unasked::~Unasked() {
  // Changed may have cleared both meanwhile; what was true before comes back.
  file_.opened_.is_reached |= was_as_opened_;
  file_.saved_.is_reached |= was_as_saved_;
}

qvAsItsFileSays::HostTurn::HostTurn(qvAsItsFileSays* file) : file_(file) {
  if (file_) interrupted_ = std::exchange(file_->change_, nullptr);
}

qvAsItsFileSays::HostTurn::~HostTurn() {
  if (file_) file_->change_ = interrupted_;
}
