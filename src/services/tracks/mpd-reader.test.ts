/*
 * Checks the reading of DASH manifests, from a whole document down to the small parsers for
 * durations, frame rates and address patterns. The first cases go through `parseMpd`. Those about
 * segment windows call `dashTextSource` directly, with a fixed clock, so that live streams give
 * exact numbers too.
 */
import { describe, expect, test } from 'vitest';
import { dashTextSource, expandSegmentTemplate, parseIsoDuration } from './dash-text-source';
import { descendantsNamed } from './mpd-elements';
import { parseFrameRate, parseMpd } from './mpd-reader';

/**
 * In capitals, while the next one is in small letters; both have to be recognised.
 */
const WIDEVINE = 'urn:uuid:EDEF8BA9-79D6-4ACE-A3C8-27DCD51D21ED';
const PLAYREADY = 'urn:uuid:9a04f079-9840-4286-ab92-e65be0885f95';
const GENERIC = 'urn:mpeg:dash:mp4protection:2011';

/**
 * Every element carries a prefix, so a lookup by plain tag name would find nothing.
 */
const MANIFEST = `<?xml version="1.0"?>
<d:MPD xmlns:d="urn:mpeg:dash:schema:mpd:2011" type="static" mediaPresentationDuration="PT10M">
  <d:Period>
    <d:AdaptationSet mimeType="video/mp4">
      <d:Accessibility schemeIdUri="urn:scte:dash:cc:cea-708:2015" value="1=lang:eng;2=lang:spa"/>
      <d:SupplementalProperty schemeIdUri="urn:mpeg:mpegb:cicp:transfercharacteristics" value="18"/>
      <d:Representation codecs="hvc1.2.4.L153" width="3840" height="2160" frameRate="30000/1001"/>
    </d:AdaptationSet>
    <d:AdaptationSet contentType="audio" lang="en" selectionPriority="3" codecs="ec-3">
      <d:Label> English </d:Label>
      <d:SupplementalProperty schemeIdUri="tag:dolby.com,2018:dash:EC3_ExtensionType:2018" value="JOC"/>
    </d:AdaptationSet>
    <d:AdaptationSet contentType="audio" lang="de" selectionPriority="2" label="Deutsch"/>
    <d:AdaptationSet mimeType="text/vtt" lang="en">
      <d:Role value="main"/>
      <d:Representation id="sub"><d:BaseURL>subs/en.vtt</d:BaseURL></d:Representation>
    </d:AdaptationSet>
    <d:AdaptationSet mimeType="application/mp4" codecs="stpp.ttml" lang="de"/>
  </d:Period>
</d:MPD>`;

test('reads tracks and variants of a manifest', () => {
  // The WebVTT track has a BaseURL and no segments, so it becomes a single file, resolved against
  // the manifest's address. The "stpp.ttml" track isn't WebVTT and is left to the playing engine.
  expect(parseMpd(MANIFEST, 'https://tv/a/live.mpd')).toEqual({
    audio: [
      { name: 'English', lang: 'en', isDefault: true },
      { name: 'Deutsch', lang: 'de', isDefault: false },
    ],
    subtitles: [
      {
        name: '',
        lang: 'en',
        isDefault: true,
        isForced: false,
        dash: { kind: 'webvtt', url: 'https://tv/a/subs/en.vtt' },
      },
      { name: '', lang: 'de', isDefault: false, isForced: false, dash: { kind: 'native' } },
    ],
    closedCaptions: [
      { name: '', lang: 'eng', instreamId: 'SERVICE1', isDefault: false },
      { name: '', lang: 'spa', instreamId: 'SERVICE2', isDefault: false },
    ],
    variants: [
      {
        width: 3840,
        height: 2160,
        videoCodec: 'hvc1.2.4.L153',
        audioCodec: 'ec-3',
        atmos: true,
        videoRange: 'HLG',
        frameRate: expect.closeTo(29.97),
      },
    ],
    isLive: false,
    hasContentProtection: false,
    drm: null,
  });
  // A manifest that breaks off must give empty lists and not throw.
  expect(parseMpd('<MPD><Period>')).toMatchObject({ audio: [], drm: null });
});

// PlayReady wins even when Widevine is listed first. The generic scheme names no DRM system, so
// alone it gives no type, while an unknown scheme is reported as unsupported.
test.each([
  [[WIDEVINE, PLAYREADY], 'playready'],
  [[GENERIC, WIDEVINE], 'widevine'],
  [[GENERIC], undefined],
  [['urn:uuid:x'], 'unsupported'],
])('protection by %j is %s', (schemes, type) => {
  const marks = schemes.map((scheme) => `<ContentProtection schemeIdUri="${scheme}"/>`).join('');
  expect(parseMpd(`<MPD>${marks}</MPD>`).drm?.type).toBe(type);
});

describe('the window of subtitle segments', () => {
  // One hour after the start of the live stream below, so 3600 seconds have elapsed.
  const NOW = Date.parse('2026-01-01T01:00:00Z');

  // The pattern holds both number and time, so each expected address shows how the two were
  // counted. `inner` takes a timeline.
  function windowOf(attributes: string, template: string, position?: number, inner = '') {
    const mpd = `<MPD ${attributes}><Period><AdaptationSet mimeType="text/vtt">
      <SegmentTemplate media="$RepresentationID$/$Number$-$Time$.vtt" ${template}>${inner}</SegmentTemplate>
      <Representation id="en"/></AdaptationSet></Period></MPD>`;
    const root = new DOMParser().parseFromString(mpd, 'application/xml').documentElement;
    const [period, element, representation] = ['Period', 'AdaptationSet', 'Representation'].map(
      (name) => descendantsNamed(root, name)[0]!,
    );
    const set = { element: element!, representations: [representation!] };
    return dashTextSource(root, period!, set, 'https://tv/live.mpd', position, NOW).segments ?? [];
  }

  test('a recording: from a little before the position to the end', () => {
    // The window opens 4 seconds early, at 96, which is segment 96 / 6 = 16. The recording has 600
    // / 6 = 100 segments, so 84 are left.
    const segments = windowOf('mediaPresentationDuration="PT10M"', 'duration="6" startNumber="0"', 100);
    expect(segments[0]).toEqual({ url: 'https://tv/en/16-96.vtt', start: 96, duration: 6 });
    expect(segments).toHaveLength(84);
  });

  test('a live stream: what can still be read, 30 seconds when it is not said', () => {
    const live = 'type="dynamic" availabilityStartTime="2026-01-01T00:00:00Z"';
    const segments = windowOf(live, 'duration="2"');
    // The window starts at 3600 - 30 = 3570 and holds 30 / 2 = 15 segments plus 2 more, the last
    // at 3602.
    expect(segments.map(({ start }) => start)).toEqual(Array.from({ length: 17 }, (_, i) => 3570 + 2 * i));
    // A live stream that never says when it began can't be counted.
    expect(windowOf('type="dynamic"', 'duration="2"')).toEqual([]);
  });

  test('a timeline: skips to the position, never more than 200', () => {
    const timeline = '<SegmentTimeline><S t="1000" d="2000" r="4"/><S d="2000" r="-1"/></SegmentTimeline>';
    const settings = 'timescale="1000" presentationTimeOffset="1000"';
    // The window opens at tick 1000 + (20 - 4) * 1000 = 17000. The first run has 5 segments and
    // ends at 11000, so it is skipped, but its numbers still count. In the second run, 2 more are
    // skipped, which leads to number 1 + 5 + 2 = 8 at tick 15000, or 14 seconds after the offset.
    // Its open end would reach the full hour, far beyond 200 segments.
    const segments = windowOf('mediaPresentationDuration="PT1H"', settings, 20, timeline);
    expect(segments[0]).toEqual({ url: 'https://tv/en/8-15000.vtt', start: 14, duration: 2 });
    expect(segments).toHaveLength(200);
  });
});

// A doubled dollar sign stands for one, and a name that isn't known stays as written.
test.each([
  ['seg-$Number%05d$.vtt', 'seg-00042.vtt'],
  ['$$$Time$$Other$', '$900000$Other$'],
])('the pattern %s gives %s', (pattern, address) => {
  expect(expandSegmentTemplate(pattern, 'en', '1000', 42, 900_000)).toBe(address);
});

test('durations and frame rates', () => {
  // "PT" is valid but holds no numbers. "P1Y" is refused, since a year has no fixed length.
  expect(['PT1H30M', 'P1DT0.5S', 'PT', 'P1Y', 'PT20S'].map(parseIsoDuration)).toEqual([
    5400, 86400.5, 0, 0, 20,
  ]);
  // A zero divisor must give 0, not infinity.
  expect(['25', '25/0', '', 'x', '50/2'].map(parseFrameRate)).toEqual([25, 0, 0, 0, 25]);
});
