#pragma once

#include "ascan/ascan_markings.h"
#include "ascan/ascan_trace_image.h"
#include "ascan/ctl_ascan_z8m1.h"

#include <random>

/// A channel on a steel block of 40 mm with a small reflector at 15 mm.
struct BlockChannel {
    BlockChannel();
    /// What the probe receives there, while a hand moves it a little; `time` in seconds.
    void Measure(double time = 0);

    CPulrec Channel;

private:
    std::mt19937 m_noise;
};

/// The running A-scan with all that can be drawn over it: gates, DAC curves, peak marks.
class TraceSample : public QWidget {
public:
    TraceSample();

protected:
    void resizeEvent(QResizeEvent* event) override;
    void timerEvent(QTimerEvent* event) override;

private:
    BlockChannel m_block;
    CCTL_AScanZ8M1 m_view;
    double m_time = 0;
};

/// The same A-scan side by side: in all displays with their markings, or in all colour schemes.
class TraceVariants : public QWidget {
public:
    enum Kind { Displays, Schemes };
    explicit TraceVariants(Kind kind);

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    struct Variant {
        BlockChannel Block;
        CCTL_AScanZ8M1 View;
        CCTL_AScanMarkings Markings;
    };
    std::vector<std::unique_ptr<Variant>> m_variants;
};

/// The small picture for reports, in RF and in its logarithmic form.
class TraceImageSample : public QWidget {
public:
    TraceImageSample();

private:
    CAScanTraceImage m_rf, m_logarithmic;
};

/// A channel as an operator has saved it, opened again from its file.
class RecordedTraceSample : public QWidget {
public:
    RecordedTraceSample();

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    CPulrec m_channel;
    CCTL_AScanZ8M1 m_view;
};
