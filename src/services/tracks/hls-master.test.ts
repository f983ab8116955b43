/*
 * Runs one master playlist through all five readers of hls-master. The playlist mixes regular
 * lines with irregular ones, and each expected result shows which of them a reader accepts, merges
 * or skips. Nothing is fetched and no state is shared, so the order of the checks doesn't matter.
 */
import { expect, test } from 'vitest';
import {
  firstVariantUri,
  hlsAudioRenditions,
  hlsClosedCaptionRenditions,
  hlsSubtitleRenditions,
  hlsVariantFacts,
} from './hls-master';

const MASTER = `#EXTM3U
#EXT-X-MEDIA:TYPE=AUDIO,GROUP-ID="hi",NAME="English",LANGUAGE="en",DEFAULT=YES,CHANNELS="16/JOC",URI="a1.m3u8"
#EXT-X-MEDIA:TYPE=AUDIO,GROUP-ID="lo",NAME="English",LANGUAGE="en",CHANNELS="2",URI="a2.m3u8"
#EXT-X-MEDIA:TYPE=SUBTITLES, GROUP-ID="s", NAME="Deutsch", LANGUAGE="de", DEFAULT=YES, URI="de.m3u8"
#EXT-X-MEDIA:TYPE=SUBTITLES,GROUP-ID="s",NAME="Deutsch",LANGUAGE="de",URI="other.m3u8"
#EXT-X-MEDIA:TYPE=SUBTITLES,GROUP-ID="s",NAME="Signs",LANGUAGE="en",FORCED=YES,URI="signs.m3u8"
#EXT-X-MEDIA:TYPE=CLOSED-CAPTIONS,GROUP-ID="c",NAME="CC",INSTREAM-ID="CC1",DEFAULT=YES
#EXT-X-STREAM-INF:BANDWIDTH=9000000,RESOLUTION=3840x2160,CODECS="ec-3, hvc1.2.4.L153",AUDIO="hi",VIDEO-RANGE=PQ

#EXT-X-NOTE
4k.m3u8
#EXT-X-STREAM-INF:BANDWIDTH=900000,CODECS="avc1.640028,mp4a.40.2",AUDIO="lo",FRAME-RATE=59.940
low.m3u8
`;

test('reads tracks and variants of a master playlist', () => {
  // Both audio lines are named English and "en", so they merge into the first, which is the
  // default one.
  expect(hlsAudioRenditions(MASTER)).toEqual([{ name: 'English', lang: 'en', isDefault: true }]);
  expect(hlsSubtitleRenditions(MASTER)).toEqual([
    // "DEFAULT" counts only right after the comma, as players read it
    { name: 'Deutsch', lang: 'de', uri: 'de.m3u8', isDefault: false, isForced: false },
    { name: 'Signs', lang: 'en', uri: 'signs.m3u8', isDefault: false, isForced: true },
  ]);
  expect(hlsClosedCaptionRenditions(MASTER)).toEqual([
    { name: 'CC', lang: '', instreamId: 'CC1', isDefault: true },
  ]);
  // The first variant is Atmos only through its group "hi", whose channels are "16/JOC"; group
  // "lo" has plain "2". Attributes that a variant lacks become 0 or empty.
  expect(hlsVariantFacts(MASTER)).toEqual([
    {
      width: 3840,
      height: 2160,
      videoCodec: 'hvc1.2.4.L153',
      audioCodec: 'ec-3',
      atmos: true,
      videoRange: 'PQ',
      frameRate: 0,
    },
    {
      width: 0,
      height: 0,
      videoCodec: 'avc1.640028',
      audioCodec: 'mp4a.40.2',
      atmos: false,
      videoRange: '',
      frameRate: 59.94,
    },
  ]);
  // The blank line and the unknown tag after the first variant are passed over.
  expect(firstVariantUri(MASTER)).toBe('4k.m3u8');
  expect(firstVariantUri('#EXTM3U\n#EXTINF:2,\na.ts')).toBeNull();
});
