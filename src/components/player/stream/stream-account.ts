/** The account inside an address such as http://user:password@host/…, which engines can't ask for. */

import { splitCredentials } from '../../../services/net/credentials';

export interface StreamAccount {
  /** The address without the account. */
  url: string;
  /** What a request for one of the stream's files needs. The account stays with the server it is for. */
  headersFor(fileUrl: string): Record<string, string>;
}

const NO_HEADERS: Record<string, string> = {};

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
