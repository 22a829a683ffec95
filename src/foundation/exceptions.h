#pragma once

#include "foundation/result_code.h"

#include <exception>
#include <new>
#include <string>
#include <utility>

/// What the program's own readers and writers throw, by value. Caught where a file operation
/// ends and turned into a ResultCode there; see GuardFileOperation.
class CCException : public std::exception {
public:
    explicit CCException(std::string text) : m_text(std::move(text)) {}
    const char* what() const noexcept override { return m_text.c_str(); }

private:
    std::string m_text;
};

/// The bytes of a file are not what their frames and counts say: the file is damaged.
class FormatSizeManagerException : public CCException {
public:
    using CCException::CCException;
};

/// A file operation that ends early with a result of its own, such as "written in inches".
class ResultException : public CCException {
public:
    /// `detail`: what GetResultText needs besides the code, such as the system's error number.
    explicit ResultException(ResultCode code, int detail = 0)
        : CCException("file result"), m_code(code), m_detail(detail) {}
    explicit ResultException(ZipResult result)
        : ResultException(ResultCode::CompressionFailed, int(result)) {}
    ResultCode Code() const { return m_code; }
    int Detail() const { return m_detail; }

private:
    ResultCode m_code;
    int m_detail;
};

/// Keeps the last failure and its detail, like errno but for all threads, until the operator is
/// told.
void KeepResultDetail(ResultCode code, int detail);

/// Runs a reader and turns whatever it throws into the code that the operator is told.
template <class Operation>
ResultCode GuardFileOperation(Operation&& operation) {
    try {
        return operation();
    } catch (const ResultException& e) {
        KeepResultDetail(e.Code(), e.Detail());
        return e.Code();
    } catch (const std::bad_alloc&) {
        KeepResultDetail(ResultCode::OutOfMemory, 0);
        return ResultCode::OutOfMemory;
    } catch (const CCException&) {
        KeepResultDetail(ResultCode::Damaged, 0);
        return ResultCode::Damaged;
    }
}
