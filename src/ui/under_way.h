#pragma once

/// A window in which a scan or a motor may be running. While it is, nothing that the operator is
/// typing may keep him from Stop.
class IUnderWay {
public:
    virtual ~IUnderWay() = default;
    virtual bool IsUnderWay() const = 0;
};
