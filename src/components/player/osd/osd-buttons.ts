/** The button row of the on-screen display: what it offers, and what each button does. */

import { translate } from '../../../i18n/translate';
import type { TrackController } from '../../../services/subtitles/track-controller';
import type { OnDemand } from '../on-demand';
import type { PictureFormat } from '../picture-format';
import type { PlayerState } from '../player-state';
import type { OsdActions, OsdButton, OsdButtonId } from '../player-types';
import type { Seeking } from '../seeking';
import { sleepTimer } from '../sleep-timer';
import type { PlayerOsd } from './player-osd';

export interface OsdButtonContext {
  readonly state: PlayerState;
  readonly osd: Pick<PlayerOsd, 'hide' | 'render'>;
  readonly osdActions: OsdActions;
  readonly tracks: Pick<TrackController, 'getAudioTracks' | 'getSubtitleTracks'>;
  readonly onDemand: Pick<OnDemand, 'hasEpisodeList' | 'openEpisodePanel'>;
  readonly seeking: Pick<Seeking, 'seekToFraction'>;
  readonly pictureFormat: PictureFormat;
}

export function osdButtons(context: OsdButtonContext): OsdButton[] {
  const { state, osdActions, tracks, onDemand, pictureFormat } = context;
  const { vod, currentChannel, currentIndex, videoEl } = state;
  const channel = vod ? null : currentChannel;
  if (!vod && !channel) return [];

  const level = videoEl?.volume ?? 1;
  const rows: (OsdButton | false | null)[] = [
    channel && { id: 'channels', label: translate('common.channels') },
    channel &&
      (osdActions.liveVersionCount?.(currentIndex) ?? 0) > 1 && {
        id: 'versions',
        label: translate('player.buttonVersions'),
      },
    onDemand.hasEpisodeList() && { id: 'episodes', label: translate('player.buttonEpisodes') },
    (vod || tracks.getSubtitleTracks().length > 0) && {
      id: 'subtitles',
      label: translate('player.subtitles'),
    },
    (vod || tracks.getAudioTracks().length > 1) && { id: 'audio', label: translate('player.buttonAudio') },
    channel && {
      id: 'picture',
      label: translate('player.buttonPicture'),
      value: pictureFormat.aspectModeLabel(),
    },
    {
      id: 'volume',
      label: translate('player.buttonVolume'),
      value: `${Math.round(level * 100)}%`,
      level,
      muted: videoEl?.muted ?? false,
    },
    {
      id: 'sleep',
      label: translate('player.buttonSleep'),
      value: sleepLabel(),
      active: sleepTimer.choice !== 0,
    },
    vod && { id: 'restart', label: translate('player.buttonRestart') },
    channel && { id: 'guide', label: translate('player.buttonGuide') },
    channel && {
      id: 'favorite',
      label: translate('player.buttonFavorite'),
      active: osdActions.isFavorite?.(channel) ?? false,
    },
  ];
  return rows.filter((row) => !!row);
}

export function pressOsdButton(context: OsdButtonContext, id: OsdButtonId): void {
  const { state, osd, osdActions, onDemand, seeking, pictureFormat } = context;
  switch (id) {
    case 'channels':
      osd.hide();
      osdActions.onOpenChannels?.();
      break;
    case 'versions':
      osd.hide();
      osdActions.onOpenVersions?.(state.currentIndex);
      break;
    case 'guide':
      osd.hide();
      osdActions.onOpenGuide?.();
      break;
    case 'episodes':
      onDemand.openEpisodePanel();
      break;
    case 'subtitles':
      osdActions.onOpenSubtitles?.();
      break;
    case 'audio':
      osdActions.onOpenAudio?.();
      break;
    case 'picture':
      pictureFormat.cycleAspectMode();
      break;
    case 'restart':
      seeking.seekToFraction(0);
      break;
    case 'favorite':
      osdActions.onToggleFavorite?.();
      break;
    case 'sleep':
      sleepTimer.cycle(state.vod !== null);
      osd.render();
      break;
    case 'volume': // the display itself turns it into a level control
      break;
  }
}

function sleepLabel(): string {
  if (sleepTimer.choice === 'end') return translate('player.sleepAtEnd');
  if (sleepTimer.choice === 0) return translate('common.off');
  return translate('player.sleepMinutes', { minutes: sleepTimer.minutesLeft() });
}
