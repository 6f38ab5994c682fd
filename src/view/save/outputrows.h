#pragma once

#include <QWidget>

class CPathEdit;
class QComboBox;
class QFormLayout;
class QLabel;
class QLineEdit;
class Shell;

// The fields that say where automatic files go and how they are named, above a sample of the path. Images and
// recordings differ in their types, and in where the answers are kept.
class OutputRows : public QWidget {
    Q_OBJECT
public:
    void AddField(const QString& label, QWidget* field); // of the caller's, above the sample

signals:
    void Changed();

protected:
    OutputRows(Shell& shell, const QStringList& types);
    virtual QString SampleFile() const = 0; // the name that the next file would get
    void UpdateSample();

    QString Title() const;
    const char* TitleProblem() const; // see FileNameProblem
    bool IsNumbered() const;
    QString
    ValidateFolderEdit(); // makes the folder and checks the prefix; throws a Failure, with the focus on the field

    Shell& m_shell;
    QFormLayout* m_form;
    CPathEdit* m_folderEdit;
    QComboBox* m_subfolder; // the data of its items is their subfolderMode
    QLineEdit* m_prefix;
    QComboBox* m_nameFormat;
    QComboBox* m_type;

private:
    QLabel* m_sample;
};
