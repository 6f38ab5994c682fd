#pragma once

#include "platform/trelm/taps.h"

#include <atomic>
#include <map>

// A feature that the library adds to a camera without it, such as flipping the picture. To everybody else its options
// and interfaces are the camera's own, and its work comes before all taps.
class LibraryPart : public CameraPart {
public:
    using Notify = std::function<void(const CameraEvent&)>;

    // On the camera's thread, for every frame and still.
    virtual void Process(CameraFrame& frame, TapPicture kind, const Notify& notify) = 0;

    struct Option {
        explicit Option(const OptionRange& values) : range(values), value(values.defaultValue) {}
        const OptionRange range;
        std::atomic<OptionValue> value;
    };
    Option* Find(CameraOptionCode option); // null when it isn't one of this part's

protected:
    void AddOption(CameraOptionCode option, const OptionRange& range); // in the constructor
    OptionValue Value(CameraOptionCode option);                        // 0 for one that wasn't added

private:
    std::map<CameraOptionCode, Option> m_options;
};

// Each gives null for a camera that doesn't need the part. A new one is a row in librarycamera.cpp.
using LibraryPartMaker = std::unique_ptr<LibraryPart>(ISarnixCamera& camera);
LibraryPartMaker MakeLibraryCorrections;
LibraryPartMaker MakePictureSwitches;

// The camera with all parts that it needs; itself when it needs none.
std::shared_ptr<ISarnixCamera> WithLibraryParts(std::shared_ptr<ISarnixCamera> camera);
