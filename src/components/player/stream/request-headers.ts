/** What a stream's requests carry: its account, and the user agent that its playlist asks for. */

import { splitCredentials } from '../../../services/net/credentials';
import type { StreamProperties } from '../../../services/playlist/channel';

declare global {
  interface Window {
    /** Set by the desktop window on the document around the page, before the page loads. */
    orvuHost?: unknown;
  }
}

export interface StreamAccount {
  /** The address without the account. */
  url: string;
  /** What a request for one of the stream's files needs. The account stays with the server it is for. */
  headersFor(fileUrl: string): Record<string, string>;
}

const NO_HEADERS: Record<string, string> = {};
const USER_AGENT = 'X-Orvu-User-Agent';
/** Every other character makes the browser refuse the whole request. */
const HEADER_VALUE = /^[\t\x20-\x7e\x80-\xff]+$/;

/** The account inside an address such as http://user:password@host/…, which engines can't ask for. */
export function readStreamAccount(address: string): StreamAccount {
  const { url, authorization } = splitCredentials(address);
  if (authorization === null) return { url, headersFor: () => NO_HEADERS };
  const { origin } = new URL(url);
  const headers = { Authorization: authorization };
  return {
    url,
    headersFor: (fileUrl) => (URL.parse(fileUrl, url)?.origin === origin ? headers : NO_HEADERS),
  };
}

/**
 * No page can set a user agent. The desktop window can: it turns this header into the real one, and says so
 * with a mark on the frame around the page. Without the window the header would only make servers refuse.
 */
export function userAgentHeaders(extras: StreamProperties | null): Record<string, string> {
  const userAgent = extras?.['http-user-agent'];
  return userAgent && window.parent.orvuHost && HEADER_VALUE.test(userAgent)
    ? { [USER_AGENT]: userAgent }
    : NO_HEADERS;
}
