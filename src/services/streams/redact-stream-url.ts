/** A stream address as log lines may show it. */

const ACCOUNT_PATHS = ['live', 'movie', 'series', 'timeshift'];
const HARMLESS_PARAMETERS = ['start', 'end', 'duration', 'extension', 'stream'];
const HIDDEN = '***';

export function redactStreamUrl(url: string): string {
  const parsed = URL.parse(url);
  if (!parsed) return '(invalid URL)';
  if (parsed.username) parsed.username = HIDDEN;
  if (parsed.password) parsed.password = HIDDEN;

  const parts = parsed.pathname.split('/');
  // Indexes of the parts that are not empty, so doubled slashes do not shift the count.
  const segments = parts.flatMap((part, index) => (part ? [index] : []));
  if (ACCOUNT_PATHS.includes(parts[segments[0] ?? 0]?.toLowerCase() ?? '')) {
    for (const index of segments.slice(1, 3)) parts[index] = HIDDEN;
    parsed.pathname = parts.join('/');
  }
  // The names are gathered beforehand because set() changes the parameters during the loop; it
  // also folds a repeated name into one.
  for (const name of new Set(parsed.searchParams.keys())) {
    if (!HARMLESS_PARAMETERS.includes(name.toLowerCase())) parsed.searchParams.set(name, HIDDEN);
  }
  return parsed.href;
}
