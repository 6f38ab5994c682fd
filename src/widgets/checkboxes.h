#pragma once

class QAbstractItemView;

// The check box of a cell that holds nothing else stands in its middle.
void CenterCheckBoxes(QAbstractItemView& list);
