/**
 * Makes the sample provider's pictures and sound anew (needs ffmpeg): node scripts/run.mjs scripts/make-media.ts
 * The results are committed in tests/media, so this runs only when they shall look or sound different.
 */

import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { gunzipSync, gzipSync } from 'node:zlib';
import { FILM_SECONDS } from '../tests/provider/library.ts';
import { BRANDS } from '../tests/provider/line-up.ts';
import { PicturePage } from './media/picture-page.ts';
import { ROOT } from './prepare.ts';

/** Whole numbers of pictures (25 a second) and of sound frames fill this time, so a loop has no seam. */
const LOOP_SECONDS = 16;
const FRAME_RATE = 25;
const SAMPLE_RATE = 48_000;
const SAMPLES_PER_SOUND_FRAME = 1024;

const FILM_FRAME_RATE = 5;

const MEDIA = join(ROOT, 'tests', 'media');
const work = mkdtempSync(join(tmpdir(), 'orvu-media-'));

async function ffmpeg(args: string[], pictures?: AsyncIterable<Buffer>): Promise<void> {
  const child = spawn('ffmpeg', ['-v', 'error', '-y', ...args], { stdio: ['pipe', 'inherit', 'inherit'] });
  const ended = once(child, 'exit');
  for await (const picture of pictures ?? []) {
    if (!child.stdin.write(picture)) await once(child.stdin, 'drain');
  }
  child.stdin.end();
  const [code] = await ended;
  if (code !== 0) throw new Error(`ffmpeg ended with ${code}: ${args.join(' ')}`);
}

/** One soft chord. Every tone fits the loop a whole number of times. */
async function makeSound(name: string, base: number): Promise<string> {
  const tones = [1, 1.25, 1.5, 2].map((ratio, index) => {
    const pitch = Math.round(base * ratio * LOOP_SECONDS) / LOOP_SECONDS;
    const swell = `(0.6+0.4*sin(2*PI*t*${index + 1}/${LOOP_SECONDS}))`;
    return `0.07*${swell}*sin(2*PI*${pitch}*t)`;
  });
  const file = join(work, `${name}.aac`);
  const source = `aevalsrc=${tones.join('+')}:s=${SAMPLE_RATE}:d=${LOOP_SECONDS * 2}`;
  await ffmpeg(['-f', 'lavfi', '-i', source, '-c:a', 'aac', '-b:a', '24k', file]);
  // A loop from the middle: the encoder's first frames would click.
  const frames = soundFrames(readFileSync(file));
  const count = (LOOP_SECONDS * SAMPLE_RATE) / SAMPLES_PER_SOUND_FRAME;
  writeFileSync(file, Buffer.concat(frames.slice(100, 100 + count)));
  return file;
}

function soundFrames(adts: Buffer): Buffer[] {
  const frames: Buffer[] = [];
  for (let at = 0; at + 7 <= adts.length; ) {
    const length = ((adts.readUInt32BE(at + 3) >> 13) & 0x1fff) >>> 0;
    frames.push(adts.subarray(at, at + length));
    at += length;
  }
  return frames;
}

async function makeChannel(brand: string, title: string, pitch: number): Promise<void> {
  const page = await PicturePage.open();
  async function* pictures() {
    for (let frame = 0; frame < LOOP_SECONDS * FRAME_RATE; frame++) {
      yield await page.draw(brand, title, frame / FRAME_RATE, LOOP_SECONDS, 1280);
    }
  }
  // Every two seconds a key frame, where the provider cuts its segments. Pictures stay in their order (-bf 0), so
  // that both sizes of a channel have the same times.
  const picture = [
    ...['-c:v', 'libx264', '-preset', 'veryslow', '-tune', 'animation', '-crf', '37'],
    ...['-profile:v', 'main', '-level', '3.1', '-refs', '4', '-bf', '0', '-pix_fmt', 'yuv420p'],
    ...['-force_key_frames', 'expr:gte(t,n_forced*2)', '-sc_threshold', '0'],
  ];
  const hd = join(work, `${brand}-hd.mp4`);
  const sd = join(work, `${brand}-sd.mp4`);
  await ffmpeg(
    [
      ...['-f', 'image2pipe', '-framerate', String(FRAME_RATE), '-c:v', 'mjpeg', '-i', '-'],
      ...['-map', '0', ...picture, hd],
      ...['-map', '0', '-vf', 'fps=12.5,scale=640:-2', ...picture, sd],
    ],
    pictures(),
  );
  await page.close();
  const sound = await makeSound(brand, pitch);
  for (const [quality, file] of Object.entries({ hd, sd })) {
    const stream = join(work, `${brand}-${quality}.ts`);
    await ffmpeg([
      ...['-i', file, '-i', sound, '-c', 'copy', '-muxdelay', '0', '-muxpreload', '0'],
      // Small sound packets, and tables only at the start: the provider repeats them for each segment.
      ...['-pes_payload_size', '170', '-pat_period', '60', '-sdt_period', '60'],
      ...['-f', 'mpegts', stream],
    ]);
    writeFileSync(
      join(MEDIA, 'live', `${brand}-${quality}.ts.gz`),
      gzipSync(readFileSync(stream), { level: 9 }),
    );
  }
}

/**
 * Two long films of few bytes: an MP4 with one sound track, and a Matroska file with two and with subtitles.
 * The clock in the picture shows the place in the film.
 */
async function makeFilms(): Promise<void> {
  const page = await PicturePage.open();
  async function* pictures() {
    for (let frame = 0; frame < FILM_SECONDS * FILM_FRAME_RATE; frame++) {
      yield await page.draw('nature', 'Feature Film', frame / FILM_FRAME_RATE, 60, 640);
    }
  }
  const picture = join(work, 'film.mp4');
  const encoding = ['-c:v', 'libx264', '-preset', 'veryslow', '-tune', 'animation', '-crf', '37'];
  await ffmpeg(
    [
      ...['-f', 'image2pipe', '-framerate', String(FILM_FRAME_RATE), '-c:v', 'mjpeg', '-i', '-'],
      ...[...encoding, '-pix_fmt', 'yuv420p', '-g', '50', '-sc_threshold', '0', picture],
    ],
    pictures(),
  );
  await page.close();
  const sound = async (name: string, pitch: number) => {
    const file = join(work, `${name}.m4a`);
    const source = `aevalsrc=0.1*sin(2*PI*${pitch}*t)*(0.5+0.5*sin(2*PI*t/8)):s=16000:d=${FILM_SECONDS}`;
    await ffmpeg(['-f', 'lavfi', '-i', source, '-c:a', 'aac', '-b:a', '10k', file]);
    return file;
  };
  const [english, german] = [await sound('english', 196), await sound('german', 294)];
  const subtitles = (name: string, line: (minute: string) => string) => {
    const stamp = (seconds: number) => `${new Date(seconds * 1000).toISOString().slice(11, 19)},000`;
    const cues = Array.from({ length: FILM_SECONDS / 10 }, (_, index) => {
      const from = index * 10;
      return `${index + 1}\n${stamp(from + 1)} --> ${stamp(from + 8)}\n${line(stamp(from).slice(3, 8))}\n`;
    });
    const file = join(work, `${name}.srt`);
    writeFileSync(file, cues.join('\n'));
    return file;
  };
  const englishText = subtitles('english', (time) => `It is ${time} by the harbour clock.`);
  const germanText = subtitles('german', (time) => `Die Hafenuhr zeigt ${time}.`);
  const film = ['-i', picture, '-i', english];
  await ffmpeg([...film, '-c', 'copy', '-movflags', '+faststart', join(MEDIA, 'film.mp4')]);
  await ffmpeg([
    ...[...film, '-i', german, '-i', englishText, '-i', germanText],
    ...[0, 1, 2, 3, 4].flatMap((input) => ['-map', String(input)]),
    ...['-metadata:s:a:0', 'language=eng', '-metadata:s:a:1', 'language=ger'],
    ...['-metadata:s:s:0', 'language=eng', '-metadata:s:s:1', 'language=ger'],
    ...['-c', 'copy', '-c:s', 'srt', '-disposition:s', '0', join(MEDIA, 'film.mkv')],
  ]);
}

/** One channel's loop again in the form of DASH, picture and sound apart, cut every two seconds. */
async function makeDash(): Promise<void> {
  const stream = join(work, 'dash.ts');
  writeFileSync(stream, gunzipSync(readFileSync(join(MEDIA, 'live', 'science-sd.ts.gz'))));
  const copy = ['-c', 'copy', '-movflags', '+delay_moov+default_base_moof'];
  await ffmpeg([
    ...['-i', stream, '-map', '0:v', ...copy, '-movflags', '+frag_keyframe'],
    join(MEDIA, 'dash-video.mp4'),
  ]);
  await ffmpeg([
    ...['-i', stream, '-map', '0:a', ...copy, '-bsf:a', 'aac_adtstoasc', '-frag_duration', '2000000'],
    join(MEDIA, 'dash-audio.mp4'),
  ]);
}

mkdirSync(join(MEDIA, 'live'), { recursive: true });
const pitches = [196, 220, 174.6, 164.8, 146.8, 207.7, 261.6, 185];
try {
  await makeFilms();
  await Promise.all(
    Object.entries(BRANDS).map(([brand, { title }], index) =>
      makeChannel(brand, title, pitches[index] ?? 220),
    ),
  );
  await makeDash();
} finally {
  rmSync(work, { recursive: true });
}
