"""Keeps one connection to a running office program: a path comes in on a line, the text of that document goes out as JSON."""

import json
import os
import sys
import tempfile
import time

import uno
from com.sun.star.beans import PropertyValue


def settings(**values):
    properties = []
    for name, value in values.items():
        # Given to the constructor, the name and the value alone make no valid property.
        item = PropertyValue()
        item.Name, item.Value = name, value
        properties.append(item)
    return tuple(properties)


def connect(pipe):
    local = uno.getComponentContext()
    resolver = local.ServiceManager.createInstanceWithContext("com.sun.star.bridge.UnoUrlResolver", local)
    for _ in range(300):
        try:
            return resolver.resolve(f"uno:pipe,name={pipe};urp;StarOffice.ComponentContext")
        except Exception:
            time.sleep(0.1)
    raise SystemExit("the office program did not start")


def text_of(desktop, path, out):
    document = desktop.loadComponentFromURL(uno.systemPathToFileUrl(path), "_blank", 0, settings(Hidden=True))
    if document is None:
        raise ValueError("not opened")
    try:
        export = settings(FilterName="Text (encoded)", FilterOptions="UTF8,LF,,,", Overwrite=True)
        document.storeToURL(uno.systemPathToFileUrl(out), export)
        with open(out, encoding="utf-8-sig") as file:
            return file.read()
    finally:
        document.close(True)


context = connect(sys.argv[1])
desktop = context.ServiceManager.createInstanceWithContext("com.sun.star.frame.Desktop", context)
with tempfile.TemporaryDirectory() as folder:
    for line in sys.stdin:
        try:
            answer = {"text": text_of(desktop, line.rstrip("\n"), os.path.join(folder, "text.txt"))}
        except Exception as error:
            answer = {"error": str(error) or type(error).__name__}
        print(json.dumps(answer), flush=True)
