#pragma once

#include "base/edition.h"
#include "base/services.h"

#include <QString>
#include <span>
#include <vector>

// The metadata fields of a captured picture, and which of them the user wants written: in the capture data of
// image files and in the header of FITS files.

enum class MetadataKind { Text, Real, Latitude, Longitude };

// The constant part of a built-in field.
struct MetadataFieldInfo {
    enum Trait {
        Automatic = 1,    // the value comes from the capture
        InMicroscope = 2, // shown and kept in the microscope edition, too
        OffByDefault = 4, // there; in the astronomy edition all are on
    };

    const char* key = "";
    const char* exifName = "";    // empty: only in FITS files
    const char* fitsKeyword = ""; // empty: never there
    const char* textKey = "";     // of its description, may be empty
    MetadataKind kind = MetadataKind::Text;
    int traits = 0;

    bool Is(Trait trait) const { return traits & trait; }
};

struct TMetadataField : MetadataFieldInfo {
    bool enabled = false;
    QString value; // the user's; always empty where it is automatic
};

// A keyword of the user's own for FITS files.
struct TFitsKeyword {
    enum Type { Str, Int, Real };
    QString keyword;
    QString value;
    Type type = Str;
    bool enabled = true;
};

// The fields and keywords as the settings hold them. A plain value: who needs it reads it anew, and workers get a copy.
struct CMetadataStore {
    explicit CMetadataStore(const Edition& edition);   // the defaults
    explicit CMetadataStore(const Services& services); // with the user's settings

    void LoadFields(const Profile& profile);
    void LoadFitsKeywords(const Profile& profile);
    void SaveFields(Profile& profile) const;
    void SaveFitsKeywords(Profile& profile) const;

    // False, and nothing added, for a name that can't be one, that is taken, or that is structural.
    bool AddFitsKeyword(const TFitsKeyword& keyword);

    const TMetadataField& FindMetadataField(const QString& key) const; // of an unknown key: empty and off
    bool SetMetadataValue(const QString& key, const QString& value);   // false for automatic fields

    bool astronomy;
    std::vector<TMetadataField> fields;
    std::vector<TFitsKeyword> keywords;
    QString software; // the program and its version

private:
    void InitBuiltinFields();
};

std::span<const MetadataFieldInfo> BuiltinMetadataFields();

// A text of a number as files and the store have it, with a decimal point whatever the user's language.
std::optional<double> ParseReal(const QString& text);
