#pragma once

#include <QAbstractSpinBox>

class QLabel;
class QSlider;

// The one field for numbers, whole or decimal, written as the user's locale writes them. What is typed stays as it is
// typed until the edit is committed, so a number never turns into another one unseen.
class CNumEdit : public QAbstractSpinBox {
    Q_OBJECT
public:
    // What becomes of a text that is no number of the range.
    enum class Policy {
        Clamp,   // on Commit, Enter or leaving the field it becomes the nearest bound; an empty one: the value from
                 // before; no number: that, too, but in a dialog with OK it stays, and Commit throws
        Refuse,  // it stays, and Commit throws
        Restore, // Commit throws, and the value from before comes back
        Undo     // a keystroke after which it can't become valid any more is undone; an unfinished text is clamped
    };
    // Unfinished: not valid yet, but typing on can make it so ("", "-", "1" in 16..220).
    enum class Validity { Valid, OutOfRange, NotANumber, Unfinished };

    // Whole numbers.
    CNumEdit(int minimum, int maximum, Policy policy = Policy::Clamp, QWidget* parent = nullptr);
    // Decimal numbers. The decimals shown grow to the most that a value has had, up to six significant digits.
    CNumEdit(double minimum, double maximum, int decimals, Policy policy = Policy::Clamp, QWidget* parent = nullptr);

    void SetRange(double minimum, double maximum); // leaves the text alone
    std::pair<double, double> GetRange() const { return {m_minimum, m_maximum}; }
    void SetDelta(double step) { m_step = step; } // of the spin buttons, arrow keys and wheel; at first 1
    double GetDelta() const { return m_step; }
    void ShowSpinButtons(bool show); // at first shown
    void SetSuffix(const QString& unit);
    // The keys of Commit's failures, at first "ids_intminmax" for whole numbers, "ids_outofrange" for others. These two
    // are given the bounds.
    void SetFailureKeys(const char* outOfRange, const char* notANumber);

    bool SetValue(double value); // false, and no change, outside the range
    double GetValue() const;     // what is typed, brought into the range; for no number, the value from before
    int GetInt() const { return qRound(GetValue()); }
    void SetText(const QString& text); // a number formatted by the caller, or nothing
    bool IsEmpty() const { return text().trimmed().isEmpty(); }
    void ChangeAmount(int steps);

    Validity IsValid() const { return IsValid(text()); }
    Validity IsValid(const QString& text) const;
    // Ends the edit by the policy and gives the value. Refusing, it takes the focus and throws a Failure.
    double Commit();

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }
    void stepBy(int steps) override;
    bool eventFilter(QObject* slider, QEvent* event) override;

signals:
    void ValueChanged(double value); // each new valid value: typed, stepped, clamped or set
    void TextEdited();               // each keystroke, valid or not: for an Apply button
    void Stepped();                  // by the spin buttons, arrow keys or wheel: no more typing is to come

protected:
    StepEnabled stepEnabled() const override;
    bool event(QEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;

private:
    bool Parse(const QString& text, double* value) const;
    bool Refuses() const; // what is typed now
    bool CanGrowIntoRange(const QString& text, double value) const;
    int DecimalsFor(double value) const;
    void Show(const QString& shown);
    void OnTextEdited(const QString& text);
    void MakeRoomForSuffix();
    void Announce(double value);

    double m_minimum, m_maximum;
    int m_decimals;
    bool m_whole = false;
    Policy m_policy;
    double m_step = 1;
    double m_committed = 0; // the value before the typing began
    double m_announced = 0;
    const char* m_outOfRangeKey = "ids_outofrange";
    const char* m_notANumberKey = "ids_outofrange";
    QLabel* m_suffix = nullptr;
};

// For a number in a field of another kind. Qt selects what is before the decimal point, or behind it.
void SelectAllByDoubleClick(QLineEdit* field);

// A field without spin buttons for any decimal number, such as a length. It refuses other texts with "ids_inputv".
CNumEdit* MakeRealNumberEdit(const QString& text = {});

// Commits the enabled number fields of a dialog or page; throws for the first that refuses. The OK of MakeOkCancel and
// the preference sheets do it by themselves.
void CommitNumbers(QWidget* parent);

// Makes a slider and a field follow each other. The slider gets the field's range, one position for each step; couple
// them after SetDelta. After a later SetRange, call MatchSlider. Once the slider was clicked, it has the arrow keys.
void CoupleSlider(CNumEdit* edit, QSlider* slider);
void MatchSlider(const CNumEdit* edit, QSlider* slider);
