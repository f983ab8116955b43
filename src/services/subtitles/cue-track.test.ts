/*
 * Checks cue times, placement and track reuse on real media elements, reading back what the text
 * track holds.
 */
import { expect, test } from 'vitest';
import { CueTrack } from './cue-track';

const shown = (video: HTMLVideoElement, index = 0) =>
  Array.from(video.textTracks[index]?.cues ?? [], (cue) => [cue.startTime, cue.endTime]);

test('lines stand where the file says, else above the lower edge; the viewer’s offset moves all of them', () => {
  const video = document.createElement('video');
  const cues = new CueTrack();
  expect(cues.add(1, 2, 'Nowhere to go')).toBe(false);
  const track = cues.attach(video, 'English', '');
  // Set before any cue exists, the offset still counts: 10 to 12 is stored as 11.5 to 13.5.
  cues.setOffset(1.5);
  cues.add(10, 12, 'Hello');
  // Size 200 is out of range and refused alone; the other settings still apply.
  cues.add(20, 22, 'Above', { line: 0, snapToLines: true, size: 200, align: 'start' });
  expect(cues.add(30, 30, 'No length')).toBe(false);
  expect(track).toMatchObject({ kind: 'subtitles', language: 'und', mode: 'showing' });
  expect(track.cues?.[0]).toMatchObject({ line: -3, size: 70 });
  expect(track.cues?.[1]).toMatchObject({ line: 0, align: 'start' });
  expect(shown(video)).toEqual([
    [11.5, 13.5],
    [21.5, 23.5],
  ]);
  // Cues move by the difference, -0.5 - 1.5 = -2, so 11.5 becomes 9.5.
  cues.setOffset(-0.5);
  expect(shown(video)).toEqual([
    [9.5, 11.5],
    [19.5, 21.5],
  ]);
  // A cue ending exactly at the given time stays; 12 is past its end and drops it.
  cues.prune(11.5);
  expect(shown(video)).toHaveLength(2);
  cues.prune(12);
  expect(shown(video)).toEqual([[19.5, 21.5]]);
});

test('an element gets one track, however often subtitles are shown', () => {
  const [video, next] = [document.createElement('video'), document.createElement('video')];
  const cues = new CueTrack();
  const track = cues.attach(video, 'English', 'en');
  cues.add(1, 2, 'Hello');
  cues.disable();
  expect(track.mode).toBe('disabled');
  // Attaching again returns the old track, emptied by `disable`, and the new label is not used.
  expect(cues.attach(video, 'German', 'de')).toBe(track);
  expect(track.cues).toHaveLength(0);
  cues.attach(next, 'German', 'de');
  expect([video.textTracks.length, next.textTracks.length]).toEqual([1, 1]);
});
