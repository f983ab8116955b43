export type FetchTextErrorCode = 'http' | 'too_large' | 'invalid_content' | 'timeout' | 'aborted';

/** Why an answer couldn't be read; callers switch on the code. */
export class FetchTextError extends Error {
  override readonly name = 'FetchTextError';

  constructor(
    readonly code: FetchTextErrorCode,
    message: string,
    /** The answer's status, for the code "http". */
    readonly status?: number,
  ) {
    super(message);
  }
}
