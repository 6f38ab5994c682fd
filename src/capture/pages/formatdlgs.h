#pragma once

#include <QDialog>

class CRawHeaderEdit;
class Profile;
class QComboBox;
class QFormLayout;

// Byte order and padding of samples with more than 8 bits in a file format. OK stores the choice for all files to come.
class CSampleLayoutDlg : public QDialog {
    Q_OBJECT
protected:
    CSampleLayoutDlg(QWidget* parent, Profile& profile, const QString& title);
    QComboBox* AddByteOrder(bool bigEndian, bool byDefault);
    QComboBox* AddZeroPadding(bool lowOrder);
    void AddAsDefaults();
    void AddButtons(); // ends the constructor

    Profile& m_profile;
    QFormLayout* m_form;

signals:
    void OnDefaults();
};

class CFitsDlg : public CSampleLayoutDlg {
public:
    CFitsDlg(QWidget* parent, Profile& profile);
    void accept() override;

private:
    QComboBox* m_zeroPadding;
};

class CSerDlg : public CSampleLayoutDlg {
public:
    CSerDlg(QWidget* parent, Profile& profile);
    void accept() override;

private:
    QComboBox* m_byteOrder;
    QComboBox* m_zeroPadding;
};

class CRawDlg : public CSampleLayoutDlg {
public:
    CRawDlg(QWidget* parent, Profile& profile);
    void accept() override;

private:
    QComboBox* m_byteOrder;
    QComboBox* m_zeroPadding;
    CRawHeaderEdit* m_header;
};

// Asks for the codec and the bitrate of the MP4 recordings to come.
void trelm_record_options(QWidget* parent, Profile& profile);
