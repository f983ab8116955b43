export type { LiveScope } from '../../services/stations/channel-selection';
