#include "report/excel_sheet.h"

#include <algorithm>
#include <cmath>
#include <gsf/gsf-outfile-msole.h>
#include <gsf/gsf-output-memory.h>
#include <gsf/gsf-utils.h>
#include <memory>

// An .xls file is a compound file whose stream "Workbook" is a row of records: 16 bits of number,
// 16 bits of size, data. First what the whole book shares, then the sheet.

static constexpr int MaxRows = 65536, MaxColumns = 256, MaxTextLength = 32767;
static constexpr uint16_t TextCellFormat = 15; // the first format that is not a style
static constexpr int MaxDecimals = 5;          // each number of them has a format behind it

namespace {

enum RecordId : uint16_t {
    EndOfStream = 0x000A,
    Font = 0x0031,
    Continue = 0x003C,
    Window1 = 0x003D,
    CodePage = 0x0042,
    BoundSheet = 0x0085,
    CellFormat = 0x00E0,
    SharedTexts = 0x00FC,
    LabelSst = 0x00FD,
    Dimensions = 0x0200,
    NumberCell = 0x0203,
    Window2 = 0x023E,
    Style = 0x0293,
    NumberFormat = 0x041E,
    BeginOfStream = 0x0809,
};

class RecordWriter {
public:
    template <class... T>
    void Record(RecordId id, T... values) {
        Begin(id);
        (m_out.Write(values), ...);
        End();
    }
    void Begin(RecordId id) {
        m_out.Write(uint16_t(id));
        m_out.Write(uint16_t(0));
        m_start = m_out.GetPosition();
    }
    void End() { m_out.Patch(m_start - 2, uint16_t(m_out.GetPosition() - m_start)); }
    /// What still fits into the record.
    int64_t Room() const { return m_start + MaxSize - m_out.GetPosition(); }

    /// A text of at most 255 characters, as names are written.
    void ShortText(const QString& text) {
        m_out.Write(uint8_t(text.size()));
        m_out.Write(Utf16);
        m_out.Write(std::span(text.utf16(), size_t(text.size())));
    }
    /// A text that goes on in further records when it is long.
    void SharedText(const QString& text) {
        if (Room() < 5)
            NextRecord();
        m_out.Write(uint16_t(text.size()));
        m_out.Write(Utf16);
        std::span rest(text.utf16(), size_t(text.size()));
        while (!rest.empty()) {
            if (Room() < 2) {
                NextRecord();
                m_out.Write(Utf16);
            }
            const auto part = rest.first(std::min(rest.size(), size_t(Room() / 2)));
            m_out.Write(part);
            rest = rest.subspan(part.size());
        }
    }

    FileWriter& Out() { return m_out; }

private:
    static constexpr int64_t MaxSize = 8224;
    static constexpr uint8_t Utf16 = 1;

    void NextRecord() {
        End();
        Begin(Continue);
    }

    FileWriter m_out;
    int64_t m_start = 0;
};

struct GObjectEnd {
    void operator()(void* object) const { g_object_unref(object); }
};
template <class T>
using GObjectPtr = std::unique_ptr<T, GObjectEnd>;

} // namespace

enum class StreamKind : uint16_t { Book = 0x0005, Sheet = 0x0010 };

static void BeginStream(RecordWriter& book, StreamKind kind) {
    constexpr uint16_t Biff8 = 0x0600, Build = 0x0DBB, Year = 1996;
    book.Record(BeginOfStream, Biff8, uint16_t(kind), Build, Year, uint32_t(0), uint32_t(6));
}

static int DecimalsOf(const QString& number) {
    const qsizetype point = number.indexOf(u'.');
    return point < 0 ? 0 : std::min(int(number.size() - point) - 1, MaxDecimals);
}

/// One font, a format for texts and those for numbers, with the styles that have to stand in front
/// of them.
static void WriteFormats(RecordWriter& book) {
    constexpr uint16_t TextFormat = 49, FirstOwnFormat = 164;
    for (int i = 0; i < 4; ++i) {
        constexpr uint16_t TenPoints = 200, AutomaticColor = 0x7FFF, Regular = 400;
        book.Begin(Font);
        for (const uint16_t field : {TenPoints, uint16_t(0), AutomaticColor, Regular})
            book.Out().Write(field);
        for (int field = 0; field < 3; ++field) // no super- or subscript, underline, character set
            book.Out().Write(uint16_t(0));
        book.ShortText(QStringLiteral("Arial"));
        book.End();
    }
    for (int decimals = 0; decimals <= MaxDecimals; ++decimals) {
        book.Begin(NumberFormat);
        book.Out().Write(uint16_t(FirstOwnFormat + decimals));
        book.SharedText(QString::number(0.0, 'f', decimals));
        book.End();
    }
    for (int i = 0; i <= TextCellFormat + 1 + MaxDecimals; ++i) {
        const bool isCell = i >= TextCellFormat;
        const int ownFormat = FirstOwnFormat + i - TextCellFormat - 1;
        const int format = i > TextCellFormat ? ownFormat : isCell ? TextFormat : 0;
        constexpr uint8_t BottomAligned = 0x20;
        book.Record(CellFormat, uint16_t(0), uint16_t(format), uint16_t(isCell ? 0x0001 : 0xFFF5),
                    BottomAligned, uint8_t(0), uint8_t(0), uint8_t(isCell ? 0x04 : 0), uint32_t(0),
                    uint32_t(0), uint16_t(0x20C0));
    }
    book.Record(Style, uint16_t(0x8000), uint8_t(0), uint8_t(0xFF)); // format 0 is "Normal"
}

static ResultCode SaveCompoundFile(const QByteArray& workbook, const QString& path,
                                   const FileSaver& save) {
    gsf_init();
    const GObjectPtr<GsfOutput> memory(gsf_output_memory_new());
    const GObjectPtr<GsfOutfile> file(gsf_outfile_msole_new(memory.get()));
    const GObjectPtr<GsfOutput> stream(gsf_outfile_new_child(file.get(), "Workbook", FALSE));
    const bool made = gsf_output_write(stream.get(), size_t(workbook.size()),
                                       reinterpret_cast<const guint8*>(workbook.constData())) &&
                      gsf_output_close(stream.get()) && gsf_output_close(GSF_OUTPUT(file.get()));
    if (!made)
        return ResultCode::OutOfMemory;
    const auto* bytes = gsf_output_memory_get_bytes(GSF_OUTPUT_MEMORY(memory.get()));
    FileWriter out;
    out.WriteBytes(std::as_bytes(std::span(bytes, size_t(gsf_output_size(memory.get())))));
    return save(out, path);
}

void ExcelSheet::SetNumber(int row, int column, const QString& number) {
    bool isNumber = false;
    const double value = number.toDouble(&isNumber);
    SetCell(row, column, number);
    if (isNumber && std::isfinite(value))
        m_cells[{row, column}].Number = value;
}

ResultCode ExcelSheet::Save(const QString& path, const FileSaver& save) const {
    int rows = 0, columns = 0;
    uint32_t textCount = 0;
    for (const auto& [place, cell] : m_cells) {
        rows = std::max(rows, place.first + 1);
        columns = std::max(columns, place.second + 1);
        textCount += !cell.Number;
        if (place.first < 0 || place.second < 0 || cell.Text.size() > MaxTextLength)
            return ResultCode::NotSupported;
    }
    if (rows > MaxRows || columns > MaxColumns)
        return ResultCode::NotSupported;

    RecordWriter book;
    BeginStream(book, StreamKind::Book);
    book.Record(CodePage, uint16_t(1200));
    book.Record(Window1, uint16_t(0), uint16_t(0), uint16_t(16000), uint16_t(9000),
                uint16_t(0x0038), uint16_t(0), uint16_t(0), uint16_t(1), uint16_t(600));
    WriteFormats(book);
    book.Begin(BoundSheet);
    const int64_t sheetPlace = book.Out().GetPosition();
    book.Out().Write(uint32_t(0));
    book.Out().Write(uint16_t(0)); // a visible worksheet
    book.ShortText(m_name);
    book.End();
    book.Begin(SharedTexts);
    book.Out().Write(textCount); // used
    book.Out().Write(textCount); // different ones
    for (const auto& [place, cell] : m_cells)
        if (!cell.Number)
            book.SharedText(cell.Text);
    book.End();
    book.Record(EndOfStream);

    book.Out().Patch(sheetPlace, uint32_t(book.Out().GetPosition()));
    BeginStream(book, StreamKind::Sheet);
    book.Record(Dimensions, uint32_t(0), uint32_t(rows), uint16_t(0), uint16_t(columns),
                uint16_t(0));
    uint32_t index = 0;
    for (const auto& [place, cell] : m_cells) {
        const auto row = uint16_t(place.first), column = uint16_t(place.second);
        if (cell.Number)
            book.Record(NumberCell, row, column,
                        uint16_t(TextCellFormat + 1 + DecimalsOf(cell.Text)), *cell.Number);
        else
            book.Record(LabelSst, row, column, TextCellFormat, index++);
    }
    book.Record(Window2, uint16_t(0x06B6), uint16_t(0), uint16_t(0), uint32_t(0x40), uint16_t(0),
                uint16_t(0), uint32_t(0));
    book.Record(EndOfStream);
    return SaveCompoundFile(book.Out().Bytes(), path, save);
}
