/** Live DASH channels: a plain one, and one that only plays with its key. */

import { readFileSync } from 'node:fs';
import { type ContentKey, encryptFragment, protectHeader } from './clear-key.ts';
import { SEGMENT_SECONDS, segmentNumber, segmentTime } from './live-media.ts';
import { type Box, findBox, parseBoxes, writeBoxes } from './mp4-boxes.ts';

/**
 * Serves a short recording as an endless live DASH channel. The playlist leads to a manifest,
 * whose template makes players ask for a header and then for segments by number. Each segment is a
 * recorded fragment, reused in turn with its time and sequence number moved on. The protected
 * channel takes the same path and is encrypted as the last step. Recordings are read once per
 * track and shared by all requests, so they must not be changed.
 */
export type DashTrack = 'video' | 'audio';
export type DashChannel = 'clear' | 'protected';

interface Recording {
  header: Buffer;
  /** Two seconds each. */
  fragments: Buffer[];
  /** Clock ticks a second. */
  timescale: number;
}

/**
 * The id appears in the playlist, the manifest and the protected header, and the three must agree
 * for a player to find the key.
 */
const CONTENT_KEY: ContentKey = {
  id: '0f1e2d3c4b5a69788796a5b4c3d2e1f0',
  key: '00112233445566778899aabbccddeeff',
};
/**
 * Goes into the playlist only; segments are encrypted with CONTENT_KEY whichever entry was opened.
 */
const WRONG_KEY = 'ffeeddccbbaa99887766554433221100';

const recordings = new Map<DashTrack, Recording>();

/** A playlist of the channels, the protected one once with its key and once with a wrong one. */
export function dashPlaylist(origin: string): string {
  const properties = (key: string) => [
    '#KODIPROP:inputstream.adaptive.license_type=clearkey',
    `#KODIPROP:inputstream.adaptive.license_key=${CONTENT_KEY.id}:${key}`,
  ];
  return [
    '#EXTM3U',
    '#EXTINF:-1 group-title="DASH",Orbit Science DASH',
    `${origin}/dash/clear/live.mpd`,
    '#EXTINF:-1 group-title="DASH",Orbit Science DASH protected',
    ...properties(CONTENT_KEY.key),
    `${origin}/dash/protected/live.mpd`,
    '#EXTINF:-1 group-title="DASH",Orbit Science DASH wrong key',
    ...properties(WRONG_KEY),
    `${origin}/dash/protected/live.mpd?key=wrong`,
    '',
  ].join('\n');
}

export function dashManifest(channel: DashChannel, now: number, windowSeconds: number): string {
  // Hyphenates the id as a UUID, in groups of 8, 4, 4, 4 and 12 digits, the form that default_KID
  // takes.
  const keyId = CONTENT_KEY.id.replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-');
  const protection =
    channel === 'protected'
      ? `<ContentProtection schemeIdUri="urn:mpeg:dash:mp4protection:2011" value="cenc" cenc:default_KID="${keyId}"/>`
      : '';
  // Numbers start at 0 and durations are in seconds, matching availabilityStartTime, which is the
  // time of segment 0. Players work out the current number from these, so the manifest need not
  // list segments.
  const set = (track: DashTrack, attributes: string, representation: string) => `
    <AdaptationSet contentType="${track}" mimeType="${track}/mp4" segmentAlignment="true" ${attributes}>
      ${protection}
      <SegmentTemplate timescale="1" duration="${SEGMENT_SECONDS}" startNumber="0"
        initialization="${track}/header.mp4" media="${track}/$Number$.mp4"/>
      <Representation id="${track}" ${representation}/>
    </AdaptationSet>`;
  return `<?xml version="1.0" encoding="UTF-8"?>
<MPD xmlns="urn:mpeg:dash:schema:mpd:2011" xmlns:cenc="urn:mpeg:cenc:2013" type="dynamic"
  profiles="urn:mpeg:dash:profile:isoff-live:2011" minBufferTime="PT2S" minimumUpdatePeriod="PT30S"
  availabilityStartTime="${segmentTime(0).toISOString()}" publishTime="${new Date(now).toISOString()}"
  timeShiftBufferDepth="PT${windowSeconds}S" suggestedPresentationDelay="PT6S">
  <Period id="live" start="PT0S">${set('video', '', 'bandwidth="41000" codecs="avc1.4d401f" width="640" height="360" frameRate="25/2"')}${set('audio', 'lang="en"', 'bandwidth="24000" codecs="mp4a.40.2" audioSamplingRate="48000"')}
  </Period>
</MPD>
`;
}

export function dashHeader(channel: DashChannel, track: DashTrack): Buffer {
  const { header } = recordingOf(track);
  return channel === 'protected' ? protectHeader(header, CONTENT_KEY) : header;
}

/** One segment, or null when it isn't broadcast yet. */
export function dashSegment(
  channel: DashChannel,
  track: DashTrack,
  number: number,
  now: number,
): Buffer | null {
  // The segment that is still running counts as not broadcast, so the newest one available is the
  // one before it.
  if (number >= segmentNumber(now)) return null;
  const { fragments, timescale } = recordingOf(track);
  // With 10 fragments, segment 23 is fragment 3 in turn 2. Its time moves on by 20 segments, which
  // at 2 seconds and 1000 ticks a second is 40000 ticks.
  const turn = Math.floor(number / fragments.length);
  // A copy, because the time and number are written in place below; on the kept recording the
  // shifts would add up.
  const boxes = parseBoxes(Buffer.from(fragments[number % fragments.length]!));
  const start = findBox(boxes, 'moof/traf/tfdt').content;
  const shift = turn * fragments.length * SEGMENT_SECONDS * timescale;
  // Expects the 64-bit form of the box, with the time after 4 bytes of version and flags. BigInt()
  // throws on fractions, so the shift must be whole.
  start.writeBigUInt64BE(start.readBigUInt64BE(4) + BigInt(shift), 4);
  findBox(boxes, 'moof/mfhd').content.writeUInt32BE(number, 4);
  const segment = writeBoxes(boxes);
  return channel === 'protected' ? encryptFragment(segment, CONTENT_KEY, number, track === 'video') : segment;
}

function recordingOf(track: DashTrack): Recording {
  const known = recordings.get(track);
  if (known) return known;
  const boxes = parseBoxes(readFileSync(new URL(`../media/dash-${track}.mp4`, import.meta.url)));
  const isHeader = ({ type }: Box) => type === 'ftyp' || type === 'moov';
  // A fragment is a moof box and the box right after it, which must be its mdat. Boxes that are
  // neither these nor the header are dropped.
  const fragments = boxes.flatMap((box, index) =>
    box.type === 'moof' ? [writeBoxes([box, boxes[index + 1]!])] : [],
  );
  // The clock rate is read at byte 12, its place in version 0 of mdhd, where the dates before it
  // take 4 bytes each.
  const recording = {
    header: writeBoxes(boxes.filter(isHeader)),
    fragments,
    timescale: findBox(boxes, 'moov/trak/mdia/mdhd').content.readUInt32BE(12),
  };
  recordings.set(track, recording);
  return recording;
}
