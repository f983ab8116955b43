/** Gives the thread, page or worker, a turn to serve whatever else is waiting. */
export function nextTurn(): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve));
}
