/**
 * Addresses of the form http://user:password@host/…: `fetch` refuses them, so their account travels in a
 * header instead.
 */

export interface PlainAddress {
  readonly url: string;
  /** Value of the Authorization header, when the address carried an account. */
  readonly authorization: string | null;
}

/** An address without an account comes back exactly as it was written. */
export function splitCredentials(address: string): PlainAddress {
  const parsed = URL.canParse(address) ? new URL(address) : null;
  if (!parsed || (!parsed.username && !parsed.password)) return { url: address, authorization: null };
  const account = `${decoded(parsed.username)}:${decoded(parsed.password)}`;
  parsed.username = '';
  parsed.password = '';
  return { url: parsed.href, authorization: `Basic ${base64(account)}` };
}

/** `fetch` for any address; a header that the caller sets itself wins over the address. */
export function fetchAddress(address: string, init: RequestInit = {}): Promise<Response> {
  const { url, authorization } = splitCredentials(address);
  if (authorization === null) return fetch(url, init);
  const headers = new Headers(init.headers);
  if (!headers.has('Authorization')) headers.set('Authorization', authorization);
  return fetch(url, { ...init, headers });
}

function decoded(part: string): string {
  try {
    return decodeURIComponent(part);
  } catch {
    return part; // a lone "%" that was never an escape
  }
}

function base64(text: string): string {
  return btoa(String.fromCharCode(...new TextEncoder().encode(text)));
}
