/** Which title stands in large on the home: the one with the focus, else the one that had it last. */

import type { GenreCatalog } from '../../../services/catalog/rows/catalog-row';
import type { TitleGroup } from '../../../services/catalog/title-group';
import type { ResumePoint } from '../../../services/storage/user-data-records';
import type { CardRow } from './card-row';

export class HeroChoice {
  private last: { title: TitleGroup; rowId: number } | null = null;

  /** The focus is in this row. On its last card, which is no title, the one before stays. */
  follow(row: CardRow | undefined): void {
    if (row?.title) this.last = { title: row.title, rowId: row.row.id };
  }

  forget(): void {
    this.last = null;
  }

  /** The same title in another catalogue, if it is there. */
  renew({ rows }: GenreCatalog): void {
    const { last } = this;
    if (!last) return;
    const title = rows.flatMap(({ titles }) => titles).find(({ key }) => key === last.title.key);
    this.last = title ? { ...last, title } : null;
  }

  titleOf({ rows, groups }: GenreCatalog): TitleGroup | null {
    const first = rows[0]?.titles[0] ?? groups.find(({ unreleased }) => !unreleased);
    return this.last?.title ?? first ?? null;
  }

  /** Where it goes on, as the row says that it was chosen from. */
  resumeOf(title: TitleGroup, rows: readonly CardRow[]): ResumePoint | undefined {
    const { last } = this;
    const row = last ? rows.find((one) => one.row.id === last.rowId) : rows[0];
    return row?.resumeOf(title);
  }
}
