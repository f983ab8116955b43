/** Which of a provider's categories hold films or series at all: some put live sport among them. */

import type { CatalogKind } from './catalog-entry';

interface CategoryRule {
  id: string;
  effect: 'include' | 'exclude';
  matches(name: string): boolean;
}

const LIVE_SPORT_PREFIXES = ['SOCCER'];

/** The first rule that matches a name decides. */
const CATEGORY_RULES: Readonly<Record<CatalogKind, readonly CategoryRule[]>> = {
  movies: rulesFor('movies'),
  series: rulesFor('series'),
};

export function matchCategoryRule(name: string, kind: CatalogKind): { included: boolean; ruleId: string } {
  const rule = CATEGORY_RULES[kind].find(({ matches }) => matches(name));
  return { included: rule?.effect === 'include', ruleId: rule?.id ?? 'default' };
}

function rulesFor(kind: CatalogKind): CategoryRule[] {
  return [
    { id: `${kind}/exclude-non-film`, effect: 'exclude', matches: isLiveSport },
    { id: `${kind}/include-default`, effect: 'include', matches: () => true },
  ];
}

/** "SOCCER 1" and "Soccer-Live", not "Soccernet". */
function isLiveSport(name: string): boolean {
  const words = name.replace(/\s+/g, ' ').trim().toUpperCase();
  return LIVE_SPORT_PREFIXES.some(
    (prefix) => words.startsWith(prefix) && /^(?:$|[\s-])/.test(words.slice(prefix.length)),
  );
}
