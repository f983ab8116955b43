export async function clearStreamMimeCache(): Promise<void> {}
export async function migrateLegacyStreamMimes(): Promise<void> {}
