#pragma once

#include <stdexcept>
#include <string>

namespace korvo {

// The root of everything the library throws on purpose. Messages are UTF-8 and name the value
// and the limit; the C interface hands them to the caller.
class Exception : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

class ArgumentException : public Exception {
 public:
  using Exception::Exception;
};
class ArgumentNullException : public ArgumentException {
 public:
  using ArgumentException::ArgumentException;
};
class ArgumentOutOfRangeException : public ArgumentException {
 public:
  using ArgumentException::ArgumentException;
};

class InvalidOperationException : public Exception {
 public:
  using Exception::Exception;
};
class ObjectDisposedException : public InvalidOperationException {
 public:
  using InvalidOperationException::InvalidOperationException;
};

class InvalidCastException : public Exception {
 public:
  using Exception::Exception;
};
class NullReferenceException : public Exception {
 public:
  using Exception::Exception;
};
class IndexOutOfRangeException : public Exception {
 public:
  using Exception::Exception;
};
class OverflowException : public Exception {
 public:
  using Exception::Exception;
};
class FormatException : public Exception {
 public:
  using Exception::Exception;
};
class NotSupportedException : public Exception {
 public:
  using Exception::Exception;
};
class IOException : public Exception {
 public:
  using Exception::Exception;
};

// A symbol cannot be drawn with these settings or this data.
class BarcodeException : public Exception {
 public:
  using Exception::Exception;
};
// The data itself cannot be encoded in the symbology.
class InvalidCodeException : public BarcodeException {
 public:
  using BarcodeException::BarcodeException;
};

}  // namespace korvo
