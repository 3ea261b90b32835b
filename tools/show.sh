#!/bin/bash
# show.sh PROGRAM DOCUMENT FOLDER: what the engine does with a document today.
set -e
program=$1
document=$2
folder=$3
mkdir -p "$folder"
"$program" --version
