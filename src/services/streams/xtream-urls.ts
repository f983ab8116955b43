/** Addresses of an Xtream Codes account: building them, and reading the account back out of them. */
import type { LiveOutputSetting, PlaylistSource, XtreamAccount } from '../sources/playlist-source';

export type LiveOutput = Exclude<LiveOutputSetting, 'auto'>;

export interface XtreamCredentials extends XtreamAccount {
  /** Server address as the viewer entered it. */
  baseUrl: string;
}

/** What a stream address reveals. */
export interface XtreamStreamRef {
  credentials: XtreamCredentials;
  streamId: string;
  output: LiveOutput;
}

/** The account of an Xtream source; null for all others. */
export function sourceCredentials({ source, url, xtream }: PlaylistSource): XtreamCredentials | null {
  return source === 'xtream' && xtream ? { ...xtream, baseUrl: url } : null;
}

export function normalizeXtreamBaseUrl(text: string): string {
  const trimmed = text.trim();
  return (/^https?:\/\//i.test(trimmed) ? trimmed : `http://${trimmed}`).replace(/\/+$/, '');
}

export function xtreamCredentialQuery({ username, password }: XtreamCredentials): string {
  return `username=${encodeURIComponent(username)}&password=${encodeURIComponent(password)}`;
}

/** Address of the Player API; without an action it answers with the account. */
export function xtreamApiUrl(
  credentials: XtreamCredentials,
  action = '',
  parameters: Record<string, string> = {},
): string {
  const base = normalizeXtreamBaseUrl(credentials.baseUrl);
  let url = `${base}/player_api.php?${xtreamCredentialQuery(credentials)}`;
  if (action) url += `&action=${encodeURIComponent(action)}`;
  for (const [name, value] of Object.entries(parameters)) url += `&${name}=${encodeURIComponent(value)}`;
  return url;
}

export function xtreamPlaylistUrl(credentials: XtreamCredentials, output: string = 'ts'): string {
  const base = normalizeXtreamBaseUrl(credentials.baseUrl);
  return `${base}/get.php?${xtreamCredentialQuery(credentials)}&type=m3u_plus&output=${output}`;
}

export function xtreamEpgUrl(credentials: XtreamCredentials): string {
  return `${normalizeXtreamBaseUrl(credentials.baseUrl)}/xmltv.php?${xtreamCredentialQuery(credentials)}`;
}

export function xtreamLiveUrl(credentials: XtreamCredentials, streamId: string, extension: string): string {
  return `${accountPath(credentials, 'live')}/${encodeURIComponent(streamId)}.${extension}`;
}

/** Of a film's file, which is an MP4 where the provider doesn't say what it is. */
export function xtreamMovieUrl(credentials: XtreamCredentials, id: string, extension: string): string {
  return `${accountPath(credentials, 'movie')}/${id}.${extension || 'mp4'}`;
}

/** Of an episode's file, likewise. */
export function xtreamSeriesUrl(credentials: XtreamCredentials, id: string, extension: string): string {
  return `${accountPath(credentials, 'series')}/${id}.${extension || 'mp4'}`;
}

/** Archive address with the places "{duration}" and "{start}". */
export function xtreamTimeshiftTemplate(
  credentials: XtreamCredentials,
  streamId: string,
  extension: string = 'ts',
): string {
  const path = `${accountPath(credentials, 'timeshift')}/{duration}/{start}`;
  return `${path}/${encodeURIComponent(streamId)}.${extension}`;
}

function accountPath({ baseUrl, username, password }: XtreamCredentials, kind: string): string {
  const account = `${encodeURIComponent(username)}/${encodeURIComponent(password)}`;
  return `${normalizeXtreamBaseUrl(baseUrl)}/${kind}/${account}`;
}

export function normalizeLiveOutput(setting: unknown): LiveOutputSetting {
  return setting === 'auto' || setting === 'm3u8' ? setting : 'ts';
}

/** The output to ask for, given what the account allows. */
export function resolveLiveOutput(setting: unknown, allowedFormats: readonly string[]): LiveOutput {
  const output = normalizeLiveOutput(setting);
  if (output !== 'auto') return output;
  return allowedFormats.includes('m3u8') ? 'm3u8' : 'ts';
}

/** The account in a playlist link of the form ".../get.php?username=...&password=...". */
export function parseXtreamPlaylistUrl(url: string): XtreamCredentials | null {
  const parsed = URL.parse(url.trim());
  if (!parsed || !isHttp(parsed)) return null;
  const prefix = /^(.*)\/get\.php$/i.exec(parsed.pathname)?.[1];
  const username = parsed.searchParams.get('username');
  const password = parsed.searchParams.get('password');
  if (prefix === undefined || !username || !password) return null;

  const credentials: XtreamCredentials = {
    baseUrl: `${parsed.protocol}//${parsed.host}${prefix}`,
    username,
    password,
  };
  const output = parsed.searchParams.get('output');
  if (output === 'ts' || output === 'm3u8') credentials.liveOutput = output;
  return credentials;
}

/**
 * The login that a viewer typed; null while something is missing. Providers often send one link with everything in it,
 * and it may stand in place of the server: then it also gives what wasn't typed.
 */
export function typedCredentials(
  server: string,
  username: string,
  password: string,
): XtreamCredentials | null {
  if (!server) return null;
  const baseUrl = normalizeXtreamBaseUrl(server);
  const link = parseXtreamPlaylistUrl(baseUrl) ?? { baseUrl, username: '', password: '' };
  const login = { ...link, username: username || link.username, password: password || link.password };
  return login.username && login.password ? login : null;
}

/** Whether an address carries this account: same user name, same host. */
export function matchesXtreamAccount(
  url: string,
  account: Pick<XtreamCredentials, 'baseUrl' | 'username'>,
): boolean {
  const parsed = URL.parse(url.trim());
  const base = URL.parse(normalizeXtreamBaseUrl(account.baseUrl));
  if (!parsed || !base) return false;
  const username = parsed.searchParams.get('username');
  return !!username && username === account.username && parsed.hostname === base.hostname;
}

const STREAM_FILE = /^([^/.]+)(?:\.(ts|m3u8))?$/i;

/**
 * Reads "/live/user/password/id[.ts|.m3u8]" or "/user/password/id". With a base, the address must lie on
 * that server and under its path.
 */
export function parseXtreamStreamUrl(url: string, base = ''): XtreamStreamRef | null {
  const parsed = URL.parse(url);
  if (!parsed) return null;
  const origin = `${parsed.protocol}//${parsed.host}`;
  let path = parsed.pathname;
  let prefix = '';
  if (base) {
    const parsedBase = URL.parse(normalizeXtreamBaseUrl(base));
    if (!parsedBase || `${parsedBase.protocol}//${parsedBase.host}` !== origin) return null;
    prefix = parsedBase.pathname.replace(/\/+$/, '');
    if (prefix) {
      if (path !== prefix && !path.startsWith(`${prefix}/`)) return null;
      path = path.slice(prefix.length);
    }
  }

  const segments = path.split('/').filter(Boolean);
  const live = segments[0]?.toLowerCase() === 'live';
  if (live) segments.shift();
  const [username, password, file] = segments;
  if (!username || !password || !file || segments.length !== 3) return null;
  const match = STREAM_FILE.exec(file);
  if (!match?.[1] || (!live && match[2])) return null;
  try {
    return {
      credentials: {
        baseUrl: origin + prefix,
        username: decodeURIComponent(username),
        password: decodeURIComponent(password),
      },
      streamId: decodeURIComponent(match[1]),
      output: match[2]?.toLowerCase() === 'm3u8' ? 'm3u8' : 'ts',
    };
  } catch {
    return null; // malformed escape
  }
}

/** The text itself when it is an absolute http or https address, else empty. */
export function httpUrlOrEmpty(text: string): string {
  if (!/^\s*https?:/i.test(text)) return '';
  const parsed = URL.parse(text);
  return parsed && isHttp(parsed) ? text : '';
}

function isHttp(url: URL): boolean {
  return url.protocol === 'http:' || url.protocol === 'https:';
}
