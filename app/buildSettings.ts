/** Where users write to for help. On its own, so that the pages carry nothing else of what follows. */
export const SUPPORT_ADDRESS = '';

/**
 * What whoever ships the studio fills in. An empty update feed switches the check off; with an
 * empty mail relay a forgotten password can only be reset by an administrator.
 */
export const BUILD_SETTINGS = {
  /** Address of the document `latest.json`. */
  updateFeed: '',
  /** Address the relay's `/pw-reset` is reached under. */
  mailRelay: '',
  /** Sent to the relay as a bearer token. */
  mailRelayToken: '',
  supportAddress: SUPPORT_ADDRESS,
} as const;

export type BuildSettings = { readonly [Key in keyof typeof BUILD_SETTINGS]: string };
