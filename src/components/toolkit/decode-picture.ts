/** Loads a picture and decodes it, so that it shows at once; false when there is none at the address. */
export async function decodePicture(address: string): Promise<boolean> {
  const image = new Image();
  image.decoding = 'async';
  image.src = address;
  return image.decode().then(
    () => true,
    () => false,
  );
}
