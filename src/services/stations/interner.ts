/** Maps every text to the first equal one it was given, so that lists with many equal texts hold each once. */
export function createInterner(): (text: string) => string {
  const known = new Map<string, string>();
  return (text) => {
    const first = known.get(text);
    if (first !== undefined) return first;
    known.set(text, text);
    return text;
  };
}
