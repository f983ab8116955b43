/** PlayReady licences for streams that a television plays itself. No host of this build has the service. */

export interface PlayReadyLicense {
  /** Either may be empty. */
  licenseUrl: string;
  customData: string;
}

export interface RightsError {
  errorState: number;
  contentId: string;
}

export class PlayReadyClient {
  /** The client id that the stream has to name; null when a newer call came in between. */
  async prepare(
    _license: PlayReadyLicense,
    _onRightsError: (error: RightsError) => void,
  ): Promise<string | null> {
    throw new Error('webOS DRM service is unavailable');
  }

  /** Drops the current session, if any. */
  release(): void {}
}
