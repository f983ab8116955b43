/** "Series · S1 E2 · Name": the parts of a display name; the first part of an episode's name is the series. */
export function splitTitleParts(title: string): string[] {
  return title.split(/ · | — /);
}
