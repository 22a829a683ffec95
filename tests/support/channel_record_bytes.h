#pragma once

#include "support/byte_writer.h"

#include <algorithm>
#include <array>
#include <optional>

/// A channel record of any version, for tests of whatever reads one.
struct ChannelRecordBytes {
    QString ClassName = QStringLiteral("VEX7-4");
    int Version = 11;
    int ParamVersion = 2;
    int Unit = 0;
    std::map<int, float> Params = {}; ///< in place of the defaults below
    int AScanState = -1;
    std::vector<int> PointLevels = {}; ///< of the first DAC points
    float CurveOffset = 1.2f;
    float GainThreshold = 0; ///< which has no meaning
    bool DgsBlock = false;
    int Samples = 0;
    bool Traces = true;
    bool Times = false;
    QByteArray Templates = {}; ///< their block
    std::optional<QByteArray> DgsHive = {};
    bool Gps = false;
    int CameraFrames = 0;
    std::vector<double> Motor = {}; ///< Z, X, Y
    bool GateAView = false, GateBView = false;
    /// How many of the last groups there are: 1 standard level, 2 DAC lock, 3 PRF, 4 DAC threshold,
    /// 5 gate B view.
    int LastGroups = 5;

    void Write(ByteWriter& out) const {
        out.Frame([&] {
            out.Header(ClassName, Version).Put(int32_t(Unit));
            out.Frame([&] {
                for (int i = 0; i < 64; ++i)
                    WriteParam(out, i);
            });
            out.Put(int16_t(AScanState)).Put(int32_t(DgsHive.has_value())).Put(int32_t(DgsBlock));
            if (DgsBlock)
                WriteDgsBlock(out);
            for (int offset : {3, -2, 1}) // saved curve offsets
                out.Put(int32_t(offset));
            for (int i = 0; i < int(Value(35)); ++i)
                out.Put(10.0f * float(i + 1))
                    .Put(30.0f)
                    .Put(int16_t(i < std::ssize(PointLevels) ? PointLevels[size_t(i)] : 200 - i))
                    .Put(0.5f)
                    .Put(int32_t(1000 + i))
                    .Put(CurveOffset);
            out.Put(int32_t(0)).Put(int32_t(1)); // gain zones B, A
            WriteAScan(out);
            out.Put(int32_t(0)).Put(int16_t(2)).Put(int32_t(1)); // logarithmic, logic, dB spectrum
            out.Put(int32_t(GateAView));
            if (GateAView)
                out.Put(1.25f).Put(80.0f);
            out.Put(int32_t(!Templates.isEmpty()));
            if (!Templates.isEmpty())
                out.PutBytes(Templates);
            if (DgsHive)
                out.Mark("hive").Put(int32_t(DgsHive->size())).PutBytes(*DgsHive);
            if (Version >= 2)
                WritePlaceAndPictures(out);
            if (Version >= 3)
                out.Put(int32_t(2)); // decimals of times
            WriteLastGroups(out);
        });
    }
    ByteWriter Written() const {
        ByteWriter out;
        Write(out);
        return out;
    }

    float Value(int param) const {
        const auto own = Params.find(param);
        return own != Params.end() ? own->second : Defaults[size_t(param)].value;
    }

private:
    struct Default {
        bool isList;
        float value, min, max;
    };
    static constexpr std::array<Default, 64> Defaults = {{
        {true, 0, 0, 16},         {true, 2, 0, 10},          {true, 1, 0, 191},
        {false, 400, 20, 5000},   {false, 42.5, -30, 110},   {true, 1, 0, 1},
        {true, 0, 0, 1},          {false, 20, 0.2f, 20},     {false, 0.5, 0.1f, 19.9f},
        {true, 22, 0, 27},        {false, 5920, 300, 20000}, {false, 200, 0.74f, 20000},
        {false, 1.5, -2.5, 1500}, {false, 5, 0, 99},         {true, 0, 0, 5},
        {false, 10, 0.01f, 10},   {false, 0, 0, 9.99f},      {false, 0.5, 0, 1500},
        {false, 33, 0, 7500},     {true, 1, 0, 1},           {false, 44, 0, 7500},
        {false, 25, 5, 95},       {false, 35, 5, 95},        {false, 55, 0, 7500},
        {true, 1, 0, 1},          {false, 22, 0, 7500},      {false, 3, 0, 40},
        {false, 41, 0, 200},      {false, 42, 0, 200},       {true, 0, 0, 1},
        {true, 0, 0, 1},          {true, 1, 0, 1},           {true, 2, 0, 20},
        {true, 1, 0, 3},          {false, 45, 0, 89},        {false, 0, 0, 40},
        {true, 0, 0, 4},          {true, 0, 0, 15},          {false, 12, 1, 14},
        {true, 0, 0, 1},          {true, 0, 0, 1},           {false, 10, 5, 500},
        {false, 500, 50, 4000},   {true, 0, 0, 1},           {true, 0, 0, 1},
        {false, 31, -30, 110},    {false, 0, 0, 2},          {false, 30, 0, 7500},
        {false, 50, 0, 7500},     {false, 3255, 300, 20000}, {false, 4, 0, 500},
        {true, 0, 0, 1},          {false, 1, -30, 30},       {false, 2, -30, 30},
        {false, 3, -30, 30},      {false, 20, -30, 110},     {false, 5, 0.01f, 9.99f},
        {false, 10, 5.01f, 400},  {true, 0, 0, 1},           {false, 20, 5, 95},
        {true, 1, 0, 1},          {false, 21, -30, 110},     {false, 3, 0.5f, 10},
        {false, 0, 0, 7500},
    }};

    void WriteParam(ByteWriter& out, int id) const {
        const Default& d = Defaults[size_t(id)];
        const float value = Value(id);
        out.Frame([&] {
            out.Header(QStringLiteral("CPulrecParam"), ParamVersion);
            if (ParamVersion < 2) {
                out.Put(value);
                if (!d.isList)
                    out.Put(int16_t(0));
                return;
            }
            out.Put(0.0f).Put(d.value).Put(id == 4 ? GainThreshold : 0).Put(int32_t(0));
            out.Put(value).Put(0.0f).Put(value).Put(d.min).Put(d.max);
            out.Put(int16_t(-1)).Put(int16_t(id)).Put(int16_t(0)).Put(int32_t(d.isList));
            out.Put(int32_t(0)).Mark("steps").Put(int32_t(d.isList ? 0 : 2));
            // Decimals, ranges, wrap; sends, as a live writer had it; signed; notifies; state.
            for (int field : {1, 0, 0, 0, 1, 0, 1, 7})
                out.Put(int32_t(field));
            if (!d.isList)
                out.Put(0.5f).Put(1.0f);
            out.Mark("items").Put(int32_t(0));
            for (int i = 0; i < 11; ++i)
                out.Text({});
        });
    }

    static void WriteDgsBlock(ByteWriter& out) {
        out.Frame([&] {
            out.Header(QStringLiteral("CDGSData"), 1).Put(int16_t(0)).Put(51.0f).Put(4.0f);
            out.Put(int16_t(3)).Put(int32_t(1)).Text(QStringLiteral("a4-45")).Put(52.0f);
        });
    }

    void WriteAScan(ByteWriter& out) const {
        out.Mark("samples");
        if (Version < 10)
            out.Put(int16_t(Samples)).Put(int16_t(Samples));
        else
            out.Put(int32_t(Samples)).Put(int32_t(Samples));
        if (Samples == 0)
            return;
        const int length = Version < 10 ? 1024 : Version == 10 ? 32768 : 4096;
        if (Version > 10)
            out.Mark("spectrum").Put(int32_t(length));
        out.PutAll(Ramp<int16_t>(length, 0));
        for (int start : {100, 200}) {
            out.Put(int32_t(Traces));
            if (Traces)
                out.PutAll(Ramp<int16_t>(Samples, start));
        }
        for (int start : {300, 400}) {
            out.Put(int32_t(Times));
            if (Times)
                out.PutAll(Ramp<int32_t>(Samples, start));
        }
        out.Put(2.5f).Put(int16_t(100)).Put(int16_t(50));
        for (int i = 0; i < 2; ++i)
            out.Put(-1.0f).Put(int16_t(-1)).Put(int16_t(-1));
    }

    void WritePlaceAndPictures(ByteWriter& out) const {
        out.Put(int32_t(Gps));
        if (Gps) {
            out.Mark("place end");
            out.Put(int64_t(out.Bytes.size() + 8 + 4 + 4 * 8 + 1 + 2 + 8)).Put(int16_t(1));
            out.Put(int16_t(1))
                .Put(123519.0)
                .Put(52.5)
                .Put(13.4)
                .Put(34.0)
                .Put('\1')
                .Put(int16_t(7));
            out.Put(99.0);
        }
        out.Put(int32_t(CameraFrames > 0));
        if (CameraFrames > 0) {
            constexpr int size = 4 * 2 * 2;
            out.Put(int32_t(1)).Put(int64_t(out.Bytes.size() + 8 + 5 * 4 + CameraFrames * size));
            out.Put(int32_t(1)).Put(int32_t(size)).Put(int32_t(4)).Put(int32_t(2));
            out.Mark("frames").Put(int32_t(CameraFrames));
            for (int i = 0; i < CameraFrames; ++i)
                out.PutBytes(QByteArray(size, char('a' + i)));
        }
    }

    void WriteLastGroups(ByteWriter& out) const {
        if (LastGroups >= 1)
            out.Put(int32_t(1)).Put(0.8f);
        if (LastGroups >= 2)
            out.Put(int32_t(0)).Put(31.5f).Put(2.5f);
        if (LastGroups >= 3)
            out.Put(int32_t(0));
        for (double position : Motor)
            out.Put(position);
        if (LastGroups >= 4)
            out.Put(-6.0f);
        if (LastGroups < 5)
            return;
        out.Put(int32_t(GateBView));
        if ((GateAView || GateBView) && Value(58) == 1)
            out.Put(0.75f).Put(12.0f);
        if (GateBView)
            out.Put(2.25f).Put(90.0f);
    }

    template <class T>
    static std::vector<T> Ramp(int count, int start) {
        std::vector<T> values(static_cast<size_t>(count));
        for (int i = 0; i < count; ++i)
            values[size_t(i)] = T(start + i % 1000);
        return values;
    }
};
