/** The number between two limits that is nearest to a value; `low` where they leave no room. */
export function clamp(value: number, low: number, high: number): number {
  return Math.max(low, Math.min(high, value));
}
