#include <gmock/gmock.h>

#include "engine/base/Log.h"
#include "game/lib/CompressionUtil.h"
#include "game/lib/StringSerializationApi.h"
#include "game/uplink/Backend.h"
#include "game/uplink/Messages.h"

namespace game {
namespace {

std::string WrittenPayload(RequestType type, std::shared_ptr<RequestData> payload) {
    RequestBundle bundle{.Id = 3, .SaveId = "home:1", .Pw = "0badf00d", .Version = 347, .Requests = {}};
    bundle.Requests.push_back({.Type = type, .Id = 7, .Payload = std::move(payload)});
    const std::string text = CompressionUtil::DecompressFromBase64(Messages::Pack(bundle));
    const std::string before = R"({"Id":3,"SaveId":"home:1","Pw":"0badf00d","Version":347,"Requests":[{"Type":")" +
                               ToString(type) + R"(","Id":7,"Payload":)";
    EXPECT_TRUE(text.starts_with(before)) << text;
    EXPECT_TRUE(text.ends_with("}]}")) << text;
    return text.substr(before.size(), text.size() - before.size() - 3);
}

TEST(MessagesTests, RequestsAreWrittenAsTheBackendReadsThem) {
    EXPECT_EQ(WrittenPayload(RequestType::LoadGame, std::make_shared<RequestData>()), "{}");

    LoginRequestData login;
    login.AppVersion = "1.0";
    login.SentTimestamp = engine::DateTimeOffset::FromUnixSeconds(1);
    EXPECT_EQ(WrittenPayload(RequestType::Login, std::make_shared<LoginRequestData>(login)),
              R"({"AppVersion":"1.0","$type":"Code.Uplink.LoginRequestData"})");

    SaveGameRequestData save;
    save.SaveGame = "H4s";
    save.Country = "DE";
    EXPECT_EQ(WrittenPayload(RequestType::SaveGame, std::make_shared<SaveGameRequestData>(save)),
              R"({"SaveGame":"H4s","Land":0,"Prestige":0.0,"DeviceName":"","DeviceId":"","LastSaveVersionId":"",)"
              R"("SaveName":null,"RequestId":"","Cnt":"DE","ACCD":null,"ACCT":null,"ACCV":0,)"
              R"("$type":"Code.Uplink.SaveGameRequestData"})");

    ErrorSaveRequestData report;
    report.ErrorType = ErrorSaveRequestData::Type::GovernorEasy;
    report.Data = {{"price", 2.5}};
    const std::string written = WrittenPayload(RequestType::ErrorSave, std::make_shared<ErrorSaveRequestData>(report));
    EXPECT_NE(written.find(R"("ErrorType":"GovernorEasy")"), std::string::npos);
    EXPECT_NE(written.find(R"("TimeOfError":"0001-01-01T00:00:00.0000000+00:00")"), std::string::npos);
    EXPECT_NE(written.find(R"("Data":{"price":{"$content":2.5,"$type":"System.Double"}})"), std::string::npos);
}

TEST(MessagesTests, AnswersAreReadByTheirTagAndForgiveWhatIsUnknownOrMissing) {
    const ResponseBundle bundle = Messages::UnpackResponses(CompressionUtil::CompressToBase64(R"({
        "Id": 3, "Version": "x", "News": [1], "ServerTime": "2025-03-01T17:05:00.0000000+01:00", "Responses": [
        {"Id": 7, "Payload": {"VersionCode": "v", "Extra": {}, "Checkpoint": {"CpId": 4},
                              "$type": "Code.Uplink.SaveGameResponseData"}},
        {"Id": 8, "Payload": {"SaveGame": "x"}},
        {"Id": 9, "Payload": {"Error": "NotFound", "$type": "Code.Uplink.LoadGameResponseData"}}]})"));
    ASSERT_TRUE(bundle.Responses);
    const auto* save = dynamic_cast<SaveGameResponseData*>(bundle.Responses->at(0).Payload.get());
    ASSERT_TRUE(save);
    EXPECT_EQ(save->VersionCode, "v");
    EXPECT_EQ(save->Checkpoint->CpId, 4);
    EXPECT_EQ(save->ConflictedSaveTime, engine::DateTimeOffset());
    EXPECT_EQ(typeid(*bundle.Responses->at(1).Payload), typeid(ResponseData));
    const auto* load = dynamic_cast<LoadGameResponseData*>(bundle.Responses->at(2).Payload.get());
    ASSERT_TRUE(load);
    EXPECT_EQ(load->Error, LoadGameResponseData::ErrorCode::NotFound);

    EXPECT_FALSE(Messages::UnpackResponses(CompressionUtil::CompressToBase64("{}")).Responses);
    for (const char* text : {"", "[", R"({"Responses":[{"Payload":{"$type":"Code.Uplink.LoginRequestData"}}]})"}) {
        EXPECT_THROW(Messages::UnpackResponses(CompressionUtil::CompressToBase64(text)), std::exception) << text;
    }
}

/// Whoever asked only hears that no answer came.
TEST(MessagesTests, TellWhichRequestCannotBeWritten) {
    struct Unlisted : RequestData {};
    std::string logged;
    const auto hook = engine::Log::Hook([&](const engine::Log::Entry& entry) { logged += entry.text; });
    RequestBundle bundle;
    bundle.Requests.push_back({.Type = RequestType::LoadGame, .Id = 1, .Payload = std::make_shared<Unlisted>()});
    EXPECT_THROW(Messages::Pack(bundle), std::exception);
    EXPECT_THAT(logged, testing::HasSubstr("Unlisted"));
}

TEST(MessagesTests, AnIdentityFollowsFromItsSecret) {
    const std::string secret = "00112233445566778899aabbccddeeff";
    EXPECT_TRUE(Identity::IsSecret(secret));
    EXPECT_FALSE(Identity::IsSecret(secret + "0"));
    EXPECT_FALSE(Identity::IsSecret("00112233445566778899AABBCCDDEEFF"));
    // printf 00112233445566778899aabbccddeeff | sha256sum
    EXPECT_EQ(Identity::Of(secret), "home:5947d7c3-3d78-3f94-b3b4-c1a96ebc8991");
}

}  // namespace
}  // namespace game
