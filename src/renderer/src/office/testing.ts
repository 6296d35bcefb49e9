// For tests.

/** The beginning of a photograph of 400 × 200 px whose camera was held upright: they lie on their side. */
export const LYING_PHOTO = Uint8Array.from([
  ...[0xff, 0xd8, 0xff, 0xe1, 0, 34, ...new TextEncoder().encode('Exif\0\0MM\0*'), 0, 0, 0, 8, 0, 1],
  ...[1, 0x12, 0, 3, 0, 0, 0, 1, 0, 6, 0, 0, 0, 0, 0, 0],
  ...[0xff, 0xc0, 0, 11, 8, 0, 200, 1, 144, 3, 0, 0],
])
