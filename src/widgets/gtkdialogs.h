#pragma once

#include <QFileDialog>

// GTK's file dialog, made to open and save just what is typed. Where GTK can't be had, the desktop's or Qt's own.
QFileDialog MakeGtkDialog(QWidget* parent, const QString& title, const QString& place, const QString& filter);

// Gives the keys to the one that is open, which Qt can't.
void FocusGtkDialog();
