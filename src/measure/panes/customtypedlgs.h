#pragma once

#include "measure/panes/definitionlistdlg.h"

class QLineEdit;
class QListWidget;

// The editors of custom object types, columns and rows. Calculations go with what they refer to.

class CMeatypeDlg : public CDefinitionsDlg {
    Q_OBJECT
public:
    CMeatypeDlg(QWidget* parent, CustomDefinitions& definitions);

private:
    std::vector<QStringList> Rows() const override;
    void OnAdd() override;
    void OnDelete(size_t row) override;
};

// A new object type: its name, and its members in the order in which they are drawn.
class CAddMeatypeDlg : public CListEditDlg {
    Q_OBJECT
public:
    CAddMeatypeDlg(QWidget* parent, const DefinitionSet& definitions); // whose names are taken
    QString Name() const;
    const std::vector<MeasureMode>& Members() const { return m_members; }
    void accept() override;

private:
    std::vector<QStringList> Rows() const override;
    void OnAdd() override;
    void OnDelete(size_t row) override;
    void FillList() override;

    const DefinitionSet& m_definitions;
    std::vector<MeasureMode> m_members;
    QLineEdit* m_name;
};

// Chooses one member.
class CLuaobjDlg : public QDialog {
    Q_OBJECT
public:
    explicit CLuaobjDlg(QWidget* parent);
    MeasureMode Mode() const;

private:
    QListWidget* m_list;
};

class CColtypeDlg : public CDefinitionsDlg {
    Q_OBJECT
public:
    CColtypeDlg(QWidget* parent, CustomDefinitions& definitions);

private:
    std::vector<QStringList> Rows() const override;
    void OnAdd() override;
    void OnDelete(size_t row) override;
};

class CRowtypeDlg : public CDefinitionsDlg {
    Q_OBJECT
public:
    CRowtypeDlg(QWidget* parent, CustomDefinitions& definitions);

private:
    std::vector<QStringList> Rows() const override;
    void OnAdd() override;
    void OnDelete(size_t row) override;
};
