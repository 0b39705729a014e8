# A LibreOffice of its own for a script, in the profile of a given folder.

import os
import subprocess
import time
from contextlib import contextmanager

import uno
from com.sun.star.beans import PropertyValue
from com.sun.star.connection import NoConnectException


def option(name, value):
    property = PropertyValue()
    property.Name = name
    property.Value = value
    return property


@contextmanager
def running_office(folder, program, windows=False):
    """Gives its desktop, and ends it with the block. Its windows need a display."""
    pipe = "tamwick%d" % os.getpid()
    profile = "-env:UserInstallation=file://%s/profile" % folder
    accept = "--accept=pipe,name=%s;urp;" % pipe
    shown = ["--nologo", "--nofirststartwizard"] if windows else ["--headless"]
    quiet = {"stdout": subprocess.DEVNULL, "stderr": subprocess.DEVNULL}  # who reads ours would wait for it
    office = subprocess.Popen([program, *shown, "--norestore", profile, accept], **quiet)
    local = uno.getComponentContext().ServiceManager
    resolver = local.createInstance("com.sun.star.bridge.UnoUrlResolver")

    context = None
    while not context:  # its first start takes a minute on a busy computer
        try:
            context = resolver.resolve("uno:pipe,name=%s;urp;StarOffice.ComponentContext" % pipe)
        except NoConnectException:
            if office.poll() is not None:
                raise
            time.sleep(0.5)

    desktop = context.ServiceManager.createInstanceWithContext("com.sun.star.frame.Desktop", context)
    try:
        yield desktop
    finally:
        try:
            desktop.terminate()
        except Exception:  # the connection ends with the program
            pass
        office.wait(30)
