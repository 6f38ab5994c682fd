/*
 * Enters the top-level menus and the submenus of the image menu into the command table.
 */
#include "view/register.h"

#include "view/commands.h"

void RegisterMenus(CommandTable& table)
{
    // A fourth value makes a row a submenu and names the menu that holds it, whose own row comes
    // earlier. The numbers leave gaps, as from 500 to 800.
    for (const MenuRow& row : {
             MenuRow{"file", "ids_menufile", 100},
             MenuRow{"edit", "ids_menuedit", 200},
             MenuRow{"view", "ids_menuview", 300},
             MenuRow{"image", "ids_menuimage", 400},
             MenuRow{"image.mode", "ids_menumode", 10, "image"},
             MenuRow{"image.adjust", "ids_menuadjust", 20, "image"},
             MenuRow{"image.rotate", "ids_menurotate", 100, "image"},
             MenuRow{"image.filter", "ids_menufilter", 200, "image"},
             MenuRow{"image.analyze", "ids_menuanalyze", 300, "image"},
             MenuRow{"process", "ids_menuprocess", 500},
             MenuRow{"options", "ids_menuoptions", 800},
             MenuRow{"window", "ids_menuwindow", 900},
             MenuRow{"help", "ids_menuhelp", 1000},
         })
        table.Add(row);
}
