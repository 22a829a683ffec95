#include "devtools/gallery/trace_samples.h"

#include "foundation/current.h"
#include "model/channel/channel_list.h"
#include "signal/gain_table.h"
#include "support/synthetic_ascan.h"

#include <QTemporaryDir>

BlockChannel::BlockChannel() {
    Channel.SetParamValue(Param::USVelocity, 5920);
    Channel.SetParamValue(Param::Range, 50);
    Channel.SetParamValue(Param::ProbeDelay, 0);
    Channel.SetParamValue(Param::DisplayDelay, 0);
    Channel.SetParamValue(Param::Gain, 40);
    Channel.SetParamValue(Param::aSwitch, 1);
    Channel.SetGateA(12.5F, 7.5F, 30);
    Channel.SetParamValue(Param::bSwitch, 1);
    Channel.SetParamValue(Param::bStart, 35);
    Channel.SetParamValue(Param::bWidth, 10);
    Channel.SetParamValue(Param::bThreshold, 50);
    Channel.UpdateGates(CPulrec::AllGates);
}

void BlockChannel::Measure(double time) {
    constexpr int samples = 400;
    constexpr double block = 40, reflector = 15, referenceGain = 40;
    const double coupling = 0.9 + 0.06 * std::sin(3 * time);
    const DisplayWindow window = Channel.GetDisplayWindow();
    const auto place = [&](double path) { return window.FractionAt(window.TimeOfPath(path)); };
    std::uniform_real_distribution<double> noise(0, 0.02);
    std::vector<SyntheticEcho> echoes;
    for (int i = 0; i < samples; i += 5)
        echoes.push_back({double(i) / samples, noise(m_noise)});
    echoes.push_back({place(0), 1.8});
    echoes.push_back({place(reflector), 0.6 * coupling * (1 + 0.2 * std::sin(time))});
    // The back wall turns the pulse over, so that each half wave shows something else.
    echoes.push_back({place(block), -0.85 * coupling});
    const std::vector<int16_t> trace = SyntheticTrace(samples, echoes, referenceGain);
    Channel.SetCurrentAScanFromArrays(trace, trace);
}

/// A curve through the echoes of three reflectors of one size.
static void DrawDac(CPulrec& channel) {
    const DisplayWindow window = channel.GetDisplayWindow();
    const double depths[] = {10, 20, 40};
    const float heights[] = {0.8F, 0.6F, 0.35F};
    for (size_t i = 0; i < 3; ++i) {
        DacPoint& point = channel.Curves.DacPoints[0][i];
        point.Time = float(window.TimeOfPath(depths[i]));
        point.Gain = channel.GetParamFloat(Param::Gain);
        point.Amplitude = heights[i];
        point.SampleLevel = CGainTable::SampleLevel(heights[i], point.Gain);
    }
    channel.SetParamValue(Param::DACPoints, 3);
    channel.SetParamValue(Param::Curve1, -6);
    channel.SetParamValue(Param::Curve2, -12);
    channel.SetParamValue(Param::Curve3, 2);
    channel.SetChoice(DacMode::Curve);
    channel.RebuildDacTable();
}

TraceSample::TraceSample() : m_view(this) {
    resize(600, 400);
    DrawDac(m_block.Channel);
    m_view.Presenter.PeakMarks = true;
    m_view.GainShown = true;
    m_view.DelayDrag = true;
    m_view.AttachPulrec(&m_block.Channel);
    timerEvent(nullptr);
    startTimer(10);
}

void TraceSample::resizeEvent(QResizeEvent*) {
    m_view.setGeometry(rect());
}

void TraceSample::timerEvent(QTimerEvent*) {
    m_time += 0.01;
    m_block.Measure(m_time);
    m_view.RefreshFromPulrec();
}

TraceVariants::TraceVariants(Kind kind) {
    resize(780, 580);
    const int count = kind == Displays ? 6 : 4;
    for (int i = 0; i < count; ++i) {
        Variant& variant = *m_variants.emplace_back(std::make_unique<Variant>());
        CPulrec& channel = variant.Block.Channel;
        CCTL_AScanZ8M1& view = variant.View;
        if (kind == Displays) {
            channel.ChangeParamValue(Param::Display, float(i));
            if (channel.GetDisplayMode() == DisplayMode::RF)
                channel.ChangeParamValue(Param::aThreshold, -30);
            channel.UpdateFftLimits();
        } else {
            view.Presenter.FixedScheme = i;
        }
        DrawDac(channel);
        variant.Block.Measure();
        view.setParent(this);
        variant.Markings.setParent(this);
        variant.Markings.SetChannel(&channel);
        view.Presenter.PeakMarks = true;
        view.AttachPulrec(&channel);
        view.RefreshFromPulrec();
    }
}

void TraceVariants::resizeEvent(QResizeEvent*) {
    constexpr int Markings = 44, Gap = 4;
    const int rows = int(m_variants.size()) / 2;
    const QSize size(width() / 2 - Gap, height() / rows - Gap);
    for (int i = 0; i < int(m_variants.size()); ++i) {
        const QPoint corner(i % 2 * width() / 2, i / 2 * height() / rows);
        Variant& variant = *m_variants[size_t(i)];
        variant.Markings.setGeometry(QRect(corner, QSize(Markings, size.height())));
        variant.View.setGeometry(QRect(corner, size).adjusted(Markings, 0, 0, 0));
        variant.Markings.SetScaleHeight(variant.View.ScaleHeight());
    }
}

TraceImageSample::TraceImageSample() : m_rf(this), m_logarithmic(this) {
    resize(320, 109);
    ChannelsSettingsManager channels;
    channels.Allocate(1, ChannelKind::Offline);
    const Provide<ChannelsSettingsManager> provide(channels);
    BlockChannel block;
    block.Measure();
    const CAScan& scan = block.Channel.CurrentAScan();
    for (CAScanTraceImage* image : {&m_rf, &m_logarithmic})
        image->DrawTrace(scan.GetSamples(), scan.GetSamples2(), block.Channel.SampleScale(), 40, 0,
                         image == &m_logarithmic);
    m_rf.move(5, 5);
    m_logarithmic.move(165, 5);
}

RecordedTraceSample::RecordedTraceSample() : m_view(this) {
    resize(600, 400);
    const QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("block.prms"));
    BlockChannel block;
    DrawDac(block.Channel);
    block.Measure();
    block.Channel.SaveSettingsFile(path, {});
    m_channel.LoadSettingsFile(path);
    m_view.Presenter.PeakMarks = true;
    m_view.AttachPulrec(&m_channel);
    m_view.RefreshFromPulrec();
}

void RecordedTraceSample::resizeEvent(QResizeEvent*) {
    m_view.setGeometry(rect());
}
