# Moves cells of workbooks inside LibreOffice and saves each beside the one it was. Rows and columns
# may be inserted and deleted first: a name follows the cells meanwhile, and they stay where all of
# them were deleted. Arguments: a folder with 0.xlsx, 1.xlsx and so on and moves.json, which also
# takes the profile, and the program.

import json
import os
import sys

sys.dont_write_bytecode = True  # beside the sources
sys.path.append(os.path.join(os.path.dirname(__file__), "../.."))
from running_office import option, running_office

folder, program = sys.argv[1:]
with open(os.path.join(folder, "moves.json"), encoding="utf-8") as moves:
    places = json.load(moves)


def opened(address):
    return desktop.loadComponentFromURL(address, "_blank", 0, (option("Hidden", True),))


def save(document, address):
    document.storeToURL(address, (option("FilterName", "Calc MS Excel 2007 XML"),))


def reopened(document, address):
    """Otherwise, references to deleted cells come back when others are inserted in their place."""
    save(document, address)
    document.close(True)
    return opened(address)


def change_lines(sheet, axis, kind, at, count):
    lines = sheet.Rows if axis == "row" else sheet.Columns
    (lines.insertByIndex if kind == "insert" else lines.removeByIndex)(at, count)


with running_office(folder, program) as desktop:
    for number, (source, changes, target) in enumerate(places):
        result = "file://%s/moved-%d.xlsx" % (folder, number)
        document = opened("file://%s/%d.xlsx" % (folder, number))
        try:
            (sheet, cells), (_, cell) = [
                (name, document.Sheets.getByName(name).getCellRangeByName(place))
                for name, place in (source.split("!"), target.split("!"))
            ]
            first = cell.getCellByPosition(0, 0).CellAddress
            document.NamedRanges.addNewByName("Waiting", cells.AbsoluteName, first, 0)
            for change in changes:
                change_lines(document.Sheets.getByName(sheet), **change)
                if change["kind"] == "delete":
                    document = reopened(document, result)
            waiting = document.NamedRanges.getByName("Waiting")
            if "#REF!" not in waiting.Content:
                cells = waiting.ReferredCells
                cells.Spreadsheet.moveRange(first, cells.RangeAddress)
            document.NamedRanges.removeByName("Waiting")
            document.calculateAll()
            save(document, result)
        finally:
            document.close(True)
