#pragma once

#include "capture/pages/keyworddlgs.h"
#include "view/commands.h"

class QTreeWidget;
class QTreeWidgetItem;

// Which metadata captured pictures get, and the values that the user enters. The astronomy edition lists the user's own
// FITS keywords behind the built-in fields, and last a row that adds one. Changes take effect at once; Apply
// stores them for the next start.
class CMetadataPage : public CPreferencePage {
    Q_OBJECT
public:
    enum Column { kFits, kExif, kEnabled, kValue, kDescription };

    explicit CMetadataPage(Services& services);
    void Apply() override;

protected:
    void showEvent(QShowEvent*) override;

private:
    void FillFieldList();
    void DrawFieldRow(const QStringList& cells, std::optional<bool> enabled);
    void OnListClick(QTreeWidgetItem* item);
    void OnListDblClk(QTreeWidgetItem* item, int column);
    void EditValue(QTreeWidgetItem& item, QString& value, ValueKind kind);
    void AddKeyword();
    void OnListKeyDown();             // Delete
    TMetadataField* FieldAt(int row); // null for any other row
    TFitsKeyword* KeywordAt(int row); // likewise

    Profile& m_profile;
    CMetadataStore m_store;
    std::vector<TMetadataField*> m_shown; // the fields of this edition, by their rows
    QTreeWidget* m_list;
};
