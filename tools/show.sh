#!/bin/bash
# show.sh PROGRAM DOCUMENT FOLDER: what the engine does with a document today.
set -e
program=$1
document=$2
folder=$3
mkdir -p "$folder"
"$program" --version
"$program" info "$document"
"$program" draw "$document" "$folder/page%d.png"
echo "Drew its pages: $folder/page1.png ..."
"$program" save "$document" "$folder/copy.pdf"
echo "Saved a copy: $folder/copy.pdf"
