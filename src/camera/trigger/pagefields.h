#pragma once

#include <QString>
#include <initializer_list>
#include <optional>

class CNumEdit;
class QComboBox;

// The controls that the pages of the trigger sheet share.

QComboBox* MakeKeyList(const char* name, std::initializer_list<const char*> keys); // of "ids_" texts

// A whole number that is refused outside its range. With a text for it, the field may stay empty.
CNumEdit* MakeWholeField(const char* name, int minimum, int maximum, int maxLength, const QString& whenEmpty = {});
void AllowEmpty(CNumEdit* field, int maxLength, const QString& whenEmpty);
std::optional<double> CommitUnlessEmpty(CNumEdit* field); // throws a Failure
