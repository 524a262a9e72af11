/*
 * Gathers version, browser, date and latest crash log, and opens a mail with them. If the link
 * grows too long, the report goes to the clipboard and the mail asks for it to be pasted.
 */
import { SUPPORT_ADDRESS } from '../../../../buildSettings.ts';
import { api } from '../../common/api.ts';
import { publish } from '../../common/operations.ts';
import { toast } from '../../common/toast.ts';
import { mailLink, reportBody, type Crash } from './bugMail.ts';

/** Mail programs cut or refuse longer links. */
const LONGEST_LINK = 6000;
const IN_CLIPBOARD = '(System info + crash log copied to clipboard — please paste here)';

/**
 * Takes the first log listed; with none, or one that can't be read, there is no crash to report.
 */
async function latestCrash(): Promise<Crash | undefined> {
  const [newest] = await api.listCrashLogs();
  const log = newest && (await api.readCrashLog(newest.name));
  return log?.ok ? { name: newest!.name, content: log.content } : undefined;
}

publish({
  async sendBugReport() {
    // What can't be found out only makes the mail shorter.
    const version = await api.getAppVersion().catch(() => '');
    const crash = await latestCrash().catch(() => undefined);
    const facts = { version, browser: navigator.userAgent, date: new Date().toISOString() };
    const body = reportBody(facts, crash);
    let link = mailLink(SUPPORT_ADDRESS, body);
    let done = '✓ Opening your email client…';
    // The encoded link is measured, not the body: a single ─ takes nine characters in it.
    if (link.length > LONGEST_LINK) {
      const isCopied = await navigator.clipboard.writeText(body).then(() => true, () => false);
      // If copying fails too, the mail carries the facts without the crash log.
      link = mailLink(SUPPORT_ADDRESS, isCopied ? IN_CLIPBOARD : reportBody(facts));
      if (isCopied) done = '✓ Crash log copied to clipboard — paste in the email body';
    }
    const answer = await api.openExternal(link);
    toast(answer.ok ? done : `✕ No email client opened: ${answer.error}`);
  },
});
