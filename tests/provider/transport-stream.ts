/** Cuts recorded MPEG-TS into segments and moves them in time, so that a short loop plays for ever. */

const PACKET = 188;
const SYNC = 0x47;
const CLOCK = 90_000;
/** Time stamps have 33 bits. */
const CLOCK_RANGE = 2 ** 33;
const FILLER_NAL = [0, 0, 0, 1, 0x0c];

/** Packets between two key frames, opening with the tables that a player needs to start there. */
export type Segment = Buffer;

/** Counts packets of each kind, as a receiver that watches for lost ones expects. */
export type Continuity = Map<number, number>;

/** One segment for every key frame. */
export function cutSegments(stream: Buffer): Segment[] {
  const tables: Buffer[] = [];
  const segments: Buffer[][] = [];
  let early: Buffer[] = [];
  for (let at = 0; at + PACKET <= stream.length; at += PACKET) {
    const packet = stream.subarray(at, at + PACKET);
    if (packet[0] !== SYNC) throw new Error(`No MPEG-TS packet at ${at}`);
    if (startsUnit(packet) && !hasTimestamps(packet)) {
      if (segments.length === 0) tables.push(packet);
      continue;
    }
    if (startsUnit(packet) && isVideo(packet) && isKeyFrame(packet)) {
      segments.push([...tables, ...early]);
      early = [];
    }
    (segments.at(-1) ?? early).push(packet);
  }
  return segments.map((packets) => Buffer.concat(packets));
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
  return (packet[3]! & 0x20) !== 0 && packet[4]! > 0 && (packet[5]! & 0x40) !== 0;
}

function shiftUnit(packet: Buffer, ticks: number): void {
  const start = payloadStart(packet);
  const flags = packet[start + 7]! >> 6;
  if (flags & 2) shiftStamp(packet, start + 9, ticks);
  if (flags === 3) shiftStamp(packet, start + 14, ticks);
}

/** A time stamp: 33 bits spread over five bytes with marker bits between them. */
function shiftStamp(packet: Buffer, at: number, ticks: number): void {
  const high = (packet[at]! >> 1) & 0x07;
  const middle = packet.readUInt16BE(at + 1) >> 1;
  const low = packet.readUInt16BE(at + 3) >> 1;
  const value = (high * 2 ** 30 + middle * 2 ** 15 + low + ticks) % CLOCK_RANGE;
  packet[at] = (packet[at]! & 0xf1) | (Math.floor(value / 2 ** 30) << 1);
  packet.writeUInt16BE((Math.floor(value / 2 ** 15) % 2 ** 15) * 2 + 1, at + 1);
  packet.writeUInt16BE((value % 2 ** 15) * 2 + 1, at + 3);
}

/** The stream's own clock, in some packets' adaptation field: 33 bits and a finer rest. */
function shiftClock(packet: Buffer, ticks: number): void {
  if (!(packet[3]! & 0x20) || packet[4]! < 7 || !(packet[5]! & 0x10)) return;
  const value = (packet.readUInt32BE(6) * 2 + (packet[10]! >> 7) + ticks) % CLOCK_RANGE;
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
