"""Prints what an independent reader finds in a workbook: a line for each cell that holds something.

  0 2 1 'Total'       sheet, row, column; a text, or a number with its format
With a second argument each line also tells the cell's look. Long texts are told by their length
and their ends. Fails for what strict readers refuse or lose: a selection without a window, and a
second record for a cell.
"""

import struct
import sys

import xlrd
from xlrd.compdoc import CompDoc


def check_records(file):
    data, place, size = CompDoc(open(file, "rb").read()).locate_named_stream("Workbook")
    before, cell, end = None, (), place + size
    while place < end:
        record, length = struct.unpack_from("<HH", data, place)
        assert record != 0x1D or before == 0x23E, "a selection without a window"
        if record in (0xBE, 0xFD, 0x201, 0x203, 0x27E):  # of cells
            here = struct.unpack_from("<HH", data, place + 4)
            assert here > cell, "cells aren't in order"
            last = data[place + 2 + length : place + 4 + length]  # of several blank ones
            cell = (here[0], struct.unpack("<H", last)[0]) if record == 0xBE else here
        if record == 0x809:
            cell = ()
        before, place = record, place + 4 + length


check_records(sys.argv[1])
book = xlrd.open_workbook(sys.argv[1], formatting_info=True, verbosity=0)


def color(index):
    return "%02x%02x%02x" % book.colour_map[index]


def value_of(cell, style):
    if cell.ctype == xlrd.XL_CELL_NUMBER:
        return "%.15g %s" % (cell.value, book.format_map[style.format_key].format_str)
    text = cell.value
    return repr(text) if len(text) < 60 else "%d %r" % (len(text), text[:3] + text[-3:])


def look_of(sheet, row, column, style):
    font, border = book.font_list[style.font_index], style.border
    words = [font.name, "%dpt" % (font.height // 20), color(font.colour_index)]
    words += ["bold"] * (font.weight == 700) + ["italic"] * font.italic
    if style.background.fill_pattern:
        words.append("on " + color(style.background.pattern_colour_index))
    words += [s for s in ("left", "right", "top", "bottom") if getattr(border, s + "_line_style")]
    words.append("align %d" % style.alignment.hor_align)
    words += ["from the right"] * (style.alignment.text_direction == 2)
    words.append("width %d" % (sheet.computed_column_width(column) // 256))
    for top, bottom, left, right in sheet.merged_cells:
        if (top, left) == (row, column):
            words.append("%dx%d" % (bottom - top, right - left))
    for start, index in sheet.rich_text_runlist_map.get((row, column), []):
        words.append("from %d %s" % (start, "bold" if book.font_list[index].weight == 700 else "plain"))
    return words


for sheet in book.sheets():
    for row in range(sheet.nrows):
        for column, cell in enumerate(sheet.row(row)):
            if cell.value == "":
                continue
            style = book.xf_list[cell.xf_index]
            look = look_of(sheet, row, column, style) if len(sys.argv) > 2 else []
            print(sheet.number, row, column, value_of(cell, style), *look)
