/*
 * Tests WWW against a local server, a local file and Lua scripts. The cases cover what is left of
 * a failed download, what a read returns before the end, how headers are parsed, and which
 * certificates AcceptAllCert takes.
 */
#include "net/http/www.h"

#include "engine/base/file.h"
#include "engine/base/test_folder.h"
#include "engine/draw/texture.h"
#include "engine/lua/lua_env.h"
#include "net/test_network.h"

namespace Druv::Base {
namespace {

using testing::HasSubstr;

class Www : public NetworkTest {
 protected:
  // The server lives only in this function, so the wait for IsDone has to come before the return.
  scenix::SharedRef<WWW> Fetch(const Answer& answer) {
    const scenix::TestServer server([&](const Request&) { return answer; });
    const auto www = std::make_shared<WWW>(server.Url("/"), 30);
    EXPECT_TRUE(RunUntil([&] { return www->IsDone(); }));
    return www;
  }
};

TEST_F(Www, AnErrorStatusKeepsItsBodyButACutConnectionDoesNot) {
  const auto missing = Fetch({.status = 417, .body = "why"});
  EXPECT_EQ(missing->error(), "417 Expectation Failed");
  EXPECT_EQ(missing->text(), "why");
  EXPECT_EQ(*missing->responseHeaders()->Find("Status"), "HTTP/1.1 417 Expectation Failed");
  // 304 is outside the 2xx range, yet counts as no error.
  EXPECT_EQ(Fetch({.status = 304})->error(), std::nullopt);

  // The connection ends after 4 of 10 bytes, and the part that came is not handed out.
  const auto cut = Fetch({.body = "0123456789", .cutAfter = 4});
  EXPECT_TRUE(cut->error());
  EXPECT_EQ(cut->text(), "");
  EXPECT_FALSE(cut->texture());
}

TEST_F(Www, OnlyALocalFileIsWaitedFor) {
  // The answer stalls after its first byte, so the reads below meet an unfinished download: they
  // return empty values and log instead of waiting.
  const scenix::TestServer server(
      [](const Request&) { return Answer{.body = "ab", .holdAfter = 1}; });
  WWW early(server.Url("/"), 30);
  EXPECT_TRUE(early.bytes().empty() && early.responseHeaders()->Empty() && !early.error());
  EXPECT_THAT(Log(), HasSubstr("has not completed the download yet"));

  const scenix::TestFolder folder;
  scenix::WriteFileAtomic(folder / "a.png", scenix::Create<scenix::Texture>(5, 3)->EncodePng());
  const std::string url = "file://" + (folder / "a.png").string();
  // Nothing polls IsDone here: the read itself has to wait for the file.
  EXPECT_EQ(WWW(url, 30).texture()->GetWidth(), 5);
  // The file is a PNG, so reading it as a bundle gives null and sets the error.
  WWW noBundle(url, "name", "hash", 0);
  EXPECT_FALSE(noBundle.assetBundle());
  EXPECT_EQ(noBundle.error(), "what arrived is no such bundle");
}

TEST_F(Www, ScriptsMakeOneThatStartsNothing) {
  EXPECT_NO_THROW(scenix::LuaEnv().Run(R"(
    local www = CS.Druv.Base.WWW()
    assert(www.isDone and www.lastProcess == 0)
    assert(not pcall(CS.Druv.Base.WWW, "http://127.0.0.1:9/"), "an address needs its time-out")
  )"));
}

// Names match in any case and repeated ones are joined by a comma, while the line without a colon
// is skipped. That leaves two entries, the status line and Set-Cookie.
TEST_F(Www, HeadersAreParsedAndFlattened) {
  EXPECT_NO_THROW(scenix::LuaEnv().Run(R"(
    local WWW = CS.Druv.Base.WWW
    local headers = WWW.ParseHTTPHeaderString "HTTP/1.1 200 OK\r\nSet-Cookie: a\r\nnone\r\nset-cookie: b"
    assert(headers["Set-Cookie"] == "a,b" and headers.status == "HTTP/1.1 200 OK" and #headers == 2)
    assert(table.concat(WWW.FlattenedHeadersFrom(headers), "|") == "STATUS|HTTP/1.1 200 OK|SET-COOKIE|a,b")
  )"));
  EXPECT_THROW(WWW::ParseHTTPHeaderString(std::nullopt), scenix::Error);
}

TEST_F(Www, ACertificateIsAcceptedOnlyForItsHost) {
  const auto context = scenix::TestAuthority::Get().MakeServerContext("cdn.test");
  X509* certificate = SSL_CTX_get0_certificate(context.get());
  // Without an output pointer i2d_X509 only returns the encoded length.
  scenix::Bytes data(i2d_X509(certificate, nullptr));
  // i2d_X509 moves the pointer it is given past the bytes written, so it gets a copy.
  uint8_t* next = data.data();
  i2d_X509(certificate, &next);
  EXPECT_TRUE(AcceptAllCert("cdn.test").ValidateCertificate(data));
  EXPECT_FALSE(AcceptAllCert("other.test").ValidateCertificate(data));
  EXPECT_FALSE(AcceptAllCert().ValidateCertificate(data));
  // A certificate ends with its signature, so the host name still fits and only the signature is
  // damaged.
  data.back() ^= 1;
  EXPECT_FALSE(AcceptAllCert("cdn.test").ValidateCertificate(data));
}

}  // namespace
}  // namespace Druv::Base
