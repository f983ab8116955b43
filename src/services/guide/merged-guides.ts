/** All guides as one, and the guide channel of each of the viewer's channels in it. */

import type { ChannelOverride } from '../channels/channel-customization';
import type { Channel, EpgSource } from '../playlist/channel';
import { createRecordMemo } from '../playlist/record-memo';
import { guideIdPrefix, splitGuideChannelId } from './guide-channel-id';
import { namesOf, servesChannel } from './guide-filter';
import type { GuideChannel, GuideChannelId, Programme } from './guide-types';
import { ProgrammeTimeIndex } from './programme-time-index';
import { type SourceGuide, shiftProgrammes } from './source-guide';

export interface MergedSource {
  readonly source: EpgSource;
  /** Null while it isn't loaded. */
  readonly guide: SourceGuide | null;
  readonly idPrefix: string;
  readonly offsetMinutes: number;
}

/** A guide channel moved by the viewer's correction for one of their channels. */
interface CorrectedCopy {
  readonly id: GuideChannelId;
  readonly baseId: GuideChannelId;
  readonly minutes: number;
}

const timeIndexes = createRecordMemo<ProgrammeTimeIndex>();

/** Made anew whenever a guide has come in. Only the corrected copies come and go later. */
export class MergedGuides {
  readonly channels: Record<GuideChannelId, GuideChannel> = Object.create(null);
  readonly programmes: Record<GuideChannelId, readonly Programme[]> = Object.create(null);
  /** Grows with every copy that comes or goes. */
  copyChanges = 0;
  private readonly sources: readonly MergedSource[];
  /** The feed's offset from UTC in minutes, as the first guide gives it that gives any. */
  readonly tzOffsetMinutes: number | null;
  /** By the key of the channel. */
  private readonly copies = new Map<string, CorrectedCopy>();

  constructor(sources: readonly EpgSource[], guides: ReadonlyMap<string, SourceGuide>) {
    this.sources = sources.map((source) => ({
      source,
      guide: guides.get(source.url) ?? null,
      idPrefix: guideIdPrefix(source.url),
      offsetMinutes: source.offsetMinutes ?? 0,
    }));
    let feedOffset: number | null = null;
    for (const { guide, idPrefix, offsetMinutes } of this.sources) {
      if (!guide) continue;
      feedOffset ??= guide.data.tzOffsetMinutes ?? null;
      for (const [id, channel] of Object.entries(guide.data.channels)) this.channels[idPrefix + id] = channel;
      const programmes = guide.programmesAt(offsetMinutes);
      for (const id of Object.keys(programmes)) this.programmes[idPrefix + id] = programmes[id]!;
    }
    this.tzOffsetMinutes = feedOffset;
  }

  timeIndex(id: GuideChannelId): ProgrammeTimeIndex | null {
    const list = this.programmes[id];
    if (!list) return null;
    let index = timeIndexes.get(list);
    if (!index) {
      index = new ProgrammeTimeIndex(list);
      timeIndexes.set(list, index);
    }
    return index;
  }

  /** Those that serve a channel, in their order. */
  sourcesFor(channel: Channel): MergedSource[] {
    return this.sources.filter(({ source }) => servesChannel(source, channel));
  }

  /** The viewer's choice, else by the channel's guide id in any guide, else by its name in any. */
  findBaseChannelId(channel: Channel, override: ChannelOverride | null): GuideChannelId | null {
    const mapped = override?.epgChannelId;
    if (mapped && mapped in this.channels) return mapped;
    const sources = this.sourcesFor(channel);
    const hasProgrammes = (id: GuideChannelId) => (this.programmes[id]?.length ?? 0) > 0;
    if (channel.id) {
      for (const { idPrefix } of sources)
        if (hasProgrammes(idPrefix + channel.id)) return idPrefix + channel.id;
    }
    const names = namesOf(channel);
    for (const { idPrefix, guide } of sources) {
      for (const name of names) {
        const id = guide?.idsCalled(name).find((id) => hasProgrammes(idPrefix + id));
        if (id !== undefined) return idPrefix + id;
      }
    }
    return null;
  }

  /** The guide channel with the viewer's correction for one channel. Made once, and again when either changes. */
  corrected(baseId: GuideChannelId, key: string, correctionMinutes: number): GuideChannelId {
    const minutes = this.offsetOf(baseId) + correctionMinutes;
    const copy = this.copies.get(key);
    if (copy && correctionMinutes !== 0 && copy.baseId === baseId && copy.minutes === minutes) return copy.id;
    if (copy) this.removeCopy(key, copy);
    const list = this.programmes[baseId];
    if (correctionMinutes === 0 || !list) return baseId;
    const id = `${baseId}::channel:${encodeURIComponent(key)}`;
    this.copies.set(key, { id, baseId, minutes });
    this.channels[id] = this.channels[baseId]!;
    this.programmes[id] = shiftProgrammes(list, correctionMinutes);
    this.copyChanges++;
    return id;
  }

  /** Of the whole guide that a guide channel is from. */
  offsetOf(id: GuideChannelId): number {
    if (!this.programmes[id]) return 0;
    const url = splitGuideChannelId(id)?.url;
    return this.sources.find(({ source }) => source.url === url)?.offsetMinutes ?? 0;
  }

  private removeCopy(key: string, { id }: CorrectedCopy): void {
    this.copies.delete(key);
    delete this.channels[id];
    delete this.programmes[id];
    this.copyChanges++;
  }
}
