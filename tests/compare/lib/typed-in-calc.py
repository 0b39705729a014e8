# Does the same in worksheets in LibreOffice Calc as people do, and prints their cells afterwards.
# Arguments: a folder with series.json and the workbooks, which also takes the profile, and the program.

import json
import os
import sys

sys.dont_write_bytecode = True  # beside the sources
sys.path.append(os.path.join(os.path.dirname(__file__), "../.."))
from pressed_keys import press
from running_office import option, running_office

from com.sun.star.table.CellContentType import EMPTY, FORMULA, TEXT
from com.sun.star.util import URL

folder, program = sys.argv[1:]


def do(step, frame):
    if step.startswith("@"):
        command(frame, ".uno:GoToCell", option("ToPoint", step[1:]))
    elif step.startswith(".uno:"):
        command(frame, step)
    else:
        press(frame, step)
    frame.ContainerWindow.Toolkit.processEventsToIdle()


def command(frame, name, *options):
    url = URL(Complete=name, Main=name, Protocol=".uno:", Path=name[5:])
    frame.queryDispatch(url, "_self", 0).dispatch(url, options)


def name_of(column, row):
    return "%s%d" % (chr(ord("A") + column), row + 1)


def active_cell(controller):
    column, row = controller.ViewData.split(";")[3].replace("+", "/").split("/")[:2]
    return name_of(int(column), int(row))


def cells_of(sheet):
    used = sheet.createCursor()
    used.gotoEndOfUsedArea(False)
    end = used.RangeAddress
    for row in range(end.EndRow + 1):
        for column in range(end.EndColumn + 1):
            cell = sheet.getCellByPosition(column, row)
            if cell.Type != EMPTY:
                yield name_of(column, row), content_of(cell)


def content_of(cell):
    is_text = cell.Type == TEXT or cell.Type == FORMULA and cell.FormulaResultType2 != 1
    content = {"value": cell.String if is_text else cell.Value, "text": cell.String}
    return {"formula": cell.Formula, **content} if cell.Type == FORMULA else content


with running_office(folder, program) as desktop:
    with open(os.path.join(folder, "series.json"), encoding="utf-8") as file:
        series = json.load(file)
    results = []
    for each in series:
        url = "file://%s/%s.xlsx" % (folder, each["workbook"])
        document = desktop.loadComponentFromURL(url, "_blank", 0, ())
        controller = document.CurrentController
        controller.Frame.ComponentWindow.setFocus()
        sheet = document.Sheets[0]
        for step in each["steps"]:
            do(step, controller.Frame)
        results.append({"at": active_cell(controller), "cells": dict(cells_of(sheet))})
        document.close(True)
    json.dump(results, sys.stdout)
