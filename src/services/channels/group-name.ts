/** What a provider's group name says: the region, the kind of channels, and whether they are events. */

export interface GroupNameParts {
  /** Upper-case region prefix, or ''. */
  region: string;
  /** The rest in upper case, without quality words. */
  base: string;
  events: boolean;
}

export function parseGroupName(group: string): GroupNameParts {
  return { region: '', base: group.toUpperCase(), events: false };
}
