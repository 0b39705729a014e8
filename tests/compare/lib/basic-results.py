# Runs Basic modules inside LibreOffice and prints what the function Result of each gives,
# or nothing for a module that Basic can't read. Arguments: a folder with modules.json,
# which also takes the profile, and the program.

import json
import os
import subprocess
import sys
import time

import uno
from com.sun.star.beans import PropertyValue
from com.sun.star.connection import NoConnectException


def option(name, value):
    property = PropertyValue()
    property.Name = name
    property.Value = value
    return property


folder, program = sys.argv[1:]
pipe = "tamwick%d" % os.getpid()
profile = "-env:UserInstallation=file://%s/profile" % folder
accept = "--accept=pipe,name=%s;urp;" % pipe
office = subprocess.Popen([program, "--headless", "--norestore", profile, accept], stderr=subprocess.DEVNULL)
local = uno.getComponentContext().ServiceManager
resolver = local.createInstance("com.sun.star.bridge.UnoUrlResolver")

context = None
for _ in range(120):
    try:
        context = resolver.resolve("uno:pipe,name=%s;urp;StarOffice.ComponentContext" % pipe)
        break
    except NoConnectException:
        time.sleep(0.5)

desktop = context.ServiceManager.createInstanceWithContext("com.sun.star.frame.Desktop", context)
always = 4  # macros run without a question
options = (option("MacroExecutionMode", always),)  # selecting needs a window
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
    try:
        desktop.terminate()
    except Exception:  # the connection ends with the program
        pass
    office.wait(30)
