# Runs Basic modules inside LibreOffice and prints what the function Result of each gives,
# or nothing for a module that Basic can't read. Arguments: a folder with modules.json,
# which also takes the profile, and the program.

import json
import os
import sys

sys.dont_write_bytecode = True  # beside the sources
sys.path.append(os.path.join(os.path.dirname(__file__), "../.."))
from running_office import option, running_office

folder, program = sys.argv[1:]
always = 4  # macros run without a question
options = (option("MacroExecutionMode", always),)  # selecting needs a window

with running_office(folder, program) as desktop:
    document = desktop.loadComponentFromURL("private:factory/scalc", "_blank", 0, options)
    try:
        libraries = document.BasicLibraries
        if not libraries.hasByName("Standard"):
            libraries.createLibrary("Standard")
        library = libraries.getByName("Standard")
        scripts = document.getScriptProvider()
        place = "vnd.sun.star.script:Standard.Module%d.Result?language=Basic&location=document"
        results = []
        with open(os.path.join(folder, "modules.json"), encoding="utf-8") as modules:
            for number, source in enumerate(json.load(modules)):
                library.insertByName("Module%d" % number, source)
                results.append(scripts.getScript(place % number).invoke((), (), ())[0])
                library.removeByName("Module%d" % number)
        json.dump(results, sys.stdout)
    finally:
        document.close(True)
