#pragma once

#include "measure/document/measuredoc.h"
#include "widgets/dialogs.h"

class CListCtrlCy;
class QComboBox;

QString GetBackgroundLayerName(); // of the row that stands for the image itself

// The name of a new layer, or the new name of one. It may be empty.
class CLayerNameDlg : public CNameDlg {
    Q_OBJECT
public:
    CLayerNameDlg(QWidget* parent, const CMeasureDoc& doc, const QString& current = {});
    void accept() override; // asks about a name that is in use; No cancels

private:
    QStringList m_namesInUse;
};

// Shows and hides several layers at once.
class CLayerManageDlg : public QDialog {
    Q_OBJECT
public:
    CLayerManageDlg(QWidget* parent, CMeasureDoc& doc);
    void accept() override;

private:
    CMeasureDoc& m_doc;
    CListCtrlCy* m_list;
};

// Chooses one layer.
class CLayerChoiceDlg : public QDialog {
    Q_OBJECT
public:
    int Layer() const; // -1: the background

protected:
    CLayerChoiceDlg(QWidget* parent, const CMeasureDoc& doc, const QString& title);
    QComboBox* m_layers;
};

class CLayerCurrentDlg : public CLayerChoiceDlg {
    Q_OBJECT
public:
    CLayerCurrentDlg(QWidget* parent, const CMeasureDoc& doc);
};

class CLayerDeleteDlg : public CLayerChoiceDlg {
    Q_OBJECT
public:
    CLayerDeleteDlg(QWidget* parent, const CMeasureDoc& doc);
};
