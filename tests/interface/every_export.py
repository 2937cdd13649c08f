"""Calls every function of the public headers as a binding would: python3 every_export.py LIBRARY

First with sensible arguments, which must succeed; then with one argument at a time gone wrong:
handles that are 0, freed or of another class, extreme numbers, odd texts. Whatever comes of that,
the process lives, and a call that fails returns nothing. A new function joins by its declaration;
if a parameter has a new name, the tables below say what to pass."""
import ctypes
import os
import pathlib
import re
import sys
import tempfile

HEADERS = pathlib.Path(__file__).resolve().parents[2] / "include" / "korvo"


class IntPtrArray(ctypes.Structure):
    _pack_ = 4
    _fields_ = [("count", ctypes.c_int32), ("data", ctypes.c_uint64 * 10), ("padding", ctypes.c_int32)]


TYPES = {
    "void": None, "char*": ctypes.c_void_p, "void*": ctypes.c_void_p, "char**": ctypes.c_void_p,
    "KorvoHandle": ctypes.c_uint64, "IntPtrArray": IntPtrArray, "float": ctypes.c_float,
    "double": ctypes.c_double, "const char*": ctypes.c_char_p, "const uint8_t*": ctypes.c_char_p,
    "const char* const*": ctypes.POINTER(ctypes.c_char_p),
    **{f"{sign}int{bits}_t": getattr(ctypes, f"c_{sign}int{bits}") for sign in ("", "u") for bits in (8, 16, 32, 64)},
}


def declarations():
    """Name, result and parameters, each as (type, name), of every exported function."""
    text = "".join(file.read_text() for file in sorted(HEADERS.glob("*.h")))
    text = re.sub(r"/\*.*?\*/", "", text, flags=re.S)
    for result, name, parameters in re.findall(r"^(\w+\*?) (\w+_\w+)\(([^)]*)\);", text, flags=re.M):
        pairs = [parameter.strip().rsplit(None, 1) for parameter in parameters.split(",") if parameter != "void"]
        yield name, result, [(kind, parameter) for kind, parameter in pairs]


library = ctypes.CDLL(os.path.abspath(sys.argv[1]))
FUNCTIONS = {name: (result, parameters) for name, result, parameters in declarations()}
for name, (result, parameters) in FUNCTIONS.items():
    function = getattr(library, name)
    function.restype = TYPES[result]
    function.argtypes = [TYPES[kind] for kind, _ in parameters]


def call(name, *arguments):
    """The result and the error text, None without one."""
    error = ctypes.c_void_p()
    takes_error = FUNCTIONS[name][1][-1:] == [("char**", "error")]
    result = getattr(library, name)(*arguments, *([ctypes.byref(error)] if takes_error else []))
    return result, ctypes.string_at(error.value).decode() if error.value else None


def made(name, *arguments):
    result, error = call(name, *arguments)
    assert error is None and result, (name, error)
    return result


# Where the functions may leave files.
folder = tempfile.TemporaryDirectory()
os.chdir(folder.name)
PICTURE = b"picture.png"


def settings():
    handle = made("BarcodeSettings_CreateBarcodeSettings")
    call("BarcodeSettings_set_Data", handle, b"12345")
    return handle


def generator():
    return made("BarCodeGenerator_CreateBarCodeGeneratorS", settings())


picture = made("BarCodeGenerator_GenerateImageBytes", generator())
pathlib.Path(PICTURE.decode()).write_bytes(ctypes.string_at(picture.data[0], picture.count))

# How an object of each class comes about.
MAKERS = {
    "BarcodeSettings": settings,
    "BarCodeGenerator": generator,
    "BarcodeInfo": lambda: made("BarcodeScanner_ScanInfo", PICTURE).data[0],
    "BitArrayHelper": lambda: made("BitArrayHelper_ToBitArray", b"0110"),
    "Stream": lambda: made("Stream_CreateByBytes", ctypes.string_at(picture.data[0], picture.count), picture.count),
    "Color": lambda: made("Color_get_Red"),
    "Point": lambda: made("Point_CreateXY", 1, 2),
    "PointF": lambda: made("PointF_CreateXY", 1, 2),
    "Size": lambda: made("Size_CreateWH", 30, 40),
    "SizeF": lambda: made("SizeF_CreateWH", 3, 4),
    "Rectangle": lambda: made("Rectangle_CreateXYWH", 1, 2, 3, 4),
    "RectangleF": lambda: made("RectangleF_CreateXYWH", 1, 2, 3, 4),
    "CultureInfo": lambda: made("CultureInfo_CreateSpecificCulture", b"de-DE"),
    "NumberFormat": lambda: made("CultureInfo_get_NumberFormat", MAKERS["CultureInfo"]()),
    "DateTimeFormat": lambda: made("CultureInfo_get_DateTimeFormat", MAKERS["CultureInfo"]()),
    "TimeSpan": lambda: made("TimeSpan_FromMinutes", 90),
    "DateTime": lambda: made("DateTime_CreateDateTime", 2024, 2, 29, 12, 30, 0, 0),
    "TimeZone": lambda: made("TimeZone_get_CurrentTimeZone"),
    "DaylightPeriod": lambda: made("TimeZone_GetDaylightChanges", MAKERS["TimeZone"](), 2024),
    "Encoding": lambda: made("Encoding_Clone", made("Encoding_get_UTF8")),
    "EncoderFallback": lambda: made("Encoding_get_EncoderFallback", MAKERS["Encoding"]()),
    "DecoderFallback": lambda: made("Encoding_get_DecoderFallback", MAKERS["Encoding"]()),
    "Regex": lambda: made("Regex_CreateRegexP", b"(1)"),
    None: lambda: 0,
}

# The class that a parameter takes where it is not the family's own; that of one function first.
CLASSES = {
    "color": "Color", "point": "Point", "location": "Point", "offset": "Point", "size": "Size",
    "rectangle": "Rectangle", "floatPoint": "PointF", "floatSize": "SizeF", "floatRectangle": "RectangleF",
    "settings": "BarcodeSettings", "stream": "Stream", "date": "DateTime", "dateTime": "DateTime",
    "span": "TimeSpan", "period": "DaylightPeriod", "object": "Size", "handle": "Size", "token": None,
    "timeout": "TimeSpan", "evaluator": None,
    "unused": None,
    "Korvo_SetIntPtr value": "Size",
    "BarCodeGenerator_CopySettings source": "BarcodeSettings",
    "BarCodeGenerator_CopySettings destination": "BarcodeSettings",
    "PointF_Add size": "Size", "PointF_op_Addition size": "Size",
    "PointF_Subtract size": "Size", "PointF_op_Subtraction size": "Size",
    "RectangleF_op_Implicit rectangle": "Rectangle",
    "CultureInfo_set_NumberFormat format": "NumberFormat",
    "CultureInfo_set_DateTimeFormat format": "DateTimeFormat",
    "Encoding_set_EncoderFallback fallback": "EncoderFallback",
    "Encoding_set_DecoderFallback fallback": "DecoderFallback",
}
# Any handle will do there, so that none is of a wrong class.
ANY = {"other", "object", "handle", "kind", "unused", "Korvo_SetIntPtr value", "Korvo_SetDateTimeValue dateTime"}

# What is passed for other parameters, again by name or by function and name; otherwise 1 and "12".
NUMBERS = {
    "year": 2024, "month": 2, "day": 29, "hour": 12, "fileTime": 10**17, "types": 3, "identifier": 0x407,
    "type": 9, "index": 0, "bufferSize": 4096, "codePage": 65001,
}
TEXTS = {
    "path": PICTURE, "familyName": b"DejaVu Sans", "name": b"Width", "parameters": b"", "bits": b"0110",
    "tag": b"de-DE", "alternate": b"fr-FR", "format": b"g",
    "CultureInfo_GetCultureInfoN name": b"de-DE", "CultureInfo_GetCultureInfoNA name": b"de-DE",
    "CultureInfo_CreateSpecificCulture name": b"de", "Encoding_GetEncodingN name": b"utf-8",
    "DateTime_Parse text": b"2024-02-29", "DateTime_ParseExactSF text": b"29", "DateTime_ParseExactSF format": b"dd",
}

# These fail whatever they are given.
FAILING = {
    "BitArrayHelper_PopFront", "BitArrayHelper_PopBack", "Stream_EndRead", "Stream_get_ReadTimeout",
    "Stream_set_ReadTimeout", "Stream_get_WriteTimeout", "Stream_set_WriteTimeout",
    "Regex_ReplaceIPE", "Regex_ReplaceIPEO", "Regex_ReplaceIPEOM", "Regex_ReplaceIE", "Regex_ReplaceIEC",
    "Regex_ReplaceIECS",
}


def entry(table, function, parameter, otherwise):
    return table.get(f"{function} {parameter}", table.get(parameter, otherwise))


def class_of(function, parameter):
    family = function.split("_")[0]
    if f"{function} {parameter}" in CLASSES:
        return CLASSES[f"{function} {parameter}"]
    if function.endswith("Color") and parameter == "value":
        return "Color"
    name = CLASSES.get(parameter, family)
    return name + "F" if family.endswith("F") and name in ("Point", "Size", "Rectangle") else name


def sensible(function, kind, parameter):
    if kind == "KorvoHandle":
        return MAKERS[class_of(function, parameter)]()
    if kind == "const char* const*":
        return (ctypes.c_char_p * 1)(b"0110")
    if "*" in kind:
        return entry(TEXTS, function, parameter, b"12")
    return entry(NUMBERS, function, parameter, 1)


def freed(handle):
    library.Korvo_FreeHandle(handle)
    return handle


def odd(function, kind, parameter, has_pointer):
    """Arguments gone wrong, and whether the call must fail for them."""
    if kind == "KorvoHandle":
        own = class_of(function, parameter)
        other = "Size" if own == "Color" else "Color"
        takes_any = parameter in ANY or f"{function} {parameter}" in ANY
        return [(0, False), (freed(MAKERS[own]()), False), (MAKERS[other](), not takes_any)]
    if kind in ("const char*", "const uint8_t*"):
        return [(text, False) for text in (None, b"", b"\xff\xfe%s%n", b"9" * 5000)]
    if kind in ("float", "double"):
        return [(number, False) for number in (0, -1, 1e300, float("inf"), -float("inf"), float("nan"))]
    if "int" in kind and not has_pointer:
        bits = 8 * ctypes.sizeof(TYPES[kind])
        return [(number, False) for number in (0, -1, 2 ** (bits - 1) - 1, -(2 ** (bits - 1)))]
    return [(-1, False)] if "int" in kind else []


def check(function, arguments, must_fail=None):
    result, error = call(function, *arguments)
    if must_fail is not None:
        assert bool(error) == must_fail, (function, arguments, error)
    if error:
        nothing = bytes(result) == bytes(88) if isinstance(result, IntPtrArray) else not result
        assert nothing and error.endswith(":"), (function, arguments, result, error)


LAST = "Korvo_FreeAllAllocated"
for function, (_, parameters) in FUNCTIONS.items():
    if function == LAST:
        continue
    parameters = [(kind, name) for kind, name in parameters if kind != "char**"]
    has_pointer = any(kind in ("const uint8_t*", "const char* const*") for kind, _ in parameters)
    make = lambda: [sensible(function, kind, name) for kind, name in parameters]
    check(function, make(), function in FAILING)
    for i, (kind, name) in enumerate(parameters):
        for argument, must_fail in odd(function, kind, name, has_pointer):
            arguments = make()
            arguments[i] = argument
            check(function, arguments, must_fail or None)
library.Korvo_FreeAllAllocated()
assert call("Color_get_IsEmpty", 1)[0] == 1
print(len(FUNCTIONS), "functions called")
