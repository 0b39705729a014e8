# Presses keys in a window of LibreOffice.

import uno
from com.sun.star.awt import KeyEvent

modifiers = {"Shift": 1, "Control": 2}
codes = {
    **{"ArrowDown": 1024, "ArrowUp": 1025, "ArrowLeft": 1026, "ArrowRight": 1027, "Home": 1028, "End": 1029},
    **{"Enter": 1280, "Escape": 1281, "Tab": 1282, "Backspace": 1283, "Delete": 1286},
    **{chr(ord("a") + at): 512 + at for at in range(26)},
}


def press(frame, key):
    toolkit = frame.ContainerWindow.Toolkit
    *held, name = key.split("+") if len(key) > 1 else key
    event = KeyEvent()
    event.Source = frame.ComponentWindow
    event.Modifiers = sum(modifiers[each] for each in held)
    is_sign = len(name) == 1
    event.KeyCode = codes.get(name, 0) if is_sign else codes[name]
    event.KeyChar = uno.Char(name if is_sign else "\0")
    toolkit.keyPress(event)
    toolkit.keyRelease(event)
    toolkit.processEventsToIdle()
