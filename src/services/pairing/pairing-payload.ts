/** A source that a phone sends: a playlist link, or a login. Its addresses have been checked. */
export type PairingPayload =
  | { type: 'playlist'; url: string; name?: string }
  | { type: 'xtream'; serverUrl: string; username: string; password: string; name?: string };
