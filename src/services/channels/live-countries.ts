/** Which channels the viewer's choice of countries lets through. */
import type { SimpleCategory } from './simple-categories';

/** A region of the country pickers. */
export interface LiveRegion extends SimpleCategory {
  /** Over all loaded channels, whatever the choice. */
  channelCount: number;
}
