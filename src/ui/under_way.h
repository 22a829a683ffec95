#pragma once

/// A window in which a scan or a motor may be running. While it is, nothing that the operator is
/// typing or reading may keep him from Stop.
class IUnderWay {
public:
    virtual ~IUnderWay() = default;
    virtual bool IsUnderWay() const = 0;
    /// Ends a running scan; nothing without one.
    virtual void StopScan() {}
};
