import { desktopPlatform, type PlatformProfile } from './profiles';

/** The host that this build is made for. */
export const platform: PlatformProfile = desktopPlatform;
