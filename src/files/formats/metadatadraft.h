#pragma once

class Profile;
struct CMetadataStore;

// Changes of the metadata take effect at once, but last only for this run unless the user saves them. Until then they
// are kept in the settings as a draft, which takes precedence over the saved metadata.
void KeepMetadataDraft(const CMetadataStore& store, Profile& profile);
bool HasMetadataDraft(const Profile& profile);
void DropMetadataDraft(Profile& profile); // at the start of a run
