"""Calls the library as a Python binding does: python3 record_caller.py LIBRARY"""
import ctypes
import sys


class IntPtrArray(ctypes.Structure):
    _pack_ = 4
    _fields_ = [("count", ctypes.c_int32), ("data", ctypes.c_uint64 * 10), ("padding", ctypes.c_int32)]


assert ctypes.sizeof(IntPtrArray) == 88 and IntPtrArray.data.offset == 4

library = ctypes.CDLL(sys.argv[1])
library.BitArrayHelper_ToBitMatrix.restype = IntPtrArray
error = ctypes.c_void_p()
for count in (3, 11):
    rows = (ctypes.c_char_p * count)(*[b"0" * (i + 1) for i in range(count)])
    record = library.BitArrayHelper_ToBitMatrix(rows, count, ctypes.byref(error))
    handles = record.data if count <= 10 else (ctypes.c_uint64 * count).from_address(record.data[0])
    lengths = [library.Korvo_GetIntValue(ctypes.c_uint64(h), b"Length", b"") for h in handles[:count]]
    assert record.count == count and not error.value, record.count
    assert lengths == list(range(1, count + 1)), lengths
