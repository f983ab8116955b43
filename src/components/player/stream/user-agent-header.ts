/**
 * A playlist may ask for a user agent of its own, which no page can set. The desktop window can: it turns
 * the header below into the real one, and says so with a mark on the frame around the page.
 */

declare global {
  interface Window {
    /** Set by the desktop window on the document around the page, before the page loads. */
    orvuHost?: unknown;
  }
}

const HEADER = 'X-Orvu-User-Agent';

/** Nothing without the desktop window: there the header would only make servers refuse the request. */
export function userAgentHeaders(extras: Readonly<Record<string, string>> | null): Record<string, string> {
  const userAgent = extras?.['http-user-agent'];
  return userAgent && window.parent.orvuHost ? { [HEADER]: userAgent } : {};
}
