/** The sample provider's one account, and the addresses that carry its name and password. */

export interface Account {
  username: string;
  password: string;
}

export function credentialQuery({ username, password }: Account): string {
  return `username=${encodeURIComponent(username)}&password=${encodeURIComponent(password)}`;
}

/** `alice/s3cret`, as stream addresses have it. */
export function credentialPath({ username, password }: Account): string {
  return `${encodeURIComponent(username)}/${encodeURIComponent(password)}`;
}

export function isAccount(account: Account, username: string | null, password: string | null): boolean {
  return username === account.username && password === account.password;
}
