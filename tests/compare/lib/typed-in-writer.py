# Types keys into documents in LibreOffice Writer and prints the lines of each afterwards.
# Arguments: a folder with series.json and the documents, which also takes the profile, and the program.

import json
import os
import sys

sys.dont_write_bytecode = True  # beside the sources
sys.path.append(os.path.join(os.path.dirname(__file__), "../.."))
from pressed_keys import press
from running_office import running_office

folder, program = sys.argv[1:]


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
        paragraph, _ = list(paragraphs(document.Text))[each["line"]]
        cursor = paragraph.Text.createTextCursorByRange(paragraph.Start)
        cursor.goRight(each["place"], False)
        controller.ViewCursor.gotoRange(cursor, False)
        controller.Frame.ContainerWindow.Toolkit.processEventsToIdle()
        for key in each["keys"]:
            press(controller.Frame, key)
        results.append([line_of(*found) for found in paragraphs(document.Text)])
        document.close(True)
    json.dump(results, sys.stdout)
