/**
 * Builds the text of a bug report and the mailto link that carries it. The crash log is optional:
 * without it the body ends after the system facts.
 */
export type Crash = { name: string; content: string };
type Facts = { version: string; browser: string; date: string };

const SUBJECT = 'ZEMRO Bug Report — please describe';
const LONGEST_EXCERPT = 3000;

function excerpt({ name, content }: Crash): string {
  // The mark appears only if something was cut: 3000 characters stay whole, 3001 lose the last
  // one.
  const cut = content.length > LONGEST_EXCERPT ? '\n…(truncated)' : '';
  return `\n\n────── Latest crash log (${name}) ──────\n${content.slice(0, LONGEST_EXCERPT)}${cut}`;
}

export const reportBody = ({ version, browser, date }: Facts, crash?: Crash): string =>
  `Hi ZEMRO team,

Briefly describe the issue:
(replace this with what happened — what were you doing, what did you expect, what happened instead?)

────── System Info ──────
Version: ${version}
UserAgent: ${browser}
Date: ${date}
${crash ? excerpt(crash) : ''}
`;

/** Without an address the mail opens all the same, for the user to fill in. */
export const mailLink = (address: string, body: string): string =>
  `mailto:${address}?subject=${encodeURIComponent(SUBJECT)}&body=${encodeURIComponent(body)}`;
