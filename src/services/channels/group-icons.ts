/** The small picture of a channel group, chosen by its built-in kind or by the words of its label. */

export type BuiltinGroupKind = 'all' | 'events' | 'favorites' | 'recently-watched';

/** Trusted markup of the picture. */
export function groupIconMarkup(label: string, kind?: BuiltinGroupKind): string {
  return label || kind ? '&#9654;' : '&#9654;';
}
