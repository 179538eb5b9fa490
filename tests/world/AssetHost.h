#pragma once

#include "assets/AssetsLoader.h"
#include "runtime/data/Zip.h"
#include "runtime/net/Http.h"
#include "world/LoopbackServer.h"

#include <map>
#include <mutex>
#include <string>

// A local HTTP server for the game's assets. Tests can change the files on this server while the game runs. The destructor
// restores the previous AssetsLoader::assetHostSettings().
class AssetHost {
public:
    AssetHost() : server_([this](const std::string& request) { return handleRequest(request); }) { serve("/config.json", "{}"); }
    ~AssetHost() { hollyfen::AssetsLoader::assetHostSettings() = previousSettings_; }
    AssetHost(const AssetHost&) = delete;

    void serve(const std::string& path, std::string body, std::string status = "200 OK") {
        const std::lock_guard lock(mutex_);
        pages_[path] = {std::move(body), std::move(status)};
    }
    void publishArchive(const std::string& archive, const std::string& version, std::string bytes) {
        versions_[archive] = version;
        serve(pathOf(archive), std::move(bytes));
    }
    // Makes the server send only the first half of this archive, until the archive is published again.
    void truncateArchive(const std::string& archive) {
        const std::lock_guard lock(mutex_);
        pages_[pathOf(archive)].isTruncated = true;
    }
    std::string publishArchiveList(const std::string& pack) {
        std::string list = "<data><app v=\"1.3.60\"/><version v=\"" + pack + "\">";
        for (const auto& [name, version] : versions_) list += "<file name=\"" + name + "\" v=\"" + version + "\"/>";
        list += "</version></data>";
        serve(archiveFolder + "version.xml", list);
        return list;
    }
    int downloadCount(const std::string& archive) {
        const std::lock_guard lock(mutex_);
        return downloadCounts_[pathOf(archive)];
    }
    std::string url(const std::string& path) const { return server_.url(path); }

    static std::string createArchive(const std::string& name, const std::string& content) {
        return rt::zip::write({{name, content, false}});
    }

private:
    static inline const std::string archiveFolder = "/data/1.3.60//AND_HD/";
    static std::string pathOf(const std::string& archive) { return archiveFolder + rt::urlEncode(archive); }
    struct Page {
        std::string body, status;
        bool isTruncated = false;
    };
    std::string handleRequest(const std::string& request) {
        const std::lock_guard lock(mutex_);
        constexpr std::size_t pathStart = std::string_view("GET ").size();
        const std::string path = request.substr(pathStart, request.find_first_of("? ", pathStart) - pathStart);
        ++downloadCounts_[path];
        const auto found = pages_.find(path);
        if (found == pages_.end()) return LoopbackServer::createResponse("404 Not Found", "<html>not here</html>");
        const Page& page = found->second;
        std::string response = LoopbackServer::createResponse(page.status, page.body);
        if (page.isTruncated) response.erase(response.size() - page.body.size() / 2);
        return response;
    }

    const hollyfen::AssetsLoader::AssetHostSettings previousSettings_ = hollyfen::AssetsLoader::assetHostSettings();
    std::mutex mutex_;
    std::map<std::string, Page> pages_;
    std::map<std::string, int> downloadCounts_;
    std::map<std::string, std::string> versions_;
    LoopbackServer server_; // must be the last member, because its threads use the members above
};
