// Reads a scan whichever way up it lies: people put papers into scanners upside down and sideways.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "imaging/ocr/ocr_results.h"

class qvCanvas;

// The words of a picture as it is; false when reading fails.
using qvPictureReading =
    std::function<bool(const std::shared_ptr<const qvCanvas>& picture, std::vector<OCRElement>&)>;

// Does a reading find lines that run up or down by itself? It does so on whole pages.
enum class qvSidewaysLines { Found, NotFound };

enum class qvReadingResult {
  Failed,
  Read,
  Senseless,  // there is writing, but no word of it could be made out
};

// Turns the picture as long as some of its lines make no sense, and takes each line as it is read
// best. Places are pixels of the picture as it was given. There are no words where most of them
// make no sense either way.
qvReadingResult qvReadAnyWayUp(const std::shared_ptr<const qvCanvas>& picture,
                               const qvPictureReading& read, qvSidewaysLines sideways,
                               std::vector<OCRElement>& words);

// Takes out what a page that has its words already shows beside them: of rules, signs and logos a
// few letters come out. Real writing stays as it is.
void qvDropMarks(std::vector<OCRElement>& words);

// Tells of each word whether it is better left in its picture: it lies on its side, or is only a
// guess. Where most of a page is like that, all of it is. Numbers must be surer than words.
std::vector<bool> qvFindGuesses(const std::vector<OCRElement>& words);

// ---- How words lie ----
// Clockwise, from 0 to 3.
int qvQuartersOf(const OCRElement& word);
// By how much most lines lie askew: to the right and down, for each pixel along them.
double qvFindSkew(const std::vector<OCRElement>& words);
