/*
 * Runs a provider twice over one folder and talks to it with Python's clients, which find it
 * through its ports file. The first run reads the samples, deletes them, sends a mail and posts an
 * article; the second must show just what that left behind.
 */
#include "samples/provider/provider.h"

#include "testkit/ask_python.h"
#include "testkit/test_folder.h"

namespace samples {
namespace {

// Python's clients stand in for a mail program here, so that the provider isn't only tried against our own.
TEST(SampleProvider, ServesOtherClientsAndKeepsItsState) {
  const TestFolder folder;
  const std::string prelude = R"(
import warnings; warnings.simplefilter("ignore")
import email, nntplib, poplib, smtplib, sys
pop, smtp, nntp = map(int, open(sys.argv[1]).read().split())
box = poplib.POP3("127.0.0.1", pop); box.user("ann"); box.pass_("secret")
mail = [email.message_from_bytes(b"\n".join(box.retr(n + 1)[1])) for n in range(box.stat()[0])]
news = nntplib.NNTP("127.0.0.1", nntp)
print(len(mail), sum(len(part.defects) for m in mail for part in m.walk()), mail[0]["Subject"], news.group("comp.text.tex")[1])
)";
  {
    const Provider provider(folder.path(), Provider::Contents::kSamples, {{"RCPT TO:<nobody", "550 Unknown"}});
    // sendmail returns the refused recipients, here the one that the fault rejects. The mail still
    // goes to the other.
    EXPECT_EQ(AskPython(prelude + R"(
for n in range(len(mail)): box.dele(n + 1)
box.quit()
print(*smtplib.SMTP("127.0.0.1", smtp).sendmail("ann@example.com", ["nobody@example.org", "ben@example.org"], "Subject: Hi\n\n.\n"))
news.post([b"Newsgroups: comp.text.tex", b"Subject: Hello", b"", b"Text"])
)",
                        {folder.Path("ports")}),
              "20 0 Welcome to Larkmoor 0\nnobody@example.org\n");
  }
  const Provider again(folder.path());
  // What is left is the answer to the mail and the posted article. No samples return, though they
  // are the default.
  EXPECT_EQ(AskPython(prelude, {folder.Path("ports")}), "1 0 Re: Hi 1\n");
}

}  // namespace
}  // namespace samples
