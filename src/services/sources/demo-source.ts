/** The sample account of the metadata server, for a look around before adding one's own. */

import { ENDPOINTS } from '../../config/endpoints';
import { translate } from '../../i18n/translate';
import { newPlaylistId, type PlaylistSource } from './playlist-source';

/** False in a build that names no metadata server, or no account there. */
export function isDemoOffered(): boolean {
  return ENDPOINTS.metadataUrl !== '' && ENDPOINTS.demoUser !== '';
}

export function demoSource(): PlaylistSource {
  return {
    id: newPlaylistId(),
    name: translate('settings.demoName'),
    url: `${ENDPOINTS.metadataUrl}/demo`,
    source: 'xtream',
    xtream: { username: ENDPOINTS.demoUser, password: ENDPOINTS.demoPassword, liveOutput: 'm3u8' },
  };
}
