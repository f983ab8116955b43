/** An error that says what failed, and carries a code that callers switch on. Never an address: it may hold a password. */
export class CodedError<Code extends string> extends Error {
  constructor(
    readonly code: Code,
    message: string,
    /** Of the server's answer, where that is the failure. */
    readonly status?: number,
  ) {
    super(message);
  }
}
