// Pixel work: plain loops over red, green, blue and alpha, row by row.

/** `ImageData`, or anything like it. */
export interface Pixels {
  width: number
  height: number
  data: Uint8ClampedArray
}

/** Nine weights over each pixel and its neighbours. The outermost pixels and alpha stay as they are. */
export function convolve({ width, height, data }: Pixels, weights: readonly number[], offset = 0): void {
  const source = data.slice()
  const row = width * 4
  const steps = [-row - 4, -row, -row + 4, -4, 0, 4, row - 4, row, row + 4]
  for (let y = 1; y < height - 1; y++) {
    for (let x = 1; x < width - 1; x++) {
      const at = y * row + x * 4
      for (let channel = at; channel < at + 3; channel++) {
        let sum = offset
        for (let i = 0; i < 9; i++) sum += source[channel + steps[i]] * weights[i]
        data[channel] = sum
      }
    }
  }
}

/** Dark lines on white where the picture's brightness changes. */
export function pencil({ width, height, data }: Pixels): void {
  const grey = new Float32Array(width * height)
  for (let i = 0; i < grey.length; i++) {
    grey[i] = 0.3 * data[i * 4] + 0.59 * data[i * 4 + 1] + 0.11 * data[i * 4 + 2]
  }
  for (let y = 0; y < height; y++) {
    const above = Math.max(0, y - 1) * width
    const here = y * width
    const below = Math.min(height - 1, y + 1) * width
    for (let x = 0; x < width; x++) {
      const left = Math.max(0, x - 1)
      const right = Math.min(width - 1, x + 1)
      const gx =
        grey[above + right] +
        2 * grey[here + right] +
        grey[below + right] -
        (grey[above + left] + 2 * grey[here + left] + grey[below + left])
      const gy =
        grey[below + left] +
        2 * grey[below + x] +
        grey[below + right] -
        (grey[above + left] + 2 * grey[above + x] + grey[above + right])
      const at = (here + x) * 4
      data.fill(255 - Math.min(255, 1.4 * Math.hypot(gx, gy)), at, at + 3)
    }
  }
}

/** Replaces every red, green and blue by what the function gives for it. */
export function mapColors({ data }: Pixels, change: (value: number) => number): void {
  const table = Uint8ClampedArray.from({ length: 256 }, (_, value) => change(value))
  for (let i = 0; i < data.length; i += 4) {
    data[i] = table[data[i]]
    data[i + 1] = table[data[i + 1]]
    data[i + 2] = table[data[i + 2]]
  }
}

/** Makes every pixel see-through whose colour is nearly that of one pixel. */
export function clearColor({ data }: Pixels, pixel: number): void {
  const [r, g, b] = data.slice(pixel * 4, pixel * 4 + 3)
  for (let i = 0; i < data.length; i += 4) {
    if (Math.abs(data[i] - r) + Math.abs(data[i + 1] - g) + Math.abs(data[i + 2] - b) < 30) data[i + 3] = 0
  }
}

/** The pixels along the picture's edges; corners stand twice. */
export function edgeSeeds(width: number, height: number): number[] {
  const seeds: number[] = []
  for (let x = 0; x < width; x++) seeds.push(x, (height - 1) * width + x)
  for (let y = 0; y < height; y++) seeds.push(y * width, y * width + width - 1)
  return seeds
}

/** Makes the background see-through: what is near the seeds' commonest colour and joined to one of them. */
export function floodClear(
  { width, height, data }: Pixels,
  tolerance: number,
  seeds: readonly number[],
): void {
  const votes = new Map<number, number>()
  let background = 0
  for (const seed of seeds) {
    const at = seed * 4
    const bucket = ((data[at] >> 3) << 10) | ((data[at + 1] >> 3) << 5) | (data[at + 2] >> 3)
    votes.set(bucket, (votes.get(bucket) ?? 0) + 1)
  }
  let most = 0
  // A map keeps the order of first appearance, which decides a tie.
  for (const [bucket, count] of votes) if (count > most) [background, most] = [bucket, count]
  const [r, g, b] = [10, 5, 0].map(shift => ((background >> shift) & 31) * 8 + 4)

  const taken = new Uint8Array(width * height)
  const waiting: number[] = []
  const visit = (pixel: number) => {
    if (taken[pixel]) return
    const at = pixel * 4
    const distance = Math.abs(data[at] - r) + Math.abs(data[at + 1] - g) + Math.abs(data[at + 2] - b)
    if (distance > tolerance) return
    taken[pixel] = 1
    data[at + 3] = 0
    waiting.push(pixel)
  }
  seeds.forEach(visit)
  while (waiting.length) {
    const pixel = waiting.pop()!
    const x = pixel % width
    if (x > 0) visit(pixel - 1)
    if (x < width - 1) visit(pixel + 1)
    if (pixel >= width) visit(pixel - width)
    if (pixel < width * (height - 1)) visit(pixel + width)
  }
}
