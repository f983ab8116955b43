/** The viewer's sources of channels, and the names they are shown under. */

export type LiveOutputSetting = 'auto' | 'ts' | 'm3u8';

export interface XtreamAccount {
  username: string;
  password: string;
  liveOutput?: LiveOutputSetting;
}

export interface PlaylistSource {
  id: string;
  /** The viewer's own name for it; may be empty. */
  name?: string;
  /** The playlist's address; for an Xtream account its server, for an upload the uploaded file. */
  url: string;
  /** Absent means "url". */
  source?: 'url' | 'xtream' | 'upload';
  /** Only ever stored as false: the text of the stored list must not change when a source is switched on again. */
  enabled?: false;
  /** Channels of an uploaded playlist. */
  count?: number;
  xtream?: XtreamAccount;
}

/** An account as it was before its address or login changed, or a source that was removed. */
export interface FormerAccount {
  /** Of the source; films, series and their lists are filed under it. */
  id: string;
  /** Of a playlist only the host. */
  url: string;
  username: string;
  /** Empty for one that was removed. */
  password: string;
}

const SCHEME = /^[a-z][a-z0-9+.-]*:\/\//i;
const RANDOM_DIGITS = 6;

export function newPlaylistId(): string {
  const random = crypto.getRandomValues(new Uint8Array(RANDOM_DIGITS));
  return `pl${Date.now().toString(36)}${Array.from(random, (byte) => (byte % 36).toString(36)).join('')}`;
}

export function isSourceEnabled(source: PlaylistSource): boolean {
  return source.enabled !== false;
}

/** Whether films, channels and the like have the same numbers in both. */
export function isSameAccount(a: PlaylistSource, b: PlaylistSource): boolean {
  return a.url === b.url && a.xtream?.username === b.xtream?.username;
}

/** What a viewer typed as an address, who may leave out its beginning; nothing typed stays nothing. */
export function fullAddress(typed: string): string {
  const address = typed.trim();
  return address === '' || SCHEME.test(address) ? address : `http://${address}`;
}

/** The viewer's name for the source, or a word of its host where the name is only the address again. */
export function sourceDisplayName(source: Pick<PlaylistSource, 'name' | 'url'>): string {
  const name = source.name?.trim() ?? '';
  const url = source.url.trim();
  if (name && name !== url && name !== url.replace(SCHEME, '').replace(/\/+$/, '')) return name;
  return hostLabel(source.url) || name || source.url;
}

/** "http://tv.provider.co.uk:8080/get.php" gives "Provider"; an address of digits stays as it is. */
export function hostLabel(url: string): string {
  const host = hostNameOf(url.trim()).toLowerCase();
  if (!host || /^[\d.]+$/.test(host) || host.includes(':')) return host;

  const labels = host.split('.').filter(Boolean);
  let chosen = labels.length - 2;
  const isCountryDomain = labels.at(-1)?.length === 2 && (labels[chosen]?.length ?? 0) <= 3;
  if (chosen > 0 && isCountryDomain) chosen--;
  const label = labels[Math.max(chosen, 0)] ?? host;
  return label.charAt(0).toUpperCase() + label.slice(1);
}

/** Without the user name and password, which must not be shown. Text without a scheme counts as a host. */
function hostNameOf(url: string): string {
  const scheme = SCHEME.exec(url)?.[0];
  if (scheme === undefined) return url;
  const authority = url.slice(scheme.length).split(/[/?#]/, 1)[0]!;
  const host = authority.slice(authority.lastIndexOf('@') + 1);
  return /^\[[^\]]*\]/.exec(host)?.[0] ?? host.split(':', 1)[0]!;
}
