#pragma once

class Profile;
struct CMetadataStore;

// Changes of the metadata hold from the moment they are made, but for this run only until the store is saved. So long
// they stand in the settings as a draft, which every store that is read prefers.
void KeepMetadataDraft(const CMetadataStore& store, Profile& profile);
bool HasMetadataDraft(const Profile& profile);
void DropMetadataDraft(Profile& profile); // at the start of a run
