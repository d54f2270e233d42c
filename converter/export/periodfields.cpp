/*
 * Shows a period as two lines, each with a date and a time picker, where index 0 is the begin and
 * 1 the end. layout() has to run first: it sets the four pointers, which the other methods use
 * without a check.
 */
#include "periodfields.h"

#include "texts/converter/export.h"

namespace converter {

LayoutItem PeriodFields::layout() {
    const auto line = [this](int i, TextEntry label) {
        return row({dateField(QString("dtpDateRange%1").arg(i), text(label)).to(m_dates[i]),
                    dateField(QString("dtpTimeRange%1").arg(i), {}, DateField::Time).to(m_times[i])});
    };
    return column({line(0, Text::Begin), line(1, Text::End)});
}

void PeriodFields::show(const Period &period) {
    const Moment moments[] = {period.begin, period.end};
    for (const int i : {0, 1}) {
        m_dates[i]->setValue(moments[i].date);
        m_times[i]->setValue(moments[i].time);
    }
}

Period PeriodFields::period() const {
    return {{m_dates[0]->date(), m_times[0]->time()}, {m_dates[1]->date(), m_times[1]->time()}};
}

void PeriodFields::setEnabled(bool enabled) {
    for (DateField *field : {m_dates[0], m_dates[1], m_times[0], m_times[1]}) field->setEnabled(enabled);
}

}  // namespace converter
