// The one sentence for every fault in the container of a picture.

export function incompletePicture(): never {
  throw new Error("Choose a readable PNG or JPEG image with a complete supported container.");
}
