#include "model/trace_store.h"

#include "foundation/file_writer.h"
#include "platform/memory.h"

#include <algorithm>
#include <cstring>

static constexpr size_t TraceBlockBytes = 16 << 20;

struct TraceStore::Arrays {
    std::unique_ptr<std::atomic<Content>[]> Contents;
    /// All first traces lie together, then all second ones: mostly only one of them is looked at.
    /// Their times follow in the same way.
    MemoryPages Traces;
};

TraceStore::Block::~Block() {
    std::default_delete<Arrays>()(Made);
}

TraceStore::TraceStore(const Layout& layout, size_t count)
    : m_layout{std::max(layout.SampleCount, 0), layout.Times},
      m_blockRecords(std::max<size_t>(TraceBlockBytes / (RecordBytes() + sizeof(Content)), 1)) {
    Grow(count);
}

void TraceStore::Grow(size_t count) {
    while (m_blocks.size() * m_blockRecords < count + m_blockRecords) // one more, to fetch ahead
        m_blocks.emplace_back();
    m_count = std::max(m_count, count);
}

TraceStore::Arrays& TraceStore::ArraysOf(size_t number, bool largePages) {
    std::atomic<Arrays*>& made = m_blocks.at(number / m_blockRecords).Made;
    Arrays* arrays = made;
    if (arrays)
        return *arrays;
    using enum MemoryPages::Size;
    std::unique_ptr<Arrays> fresh(
        new Arrays{std::make_unique<std::atomic<Content>[]>(m_blockRecords),
                   MemoryPages(m_blockRecords * RecordBytes(), largePages ? Large : Small)});
    return made.compare_exchange_strong(arrays, fresh.get()) ? *fresh.release() : *arrays;
}

/// A running scan sets record after record, and fresh memory costs more than all else it does.
void TraceStore::FetchAhead(size_t number) {
    if (number == m_blockRecords / 16) // a smaller recording takes no more than it needs
        ArraysOf(number).Traces.FetchAhead();
    if (number % m_blockRecords == m_blockRecords / 2)
        ArraysOf(number + m_blockRecords).Traces.FetchAhead();
}

WritableTraces TraceStore::Place(const Arrays& arrays, size_t number, bool withTimes) const {
    const auto length = size_t(SampleCount());
    const size_t first = number % m_blockRecords * length;
    const size_t second = first + m_blockRecords * length;
    auto* const samples = reinterpret_cast<int16_t*>(arrays.Traces.Bytes().data());
    WritableTraces place{{samples + first, length}, {samples + second, length}};
    if (withTimes) {
        auto* const times = reinterpret_cast<int32_t*>(samples + 2 * m_blockRecords * length);
        place.FirstTimes = {times + first, length};
        place.SecondTimes = {times + second, length};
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
    FetchAhead(number);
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
    const bool fillsBlock = number / m_blockRecords < m_count / m_blockRecords;
    const Arrays& arrays = ArraysOf(number, fillsBlock);
    const bool withTimes = ReadTraces(file, Place(arrays, number, m_layout.Times));
    SetContent(number, withTimes ? Content::SamplesAndTimes : Content::Samples);
}
