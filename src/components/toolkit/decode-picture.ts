/** The browser itself would wait without end, and keep a connection that a stream may need. */
const PATIENCE_MS = 20_000;

/** Loads a picture that may be wanted soon. */
export function loadPicture(address: string): HTMLImageElement {
  const image = new Image();
  image.decoding = 'async';
  image.src = address;
  setTimeout(() => {
    if (!image.complete) image.removeAttribute('src');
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
