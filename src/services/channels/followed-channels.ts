/**
 * Whatever the viewer filed under channels and their groups stays with them when an account, a playlist or a provider
 * gives them other addresses or names.
 */
import { readPlaylistCache } from '../cache/playlist-cache';
import { splitGuideChannelId } from '../guide/guide-channel-id';
import { type Channel, type EpgSource, newChannel, providerGroup } from '../playlist/channel';
import { isSourceEnabled } from '../sources/playlist-source';
import { streamKey, withStreamKey } from '../sources/stream-keys';
import { StorageService } from '../storage/storage-service';
import { isInFuture } from '../timing/age';
import { eachInTurns, runInTurns } from '../timing/page-turns';
import type { SourceLists } from './cached-channels';
import { channelCustomization } from './channel-customization';
import { inLiveCountries, LiveGroups } from './live-countries';
import { addressForm, findMoved, findMovedGuides } from './moved-channels';
import { findRenamedGroups } from './renamed-groups';
import { findRenumbered, nameInGroup, namesOf } from './renumbered-channels';

/** A list, and when it came from its sources. */
type DatedLists = SourceLists & { readonly loadedAt: number };

/**
 * Before a list is shown.
 * @param former the list that the viewer has until now; none when this one comes from the cache
 */
export async function followChannels(
  { channels, epgSources, loadedAt }: DatedLists,
  isWanted: () => boolean,
  former?: DatedLists,
): Promise<void> {
  const { forms, sources } = changedForms(channels);
  if (!sources.length && !former) return;
  const before = former && !isOutdated(former.loadedAt) ? former.channels : [];
  const filed = StorageService.getFiledChannelKeys();
  const listed = await runInTurns(namesOf(before, filed));
  const names = new Map([...seenNames(), ...listed]);
  const formerAccounts = StorageService.getFormerAccounts();
  const moved = await runInTurns(findMoved(channels, filed, names, sources, formerAccounts));
  for (const key of moved.channels.keys()) filed.delete(key);
  const now = before.length ? await runInTurns(inChosenCountries(channels, before)) : channels;
  const groups = channelCustomization.editedGroups();
  const renumbered = await runInTurns(findRenumbered(before, now, filed));
  const renamed = await runInTurns(findRenamedGroups(before, now, groups));
  if (former) {
    for (const key of listed.keys()) filed.delete(key);
    for (const channel of before) groups.delete(providerGroup(channel));
    const others = filed.size || groups.size ? await missingFrom(before, filed) : [];
    for (const move of await runInTurns(findRenumbered(others, channels, filed))) renumbered.set(...move);
    for (const name of await runInTurns(findRenamedGroups(others, channels, groups))) renamed.set(...name);
  }
  const guides = new Map([
    ...(former ? findLostGuides(epgSources) : []),
    ...findMovedGuides(before.length ? former!.epgSources : [], epgSources),
  ]);
  if (!isWanted()) return;
  for (const [key, next] of renumbered) moved.channels.set(key, next);
  for (const [url, next] of guides) moved.guides.set(url, next);
  if (StorageService.moveRecords(moved)) channelCustomization.reread();
  if (sources.length) StorageService.setAddressForms(forms);
  if (renamed.size) channelCustomization.followRenamedGroups(renamed);
  if (former && (renumbered.size || renamed.size || guides.size)) StorageService.setRenumberedAt(loadedAt);
}

/** The form of the addresses that each source gives, and the sources where it is another one than before. */
function changedForms(channels: readonly Channel[]) {
  const known = StorageService.getAddressForms();
  const forms = { ...known };
  const sources = StorageService.getPlaylists()
    .filter(isSourceEnabled)
    .filter((source) => {
      const form = addressForm(source, channels);
      if (form) forms[source.id] = form;
      return forms[source.id] !== known[source.id];
    });
  return { forms, sources };
}

/** The viewer's records belong to the channels of a later list than this one, which was not cached. */
export function isOutdated(loadedAt: number): boolean {
  const renumberedAt = StorageService.getRenumberedAt();
  return loadedAt < renumberedAt && !isInFuture(renumberedAt, Date.now());
}

function seenNames(): [string, string][] {
  return Array.from(StorageService.getSeenChannels(), ([key, { name }]) => [key, name]);
}

/**
 * Guides that the viewer corrected or gave to channels, and that no source names any more, not even one that is away:
 * they are there with another login or token.
 */
function findLostGuides(guides: readonly EpgSource[]): [string, string][] {
  const present = new Set(guides.flatMap(({ playlistIds }) => playlistIds));
  if (!StorageService.getPlaylists().every(({ id }) => present.has(id))) return [];
  const given = channelCustomization.epgChannelIds().flatMap((id) => splitGuideChannelId(id)?.url ?? []);
  const named = new Set([...Object.keys(StorageService.getEpgOffsets()), ...given]);
  const placeOf = (url: string) => url.split('?', 1)[0];
  return [...named].flatMap((url): [string, string][] => {
    if (url === StorageService.getEpgUrl() || guides.some((guide) => guide.url === url)) return [];
    const same = guides.filter((guide) => placeOf(guide.url) === placeOf(url) && !named.has(guide.url));
    return same.length === 1 ? [[url, same[0]!.url]] : [];
  });
}

/**
 * A list that also has what the list before lacked: countries that the viewer hasn't chosen, or sources that had nothing
 * to give. What not even the cache has is known when something of the viewer's belongs to it.
 */
async function missingFrom(
  before: readonly Channel[],
  filed: ReadonlySet<string>,
): Promise<readonly Channel[]> {
  const cached = StorageService.getLiveCountries() ? await readPlaylistCache(true) : null;
  const list = cached && !isOutdated(cached.loadedAt) ? cached.channels : before;
  const listed = await runInTurns(namesOf(list, filed));
  const seen = [...StorageService.getSeenChannels()].filter(([key]) => filed.has(key) && !listed.has(key));
  return [
    ...list,
    ...seen.map(([key, channel]) => withStreamKey({ ...newChannel(channel.name), ...channel }, key)),
  ];
}

/** As the list before was cut: what it lacks may be another country's, not new. */
function* inChosenCountries(
  channels: readonly Channel[],
  before: readonly Channel[],
): Generator<void, readonly Channel[]> {
  const choice = StorageService.getLiveCountries();
  if (!choice) return channels;
  const { regions } = yield* LiveGroups.of(channels);
  // Channels that the viewer moved to another group were left in it. They may have other addresses now.
  const moved = new Set(channelCustomization.regroupedKeys());
  const names = new Set<string>();
  yield* eachInTurns(moved.size ? before : [], (channel) => {
    if (moved.has(streamKey(channel))) names.add(nameInGroup(channel));
  });
  yield* eachInTurns(names.size ? channels : [], (channel) => {
    if (names.has(nameInGroup(channel))) moved.add(streamKey(channel));
  });
  const kept = inLiveCountries(channels, choice, regions, moved);
  if (kept) return kept;
  const former = (yield* LiveGroups.of(before)).regions;
  const hadAny = before.some((channel) => choice.includes(former.get(providerGroup(channel)) ?? ''));
  return hadAny ? [] : channels; // half a list, or a choice that cuts nothing
}
