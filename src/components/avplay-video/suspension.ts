/** Leaves the television's player to others while the application is hidden, and takes it back. */

import { createLogger } from '../../services/log/logger';
import { errorText, type GuardedPlayer } from './avplay-player';

export interface SuspensionHandlers {
  onRestored(): void;
  onFailed(reason: string): void;
}

const log = createLogger('Player');

export class Suspension {
  /** The player is being taken back. */
  isEnding = false;
  private isSuspended = false;

  constructor(
    private readonly player: GuardedPlayer,
    private readonly handlers: SuspensionHandlers,
  ) {}

  start(): void {
    if (!this.isSuspended) this.isSuspended = this.player.call('suspend', (api) => api.suspend());
  }

  /** False when there is nothing to take back: the player was busy, or refused, and has gone on. */
  end(): boolean {
    if (!this.isSuspended) return false;
    this.isSuspended = false;
    this.isEnding = true;
    const { api } = this.player;
    const onFailed = this.player.whileOpen((error: unknown) => this.onFailed(errorText(error)));
    try {
      if (api.restoreAsync) {
        log.info('avplay restoreAsync');
        const onDone = this.player.whileOpen(() => this.onDone());
        api.restoreAsync(null, 0, false, onDone, onFailed);
      } else {
        log.info('avplay restore');
        api.restore?.(null, 0, false);
        this.onDone();
      }
    } catch (error) {
      onFailed(error);
    }
    return true;
  }

  private onDone(): void {
    this.isEnding = false;
    this.handlers.onRestored();
  }

  private onFailed(reason: string): void {
    this.isEnding = false;
    log.warn('avplay restore failed', reason);
    this.handlers.onFailed(reason);
  }
}
