#pragma once

#include "app/Main.h"
#include "assets/Res.h"
#include "data/LocationList.h"
#include "data/SeedPacksList.h"
#include "data/ShopListItems.h"
#include "runtime/SteppedApp.h"
#include "runtime/data/Json.h"
#include "runtime/store/Files.h"

#include <fstream>
#include <sstream>

inline std::string embeddedFile(const std::string& name) {
    const auto text = rt::programFiles().read("data/" + name); // the build has copied this file into the program's folder
    EXPECT_TRUE(text) << "the file data/" << name << " is missing in the build";
    return text.value_or("");
}

inline rt::Value embeddedJson(const std::string& name) {
    std::string error;
    const auto parsed = rt::json::parse(embeddedFile(name), &error);
    EXPECT_TRUE(parsed) << "the file data/" << name << " is invalid: " << error;
    return parsed.value_or(rt::Value());
}

// Base class of tests that need the game's data. Loads the levels, the locations and everything that is for sale.
class EmbeddedData : public SteppedApp {
protected:
    EmbeddedData() {
        Res::levels = embeddedFile("levels.json");
        const rt::Value locations = embeddedJson("locations.json");
        Main::MAX_LOC_AVAILABLE = int(locations.size());
        LocationList::getInstance().initList(locations);
        Main::MAX_LVL_AVAILABLE = LocationList::maxLevel;
        SeedPacksList::initList(embeddedJson("coin_packs.json"));
        rt::Value items = rt::Value::list();
        const rt::Value boosters = embeddedJson("boosters.json");
        for (const auto& [id, item] : boosters.members()) items.push(item);
        ShopListItems::getInstance().initList(items);
    }

    using Res = hollyfen::Res;
    using Main = hollyfen::Main;
    using LocationList = hollyfen::LocationList;
    using SeedPacksList = hollyfen::SeedPacksList;
    using ShopListItems = hollyfen::ShopListItems;
};
