/** The first `length` characters, with "…" behind them when there were more. */
export function truncateText(text: string, length: number): string {
  const characters = [...text];
  return characters.length > length ? `${characters.slice(0, length).join('')}…` : text;
}
