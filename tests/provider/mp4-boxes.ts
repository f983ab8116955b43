/** Takes MP4 files apart into their boxes and puts them together again, with the sizes set right. */

export interface Box {
  type: string;
  /** The content; of a box with children, what stands before them. */
  content: Buffer;
  children?: Box[];
}

/** Boxes that hold others, with the bytes before the first one. */
const CONTAINERS: Readonly<Record<string, number>> = {
  moov: 0,
  trak: 0,
  mdia: 0,
  minf: 0,
  stbl: 0,
  moof: 0,
  traf: 0,
  stsd: 8,
  avc1: 78,
  mp4a: 28,
};

export function parseBoxes(bytes: Buffer): Box[] {
  const boxes: Box[] = [];
  for (let at = 0; at < bytes.length; ) {
    const size = bytes.readUInt32BE(at);
    const type = bytes.toString('latin1', at + 4, at + 8);
    const content = bytes.subarray(at + 8, at + size);
    const head = CONTAINERS[type];
    boxes.push(
      head === undefined
        ? { type, content }
        : { type, content: content.subarray(0, head), children: parseBoxes(content.subarray(head)) },
    );
    at += size;
  }
  return boxes;
}

export function writeBoxes(boxes: Box[]): Buffer {
  return Buffer.concat(
    boxes.flatMap(({ type, content, children }) => {
      const inner = children ? writeBoxes(children) : Buffer.alloc(0);
      const head = Buffer.alloc(8);
      head.writeUInt32BE(8 + content.length + inner.length);
      head.write(type, 4, 'latin1');
      return [head, content, inner];
    }),
  );
}

/** The box at a path such as `moof/traf/trun`. */
export function findBox(boxes: Box[], path: string): Box {
  const [type, ...rest] = path.split('/');
  const box = boxes.find((one) => one.type === type);
  if (!box) throw new Error(`No ${type} box`);
  return rest.length > 0 ? findBox(box.children ?? [], rest.join('/')) : box;
}
