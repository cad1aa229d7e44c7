/*
 * Turns a Mail into a MIME message and lets libcurl deliver it over SMTP. MailAddress splits and
 * checks an address when it is constructed, so the code that writes headers and recipient lists
 * can use the mailbox as it is. SendBySmtp builds the lists and the MIME parts before the transfer
 * and keeps them until it is over, because libcurl only points to them.
 */
#include "engine/web/smtp.h"

#include <algorithm>
#include <ctime>
#include <memory>

#include <curl/curl.h>
#include <fmt/core.h>

#include "engine/base/base64.h"
#include "engine/base/error.h"
#include "engine/base/text.h"
#include "engine/web/authorities.h"

namespace scenix {

namespace {

constexpr long kMostSeconds = 100;

using Lines = std::unique_ptr<curl_slist, decltype(&curl_slist_free_all)>;
using Parts = std::unique_ptr<curl_mime, decltype(&curl_mime_free)>;

// curl_slist_append copies the text and returns the head of the list, so the pointer is handed
// over and taken back for each text.
Lines MakeLines(const std::vector<std::string>& texts) {
  Lines lines(nullptr, &curl_slist_free_all);
  for (const std::string& text : texts)
    lines.reset(curl_slist_append(lines.release(), text.c_str()));
  return lines;
}

// Control characters and bytes beyond ASCII fail as well as the forbidden ones, so a text that
// passes can't break a header line.
bool IsPlain(std::string_view text, std::string_view forbidden) {
  return std::ranges::all_of(
      text, [&](char c) { return c >= ' ' && c < 0x7F && forbidden.find(c) == forbidden.npos; });
}

// Any text as words that a header can hold (RFC 2047); none of them ends inside a character.
std::string ToHeaderWords(std::string_view text, std::string_view forbidden, const char* between) {
  if (IsPlain(text, forbidden)) return std::string(text);
  // 39 bytes make 52 Base64 characters. Up to three more bytes, to complete a character, make it
  // 42 and 56; with the 12 characters around them a word has 68, within the 75 that RFC 2047
  // allows.
  constexpr size_t kWordBytes = 39;
  std::vector<std::string> words;
  for (size_t size = 0; !text.empty(); text.remove_prefix(size)) {
    // A cut moves on past UTF-8 continuation bytes: if a two-byte character lies at offsets 38 and
    // 39, size grows from 39 to 40.
    size = std::min(text.size(), kWordBytes);
    while (size < text.size() && (text[size] & 0xC0) == 0x80) ++size;
    words.push_back("=?utf-8?B?" + ToBase64(Bytes(text.begin(), text.begin() + size)) + "?=");
  }
  return Join(words, between);
}

std::string DateNow() {
  const std::time_t seconds = std::time(nullptr);
  std::tm time{};
  // UTC, to agree with the fixed +0000 in the format.
  gmtime_r(&seconds, &time);
  char text[64];
  return {text, std::strftime(text, sizeof text, "%a, %d %b %Y %H:%M:%S +0000", &time)};
}

// A line break followed by a space continues a header, so further recipients and further words of
// the subject go on lines of their own.
Lines MakeHeaders(const Mail& mail) {
  std::vector<std::string> recipients;
  for (const MailAddress& address : mail.to) recipients.push_back(address.ToHeader());
  return MakeLines({"Date: " + DateNow(), "From: " + mail.from.ToHeader(),
                    "To: " + Join(recipients, ",\r\n "),
                    "Subject: " + ToHeaderWords(mail.subject, "", "\r\n ")});
}

Parts MakeParts(CURL* curl, const Mail& mail) {
  Parts parts(curl_mime_init(curl), &curl_mime_free);
  // Adds a part with a copy of the text. Base64 lets UTF-8 pass servers that take only 7-bit text
  // and short lines.
  const auto add = [&](const std::string& text) {
    curl_mimepart* part = curl_mime_addpart(parts.get());
    curl_mime_data(part, text.data(), text.size());
    curl_mime_type(part, "text/plain; charset=utf-8");
    curl_mime_encoder(part, "base64");
    return part;
  };
  add(mail.body);
  for (const auto& [name, text] : mail.attachments) {
    curl_mime_filename(add(text), ToHeaderWords(name, "", " ").c_str());
  }
  return parts;
}

}  // namespace

MailAddress::MailAddress(const std::string& text) : mailbox_(Trim(text)) {
  if (const size_t open = mailbox_.rfind('<');
      open != std::string::npos && mailbox_.ends_with('>')) {
    name_ = Replace(Trim(mailbox_.substr(0, open)), "\"", "");
    mailbox_ = mailbox_.substr(open + 1, mailbox_.size() - open - 2);
  }
  // Exactly one @ with something on both sides. The mailbox goes unquoted into headers and SMTP
  // commands, so characters with a meaning there are refused.
  const std::vector<std::string> sides = Split(mailbox_, '@');
  if (sides.size() != 2 || sides[0].empty() || sides[1].empty() ||
      !IsPlain(mailbox_, " <>(),;:\"\\")) {
    throw Error(fmt::format("\"{}\" is no mail address", text));
  }
}

std::string MailAddress::ToHeader() const {
  if (name_.empty()) return mailbox_;
  // A name with one of these characters is encoded; a bare comma, for instance, would end the
  // address in a list.
  return fmt::format("{} <{}>", ToHeaderWords(name_, "<>(),;:@\\", " "), mailbox_);
}

void SendBySmtp(const MailServer& server, const Mail& mail) {
  // The host is pasted into a URL, so characters that would begin a path, a query, a fragment or
  // end a user name are refused. A colon passes, for the port.
  if (server.host.empty() || !IsPlain(server.host, " /?#@\\")) {
    throw Error(fmt::format("\"{}\" is no mail server", server.host));
  }
  // Declared before the parts, so that they are freed before the handle they were made for.
  const std::unique_ptr<CURL, decltype(&curl_easy_cleanup)> curl(curl_easy_init(),
                                                                 &curl_easy_cleanup);
  std::vector<std::string> mailboxes;
  for (const MailAddress& address : mail.to) mailboxes.push_back(address.GetMailbox());
  const Lines recipients = MakeLines(mailboxes);
  const Lines headers = MakeHeaders(mail);
  const Parts parts = MakeParts(curl.get(), mail);

  // libcurl copies the strings it is given, so temporaries are enough for those options.
  const auto set = [&](CURLoption option, auto value) {
    curl_easy_setopt(curl.get(), option, value);
  };
  set(CURLOPT_URL, ("smtp://" + server.host).c_str());
  set(CURLOPT_PROXY, "");
  set(CURLOPT_NOSIGNAL, 1L);
  set(CURLOPT_TIMEOUT, kMostSeconds);
  set(CURLOPT_USE_SSL, long{CURLUSESSL_TRY});
  Authorities::ApplyToTransfer(curl.get());
  if (!server.user.empty()) {
    set(CURLOPT_USERNAME, server.user.c_str());
    set(CURLOPT_PASSWORD, server.password.c_str());
  }
  set(CURLOPT_MAIL_FROM, mail.from.GetMailbox().c_str());
  set(CURLOPT_MAIL_RCPT, recipients.get());
  set(CURLOPT_HTTPHEADER, headers.get());
  set(CURLOPT_MIMEPOST, parts.get());
  // The buffer may stay empty, and then the general text for the code is used. It is taken off the
  // handle after the transfer because it goes out of scope before the handle is cleaned up.
  char reason[CURL_ERROR_SIZE] = {};
  set(CURLOPT_ERRORBUFFER, reason);
  const CURLcode code = curl_easy_perform(curl.get());
  set(CURLOPT_ERRORBUFFER, nullptr);
  if (code != CURLE_OK) {
    throw Error(fmt::format("can't send a mail through {}: {}", server.host,
                            reason[0] != 0 ? reason : curl_easy_strerror(code)));
  }
}

}  // namespace scenix
