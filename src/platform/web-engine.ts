/** The web engine's major version by its user-agent text, or an empty text. */
export function engineVersion(userAgent: string): string {
  return /Chrom(?:e|ium)\/(\d+)/.exec(userAgent)?.[1] ?? '';
}
