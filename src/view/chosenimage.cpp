#include "view/chosenimage.h"

#include "view/imagelist.h"
#include "view/scopeview.h"
#include "view/stillimage.h"

ChosenImage ChosenImage::OfView(CScopeView& view, int selectionOrder)
{
    ChosenImage chosen{.view = &view,
                       .title = NameOf(view),
                       .size = view.Source().Size(),
                       .scale = view.Source().Scale(),
                       .selectionOrder = selectionOrder};
    if (const StillImage* still = view.Still()) {
        chosen.path = still->Path();
        chosen.bitCount = still->Image().BitCount();
        chosen.load = [loaded = LoadedImage{still->Image(), still->Info()}](Progress&) { return loaded; };
    }
    return chosen;
}
