/** Guides in a compact form, as the cache keeps them. The background worker packs and unpacks them, part by part. */

import type { GuideChannel, GuideData, Programme } from '../guide/guide-types';

/**
 * Seconds since the previous programme's end (of the first: since 1970), seconds it lasts, then the texts' places in
 * the table: title, description, category, icon. Empty ones at the end are left out.
 */
type PackedProgramme = number[];

/** What is copied as it is. */
type GuideDetails = Pick<GuideData, 'channelCatalogComplete' | 'sourceName' | 'tzOffsetMinutes'>;

export interface PackedGuide extends GuideDetails {
  packed: 2;
  channels: Record<string, GuideChannel>;
  /** The first is the empty text. */
  strings: string[];
  programmes: Record<string, PackedProgramme[]>;
}

export function isPackedEpg(value: unknown): value is PackedGuide {
  return (value as Partial<PackedGuide> | null | undefined)?.packed === 2;
}

export function packEpg(guide: GuideData): PackedGuide {
  const strings = [''];
  const places = new Map([['', 0]]);
  const place = (text: string | undefined): number => {
    const known = places.get(text ?? '');
    if (known !== undefined) return known;
    places.set(text!, strings.length);
    return strings.push(text!) - 1;
  };

  const programmes = mapValues(guide.programmes, (list) => {
    let previousStop = 0;
    return list.map((programme) => {
      const start = Math.round(programme.start / 1000);
      const stop = Math.round(programme.stop / 1000);
      const title = place(programme.title);
      const texts = [programme.description, programme.category, programme.icon].map(place);
      while (texts.at(-1) === 0) texts.pop();
      const row = [start - previousStop, stop - start, title, ...texts];
      previousStop = stop;
      return row;
    });
  });
  return { packed: 2, channels: guide.channels, strings, programmes, ...detailsOf(guide) };
}

export function unpackEpg(packed: PackedGuide): GuideData {
  const text = (index = 0): string => packed.strings[index]!;
  const programmes = mapValues(packed.programmes, (rows) => {
    let previousStop = 0;
    return rows.map(([delta, duration, title, description, category, icon]): Programme => {
      const start = previousStop + delta!;
      previousStop = start + duration!;
      return {
        start: start * 1000,
        stop: previousStop * 1000,
        title: text(title),
        description: text(description),
        category: text(category),
        icon: text(icon),
      };
    });
  });
  return {
    channels: mapValues(packed.channels, (channel) => channel),
    programmes,
    ...detailsOf(packed),
  };
}

/** Without a prototype: the ids come from outside, and "__proto__" is as good as any. */
function mapValues<A, B>(values: Readonly<Record<string, A>>, convert: (value: A) => B): Record<string, B> {
  const result: Record<string, B> = Object.create(null);
  for (const id of Object.keys(values)) result[id] = convert(values[id]!);
  return result;
}

function detailsOf({ channelCatalogComplete, sourceName, tzOffsetMinutes }: GuideDetails): GuideDetails {
  return {
    ...(channelCatalogComplete !== undefined && { channelCatalogComplete }),
    ...(sourceName !== undefined && { sourceName }),
    ...(tzOffsetMinutes !== undefined && { tzOffsetMinutes }),
  };
}

/** Packs the parts of a guide as they come in: each is a line of one compressed text. */
export class GuidePacker {
  private readonly encoder = new TextEncoder();
  private readonly compression = new CompressionStream('gzip');
  private readonly writer = this.compression.writable.getWriter();
  private readonly packed = new Response(this.compression.readable).blob();

  add(part: GuideData): void {
    void this.writer.write(this.encoder.encode(`${JSON.stringify(packEpg(part))}\n`));
  }

  async finish(): Promise<Blob> {
    await this.writer.close();
    return this.packed;
  }
}

/** The parts that a packer was given. */
export async function* unpackGuide(packed: Blob): AsyncGenerator<GuideData, void> {
  const bytes = packed.stream().pipeThrough(new DecompressionStream('gzip'));
  let rest = '';
  for await (const text of bytes.pipeThrough(new TextDecoderStream())) {
    const lines = (rest + text).split('\n');
    rest = lines.pop()!;
    for (const line of lines) {
      const part: unknown = JSON.parse(line);
      if (isPackedEpg(part)) yield unpackEpg(part);
    }
  }
}
