#pragma once

#include "Project.h"
#include "runtime/store/DataStores.h"
#include "runtime/store/Files.h"

#include <filesystem>
#include <gtest/gtest.h>
#include <unistd.h>

// Gives each test its own storage folder.
class TemporaryStorage : public testing::Test {
protected:
    TemporaryStorage() : folder(scratchPath("storage")) { rt::setStorageFolder(folder); }
    ~TemporaryStorage() override {
        rt::finishFileWrites();
        rt::closeDataStores();
        std::filesystem::remove_all(folder);
    }

    const std::filesystem::path folder;
};
