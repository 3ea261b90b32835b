// The way from operators to the client, or into the cell or glyph that is being captured.
#pragma once

#include <vector>

#include "psinterpreter/output/mask_grid.h"
#include "psinterpreter/output/records.h"

class psOutput {
 public:
  psOutput(psInterpreter& interpreter, psClient& client) : ps_(interpreter), client_(client) {}

  // Nothing comes out under the null device.
  void Emit(psOutputRecord record);
  // A mask of a grid, which comes out with the last one of them, as one where that is possible.
  void EmitTile(const psImageRecord& tile);
  // Whatever comes out behind them does this by itself.
  void EndTiles();
  void EmitPageSetup();
  // `stays`: what was drawn is on the next page too.
  void EmitPageEnd(bool stays);
  void ErasePage();
  // Of the present page.
  void CountGlyph(const qvMatrix& to_page);
  const psTextDirections& Text() const { return text_; }
  // Whether the present page has marks besides those that each page begins with.
  bool is_drawn_on = false;
  psClient& Client() { return client_; }

  // As long as it lives, records are collected here and don't reach the client.
  class Capture {
   public:
    explicit Capture(psOutput& output);
    ~Capture();
    Capture(const Capture&) = delete;
    Capture& operator=(const Capture&) = delete;
    std::vector<psOutputRecord> Finish();
    // What the records hold; who keeps them keeps this.
    psCharge charge;

   private:
    friend class psOutput;
    psOutput& output_;
    Capture* outer_;
    std::vector<psOutputRecord> records_;
  };
  bool IsCapturing() const { return capture_ != nullptr; }

 private:
  psInterpreter& ps_;
  psClient& client_;
  void EmitPage(psPageRecord page);
  void Send(psOutputRecord record);

  psMaskGrid tiles_;
  Capture* capture_ = nullptr;
  psTextDirections text_;
};
