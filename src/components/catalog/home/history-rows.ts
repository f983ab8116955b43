/** The home's rows that follow from what the viewer watched and likes. All titles are gone through for them. */

import type { CatalogRow } from '../../../services/catalog/rows/catalog-row';
import {
  becauseYouWatchedRows,
  personalRowsKey,
  pickedForYouRow,
} from '../../../services/catalog/rows/personal-rows';
import type { RecommendationContext } from '../../../services/catalog/rows/recommendations';
import type { TitleGroup } from '../../../services/catalog/title-group';
import type { WatchHistoryEntry } from '../../../services/storage/user-data-records';
import { createInputYield, runGeneratorAsync } from '../../../services/timing/input-yield';
import type { ViewerTaste } from './viewer-taste';

export class HistoryRows {
  /** The last ones found: they stay while others are looked for. */
  rows: readonly CatalogRow[] = [];
  private search: { key: string; done: Promise<void> } | null = null;

  constructor(
    private readonly titles: readonly TitleGroup[],
    private readonly taste: ViewerTaste,
    private readonly handlers: { onFound(): void },
  ) {}

  /** Looks for others when the viewer's taste has changed, and completes when they are there. */
  find(history: readonly WatchHistoryEntry[]): Promise<void> {
    const shapedBy = this.taste.shapingTitles(history, this.titles);
    const { context } = this.taste;
    const key = personalRowsKey(history, context, shapedBy);
    if (this.search?.key !== key) this.search = { key, done: this.look(key, history, context) };
    return this.search.done;
  }

  private async look(
    key: string,
    history: readonly WatchHistoryEntry[],
    context: RecommendationContext,
  ): Promise<void> {
    const steps = historyRows(history, this.titles, context);
    const rows = await runGeneratorAsync(steps, createInputYield());
    if (this.search?.key !== key || (rows.length === 0 && this.rows.length === 0)) return;
    this.rows = rows;
    this.handlers.onFound();
  }
}

function* historyRows(
  history: readonly WatchHistoryEntry[],
  titles: readonly TitleGroup[],
  context: RecommendationContext,
): Generator<void, CatalogRow[]> {
  const picked = yield* pickedForYouRow(history, titles, context);
  const pickedKeys = new Set(picked?.titles.map(({ key }) => key));
  return [
    ...(picked ? [picked] : []),
    ...(yield* becauseYouWatchedRows(history, titles, pickedKeys, context)),
  ];
}
