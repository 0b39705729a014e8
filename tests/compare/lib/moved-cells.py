# Moves cells of workbooks inside LibreOffice and saves each beside the one it was. Arguments: a
# folder with 0.xlsx, 1.xlsx and so on and moves.json, which also takes the profile, and the program.

import json
import os
import sys

sys.dont_write_bytecode = True  # beside the sources
sys.path.append(os.path.join(os.path.dirname(__file__), "../.."))
from running_office import option, running_office

folder, program = sys.argv[1:]
with open(os.path.join(folder, "moves.json"), encoding="utf-8") as moves:
    places = json.load(moves)

with running_office(folder, program) as desktop:
    for number, (source, target) in enumerate(places):
        address = "file://%s/%%s%d.xlsx" % (folder, number)
        document = desktop.loadComponentFromURL(address % "", "_blank", 0, (option("Hidden", True),))
        try:
            cells, cell = [
                document.Sheets.getByName(sheet).getCellRangeByName(place)
                for sheet, place in (source.split("!"), target.split("!"))
            ]
            first = cell.getCellByPosition(0, 0).CellAddress
            cells.Spreadsheet.moveRange(first, cells.RangeAddress)
            document.calculateAll()
            document.storeToURL(
                address % "moved-", (option("FilterName", "Calc MS Excel 2007 XML"),)
            )
        finally:
            document.close(True)
