/** Plays MPEG-TS and FLV streams, live or recorded. */

import type Mpegts from 'mpegts.js';
import { createLogger } from '../../../services/log/logger';
import { pacedLoader } from './paced-loader';
import type { EngineLoad } from './playback-engine';
import type { StreamConnection } from './stream-connection';

export type MpegtsPlayer = Pick<Mpegts.Player, 'destroy'>;

const log = createLogger('Player');

/** The engine's library, loaded on first use. */
export async function loadMpegtsLibrary(): Promise<typeof Mpegts> {
  const { default: mpegts } = await import('mpegts.js');
  mpegts.LoggingControl.applyConfig({ enableDebug: false, enableVerbose: false, enableInfo: false });
  return mpegts;
}

/** Starts the engine. Without one that runs here the element plays the address itself. */
export function loadWithMpegts(
  mpegts: typeof Mpegts | null,
  load: EngineLoad,
  isFlv: boolean,
  connection: StreamConnection | null,
): MpegtsPlayer | null {
  if (!mpegts?.isSupported()) {
    log.warn('No MPEG-TS engine', 'event=playback.path.direct', load.label, 'reason=mpegts-unsupported');
    connection?.close();
    load.playDirectly();
    return null;
  }
  let player: Mpegts.Player | null = null;
  try {
    player = mpegts.createPlayer(
      { type: isFlv ? 'flv' : 'mpegts', isLive: true, url: load.url },
      { customLoader: pacedLoader(mpegts, load.element, connection) },
    );
    player.on(mpegts.Events.ERROR, (type: string, detail: string, info: { msg?: string } | undefined) => {
      if (!load.isCurrent()) return;
      const fields = [`type=${type}`, `detail=${detail}`, info?.msg ?? ''];
      log.error('MPEG-TS engine error', 'event=playback.mpegts.error', load.label, ...fields);
      load.fail();
    });
    player.attachMediaElement(load.element);
    player.load();
    load.start('mpegts');
    return player;
  } catch (error) {
    log.warn('MPEG-TS engine failed to start', 'event=playback.mpegts.init.failed', load.label, error);
    player?.destroy();
    connection?.close();
    load.playDirectly();
    return null;
  }
}
