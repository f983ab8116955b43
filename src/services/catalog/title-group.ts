/** One film or series with all the copies that a provider offers of it. */
export interface TitleGroup {
  key: string;
  displayName: string;
}
