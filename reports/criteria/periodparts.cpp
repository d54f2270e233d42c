/*
 * Makes the controls for a report's period and turns them into criteria and back. periodPart()
 * picks the class; its content() has to be called first, because it creates the fields that the
 * other methods use. Where relative periods are offered, a period's name takes the place of the
 * year, month or dates, and preset() tells by the text which of the two it has. SpanPart adds
 * times and relative periods to DatesPart, and ReconciledPart adds the choice of gross or net to
 * SpanPart.
 */
#include "part.h"
#include "reports/parameters/parameters.h"
#include "reports/parameters/periods.h"
#include "texts/criteria/dialog.h"

#include <QLocale>
#include <QRadioButton>

namespace criteria {

namespace {
std::vector<ListEntry> namesOfOne(RelativePeriod::Unit unit) {
    std::vector<ListEntry> names;
    for (const RelativePeriod &period : relativePeriods())
        if (period.isOne(unit)) names.push_back({period.name});
    return names;
}

// Lists eleven years, in 2020 those from 2020 back to 2010, after the entries passed in. The first
// line is selected: a passed entry if there is one, otherwise the current year.
LayoutItem yearList(std::vector<ListEntry> entries, DropDown *&list) {
    for (int back = 0; back <= 10; ++back)
        entries.push_back({QString::number(QDate::currentDate().year() - back)});
    LayoutItem item = dropDown("cmbYear", text(Text::EnterYear), entries).tip(text(Text::EnterYear)).to(list);
    list->setCurrentIndex(0);
    return item;
}

/// A remembered year stays, also when the list no longer reaches back to it.
void chooseYear(DropDown *list, const QString &year) {
    // Only four digits with a value above zero are added, so the name of a relative period never
    // ends up among the years.
    if (year.size() == 4 && year.toInt() > 0 && list->findText(year) < 0) list->addItem(year);
    list->setCurrentText(year);
}

// Gives one criterion, a year or the name of a relative year, just as it stands in the list.
class YearPart : public Part {
public:
    LayoutItem content() override { return row({yearList(namesOfOne(RelativePeriod::Year), m_year)}); }
    void preset(QStringList &earlier) override { chooseYear(m_year, take(earlier)); }
    QStringList criteria() const override { return {m_year->currentText()}; }

private:
    DropDown *m_year = nullptr;
};

// Gives the year and the number of the month, or only the name of a relative month. While a
// relative month is chosen, the year field is disabled and shows the year in which that period
// starts.
class MonthPart : public Part {
public:
    LayoutItem content() override {
        std::vector<ListEntry> months = namesOfOne(RelativePeriod::Month);
        // The C locale gives English names whatever the system's language. The number goes along
        // as data and is what criteria() returns.
        for (int month = 1; month <= 12; ++month) months.push_back({QLocale::c().monthName(month), month});
        const LayoutItem item =
            row({dropDown("cmbMonth", text(Text::EnterMonth), months).tip(text(Text::EnterMonth)).to(m_month),
                 yearList({}, m_year)});
        m_month->setMaxVisibleItems(m_month->count());
        m_month->setSizeAdjustPolicy(QComboBox::AdjustToContents);
        // Say May 2020 is shown and a relative month is chosen: m_lastMonth becomes May with 2020,
        // and the year field changes to the period's year and is disabled. Going back to May
        // brings 2020 back; another named month keeps the year then shown.
        QObject::connect(m_month, &QComboBox::currentTextChanged, m_year, [this](const QString &name) {
            const RelativePeriod *period = relativePeriod(name);
            if (!m_month->isWithinWord()) {  // "June" passes January, which is not meant
                m_yearBefore = m_year->currentText();
                // With the year field disabled, the year shown belongs to a relative month and
                // must not replace the remembered pair.
                if (m_year->isEnabled()) m_lastMonth = {m_before, m_yearBefore};
            }
            m_before = name;
            if (period)
                chooseYear(m_year, period->start(QDateTime::currentDateTime()).toString("yyyy"));
            else
                chooseYear(m_year, name == m_lastMonth.first ? m_lastMonth.second : m_yearBefore);
            // Comes last, because the test above needs to know whether the field was enabled
            // before this change.
            m_year->setEnabled(!period);
        });
        // Selected after the connection is made, so that the handler notes the starting month in
        // m_before.
        m_month->select(QDate::currentDate().month());
        return item;
    }

    void preset(QStringList &earlier) override {
        // A relative month was stored alone, so only one entry is taken for it. "2020", "5" takes
        // two, and whatever follows stays for others.
        const QString year = take(earlier), month = relativePeriod(year) ? year : take(earlier);
        // The year goes first: changing the month runs the handler, which reads the year from this
        // field and keeps it.
        chooseYear(m_year, year);
        const int index = relativePeriod(month) ? m_month->findText(month) : m_month->findData(month.toInt());
        if (index >= 0) m_month->setCurrentIndex(index);
    }

    QStringList criteria() const override {
        if (relativePeriod(m_month->currentText())) return {m_month->currentText()};
        return {m_year->currentText(), m_month->currentData().toString()};
    }

private:
    DropDown *m_month = nullptr;
    DropDown *m_year = nullptr;
    QString m_before, m_yearBefore;           // the entry before, and the year shown with it
    std::pair<QString, QString> m_lastMonth;  // the last named one and its year, which comes back with it
};

/// A first and a last day; yesterday and today at the start.
class DatesPart : public Part {
public:
    LayoutItem content() override { return row({firstDate(Text::SelectDateFrom), lastDate()}); }

    // Takes exactly two entries, the first day and then the last. SpanPart relies on this for
    // relative periods too.
    void preset(QStringList &earlier) override {
        m_first->setDate(firstSecondOf(take(earlier)).date());
        m_last->setDate(lastSecondOf(take(earlier)).date());
    }

    QStringList criteria() const override {
        return {parameterDate(m_first->date()), parameterDate(m_last->date())};
    }

protected:
    LayoutItem firstDate(TextEntry label) {
        LayoutItem item = dateField("DTPicker1", text(label)).tip(text(Text::FirstDateTip)).to(m_first);
        m_first->setDate(QDate::currentDate().addDays(-1));
        return item;
    }
    LayoutItem lastDate() {
        return dateField("DTPicker2", text(Text::To)).tip(text(Text::LastDateTip)).to(m_last);
    }

    DateField *m_first = nullptr;
    DateField *m_last = nullptr;
};

/// Two dates with their times, or a relative period in their place.
class SpanPart : public DatesPart {
public:
    // Without times the time fields are still shown but disabled, and times() gives empty strings.
    explicit SpanPart(bool withTimes) : m_withTimes(withTimes) {}

    LayoutItem content() override {
        return orRelative(
            {row({firstDate(Text::SelectDateFrom), time("DTPicker3", QTime(0, 0), m_firstTime)}),
             row({lastDate(), time("DTPicker4", QTime(23, 59, 59), m_lastTime)})});
    }

    void preset(QStringList &earlier) override {
        // Looked at without being taken, because DatesPart::preset() takes both off the list.
        const QString from = earlier.value(0), to = earlier.value(1);
        DatesPart::preset(earlier);
        // What isn't a date is treated as the name of a relative period.
        if (!firstSecondOf(from).isValid()) {
            // Has to come before the name is set: in ReconciledPart this tick puts the list back
            // to its first entry, which would overwrite the remembered one.
            m_isRelative->setChecked(true);
            m_period->setCurrentText(from);
        } else if (m_withTimes) {
            m_firstTime->setTime(firstSecondOf(from).time());
            m_lastTime->setTime(lastSecondOf(to).time());
        }
    }

    QStringList criteria() const override {
        // The name is given twice, so that a relative period fills the same two places as a first
        // and a last date, and a following criterion keeps its position.
        if (m_isRelative->isChecked()) return {m_period->currentText(), m_period->currentText()};
        const QStringList dates = DatesPart::criteria(), times = this->times();
        // For instance "3/9/2020 12:00:00 AM" and "3/9/2020 11:59:59 PM" for one whole day.
        return {dates[0] + ' ' + times[0], dates[1] + ' ' + times[1]};
    }

    void limitDates(QDate first, QDate last) override {
        // If the first day lies after the last, the range shrinks to the last day instead of being
        // reversed.
        for (DateField *date : {m_first, m_last}) date->setDateRange(std::min(first, last), last);
    }

protected:
    virtual QStringList times() const {
        if (!m_withTimes) return {"", ""};
        return {parameterTime(m_firstTime->time()), parameterTime(m_lastTime->time())};
    }

    // Puts the dates and the list of relative periods into two frames, of which one is visible at
    // a time. It also sets m_isRelative and m_period, so content() of each derived class has to go
    // through here.
    LayoutItem orRelative(const LayoutItems &dates) {
        std::vector<ListEntry> names;
        for (const RelativePeriod &period : relativePeriods()) names.push_back({period.name});
        QRadioButton *isStandard;
        const LayoutItem standard = group("fraStandardDates", {}, dates);
        const LayoutItem relative = group(
            "fraRelativeDates", {}, {dropDown("cmbRelPeriod", text(Text::ReportFor), names).to(m_period)});
        const LayoutItem choice =
            row({radioButton("optStandard", text(Text::StandardDate)).to(isStandard),
                 radioButton("optRelative", text(Text::RelativeDate)).to(m_isRelative)});
        m_period->setCurrentText("yesterday");
        m_period->setMaxVisibleItems(m_period->count());
        m_period->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
        isStandard->setChecked(true);

        // Plain pointers, because the handler captures by value and runs long after the layout
        // items of this method are gone.
        QWidget *standardFrame = standard.control.widget, *relativeFrame = relative.control.widget;
        relativeFrame->hide();
        QObject::connect(m_isRelative, &QRadioButton::toggled, m_period, [=](bool isRelative) {
            relativeFrame->setMinimumSize(standardFrame->sizeHint());  // so that the dialog keeps its size
            // Hidden before the other frame is shown, so that the two never stand below each other
            // and stretch the dialog.
            standardFrame->hide();
            relativeFrame->setVisible(isRelative);
            standardFrame->setVisible(!isRelative);
        });
        return column({choice, standard, relative});
    }

    QRadioButton *m_isRelative = nullptr;
    DropDown *m_period = nullptr;

private:
    LayoutItem time(const QString &name, QTime start, DateField *&field) const {
        LayoutItem item =
            dateField(name, text(Text::Time), DateField::Time).tip(text(Text::TimeTip)).to(field);
        // A time format without seconds gets them, "h:mm AP" becoming "h:mm:ss AP"; otherwise the
        // end of the day, 23:59:59, would show as 23:59.
        if (!timeFormat().contains("ss")) field->setDisplayFormat(timeFormat().replace("mm", "mm:ss"));
        field->setTime(start);
        return m_withTimes ? item : item.disabled();
    }

    const bool m_withTimes;
    DateField *m_firstTime = nullptr;
    DateField *m_lastTime = nullptr;
};

class ReconciledPart : public SpanPart {
public:
    // False also keeps SpanPart::preset() away from the time fields. This class doesn't create
    // them, so m_firstTime and m_lastTime stay null.
    ReconciledPart() : SpanPart(false) {}

    LayoutItem content() override {
        QRadioButton *isGross;
        const LayoutItem basis = group("fraRecUsing", text(Text::ReconcileUsing),
                                       {row({radioButton("optGross", text(Text::Gross)).to(isGross),
                                             radioButton("optNet", text(Text::Net)).to(m_isNet)})});
        isGross->setChecked(true);
        const LayoutItem period = orRelative({row({firstDate(Text::From), lastDate()})});
        // Connected after the handler in orRelative(). Each switch to relative periods starts at
        // the first entry, not at "yesterday".
        QObject::connect(m_isRelative, &QRadioButton::toggled, m_period, [this](bool isRelative) {
            if (isRelative) m_period->setCurrentIndex(0);
        });
        return column({basis, period});
    }

    void preset(QStringList &earlier) override {
        SpanPart::preset(earlier);
        // The third entry, which is in front once SpanPart has taken its two. With anything but
        // "1" the choice stays on gross.
        if (take(earlier) == "1") m_isNet->setChecked(true);
    }

    QStringList criteria() const override {
        // SpanPart::criteria() calls the times() below, so fixed dates carry the bounds of whole
        // days here.
        return SpanPart::criteria() << (m_isNet->isChecked() ? "1" : "0");
    }

private:
    QStringList times() const override {
        return {parameterTime(QTime(0, 0)), parameterTime(QTime(23, 59, 59))};
    }

    QRadioButton *m_isNet = nullptr;
};
}  // namespace

std::unique_ptr<Part> periodPart(Period period) {
    switch (period) {
        case Period::Year:
            return std::make_unique<YearPart>();
        case Period::Month:
            return std::make_unique<MonthPart>();
        case Period::Dates:
            return std::make_unique<DatesPart>();
        case Period::DatesAndTimes:
        // Both show the times, but only DatesAndTimes lets the operator change them.
        case Period::Days:
            return std::make_unique<SpanPart>(period == Period::DatesAndTimes);
        case Period::Reconciled:
            return std::make_unique<ReconciledPart>();
        case Period::None:
            break;
    }
    // The dialog doesn't ask for a part when the period is None; its add() would use the null
    // pointer.
    return nullptr;
}

}  // namespace criteria
