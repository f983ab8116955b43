/** The programmes of all guides, station by station. */
import { epgStore } from '../guide/epg-store';
import type { Programme } from '../guide/guide-types';
import type { Channel } from '../playlist/channel';
import {
  channelVersionGroups,
  guideChannelForGroup,
  prepareChannelVersions,
} from '../stations/station-versions';
import { runInFrames } from '../timing/input-yield';

export interface SearchedProgramme {
  /** The version that stands for the station. */
  channel: Channel;
  programme: Programme;
}

/** Work in one frame: the viewer may already be typing. */
const FRAME_MS = 6;

/** Those that are over stand behind the others. Null when they aren't wanted any more. */
export async function readSearchedProgrammes(signal: AbortSignal): Promise<SearchedProgramme[] | null> {
  await prepareChannelVersions();
  if (signal.aborted) return null;
  const stations = channelVersionGroups();
  const { programmes } = epgStore;
  const now = Date.now();
  const coming: SearchedProgramme[] = [];
  const past: SearchedProgramme[] = [];
  let position = 0;
  const addStation = () => {
    const station = stations[position++];
    const id = station && guideChannelForGroup(station);
    for (const programme of (id && programmes[id]) || []) {
      (programme.stop > now ? coming : past).push({ channel: station!.primary.channel, programme });
    }
    return position >= stations.length;
  };
  return (await runInFrames(addStation, () => signal.aborted, FRAME_MS)) ? [...coming, ...past] : null;
}
