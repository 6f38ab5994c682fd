#include "widgets/gtkdialogs.h"

#include "widgets/dialogplace.h"
#include "widgets/icons.h"

#include <QApplication>
#include <QScopedValueRollback>
#include <private/qguiapplication_p.h>
#include <qpa/qplatformtheme.h>
#include <qpa/qplatformthemefactory_p.h>
#include <typeinfo>

#pragma push_macro("signals") // GLib has a field of this name
#undef signals
#include <gtk/gtk.h>
#pragma pop_macro("signals")

using namespace Qt::StringLiterals;

// Its header would bring X11's macros, such as None.
extern "C" GdkWindow* gdk_x11_window_foreign_new_for_display(GdkDisplay* display, unsigned long window);
extern "C" GdkWindow* gdk_x11_window_lookup_for_display(GdkDisplay* display, unsigned long window);
extern "C" GType gdk_x11_display_get_type();

// Qt would read each selected file for a preview, on the window's thread.
static void LeaveOutPreview(GtkFileChooser* dialog)
{
    gtk_file_chooser_set_preview_widget_active(dialog, FALSE);
    const guint preview = g_signal_lookup("update-preview", GTK_TYPE_FILE_CHOOSER);
    if (const gulong reader = g_signal_handler_find(dialog, G_SIGNAL_MATCH_ID, preview, 0, nullptr, nullptr, nullptr))
        g_signal_handler_disconnect(dialog, reader);
}

// GTK selects a name only up to its dot, and none that comes with another type: who typed one would get both. And it
// would drop a list of the names that are there over the folders.
static void PrepareNewName(GtkWindow* dialog)
{
    GtkWidget* const name = gtk_window_get_focus(dialog);
    GtkEntryCompletion* const completion = GTK_IS_ENTRY(name) ? gtk_entry_get_completion(GTK_ENTRY(name)) : nullptr;
    if (!completion) return;
    gtk_editable_select_region(GTK_EDITABLE(name), 0, -1);
    gtk_entry_completion_set_popup_completion(completion, FALSE);
}

// Whether GTK is to search: for a recent file, or where the user has begun to. In dialogs for folders, its field would
// make a folder of a mistyped name, and in those for saving, lose the name that is there.
static bool IsSearching(GtkFileChooser* files)
{
    gboolean hasBegun = FALSE;
    g_object_get(files, "search-mode", &hasBegun, nullptr);
    g_autofree char* folder = gtk_file_chooser_get_current_folder(files);
    return hasBegun || !folder || gtk_file_chooser_get_action(files) != GTK_FILE_CHOOSER_ACTION_OPEN;
}

// An input method tells, since some letters begin with a dead key or a shortcut.
static bool IsLetter(GdkEventKey* key)
{
    static GtkIMContext* const letters = gtk_im_context_simple_new();
    const bool isLetter = gtk_im_context_filter_keypress(letters, key);
    gtk_im_context_reset(letters);
    return isLetter && key->keyval != GDK_KEY_space; // that presses buttons
}

// GTK would search for what is typed beside its fields, and open the first file that has it anywhere in its name. So
// its field for the name takes that.
static gboolean TypeName(GtkFileChooser* files, GdkEventKey* key)
{
    if (IsSearching(files) || !IsLetter(key)) return FALSE;
    g_signal_emit_by_name(files, "location-popup", "");
    GtkWidget* const name = gtk_window_get_focus(GTK_WINDOW(gtk_widget_get_toplevel(GTK_WIDGET(files))));
    gtk_widget_realize(name); // it may not be seen yet
    return gtk_widget_event(name, reinterpret_cast<GdkEvent*>(key));
}

// GTK completes the beginning of a name when it has read the folder. That would change the name of a new file. And
// where none is begun, it would add what all names have in common, and Return take (and make) that.
static gboolean KeepsWhatIsTyped(GtkEntryCompletion*, const char*, GtkEntry* entry)
{
    GtkWidget* const dialog = gtk_widget_get_toplevel(GTK_WIDGET(entry));
    const QByteArray typed = gtk_entry_get_text(entry);
    return gtk_file_chooser_get_action(GTK_FILE_CHOOSER(dialog)) == GTK_FILE_CHOOSER_ACTION_SAVE || typed.isEmpty() ||
           typed.endsWith('/');
}

// GTK has a setting for that, but on GNOME, Qt takes the program's colours from there.
static void TakeDarkColors(GtkWidget* widget)
{
    g_autofree char* theme = nullptr;
    g_object_get(gtk_settings_get_default(), "gtk-theme-name", &theme, nullptr);
    GtkStyleProvider* const colors = GTK_STYLE_PROVIDER(gtk_css_provider_get_named(theme, "dark"));
    gtk_style_context_add_provider(gtk_widget_get_style_context(widget), colors, GTK_STYLE_PROVIDER_PRIORITY_SETTINGS);
}

// The time of the click that closes the dialog would be too early for some window managers.
static void FocusWindowBehind(GtkWidget* dialog)
{
    const QWidget* const shown = QApplication::activeModalWidget();
    if (!shown || !shown->parentWidget()) return;
    g_autoptr(GdkWindow) behind = gdk_x11_window_foreign_new_for_display(gtk_widget_get_display(dialog),
                                                                         shown->parentWidget()->window()->winId());
    if (behind) gdk_window_focus(behind, GDK_CURRENT_TIME);
}

void FocusGtkDialog()
{
    g_autoptr(GList) windows = gtk_window_list_toplevels();
    for (const GList* each = windows; each; each = each->next)
        if (GTK_IS_DIALOG(each->data) && gtk_widget_get_visible(GTK_WIDGET(each->data)))
            gdk_window_focus(gtk_widget_get_window(GTK_WIDGET(each->data)), GDK_CURRENT_TIME);
}

// Xfce would give the dialog's keys to a floating pane.
static void HideDialog(GtkWidget* dialog)
{
    GdkWindow* const withKeys = gdk_x11_window_lookup_for_display(gtk_widget_get_display(dialog), WindowWithKeys());
    const bool hasKeys = withKeys && withKeys == gtk_widget_get_window(dialog);
    g_signal_chain_from_overridden_handler(dialog);
    if (hasKeys) FocusWindowBehind(dialog);
}

static gboolean PrepareShown(GSignalInvocationHint*, guint, const GValue* values, void*)
{
    void* const shown = g_value_get_object(values);
    if (IsDark()) TakeDarkColors(GTK_WIDGET(shown));
    if (GTK_IS_FILE_CHOOSER_DIALOG(shown)) {
        LeaveOutPreview(GTK_FILE_CHOOSER(shown));
        PrepareNewName(GTK_WINDOW(shown));
        g_signal_connect(shown, "notify::filter", G_CALLBACK(PrepareNewName), nullptr); // after Qt has heard of it
    }
    if (GTK_IS_FILE_CHOOSER_WIDGET(shown)) g_signal_connect(shown, "key-press-event", G_CALLBACK(TypeName), nullptr);
    GtkEntryCompletion* const completion = GTK_IS_ENTRY(shown) ? gtk_entry_get_completion(GTK_ENTRY(shown)) : nullptr;
    if (completion) {
        gtk_entry_completion_set_popup_single_match(completion, TRUE); // else Down would leave it for the first file
        g_signal_connect(completion, "insert-prefix", G_CALLBACK(KeepsWhatIsTyped), shown);
    }
    return TRUE; // for the next one, too
}

// Nothing without a display, where GTK would end the program, or where Qt's part for it is missing.
static QPlatformTheme* LoadGtk()
{
    const QString display = QGuiApplication::platformName();
    if (!(display == u"xcb"_s || display.startsWith(u"wayland"_s))) return nullptr;
    if (!gtk_settings_get_default()) gtk_disable_setlocale(); // it would put commas into the numbers of files
    // Many desktops have it already. It would no longer hear of their new colours if there were a second one.
    QPlatformTheme* theme = QGuiApplicationPrivate::platform_theme;
    if (!theme || !QByteArrayView(typeid(*theme).name()).contains("QGtk3Theme"))
        theme = QPlatformThemeFactory::create(u"gtk3"_s);
    if (!theme) return nullptr;
    g_type_class_ref(GTK_TYPE_BUTTON); // what follows needs these classes to be there
    g_signal_add_emission_hook(g_signal_lookup("show", GTK_TYPE_WIDGET), 0, PrepareShown, nullptr, nullptr);
    // On Wayland, either of both toolkits may still be on X11.
    if (display == u"xcb"_s && G_TYPE_CHECK_INSTANCE_TYPE(gdk_display_get_default(), gdk_x11_display_get_type()))
        g_signal_override_class_handler("hide", GTK_TYPE_FILE_CHOOSER_DIALOG, G_CALLBACK(HideDialog));
    // After Return, the dialog would stay for half a second to show its button pressed. So no button does.
    g_signal_override_class_handler("activate", GTK_TYPE_BUTTON, G_CALLBACK(gtk_button_clicked));
    return theme;
}

QFileDialog MakeGtkDialog(QWidget* parent, const QString& title, const QString& place, const QString& filter)
{
    static QPlatformTheme* const gtk = LoadGtk();
    // A new dialog takes the desktop's from this. All else, such as fonts and keys, stays as the desktop has it.
    QPlatformTheme*& theme = QGuiApplicationPrivate::platform_theme;
    const QScopedValueRollback desktops(theme, gtk ? gtk : theme);
    return QFileDialog(parent, title, place, filter);
}
