// The three dialogs of printing. Each changes what it is given, and answers false when the user
// cancels.
#pragma once

#include <QWidget>

#include "managed/folvane.h"

bool RunPrintDialog(QWidget* parent, Varkel::Folvane::IqvPrintChoice& choice);
bool RunPrinterSetup(QWidget* parent, Varkel::Folvane::IqvPrinterChoice& choice);
bool RunTrayDialog(QWidget* parent, Varkel::Folvane::IqvTrayChoice& choice);
