#pragma once

#include "model/ascan.h"

#include <memory>
#include <mutex>
#include <vector>

/// Where all A-scans come from and go back to, from any thread. Returned records are kept and
/// handed out again.
class ObjectPool {
public:
    /// Gives the record back when it is dropped.
    struct Return {
        ObjectPool* pool = nullptr;
        void operator()(CAScan* scan) const { pool->ReturnObject(scan); }
    };
    using Handle = std::unique_ptr<CAScan, Return>;

    ObjectPool();
    ~ObjectPool();

    Handle Take() { return Handle(TakeObject(), Return{this}); }
    CAScan* TakeObject();
    /// A record that is not from here, or returned twice, is refused with a warning in the log.
    void ReturnObject(CAScan* scan);
    /// At shut-down: warns when records are still out, and frees all.
    void ReportAndClear();
};

/// The pool that the application provides; a process-wide one where none was provided.
ObjectPool& AScanPool();
