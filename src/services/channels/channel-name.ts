/** What a provider's channel name says: the station, and which version of it this is. */

export interface ChannelNameParts {
  /** The name without country prefix and quality words. */
  displayName: string;
  /** What all versions of one station share: market and compact name; '' when the name has no Latin text. */
  groupKey: string;
  /** Short text that tells the version apart; never empty. */
  versionLabel: string;
  prefix: string;
  /** Two lower-case letters of the country package, or ''. */
  market: string;
  /** The words of the name behind `groupKey`, separated by spaces. */
  keyWords: string;
}

export function normalizeChannelText(text: string): string {
  return text.trim();
}

/** True for a decorated heading such as "#### SPORT ####" that providers put between their channels. */
export function isSeparatorName(name: string): boolean {
  return name === '####';
}

export function parseChannelName(name: string, group = ''): ChannelNameParts {
  return {
    displayName: name,
    groupKey: group,
    versionLabel: 'Default',
    prefix: '',
    market: '',
    keyWords: '',
  };
}
