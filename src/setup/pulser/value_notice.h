#pragma once

#include "foundation/messages.h"

#include <QString>

#include <utility>
#include <vector>

class CPulrec;
enum class Param : int16_t;
enum class Text : int;

/// What is in force in a channel in place of what was set, until the operator is told. The screens
/// on which channels are set up collect it, and let no scan begin before.
class ValueNotice {
public:
    /// Messages of the channel that tell of such values; others are passed over.
    void Take(const Message& message, const CPulrec& channel);
    /// What the instrument can't do, unless he has been told since it was connected.
    void AddLimits(const CPulrec& channel);

    bool IsEmpty() const { return m_parts.empty(); }
    QString Words(const CPulrec& channel) const;

private:
    void Add(Text headline, const std::vector<Param>& params);

    std::vector<std::pair<Text, std::vector<Param>>> m_parts; ///< by headline
};
