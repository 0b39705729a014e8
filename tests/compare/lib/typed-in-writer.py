# Types keys into documents in LibreOffice Writer and prints the lines of each afterwards.
# Arguments: a folder with series.json and the documents, which also takes the profile, and the program.

import json
import os
import sys

sys.dont_write_bytecode = True  # beside the sources
sys.path.append(os.path.join(os.path.dirname(__file__), "../.."))
from running_office import running_office

import uno
from com.sun.star.awt import KeyEvent

folder, program = sys.argv[1:]
modifiers = {"Shift": 1, "Control": 2}
codes = {
    **{"ArrowDown": 1024, "ArrowUp": 1025, "ArrowLeft": 1026, "ArrowRight": 1027, "Home": 1028, "End": 1029},
    **{"Enter": 1280, "Backspace": 1283, "Delete": 1286},
    **{chr(ord("a") + at): 512 + at for at in range(26)},
}


def press(window, toolkit, key):
    *held, name = key.split("+")
    event = KeyEvent()
    event.Source = window
    event.Modifiers = sum(modifiers[each] for each in held)
    event.KeyCode = codes[name]
    event.KeyChar = uno.Char(name if len(name) == 1 else "\0")
    toolkit.keyPress(event)
    toolkit.keyRelease(event)
    toolkit.processEventsToIdle()


def paragraphs(text, where=""):
    """Each with "cell " where it stands in a table."""
    for block in text:
        if block.supportsService("com.sun.star.text.TextTable"):
            for name in block.CellNames:
                yield from paragraphs(block.getCellByName(name), "cell ")
        else:
            yield block, where


def line_of(paragraph, where):
    if paragraph.ParaStyleName.startswith("Heading"):
        where += "heading "
    elif paragraph.ListId and paragraph.NumberingIsNumber:
        sign = "#" if paragraph.ListLabelString else "•"
        where = "  " * paragraph.NumberingLevel + sign + " "
    return where + "|" + paragraph.String


with running_office(folder, program) as desktop:
    with open(os.path.join(folder, "series.json"), encoding="utf-8") as file:
        series = json.load(file)
    results = []
    for each in series:
        url = "file://%s/%s.docx" % (folder, each["document"])
        document = desktop.loadComponentFromURL(url, "_blank", 0, ())
        controller = document.CurrentController
        window = controller.Frame.ComponentWindow
        toolkit = controller.Frame.ContainerWindow.Toolkit
        paragraph, _ = list(paragraphs(document.Text))[each["line"]]
        cursor = paragraph.Text.createTextCursorByRange(paragraph.Start)
        cursor.goRight(each["place"], False)
        controller.ViewCursor.gotoRange(cursor, False)
        toolkit.processEventsToIdle()
        for key in each["keys"]:
            press(window, toolkit, key)
        results.append([line_of(*found) for found in paragraphs(document.Text)])
        document.close(True)
    json.dump(results, sys.stdout)
