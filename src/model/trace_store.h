#pragma once

#include "model/traces.h"

#include <atomic>
#include <deque>
#include <memory>

/// The raw traces of a large recording, each once in memory and nothing else beside it: numbered
/// records of one length, in large blocks that never move. CAScanEvaluator makes A-scans of them.
///
/// Any number of threads may read, and may write records that no other one uses. Only Grow needs
/// the store alone.
class TraceStore {
public:
    struct Layout {
        int SampleCount = 0;
        bool Times = false; ///< records may have exact times
    };
    /// Of `count` empty records, which take no memory before they are written.
    explicit TraceStore(const Layout& layout, size_t count = 0);

    int SampleCount() const { return m_layout.SampleCount; }
    size_t Count() const { return m_count; }
    /// Adds empty records until there are that many.
    void Grow(size_t count);

    /// Valid as long as the store. Empty for a record that is, or is not there.
    TraceRecord operator[](size_t number) const;
    /// Replaces a record, by an empty one too. False, and nothing changes, for a record that is not
    /// there or traces of another length.
    bool Set(size_t number, const TraceRecord& traces);
    /// A record to change in place; one that was empty begins as silence. It has to be there.
    /// Threads can fill its arrays side by side once it is no longer empty.
    WritableTraces Writable(size_t number);

    /// A record as WriteTraces has it, with times if the layout has them. It has to be there.
    void Write(size_t number, FileWriter& file) const;
    /// `number` may come from the file: one that is not there is damage.
    void Read(size_t number, FileReader& file);
    size_t RecordBytes() const { return size_t(SampleCount()) * (m_layout.Times ? 12 : 4); }

private:
    enum class Content : uint8_t { Nothing, Samples, SamplesAndTimes };
    struct Arrays;
    /// Gets its arrays from whichever thread writes to it first.
    struct Block {
        ~Block();
        std::atomic<Arrays*> Made = nullptr;
    };

    Arrays& ArraysOf(size_t number, bool largePages = true);
    void FetchAhead(size_t number);
    WritableTraces Place(const Arrays& arrays, size_t number, bool withTimes) const;
    void SetContent(size_t number, Content content);

    Layout m_layout;
    size_t m_blockRecords;
    size_t m_count = 0;
    std::deque<Block> m_blocks;
};
