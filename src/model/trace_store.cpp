#include "model/trace_store.h"

#include "foundation/file_writer.h"

#include <algorithm>

static constexpr size_t TraceBlockBytes = 16 << 20;

TraceStore::TraceStore(const Layout& layout, size_t count)
    : m_layout{std::max(layout.SampleCount, 0), layout.Times},
      m_blockRecords(TraceBlockBytes / (RecordBytes() + sizeof(Content)) + 1) {
    Grow(count);
}

void TraceStore::Grow(size_t count) {
    while (m_blocks.size() * m_blockRecords < count)
        m_blocks.emplace_back();
    m_count = std::max(m_count, count);
}

TraceStore::Arrays& TraceStore::ArraysOf(size_t number) {
    std::atomic<Arrays*>& made = m_blocks.at(number / m_blockRecords).Made;
    Arrays* arrays = made;
    if (arrays)
        return *arrays;
    // Left untouched, so that the system gives the memory only as it is written.
    const size_t size = 2 * m_blockRecords * size_t(SampleCount());
    auto fresh = std::make_unique<Arrays>();
    fresh->Contents = std::make_unique<std::atomic<Content>[]>(m_blockRecords);
    fresh->Samples = std::make_unique_for_overwrite<int16_t[]>(size);
    if (m_layout.Times)
        fresh->Times = std::make_unique_for_overwrite<int32_t[]>(size);
    return made.compare_exchange_strong(arrays, fresh.get()) ? *fresh.release() : *arrays;
}

WritableTraces TraceStore::Place(const Arrays& arrays, size_t number, bool withTimes) const {
    const auto length = size_t(SampleCount());
    const size_t first = number % m_blockRecords * length;
    const size_t second = first + m_blockRecords * length;
    WritableTraces place{{&arrays.Samples[first], length}, {&arrays.Samples[second], length}};
    if (withTimes) {
        place.FirstTimes = {&arrays.Times[first], length};
        place.SecondTimes = {&arrays.Times[second], length};
    }
    return place;
}

void TraceStore::SetContent(size_t number, Content content) {
    ArraysOf(number).Contents[number % m_blockRecords].store(content, std::memory_order_release);
}

TraceRecord TraceStore::operator[](size_t number) const {
    const Arrays* arrays =
        number < m_count ? m_blocks[number / m_blockRecords].Made.load() : nullptr;
    const Content content =
        arrays ? arrays->Contents[number % m_blockRecords].load() : Content::Nothing;
    if (content == Content::Nothing)
        return {};
    const WritableTraces place = Place(*arrays, number, content == Content::SamplesAndTimes);
    return {place.First, place.Second, place.FirstTimes, place.SecondTimes};
}

bool TraceStore::Set(size_t number, const TraceRecord& traces) {
    const auto length = size_t(SampleCount());
    if (number >= m_count)
        return false;
    if (!traces.HasSamples()) {
        SetContent(number, Content::Nothing);
        return true;
    }
    if (traces.First.size() != length || traces.Second.size() != length)
        return false;
    const bool withTimes =
        m_layout.Times && traces.FirstTimes.size() == length && traces.SecondTimes.size() == length;
    const WritableTraces place = Place(ArraysOf(number), number, withTimes);
    const auto copy = [](auto from, auto to) { // they may be the record's own
        std::memmove(to.data(), from.data(), to.size_bytes());
    };
    copy(traces.First, place.First);
    copy(traces.Second, place.Second);
    if (withTimes) {
        copy(traces.FirstTimes, place.FirstTimes);
        copy(traces.SecondTimes, place.SecondTimes);
    }
    SetContent(number, withTimes ? Content::SamplesAndTimes : Content::Samples);
    return true;
}

WritableTraces TraceStore::Writable(size_t number) {
    const TraceRecord record = (*this)[number];
    if (record.HasSamples())
        return Place(ArraysOf(number), number, record.HasTimes());
    const WritableTraces place = Place(ArraysOf(number), number, m_layout.Times);
    for (const auto trace : {place.First, place.Second})
        std::ranges::fill(trace, 0);
    for (const auto times : {place.FirstTimes, place.SecondTimes})
        std::ranges::fill(times, 0);
    SetContent(number, m_layout.Times ? Content::SamplesAndTimes : Content::Samples);
    return place;
}

void TraceStore::Write(size_t number, FileWriter& file) const {
    WriteTraces(file, (*this)[number], SampleCount(), m_layout.Times);
}

void TraceStore::Read(size_t number, FileReader& file) {
    if (number >= m_count)
        throw FormatSizeManagerException("A record outside the recording");
    file.CheckCount(int64_t(RecordBytes()), 1);
    const bool withTimes = ReadTraces(file, Place(ArraysOf(number), number, m_layout.Times));
    SetContent(number, withTimes ? Content::SamplesAndTimes : Content::Samples);
}
