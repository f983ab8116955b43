const FNV_OFFSET = 2166136261;
const FNV_PRIME = 16777619;
/** Part of every stored hash: a change would lock all viewers out. */
const SECOND_LANE_SEED = 0x6b1f4e97;

const hex = (lane: number) => (lane >>> 0).toString(16).padStart(8, '0');

/** What is stored of a PIN: two 32-bit lanes over salt and PIN as 16 hex digits. */
export function pinHash(pin: string, salt: string): string {
  const text = `${salt}:${pin}`;
  let first = FNV_OFFSET;
  let second = SECOND_LANE_SEED;
  for (let i = 0; i < text.length; i++) {
    const unit = text.charCodeAt(i);
    first = Math.imul(first ^ unit, FNV_PRIME);
    second = Math.imul(second ^ unit ^ (first & 0xff), FNV_PRIME);
  }
  return hex(first) + hex(second);
}
