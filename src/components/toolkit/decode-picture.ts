/** The browser itself would wait without end, and keep a connection that a stream may need. */
const PATIENCE_MS = 20_000;
/** Without any address instead of this one, `decode()` would never end, and what waits for it never leave memory. */
const NO_PICTURE = 'data:,';

/** Loads a picture that may be wanted soon. */
export function loadPicture(address: string): HTMLImageElement {
  const image = new Image();
  image.decoding = 'async';
  image.src = address;
  setTimeout(() => {
    if (!image.complete) image.src = NO_PICTURE;
  }, PATIENCE_MS);
  return image;
}

/** Loads a picture and decodes it, so that it shows at once; false when there is none at the address. */
export async function decodePicture(address: string): Promise<boolean> {
  return loadPicture(address)
    .decode()
    .then(
      () => true,
      () => false,
    );
}
