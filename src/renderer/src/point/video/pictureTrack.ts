// The pictures of a video. They come only when something changes, and each lasts until the next.

export const FRAME_RATE = 30
/** In frames. A still picture is written again so that players can seek in it. */
const LONGEST_STILL = 15

/** Times are seconds of the video, which begins with the first picture. Each call is awaited before the next. */
export class PictureTrack {
  readonly #pen: OffscreenCanvasRenderingContext2D
  #written = 0 // frames
  #isEmpty = true

  constructor(
    private readonly canvas: OffscreenCanvas,
    private readonly write: (time: number, duration: number) => Promise<void>,
  ) {
    this.#pen = canvas.getContext('2d', { alpha: false }) as OffscreenCanvasRenderingContext2D
    this.#pen.fillRect(0, 0, canvas.width, canvas.height)
  }

  /** One that cannot be read is passed over. */
  async show(time: number, jpeg: Uint8Array): Promise<void> {
    const decoding = createImageBitmap(new Blob([jpeg as Uint8Array<ArrayBuffer>])).catch(() => undefined)
    if (!this.#isEmpty) await this.writeUntil(time)
    const picture = await decoding
    if (picture) this.#isEmpty = false
    if (picture) this.#pen.drawImage(picture, 0, 0, this.canvas.width, this.canvas.height)
    picture?.close()
  }

  async writeUntil(time: number): Promise<void> {
    const end = Math.floor(time * FRAME_RATE + 0.001)
    while (this.#written < end) {
      const frames = Math.min(LONGEST_STILL, end - this.#written)
      await this.write(this.#written / FRAME_RATE, frames / FRAME_RATE)
      this.#written += frames
    }
  }
}
