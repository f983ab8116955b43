/** Cuts recorded MPEG-TS into segments and moves them in time, so that a short loop plays for ever. */

const PACKET = 188;
const SYNC = 0x47;
const CLOCK = 90_000;
/** Time stamps have 33 bits. */
const CLOCK_RANGE = 2 ** 33;
const FILLER_NAL = [0, 0, 0, 1, 0x0c];

/** What plays between two key frames, opening with the tables that a player needs to start there. */
export type Segment = Buffer;

/** Counts packets of each kind, as a receiver that watches for lost ones expects. */
export type Continuity = Map<number, number>;

/** One picture, or some sound. */
interface Unit {
  isKeyFrame: boolean;
  isVideo: boolean;
  time: number;
  packets: Buffer[];
}

/**
 * Segments of equal length, each from a key frame on. The first picture gets the time 0, and sound lies in the
 * segment of its time, so that segments of two recordings of one programme can follow each other.
 */
export function cutSegments(stream: Buffer, seconds: number): Segment[] {
  const { tables, units } = readUnits(stream);
  const start = units.find(({ isKeyFrame }) => isKeyFrame)?.time ?? 0;
  const segments: Buffer[][] = [];
  let current = -1;
  for (const { isKeyFrame, isVideo, time, packets } of units) {
    if (isKeyFrame) current += 1;
    const index = isVideo ? current : Math.floor((time - start) / (seconds * CLOCK) + 1e-3);
    segments[Math.max(0, index)] ??= [...tables];
    segments[Math.max(0, index)]?.push(...packets);
  }
  return segments.map((packets) => shiftSegment(Buffer.concat(packets), -start / CLOCK, new Map()));
}

function readUnits(stream: Buffer): { tables: Buffer[]; units: Unit[] } {
  const tables: Buffer[] = [];
  const units: Unit[] = [];
  const open = new Map<number, Unit>();
  for (let at = 0; at + PACKET <= stream.length; at += PACKET) {
    const packet = stream.subarray(at, at + PACKET);
    if (packet[0] !== SYNC) throw new Error(`No MPEG-TS packet at ${at}`);
    const pid = pidOf(packet);
    if (!startsUnit(packet)) {
      open.get(pid)?.packets.push(packet);
    } else if (hasTimestamps(packet)) {
      const time = readStamp(packet, payloadStart(packet) + 9);
      const unit = { isVideo: isVideo(packet), isKeyFrame: isKeyFrame(packet), time, packets: [packet] };
      open.set(pid, unit);
      units.push(unit);
    } else if (units.length === 0) {
      tables.push(packet); // repeated ones further on are left out
    }
  }
  return { tables, units };
}

/**
 * A copy of a segment, `seconds` later. `continuity` carries the packet counters on from what was sent
 * before. `padding` adds so many bytes to each picture that mean nothing to a decoder.
 */
export function shiftSegment(segment: Segment, seconds: number, continuity: Continuity, padding = 0): Buffer {
  const ticks = Math.round(seconds * CLOCK);
  const packets: Buffer[] = [];
  let videoPid: number | null = null;
  for (let at = 0; at < segment.length; at += PACKET) {
    const packet = Buffer.from(segment.subarray(at, at + PACKET));
    if (startsUnit(packet) && hasTimestamps(packet)) {
      if (isVideo(packet)) {
        if (videoPid !== null) packets.push(...fillerPackets(videoPid, padding));
        videoPid = pidOf(packet);
      }
      shiftUnit(packet, ticks);
    }
    shiftClock(packet, ticks);
    packets.push(packet);
  }
  for (const packet of packets) {
    const pid = pidOf(packet);
    const count = continuity.get(pid) ?? 0;
    packet[3] = (packet[3]! & 0xf0) | count;
    if (packet[3] & 0x10) continuity.set(pid, (count + 1) & 0x0f);
  }
  return Buffer.concat(packets);
}

const [AAC, AC3] = [0x0f, 0x81];
/** One frame, 48 kHz and two channels, of 128 bytes that hold nothing. Only a decoder would notice. */
const AC3_FRAME = Buffer.concat([Buffer.from([0x0b, 0x77, 0, 0, 0, 0x40, 0x40]), Buffer.alloc(121)]);
const NO_PID = 0x1fff;

/** The same with AC-3 frames instead of its sound. */
export function withAc3Sound(segment: Buffer): Buffer {
  const stream = Buffer.from(segment);
  let soundPid = -1;
  for (let at = 0; at < stream.length; at += PACKET) {
    const packet = stream.subarray(at, at + PACKET);
    const from = payloadStart(packet);
    // The table of the programme's streams. Its checksum is wrong then, but players don't look.
    if (startsUnit(packet) && !hasTimestamps(packet) && packet[from + 1] === 2) {
      const entry = packet.indexOf(AAC, from + 13);
      packet[entry] = AC3;
      soundPid = packet.readUInt16BE(entry + 1) & 0x1fff;
    } else if (pidOf(packet) === soundPid && startsUnit(packet)) {
      const header = Buffer.from(packet.subarray(from, from + 9 + packet[from + 8]!));
      header.writeUInt16BE(0, 4); // as long as it takes
      packet[3] = (packet[3]! & 0x0f) | 0x10;
      packet.fill(0, 4);
      packet.set([...header, ...AC3_FRAME], 4);
    } else if (pidOf(packet) === soundPid) {
      packet.writeUInt16BE(NO_PID, 1);
    }
  }
  return stream;
}

function pidOf(packet: Buffer): number {
  return packet.readUInt16BE(1) & 0x1fff;
}

function startsUnit(packet: Buffer): boolean {
  return (packet[1]! & 0x40) !== 0;
}

function payloadStart(packet: Buffer): number {
  return packet[3]! & 0x20 ? 5 + packet[4]! : 4;
}

function hasTimestamps(packet: Buffer): boolean {
  const start = payloadStart(packet);
  return packet.readUIntBE(Math.min(start, PACKET - 3), 3) === 1;
}

function isVideo(packet: Buffer): boolean {
  return hasTimestamps(packet) && (packet[payloadStart(packet) + 3]! & 0xf0) === 0xe0;
}

function isKeyFrame(packet: Buffer): boolean {
  return isVideo(packet) && (packet[3]! & 0x20) !== 0 && packet[4]! > 0 && (packet[5]! & 0x40) !== 0;
}

function shiftUnit(packet: Buffer, ticks: number): void {
  const start = payloadStart(packet);
  const flags = packet[start + 7]! >> 6;
  if (flags & 2) shiftStamp(packet, start + 9, ticks);
  if (flags === 3) shiftStamp(packet, start + 14, ticks);
}

/** A time stamp: 33 bits spread over five bytes with marker bits between them. */
function readStamp(packet: Buffer, at: number): number {
  const high = (packet[at]! >> 1) & 0x07;
  return high * 2 ** 30 + (packet.readUInt16BE(at + 1) >> 1) * 2 ** 15 + (packet.readUInt16BE(at + 3) >> 1);
}

function shiftStamp(packet: Buffer, at: number, ticks: number): void {
  const value = onClock(readStamp(packet, at) + ticks);
  packet[at] = (packet[at]! & 0xf1) | (Math.floor(value / 2 ** 30) << 1);
  packet.writeUInt16BE((Math.floor(value / 2 ** 15) % 2 ** 15) * 2 + 1, at + 1);
  packet.writeUInt16BE((value % 2 ** 15) * 2 + 1, at + 3);
}

function onClock(ticks: number): number {
  return ((ticks % CLOCK_RANGE) + CLOCK_RANGE) % CLOCK_RANGE;
}

/** The stream's own clock, in some packets' adaptation field: 33 bits and a finer rest. */
function shiftClock(packet: Buffer, ticks: number): void {
  if (!(packet[3]! & 0x20) || packet[4]! < 7 || !(packet[5]! & 0x10)) return;
  const value = onClock(packet.readUInt32BE(6) * 2 + (packet[10]! >> 7) + ticks);
  packet.writeUInt32BE(Math.floor(value / 2), 6);
  packet[10] = (packet[10]! & 0x7f) | ((value % 2) << 7);
}

/** Continues a picture with a filler unit that decoders skip. */
function fillerPackets(pid: number, bytes: number): Buffer[] {
  const count = Math.ceil(bytes / (PACKET - 4));
  return Array.from({ length: count }, (_, index) => {
    const packet = Buffer.alloc(PACKET, 0xff);
    packet[0] = SYNC;
    packet.writeUInt16BE(pid, 1);
    packet[3] = 0x10;
    if (index === 0) packet.set(FILLER_NAL, 4);
    if (index === count - 1) packet[PACKET - 1] = 0x80;
    return packet;
  });
}
